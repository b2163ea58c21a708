#include "machine/hikaru/gpu/registers.h"

#include "base/bytes.h"
#include "machine/hikaru/gpu/describe.h"
#include "machine/hikaru/gpu/gpu.h"

namespace ivra {

using R = HikaruGpuRegisters;

// Registers of 32 bits. Where a function is missing, nothing answers.
struct HikaruGpu::Register {
    uint32_t first, last;
    uint32_t (HikaruGpu::*read)(uint32_t address);
    void (HikaruGpu::*write)(uint32_t address, uint32_t value);
};

const HikaruGpu::Register* HikaruGpu::find_register(uint32_t address) {
    using Gpu = HikaruGpu;
    static constexpr Register registers[] = {
        {0x00400000, 0x00400000, &Gpu::read_port, &Gpu::write_port},

        {0x15000000, 0x15000008, nullptr, &Gpu::write_word},
        {R::TransferTable, R::TransferTable, nullptr, &Gpu::write_word},
        {R::TransferCount, R::TransferCount, &Gpu::read_word, &Gpu::write_word},
        {R::TransferBusy, R::TransferBusy, &Gpu::read_word, &Gpu::write_transfer_busy},
        {0x15000018, 0x15000054, nullptr, &Gpu::write_word},
        {R::ListControl, R::ListControl, nullptr, &Gpu::write_list_control},
        {R::ListAddress, 0x15000078, nullptr, &Gpu::write_word},
        {0x15000080, 0x15000080, nullptr, &Gpu::write_word},
        {R::InterruptMask, R::InterruptMask, nullptr, &Gpu::write_interrupt_mask},
        {R::InterruptStatus, R::InterruptStatus, &Gpu::read_word, &Gpu::write_interrupt_status},
        {R::TexelOrder, R::TexelOrder, nullptr, &Gpu::write_texel_order},
        {0x15000090, 0x15000098, nullptr, &Gpu::write_word},
        {0x15002000, 0x15002000, &Gpu::read_zero, nullptr},
        {0x15002800, 0x15002848, &Gpu::read_zero, nullptr},
        {0x1502C100, 0x1502C104, nullptr, &Gpu::write_picture_constant},
        {0x15040E00, 0x15040E00, nullptr, &Gpu::write_picture_constant},

        {0x18001000, 0x18001000, &Gpu::read_version, &Gpu::write_word},
        {0x18001004, 0x1800101C, nullptr, &Gpu::write_word},

        {0x1A000000, 0x1A000004, nullptr, &Gpu::write_word},
        {R::FirstSource, R::LastSource, nullptr, &Gpu::write_display_source},
        {R::DisplayStatus, 0x1A000020, &Gpu::read_word, nullptr},
        {R::Busy, R::Busy, &Gpu::read_word, &Gpu::write_busy},
        {0x1A000080, 0x1A0000C4, nullptr, &Gpu::write_word},
        {0x1A0000D0, 0x1A0000D0, nullptr, &Gpu::write_word},
        {0x1A000100, 0x1A000100, &Gpu::read_word, &Gpu::write_word},
        {R::Layers, 0x1A0001BC, &Gpu::read_word, &Gpu::write_word},
        {0x1A000200, 0x1A00023C, &Gpu::read_word, &Gpu::write_word},
        {0x1A020000, 0x1A020000, nullptr, &Gpu::write_anything},
        {R::Blit, 0x1A04000C, nullptr, &Gpu::write_blit},
        {0x1A08006C, 0x1A08006C, &Gpu::read_zero, nullptr},
        {0x1A0A1600, 0x1A0A1600, nullptr, &Gpu::write_display_constant},
        {0x1A0A1FFC, 0x1A0A1FFC, nullptr, &Gpu::write_display_constant},
    };
    for (const Register& one : registers) {
        if (address >= one.first && address < one.last + 4) return &one;
    }
    return nullptr;
}

std::optional<uint64_t> HikaruGpu::read(uint32_t address, uint32_t size) {
    const bool has_half = address == R::TransferCount || address == 0x00400000;
    if (size != 4 && !(size == 2 && has_half)) {
        if (address >> 20 == 0x1A0) return 0;
        fatal("%s (%u bytes at %08X)", "a read of the graphics chips of that size", size, address);
    }
    const Register* found = find_register(address);
    if (!found || !found->read) return {};
    const uint32_t value = (this->*found->read)(address);
    return size == 2 ? value & 0xFFFF : value;
}

bool HikaruGpu::write(uint32_t address, uint32_t size, uint64_t value) {
    if (size != 4 && !(size == 2 && address == 0x00400000))
        fatal("%s (%u bytes at %08X)", "a write to the graphics chips of that size", size, address);
    const Register* found = find_register(address);
    if (!found || !found->write) return false;
    (this->*found->write)(address, static_cast<uint32_t>(value));
    return true;
}

void HikaruGpu::write_texels(uint32_t bank, uint32_t offset, uint32_t size, uint64_t value) {
    textures_.write(bank, offset, size, value, registers_[R::TexelOrder] == R::linear_texels);
}

// --- Plain registers

uint32_t HikaruGpu::read_word(uint32_t address) {
    return registers_[address];
}
uint32_t HikaruGpu::read_zero(uint32_t) {
    return 0;
}
uint32_t HikaruGpu::read_version(uint32_t) {
    return 0x17C711DB;
}
uint32_t HikaruGpu::read_port(uint32_t) {
    return port_;
}

void HikaruGpu::write_word(uint32_t address, uint32_t value) {
    registers_[address] = value;
}
void HikaruGpu::write_port(uint32_t, uint32_t value) {
    port_ = static_cast<uint16_t>(value);
}

// --- Registers into which games write one value; what they do is not known

void HikaruGpu::write_anything(uint32_t, uint32_t) {}

void HikaruGpu::write_picture_constant(uint32_t address, uint32_t value) {
    const uint32_t known = address == 0x1502C100 ? 9 : address == 0x1502C104 ? 6 : 0;
    if (value == known) return;
    commands_.fatal(format_text("write to %08X not known", address).c_str(), value);
}

void HikaruGpu::write_display_constant(uint32_t address, uint32_t value) {
    const bool known = address == 0x1A0A1600 ? value == 1 : value == 0x83709075 || value == 0x83709076;
    if (!known) refuse_display_write("write not known", address, value);
}

void HikaruGpu::refuse_display_write(const char* message, uint32_t address, uint32_t value) {
    fatal("eurasia: %s (%08X = %08X)", message, address, value);
}

// --- Registers that start something

void HikaruGpu::write_transfer_busy(uint32_t, uint32_t value) {
    if (bit(value, 0)) transfers_left_ = registers_[R::TransferCount];
    registers_[R::TransferBusy] = transfers_left_ != 0;
}

void HikaruGpu::write_list_control(uint32_t, uint32_t value) {
    registers_[R::ListControl] = value;
    if (value == R::list_runs)
        start_commands();
    else
        registers_[R::Busy] = 0;
}

void HikaruGpu::write_busy(uint32_t, uint32_t value) {
    registers_[R::Busy] = registers_[R::ListControl] == R::list_runs ? value : 0;
}

void HikaruGpu::write_blit(uint32_t address, uint32_t value) {
    registers_[address] = value;
    if (address == R::Blit + 12 && bit(value, 0)) blit();
}

void HikaruGpu::write_texel_order(uint32_t address, uint32_t value) {
    if (value != R::linear_texels && value != R::interleaved_texels)
        commands_.fatal("texture RAM mode not known", value);
    registers_[address] = value;
}

// --- Interrupts

bool HikaruGpu::interrupt() const {
    return (~registers_[R::InterruptMask] & registers_[R::InterruptStatus] & 0xFF) != 0;
}

void HikaruGpu::write_interrupt_mask(uint32_t address, uint32_t value) {
    registers_[address] = value;
    update_interrupts();
}

void HikaruGpu::write_interrupt_status(uint32_t address, uint32_t value) {
    registers_[address] &= value;
    update_interrupts();
}

void HikaruGpu::write_display_source(uint32_t address, uint32_t value) {
    if (value > 1) refuse_display_write("interrupt acknowledge not known", address, value);
    registers_[address] &= ~value;
    update_display_status();
}

void HikaruGpu::update_display_status() {
    uint32_t sources = 0;
    for (uint32_t i = 0; i < 4; ++i) sources |= (registers_[R::FirstSource + 4 * i] & 1) << i;
    registers_[R::DisplayStatus] = (registers_[R::DisplayStatus] & ~0xFu) | sources;
    update_interrupts();
}

void HikaruGpu::update_interrupts() {
    uint32_t& status = registers_[R::InterruptStatus];
    status &= ~uint32_t{R::Display};
    if (registers_[R::DisplayStatus] & 0xF) status |= R::Display;
}

}  // namespace ivra
