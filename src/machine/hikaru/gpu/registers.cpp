/*
 * Maps accesses to the graphics chips' addresses onto plain register words or onto actions such as
 * starting a command list, a run of texture transfers or a blit. Gpu::read and Gpu::write check
 * the width of the access, look up the address in a table of ranges and call the handler of the
 * row they find. Interrupts flow one way: the four source registers are gathered into
 * DisplayStatus, any request there sets the Display bit of InterruptStatus, and interrupt()
 * compares that with the mask. A handler that changes one of these stages must run the update for
 * the stages after it.
 */
#include "machine/hikaru/gpu/registers.h"

#include "base/bytes.h"
#include "base/text.h"
#include "machine/hikaru/gpu/gpu.h"
#include "machine/hikaru/memory/memories.h"

namespace ivra::hikaru {

using R = GpuRegisters;

// Handles reads and writes of registers. Each register has 32 bits.
struct Gpu::RegisterAccess {
    // `read` is null if the registers cannot be read. `write` is null if they cannot be written.
    struct Row {
        // Both ends are addresses of registers and belong to the range, so a row for a single
        // register has the same address twice.
        uint32_t first, last;
        uint32_t (*read)(const Gpu& gpu, uint32_t address);
        void (*write)(Gpu& gpu, uint32_t address, uint32_t value);
    };
    static const Row rows[];
    static const Row* find(uint32_t address);

    // --- Plain registers

    static uint32_t word(const Gpu& gpu, uint32_t address) { return gpu.registers_[address]; }
    // The address must lie in one of the blocks of GpuRegisters, because indexing any other
    // address is fatal.
    static void set_word(Gpu& gpu, uint32_t address, uint32_t value) { gpu.registers_[address] = value; }
    static uint32_t port(const Gpu& gpu, uint32_t) { return gpu.port_; }
    // The port keeps 16 bits, so the upper half of a 32-bit write is dropped.
    static void set_port(Gpu& gpu, uint32_t, uint32_t value) { gpu.port_ = static_cast<uint16_t>(value); }

    // --- Constant values, whose meaning is not known

    template <uint32_t value>
    static uint32_t always(const Gpu&, uint32_t) {
        return value;
    }
    static void ignore(Gpu&, uint32_t, uint32_t) {}
    template <uint32_t known>
    static void check(Gpu& gpu, uint32_t address, uint32_t value) {
        if (value != known)
            gpu.commands_.fatal(format_text("write to %08X not known", address).c_str(), value);
    }
    template <uint32_t known, uint32_t also_known>
    static void check_display(Gpu&, uint32_t address, uint32_t value) {
        if (value != known && value != also_known) refuse_display_write("write not known", address, value);
    }

    // --- Registers that start something, or change how texels are written

    static void start_transfers(Gpu& gpu, uint32_t, uint32_t value) {
        // Without bit 0 the remaining count stays as it is. TransferBusy never takes the written
        // value: it becomes 1 if transfers are left, and 0 if the count was zero. With a count of
        // 3, writing 1 gives busy = 1 until run_transfer has finished the third entry.
        if (bit(value, 0)) gpu.transfers_left_ = gpu.registers_[R::TransferCount];
        gpu.registers_[R::TransferBusy] = gpu.transfers_left_ != 0;
    }
    static void control_list(Gpu& gpu, uint32_t, uint32_t value) {
        gpu.registers_[R::ListControl] = value;
        if (value == R::list_runs)
            gpu.start_commands();
        else
            gpu.registers_[R::Busy] = 0;
    }
    static void set_busy(Gpu& gpu, uint32_t, uint32_t value) {
        // Busy can be set by a write only while ListControl holds 3. Otherwise the write stores 0,
        // whatever its value.
        gpu.registers_[R::Busy] = gpu.registers_[R::ListControl] == R::list_runs ? value : 0;
    }
    static void set_blit(Gpu& gpu, uint32_t address, uint32_t value) {
        gpu.registers_[address] = value;
        // The first three words are only stored. The fourth starts the copy within this write, so
        // source, target and size must be written before it.
        if (address == R::Blit + 12 && bit(value, 0)) gpu.blit();
    }
    static void set_texel_order(Gpu& gpu, uint32_t address, uint32_t value) {
        // write_texels treats every value but linear_texels as interleaved, so a third value must
        // not reach the register.
        if (value != R::linear_texels && value != R::interleaved_texels)
            gpu.commands_.fatal("texture RAM mode not known", value);
        gpu.registers_[address] = value;
    }

    // --- Interrupts

    static void set_interrupt_mask(Gpu& gpu, uint32_t address, uint32_t value) {
        gpu.registers_[address] = value;
        gpu.update_interrupts();
    }
    static void acknowledge(Gpu& gpu, uint32_t address, uint32_t value) {
        // A 0 bit clears a request and a 1 bit keeps it: status 0x05 with 0xFFFFFFFE written
        // becomes 0x04. The Display bit comes back in the update below while a display source
        // still requests, so the source has to be acknowledged first.
        gpu.registers_[address] &= value;
        gpu.update_interrupts();
    }
    static void acknowledge_source(Gpu& gpu, uint32_t address, uint32_t value) {
        if (value > 1) refuse_display_write("interrupt acknowledge not known", address, value);
        // Here a 1 clears the request and a 0 changes nothing, the opposite of InterruptStatus.
        gpu.registers_[address] &= ~value;
        gpu.update_display_status();
    }
};

// A null handler makes that direction of access unhandled. Rows that use word or set_word need
// storage in GpuRegisters, while the constant and checked rows need none. The ranges do not
// overlap, so their order does not change which row is found.
const Gpu::RegisterAccess::Row Gpu::RegisterAccess::rows[] = {
    {0x00400000, 0x00400000, port, set_port},

    {0x15000000, 0x15000008, nullptr, set_word},
    {R::TransferTable, R::TransferTable, nullptr, set_word},
    {R::TransferCount, R::TransferCount, word, set_word},
    {R::TransferBusy, R::TransferBusy, word, start_transfers},
    {0x15000018, 0x15000054, nullptr, set_word},
    {R::ListControl, R::ListControl, nullptr, control_list},
    {R::ListAddress, 0x15000078, nullptr, set_word},
    {0x15000080, 0x15000080, nullptr, set_word},
    {R::InterruptMask, R::InterruptMask, nullptr, set_interrupt_mask},
    {R::InterruptStatus, R::InterruptStatus, word, acknowledge},
    {R::TexelOrder, R::TexelOrder, nullptr, set_texel_order},
    {0x15000090, 0x15000098, nullptr, set_word},
    {0x15002000, 0x15002000, always<0>, nullptr},
    {0x15002800, 0x15002848, always<0>, nullptr},
    {0x1502C100, 0x1502C100, nullptr, check<9>},
    {0x1502C104, 0x1502C104, nullptr, check<6>},
    {0x15040E00, 0x15040E00, nullptr, check<0>},

    {0x18001000, 0x18001000, always<0x17C711DB>, set_word},
    {0x18001004, 0x1800101C, nullptr, set_word},

    {0x1A000000, 0x1A000004, nullptr, set_word},
    {R::FirstSource, R::LastSource, nullptr, acknowledge_source},
    {R::DisplayStatus, 0x1A000020, word, nullptr},
    {R::Busy, R::Busy, word, set_busy},
    {0x1A000080, 0x1A0000C4, nullptr, set_word},
    {0x1A0000D0, 0x1A0000D0, nullptr, set_word},
    {0x1A000100, 0x1A000100, word, set_word},
    {R::Layers, 0x1A0001BC, word, set_word},
    {0x1A000200, 0x1A00023C, word, set_word},
    {0x1A020000, 0x1A020000, nullptr, ignore},
    {R::Blit, R::Blit + 12, nullptr, set_blit},
    {0x1A08006C, 0x1A08006C, always<0>, nullptr},
    {0x1A0A1600, 0x1A0A1600, nullptr, check_display<1, 1>},
    {0x1A0A1FFC, 0x1A0A1FFC, nullptr, check_display<0x83709075, 0x83709076>},
};

const Gpu::RegisterAccess::Row* Gpu::RegisterAccess::find(uint32_t address) {
    for (const Row& row : rows) {
        // `last` is the address of a whole word, so adding 4 includes its other three bytes.
        if (address >= row.first && address < row.last + 4) return &row;
    }
    return nullptr;
}

std::optional<uint64_t> Gpu::read(uint32_t address, uint32_t size) {
    const bool has_half = address == R::TransferCount || address == 0x00400000;
    if (size != 4 && !(size == 2 && has_half)) {
        // Reads of other widths from 0x1A000000 to 0x1A0FFFFF give 0 instead of an error, even
        // where no register exists.
        if (address >> 20 == 0x1A0) return 0;
        memory_range_error("a read of the graphics chips of that size", address, size);
    }
    const RegisterAccess::Row* row = RegisterAccess::find(address);
    // An empty result tells the caller that no readable register is here, which differs from a
    // register that reads as 0.
    if (!row || !row->read) return {};
    const uint32_t value = row->read(*this, address);
    return size == 2 ? value & 0xFFFF : value;
}

bool Gpu::write(uint32_t address, uint32_t size, uint64_t value) {
    // Only the port accepts a 16-bit write. TransferCount can be read as 16 bits but not written
    // so.
    if (size != 4 && !(size == 2 && address == 0x00400000))
        memory_range_error("a write to the graphics chips of that size", address, size);
    const RegisterAccess::Row* row = RegisterAccess::find(address);
    if (!row || !row->write) return false;
    row->write(*this, address, static_cast<uint32_t>(value));
    return true;
}

void Gpu::write_texels(uint32_t bank, uint32_t offset, uint32_t size, uint64_t value) {
    textures_.write(bank, offset, size, value, registers_[R::TexelOrder] == R::linear_texels);
}

// Needs no Gpu object, so check_display can call it without one.
void Gpu::refuse_display_write(const char* message, uint32_t address, uint32_t value) {
    fatal("eurasia: %s (%08X = %08X)", message, address, value);
}

bool Gpu::interrupt() const {
    // A request counts if its mask bit is clear, and only the low eight bits take part. With mask
    // 0xFB and status 0x84, only bit 2 gets through and the result is true.
    return (~registers_[R::InterruptMask] & registers_[R::InterruptStatus] & 0xFF) != 0;
}

void Gpu::update_display_status() {
    uint32_t sources = 0;
    // Source register i becomes bit i. Requests in VerticalBlank and ListEnd, the second and third
    // registers, give 0b0110. The bits of DisplayStatus above these four are kept.
    for (uint32_t i = 0; i < 4; ++i) sources |= (registers_[R::FirstSource + 4 * i] & 1) << i;
    registers_[R::DisplayStatus] = (registers_[R::DisplayStatus] & ~0xFu) | sources;
    update_interrupts();
}

void Gpu::update_interrupts() {
    uint32_t& status = registers_[R::InterruptStatus];
    // The Display bit is always derived again from DisplayStatus, while the other interrupt bits
    // stay until they are acknowledged.
    status &= ~uint32_t{R::Display};
    if (registers_[R::DisplayStatus] & 0xF) status |= R::Display;
}

}  // namespace ivra::hikaru
