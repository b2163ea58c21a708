// The network board's memory and registers, as the 68000 and the SH-4s see them.
#include "base/bytes.h"
#include "machine/hikaru/cabinet/network/board.h"

namespace ivra::hikaru {

namespace {

// The areas of the 68000's address space. Bits 18 and 19 of an address select the area.
enum Area : uint32_t { Ram, Control, Bank, CommRegisters };

Area area_of(uint32_t address) {
    // Higher address bits are ignored. For example, 0x80000 is in the Bank area and 0xC0000 in
    // CommRegisters.
    return static_cast<Area>(address >> 18 & 3);
}

// Offsets in the control area.
constexpr uint8_t bank_select = 0x00, end_timer_interrupt = 0x40, control_word = 0x80,
                  end_mailbox_interrupt = 0xA0, timer_delay = 0xC0, timer_restart = 0xE0;

// Register numbers as the 68000 sees them. To send a frame, the program writes `ready` to `sender`, and then
// `go` to `sender_go`. Receiving works the same way.
constexpr uint8_t receiver = 0x15, receiver_go = 0x17, sender = 0x1B, sender_go = 0x1D;
constexpr uint8_t ready = 0x80, go = 0x8C;
// `always_idle` is the value that both status registers return, while the other three names are
// register numbers.
constexpr uint8_t receive_status = 0x11, send_status = 0x19, always_idle = 0x05, always_clear = 0x83;
// These four byte registers hold the two 16-bit mailboxes.
constexpr uint8_t first_mailbox = 0x88, last_mailbox = 0x8B;

// Register numbers as the SH-4s see them.
constexpr unsigned host_mailbox = 0x44, host_run = 0x60;

bool is_mailbox(uint8_t number) {
    return number >= first_mailbox && number <= last_mailbox;
}

// Puts one byte into a 16-bit register. The 68000 writes the register's low byte first, then its high byte.
void load(uint16_t& value, uint8_t byte) {
    // Each write moves the previous byte down. Writing 0x34 and then 0x12 gives 0x1234, whatever
    // the register held before.
    value = static_cast<uint16_t>(value >> 8 | byte << 8);
}

}  // namespace

// --- The 68000

uint8_t NetBoard837_13404::read8(uint32_t address, M68000FunctionCode) {
    const uint16_t offset = address & 0xFFFF;
    switch (area_of(address)) {
        case Ram: return ram_[offset];
        case Bank: return banks_[bank_][offset];
        case Control:
            // Reads of RAM and the banks don't set `busy_`, so a program that only loops in memory
            // doesn't count as busy.
            busy_ = true;
            // The bank number is in the low byte of the word, at the odd address, so read16() at
            // offset 0 returns it as 0 or 1.
            return (offset & 0xFF) == bank_select + 1 ? static_cast<uint8_t>(bank_) : 0;
        case CommRegisters: break;
    }
    busy_ = true;
    return read_comm_register(offset & 0xFF);
}

uint16_t NetBoard837_13404::read16(uint32_t address, M68000FunctionCode code) {
    return static_cast<uint16_t>(read8(address, code) << 8 | read8(address + 1, code));
}

void NetBoard837_13404::write8(uint32_t address, uint8_t value, M68000FunctionCode) {
    busy_ = true;
    if (area_of(address) == Control)
        write_control(address & 0xFF, value);
    else
        store(address, value);
}

void NetBoard837_13404::write16(uint32_t address, uint16_t value, M68000FunctionCode) {
    busy_ = true;
    // A control register takes the word in one piece. Split into bytes, the timer's delay would be
    // set from half of its value.
    if (area_of(address) == Control) return write_control(address & 0xFF, value);
    store(address, value >> 8);
    store(address + 1, value & 0xFF);
}

void NetBoard837_13404::store(uint32_t address, uint8_t value) {
    const uint16_t offset = address & 0xFFFF;
    if (area_of(address) == Ram) {
        // The finder gets the byte's old value, so this call must come before the assignment.
        idle_loop_finder_.before_write(offset, ram_[offset]);
        ram_[offset] = value;
        return;
    }
    idle_loop_finder_.disturb();
    if (area_of(address) == Bank)
        banks_[bank_][offset] = value;
    else
        write_comm_register(offset & 0xFF, value);
}

void NetBoard837_13404::write_control(uint8_t offset, uint16_t value) {
    idle_loop_finder_.disturb();
    switch (offset) {
        // Swaps the banks for both sides at once, because the SH-4s' window uses bank_ ^ 1. No
        // data is copied.
        case bank_select: bank_ = value & 1; break;
        case end_timer_interrupt: withdraw(Timer); break;
        case control_word: control_ = value; break;
        case end_mailbox_interrupt: withdraw(Mailbox); break;
        case timer_delay:
            timer_delay_ = value;
            // Moves the timer within the current period, whose start stays the same. A restart, in
            // contrast, begins a new period.
            schedule_timer();
            break;
        case timer_restart: restart_timer(); break;
        default: break;
    }
}

uint8_t NetBoard837_13404::read_comm_register(uint8_t number) const {
    if (number == receive_status || number == send_status) return always_idle;
    if (number == always_clear) return 0;
    if (!is_mailbox(number)) return comm_registers_[number];
    const uint16_t word = mailboxes_[(number - first_mailbox) / 2];
    // Even numbers hold a mailbox's high byte and odd numbers its low byte, so 0x88 and 0x89 read
    // as one big-endian word.
    return static_cast<uint8_t>(number % 2 == 0 ? word >> 8 : word);
}

void NetBoard837_13404::write_comm_register(uint8_t number, uint8_t value) {
    comm_registers_[number] = value;
    if (is_mailbox(number)) {
        uint16_t& word = mailboxes_[(number - first_mailbox) / 2];
        // Replaces one half and keeps the other. The SH-4s read and write the same two words, so
        // whichever side writes last wins.
        word = static_cast<uint16_t>(number % 2 == 0 ? value << 8 | (word & 0xFF) : (word & 0xFF00) | value);
    }
    switch (number) {
        case receiver:
            // Any other value also withdraws a Received interrupt that is still pending.
            if (value != ready) disarm();
            break;
        case receiver_go:
            // `go` has an effect only while the receiver register still holds `ready`. A waiting
            // frame can be delivered within this very write.
            if (value == go && comm_registers_[receiver] == ready) arm();
            if (value == 0) disarm();
            break;
        case sender_go:
            if (value == go && comm_registers_[sender] == ready) send();
            // This is how the program ends the Sent interrupt. Writing 0 doesn't stop a frame that
            // is still on the wire.
            if (value == 0) withdraw(Sent);
            break;
        // The program writes each of these four registers twice, low byte first, as load()
        // expects.
        case 0x41: load(receive_address_, value); break;
        case 0x43: load(receive_limit_, value); break;
        case 0x45: load(send_address_, value); break;
        case 0x47: load(send_length_, value); break;
        default: break;
    }
}

// --- The SH-4s' window
//
//     00000-0FFFF  the bank that the 68000 is not using
//     10000-1FFFF  registers
//     20000-3FFFF  the 68000's RAM. Each word of 16 bits takes up four bytes here.

namespace {

constexpr uint32_t window_bytes = 0x40000, ram_window = 0x20000, bank_window_bytes = 0x10000;

unsigned host_register(uint32_t offset) {
    // Registers are four bytes apart, and all 128 repeat every 0x200 bytes. Offset 0x10180 is
    // register 0x60, which is `host_run`.
    return offset >> 2 & 0x7F;
}

bool has_ram(uint32_t offset) {
    // The upper two bytes of each group of four have no RAM behind them: they read 0, and writes
    // to them are dropped.
    return !(offset & 2);
}

uint32_t ram_address(uint32_t offset) {
    // Offset 0x20004 is RAM address 2, and 0x3FFFC is 0xFFFE. The result is even, so a 16-bit
    // access never runs past the RAM's end.
    return (offset - ram_window) / 2 & ~1u;
}

}  // namespace

uint32_t NetBoard837_13404::window_read(uint32_t offset, unsigned size) const {
    offset %= window_bytes;
    if (offset >= ram_window) return has_ram(offset) ? load_be<uint16_t>(&ram_[ram_address(offset)]) : 0;
    if (offset >= bank_window_bytes) {
        const unsigned number = host_register(offset);
        // The subtraction is unsigned, so a number below 0x44 wraps to a huge value and fails the
        // test too.
        return number - host_mailbox < mailboxes_.size() ? mailboxes_[number - host_mailbox]
                                                         : host_registers_[number];
    }
    uint32_t value = 0;
    // The XOR with 3 reverses the bytes in each group of four, so both sides see the same 32-bit
    // number. If the bank holds 12 34 56 78, four bytes at offset 0 read as 0x12345678, and two
    // bytes read as 0x5678. `size` must be at most 4, the width of the result.
    for (unsigned i = 0; i < size; ++i)
        value |= uint32_t{banks_[bank_ ^ 1][((offset + i) % bank_window_bytes) ^ 3]} << 8 * i;
    return value;
}

void NetBoard837_13404::window_write(uint32_t offset, unsigned size, uint32_t value) {
    // The 68000 may be looping on something that this write changes, so the finder is told before
    // any area is handled.
    idle_loop_finder_.disturb();
    offset %= window_bytes;
    const auto word = static_cast<uint16_t>(value);
    if (offset >= ram_window) {
        if (has_ram(offset)) store_be<uint16_t>(&ram_[ram_address(offset)], word);
        return;
    }
    if (offset < bank_window_bytes) {
        // The same byte order as in window_read(), so a value reads back unchanged with the same
        // offset and size.
        for (unsigned i = 0; i < size; ++i)
            banks_[bank_ ^ 1][((offset + i) % bank_window_bytes) ^ 3] = static_cast<uint8_t>(value >> 8 * i);
        return;
    }
    const unsigned number = host_register(offset);
    host_registers_[number] = word;
    if (number - host_mailbox < mailboxes_.size()) mailboxes_[number - host_mailbox] = word;
    // Only the first mailbox interrupts the 68000. A write to the second one just stores its word.
    if (number == host_mailbox) request(Mailbox);
    if (number == host_run) {
        // Another nonzero write to a running board doesn't restart the program. Writing 0 stops
        // the 68000 but leaves the RAM as it is, and the next nonzero write goes through start()
        // again.
        if (word != 0 && !running_) start();
        running_ = word != 0;
    }
}

}  // namespace ivra::hikaru
