#include "machine/gaelco3d/sound_board.h"

#include <immintrin.h>

#include <algorithm>

#include "base/bytes.h"
#include "machine/gaelco3d/kind.h"

namespace ivra::gaelco3d {

namespace {

constexpr uint64_t stop = ~uint64_t{0};  // a value of allowed_ that ends the thread

constexpr uint16_t rom_bank_words = 0x2000, main_processor = 0x2000;

uint8_t byte_at(std::span<const uint8_t> rom, size_t at) {
    return at < rom.size() ? rom[at] : 0;
}

// Copies the program from the ROM, as the chip does when it boots. Each word takes up eight bytes of the ROM,
// and consists of bytes 0, 2 and 4. Byte 6 of the ROM contains the program's length.
void load_program(std::span<const uint8_t> rom, std::array<uint32_t, 0x400>& program) {
    const size_t words = std::min<size_t>(8 * byte_at(rom, 6) + 8, program.size());
    for (size_t i = 0; i < words; ++i)
        program[i] = byte_at(rom, 8 * i) << 16 | byte_at(rom, 8 * i + 2) << 8 | byte_at(rom, 8 * i + 4);
}

}  // namespace

SoundBoard::SoundBoard(const SoundSetup& setup, AccessLog& log)
    : rom_(setup.rom),
      has_woofer_(setup.has_woofer),
      log_(log),
      woofer_filter_(setup.woofer_cutoff, sample_rate) {
    load_program(rom_, core_.program);
    if (setup.skips_idle_loops) loop_ = find_sound_loop(core_.program);
    if (loop_) core_.idle_address = loop_->address;
    thread_ = std::thread([this] { work(); });
}

SoundBoard::~SoundBoard() {
    allowed_ = stop;
    allowed_.notify_one();
    thread_.join();
}

// --- Time

void SoundBoard::run_until(uint64_t time) {
    constexpr uint64_t worth_waking = slice_end(sound_clock, 16);
    asked_ = std::max(asked_, time);
    if (asked_ - allowed_ < worth_waking) return;
    allowed_ = asked_;
    allowed_.notify_one();
}

void SoundBoard::catch_up() {
    constexpr int looks = 200;  // the number of checks before this thread goes to sleep
    allowed_ = asked_;
    allowed_.notify_one();
    for (int look = 0; look < looks && done_ != asked_; ++look) _mm_pause();
    for (uint64_t done = done_; done != asked_; done = done_) done_.wait(done);
}

void SoundBoard::work() {
    for (uint64_t done = 0;;) {
        allowed_.wait(done);
        const uint64_t time = allowed_;
        if (time == stop) return;
        run_core(time);
        done_ = done = time;
        done_.notify_one();
    }
}

void SoundBoard::run_core(uint64_t time) {
    while (core_.cycles() < time) {
        const uint64_t end = port_.on ? std::min(time, port_.due) : time;
        core_.run(end - core_.cycles());
        while (port_.on && port_.due <= core_.cycles()) send_buffer();
    }
}

void SoundBoard::state_loaded() {
    asked_ = core_.cycles();  // the loaded state's time, which may be earlier than the old asked_
    catch_up();
}

// --- The main processor's side

void SoundBoard::write_command(uint8_t command) {
    catch_up();
    command_ = command;
    core_.pulse_interrupt(Adsp2115Interrupt::Irq2);
}

uint8_t SoundBoard::read_status() {
    catch_up();
    return status_;
}

void SoundBoard::begin_frame(bool silent) {
    silent_ = silent;
    main_.clear();
    second_.clear();
    woofer_.clear();
}

void SoundBoard::end_frame() {
    catch_up();
    if (has_woofer_) add_woofer();
}

// --- The processor's side

uint16_t SoundBoard::read_data(uint16_t address) {
    if (address < rom_bank_words) {
        const size_t at = 2 * (size_t{bank_} * rom_bank_words + address);
        return static_cast<uint16_t>(byte_at(rom_, at) | byte_at(rom_, at + 1) << 8);
    }
    if (address == main_processor) return command_;
    log_.tell("adsp read", address);
    return 0;
}

void SoundBoard::write_data(uint16_t address, uint16_t value) {
    if (address <= 1)
        bank_ = static_cast<uint8_t>(address << 7 | (value & 0x7F));
    else if (address == main_processor)
        status_ = static_cast<uint8_t>(value);
    else
        log_.tell("adsp write", address, value);
}

}  // namespace ivra::gaelco3d
