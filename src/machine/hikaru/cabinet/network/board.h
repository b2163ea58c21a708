// The network board 837-13404, which passes frames on in a ring of cabinets. It has a 68000 that runs from 64
// KB of RAM, and two banks of memory, one for the 68000 and one for the SH-4s. The 68000 can swap them.
//
// Time is counted in cycles of the 68000.
//
//     NetBoard837_13404 board;
//     board.link = &cable;                        // where its frames go
//     board.window_write(0x20000, 4, 0x0000);     // the SH-4s write a program into the RAM
//     board.window_write(0x10180, 4, 1);          // the SH-4s start the program
//     board.run(now);
//     board.deliver(frame, delay);                // a frame arrives
#pragma once

#include <array>
#include <cstdint>
#include <vector>

#include "base/state.h"
#include "machine/chips/idle_loop_finder.h"
#include "machine/chips/m68000/m68000.h"
#include "machine/link/net_link.h"

namespace ivra::hikaru {

class NetBoard837_13404 : private M68000Bus {
public:
    static constexpr uint32_t clock = 10'000'000;  // Hz

    explicit NetBoard837_13404(bool skips_idle_loops = true) : skips_waiting_(skips_idle_loops) { reset(); }

    NetLink* link = nullptr;

    // How many cycles a frame with this many bytes takes on the wire.
    static constexpr uint64_t wire_time(uint64_t bytes) { return 8 * bytes + 16; }

    // --- board.cpp
    void reset();              // doesn't reset the time
    void run(uint64_t until);  // the last instruction may end after `until`
    // The frame arrives `delay` cycles after `frame.end`, but never overtakes an earlier frame.
    void deliver(NetFrame frame, uint64_t delay);

    uint64_t time() const { return core_.cycles; }
    uint64_t next_event() const;
    // True if the program wrote anything or read a register during the last run(). The SH-4s may be waiting
    // for the program's answer, so run the board again soon.
    bool is_busy() const { return busy_; }

    struct Counters {
        uint64_t sent = 0, received = 0;
        uint64_t waited = 0;         // frames that arrived before the 68000 was ready for them
        uint64_t lost_in_reset = 0;  // frames that arrived while the 68000 was in reset
        uint64_t lost_waiting = 0;   // frames that waited too long, or arrived while the queue was full
    };
    const Counters& counters() const { return counters_; }

    // --- board_memory.cpp: the SH-4s' window of 256 KB
    uint32_t window_read(uint32_t offset, unsigned size) const;
    void window_write(uint32_t offset, unsigned size, uint32_t value);

    // --- The state, 197,272 bytes. Frames that are under way or waiting are saved separately.
    template <class Visitor>
    void visit_state(Visitor& v);

    struct FramesUnderWay {
        NetBoard837_13404& board;

        template <class Visitor>
        void visit_state(Visitor& v) {
            board.visit_frames(v);
        }
    };
    FramesUnderWay frames_under_way() { return {*this}; }

private:
    // The 68000's interrupts. A bit's number is the interrupt's level.
    enum Interrupt : uint32_t { Mailbox = 1 << 2, Sent = 1 << 4, Timer = 1 << 5, Received = 1 << 6 };
    static constexpr uint32_t all_interrupts = Mailbox | Sent | Timer | Received;

    static constexpr uint64_t never = ~uint64_t{0};
    static constexpr uint64_t timer_period = 0x28000;
    static constexpr uint64_t longest_wait = 10'000;  // how long a frame waits for the 68000
    static constexpr size_t most_frames = 1024;       // the most frames that can be under way at a time

    struct TimedFrame {
        std::vector<uint8_t> bytes;
        uint64_t time;  // when the frame arrives, or has arrived

        template <class Visitor>
        void visit_state(Visitor& v);
    };

    // --- board.cpp
    void start();
    void run_processor(uint64_t until);
    void request(Interrupt interrupt);
    void withdraw(Interrupt interrupt);
    void update_level();

    void schedule_timer();
    void restart_timer();
    void fire_timer();

    void send();
    void arm();
    void disarm();
    void take_arrivals();
    void receive(const TimedFrame& frame);
    void drop_old_frames();

    // --- board_memory.cpp
    uint8_t read8(uint32_t address, M68000FunctionCode code) override;
    uint16_t read16(uint32_t address, M68000FunctionCode code) override;
    void write8(uint32_t address, uint8_t value, M68000FunctionCode code) override;
    void write16(uint32_t address, uint16_t value, M68000FunctionCode code) override;
    void store(uint32_t address, uint8_t value);
    void write_control(uint8_t offset, uint16_t value);
    uint8_t read_comm_register(uint8_t number) const;
    void write_comm_register(uint8_t number, uint8_t value);

    template <class Visitor>
    void visit_frames(Visitor& v);
    void shift_frames(uint64_t by);

    using Memory = std::array<uint8_t, 0x10000>;

    const bool skips_waiting_;  // whether idle loops are skipped
    M68000Core core_{*this};
    IdleLoopFinder<M68000Registers> idle_loop_finder_;
    bool running_ = false;
    bool busy_ = false;

    Memory ram_;
    std::array<Memory, 2> banks_;
    uint32_t bank_;                            // the number of the 68000's bank
    std::array<uint8_t, 256> comm_registers_;  // what the 68000 last wrote to its registers
    std::array<uint16_t, 128> host_registers_;
    std::array<uint16_t, 2> mailboxes_;
    uint16_t control_;  // has no effect
    uint32_t pending_;  // the interrupts that are requested, one bit each

    uint16_t receive_address_, receive_limit_, send_address_, send_length_;
    bool armed_;         // true if the 68000 is ready for the next frame
    uint64_t send_end_;  // the time when the current frame ends; `never` if no frame is being sent

    // The timer fires once per period, after a delay that is counted from the period's start.
    uint16_t timer_delay_;               // bits 0 to 14: the delay in units of 5 cycles
    bool timer_fired_;                   // true if the timer has fired since its last restart
    uint64_t timer_base_, timer_event_;  // when the first period began, and when the timer fires next

    // Frames under way, and frames waiting for the 68000. Each list begins with the oldest frame.
    std::vector<TimedFrame> arrivals_, waiting_;
    Counters counters_;
};

template <class Visitor>
void NetBoard837_13404::visit_state(Visitor& v) {
    // Saves times relative to the board's time, so that range() can refuse impossible times.
    bool sending = send_end_ != never;
    uint64_t send_left = sending ? send_end_ - time() : 0;
    uint64_t timer_age = time() - timer_base_, timer_left = timer_event_ - time();

    v(core_.regs, ram_, banks_, comm_registers_, host_registers_);
    v.gap(4);
    v.range(core_.cycles, 0u, uint64_t{1} << 60);
    v.range(send_left, 0u, wire_time(0xFFFF));
    v(timer_age);
    v.range(timer_left, 1u, timer_period);
    v.index(bank_, banks_.size());
    v(pending_, receive_address_, receive_limit_, send_address_, send_length_, mailboxes_, timer_delay_,
      control_, armed_, sending, running_, timer_fired_);
    v.gap(4);

    if (!v.keeps()) return;
    send_end_ = sending ? time() + send_left : never;
    timer_base_ = time() - timer_age;
    timer_event_ = time() + timer_left;
    pending_ &= all_interrupts;
    update_level();
}

template <class Visitor>
void NetBoard837_13404::TimedFrame::visit_state(Visitor& v) {
    auto from_now = static_cast<int64_t>(time);
    v.range(from_now, -int64_t{longest_wait}, 2 * wire_time(NetFrame::most_bytes));
    v.list(bytes, NetFrame::most_bytes);
    time = static_cast<uint64_t>(from_now);
}

// Saves the frames' times relative to the board's time, so that range() can refuse impossible times.
template <class Visitor>
void NetBoard837_13404::visit_frames(Visitor& v) {
    shift_frames(0 - time());
    v.list(arrivals_, most_frames);
    v.list(waiting_, most_frames);
    shift_frames(time());
}

}  // namespace ivra::hikaru
