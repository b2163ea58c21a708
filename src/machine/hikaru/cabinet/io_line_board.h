// An I/O board that runs its own program at the far end of the main MIE's JVS line.
//
// All times are in line units (1/9,216,000,000 s), counted from the last reset of the board and the MIE. The
// board runs slightly ahead of the MIE. Bytes and sense levels therefore wait in queues until they are due.
#pragma once

#include <array>
#include <cstdint>

#include "machine/chips/mie/mie.h"
#include "machine/frame_inputs.h"

namespace ivra::hikaru {

// Which source drives each input of a board. `inputs` holds a source's number for each bit of ports 0 to 7.
struct IoBoardWiring {
    static constexpr uint8_t system(unsigned bit) { return static_cast<uint8_t>(bit); }
    static constexpr uint8_t player(unsigned number, unsigned bit) {
        return static_cast<uint8_t>(8 + 16 * number + bit);
    }
    static constexpr uint8_t coin(unsigned slot) { return static_cast<uint8_t>(40 + slot); }
    static constexpr uint8_t on = 42, none = 43;
    static constexpr std::array<uint8_t, 8> unwired = {none, none, none, none, none, none, none, none};

    const char* board;
    uint64_t line_delay;  // from when the MIE begins to send a byte until the board has received it
    std::array<std::array<uint8_t, 8>, 8> inputs;
};

class IoLineBoard : public MieLine {
public:
    // How far the board may run ahead of the MIE. This must be less than each board's `line_delay`.
    // Otherwise, a byte from the MIE could be due at a time that the board has already passed.
    static constexpr uint64_t most_lead = 1024 * Mie::cycle;

    void reset();
    void add_coin(unsigned slot);  // 0 or 1
    void run(uint64_t until);
    virtual uint64_t now() const = 0;
    virtual void set_now(uint64_t time) = 0;  // call this after loading a state, which lacks the board's time
    // Call this after loading a state and setting the time. False if an event is impossibly far in the
    // future, which means that the state is damaged.
    bool has_possible_times() const;
    virtual std::array<uint8_t, 4> outputs() const = 0;  // the first output in bit 7

    // --- The line. The time that push() receives is relative to the last set_line_time().
    void set_line_time(uint64_t time) { line_time_ = time; }
    void push(uint8_t byte, uint64_t time) override;
    uint64_t next_due() const;  // when the next byte or level reaches the MIE; ~0 if there is none
    void deliver(Mie& mie, uint64_t until);

protected:
    IoLineBoard(const IoBoardWiring& wiring, const CabinetInputs& inputs)
        : wiring_(wiring), inputs_(inputs) {}

    // --- The chip, which is different on each board
    virtual void reset_chip() = 0;
    virtual void run_chip(uint64_t until) = 0;  // may stop earlier
    virtual void receive(uint8_t byte) = 0;
    virtual void inputs_changed() = 0;

    void send(uint8_t byte, uint64_t due);
    void set_line_level(bool level, uint64_t due);

    uint8_t input_levels(unsigned port) const { return input_levels_[port]; }  // a closed switch gives 0
    uint8_t analog(unsigned channel) const { return analog_[channel]; }

    template <class Visitor>
    void visit_line(Visitor& v) {  // 357 bytes
        v(from_mie_, to_mie_, line_level_, coins_);
    }

private:
    struct Entry {
        uint64_t due = 0;
        bool is_level = false;
        uint8_t value = 0;

        template <class Visitor>
        void visit_state(Visitor& v) {
            v(due, is_level, value);
        }
    };

    // Entries, sorted by `due`.
    struct Queue {
        std::array<Entry, 16> entries;
        uint8_t count = 0;

        bool full() const { return count == entries.size(); }
        uint64_t next_due() const { return count == 0 ? ~uint64_t{0} : entries[0].due; }
        void put(const Entry& entry);
        Entry take();

        template <class Visitor>
        void visit_state(Visitor& v) {
            v(entries);
            v.range(count, 0, entries.size());
        }
    };

    // A coin closes its switch for 50 ms. The switch then stays open for 50 ms, even if another coin waits.
    struct CoinSlot {
        enum class Phase : uint8_t { Idle, Pressed, Released };
        static constexpr uint64_t phase_time = Mie::line_clock / 20;

        Phase phase = Phase::Idle;
        uint64_t phase_end = 0;
        uint32_t waiting = 0;

        bool pressed(uint64_t now);

        template <class Visitor>
        void visit_state(Visitor& v) {
            v.range(phase, Phase::Idle, Phase::Released);
            v(phase_end, waiting);
        }
    };

    void scan_inputs();
    void queue_for_mie(const Entry& entry);

    const IoBoardWiring& wiring_;
    const CabinetInputs& inputs_;
    Queue from_mie_, to_mie_;
    uint64_t line_time_ = 0;
    bool line_level_ = false;
    std::array<CoinSlot, 2> coins_;
    uint64_t sources_ = 0;  // bit n is set if IoBoardWiring's source n was on at the last scan
    std::array<uint8_t, 8> input_levels_{}, analog_{};
};

}  // namespace ivra::hikaru
