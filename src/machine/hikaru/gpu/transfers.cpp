// Copies that the graphics chips make by themselves. They copy textures from the SH-4s' memories, and
// rectangles within the framebuffer.
#include <algorithm>
#include <bit>
#include <cstdio>
#include <cstring>

#include "base/bytes.h"
#include "base/log.h"
#include "machine/hikaru/gpu/describe.h"
#include "machine/hikaru/gpu/gpu.h"

namespace ivra::hikaru {

using R = GpuRegisters;

// An entry in a game's table of textures to copy.
struct Gpu::Transfer {
    // These are loaded straight from the command RAM, so the order and the 32-bit size of the
    // fields are the layout of the table.
    uint32_t source, bytes, texture, bank;

    // The texture's header, as a command list would set it.
    Texhead texhead() const { return {0, texture & 0x1C3F0000, texture << 16 | (bank & 1) << 12, 0}; }
};

// Copies the next texture in the table. Called once per line.
void Gpu::run_transfer() {
    if (transfers_left_ == 0) return;
    const uint32_t address = registers_[R::TransferTable], offset = address & 0xFFFFFF;
    // The upper eight bits of the address must name the command RAM, and the whole entry of 16
    // bytes must fit before it is loaded.
    if (address >> 24 != 0x48 || offset + sizeof(Transfer) > memories_.command.size())
        commands_.fatal("texture transfer table out of the command RAM", address);
    const auto transfer = load_le<Transfer>(&memories_.command[offset]);
    const bool ready = transfer.bytes != 0;
    // An entry with a size of zero holds up the table: neither the address nor the count moves,
    // and the next call looks at the same entry again.
    if (!ready) return;
    copy_texture(transfer);

    // The table moves on even if copy_texture skipped the entry, so one bad entry does not stop
    // those after it.
    registers_[R::TransferTable] += sizeof(Transfer);
    if (--transfers_left_ != 0) return;
    // Only the last entry ends the run. The program can then see it either by polling TransferBusy
    // or through the interrupt.
    registers_[R::TransferBusy] = 0;
    registers_[R::InterruptStatus] |= R::TransfersDone;
    update_interrupts();
}

void Gpu::copy_texture(const Transfer& t) {
    const Texhead texhead = t.texhead();
    const auto text = [&] { return describe_texhead(texhead); };
    if (traces_.transfers)
        std::printf("GPU IDMA %08X %08X %08X %08X : %s\n", t.source, t.bytes, t.texture, t.bank,
                    text().c_str());
    // These are the bits of the entry that texhead() does not carry over. They are logged, and the
    // copy still goes ahead.
    if (t.texture & 0xE3C00000 || t.bank > 1)
        log_once_printf(stderr, "ERROR: GPU IDMA: unhandled bits in texture entry: %08X %08X %08X %08X\n",
                        t.source, t.bytes, t.texture, t.bank);
    if (texhead.format() == 3 || texhead.format() > 4)
        log_once_printf(stderr, "ERROR: GPU IDMA: unknown texhead format: %s\n", text().c_str());
    // Without a slot there is no place in texture memory to copy to.
    if (!texhead.has_slot()) {
        log_once_printf(stderr, "ERROR: GPU IDMA: unknown texhead slot, skipping: %s\n", text().c_str());
        return;
    }
    if (texhead.slot_x() > 0xC0 && texhead.slot_y() > 0xE0)
        log_once_printf(stderr, "ERROR: GPU IDMA: mipmap texhead slot: %s\n", text().c_str());

    // The first test drops the lowest bit of the upper byte, so both 0x40 and 0x41 select the
    // slave's memory.
    const bool from_slave = t.source >> 25 == 0x40 >> 1, from_commands = t.source >> 24 == 0x48;
    if (!from_slave && !from_commands) {
        log_once_printf(stderr, "ERROR: GPU IDMA: unknown texhead address, skipping: %s\n", text().c_str());
        return;
    }
    const std::span<const uint8_t> memory = from_slave ? memories_.slave : memories_.command;

    TexelArea level = texhead.first_level();
    // This bounds the loop when the entry asks for more bytes than its levels hold. A longest side
    // of 256 gives 9, enough for 256, 128 and so on down to 1.
    const auto most_levels = static_cast<uint32_t>(std::bit_width(std::max(level.width, level.height)));
    uint32_t copied = 0;
    for (uint32_t levels = 0; copied < t.bytes && levels < most_levels; ++levels) {
        if (!level.is_in_bank()) {
            log_once_printf(stderr, "ERROR: GPU IDMA: out-of-bounds transfer: %s\n", text().c_str());
            break;
        }
        const uint32_t bytes = level.width * level.height * 2;
        // Removes the upper address bits. The mask works as a remainder only while the size of the
        // memory is a power of two.
        const size_t from = (t.source + copied) & (memory.size() - 1);
        if (from + bytes > memory.size())
            commands_.fatal("texture transfer past the end of its memory", t.source + copied);
        textures_.write(level, memory.subspan(from, bytes));
        copied += bytes;
        level = level.next_level();
    }
    // Levels are copied whole, so the sum can pass the requested size. A request for 8000 bytes of
    // a 64 by 64 level copies 8192 and is logged here.
    if (copied != t.bytes)
        log_once_printf(stderr, "ERROR: GPU IDMA: requested vs. copied sizes mismatch: %u vs %u\n", t.bytes,
                        copied);
}

// Copies a rectangle of 16-bit pixels, from left to right and from top to bottom. If source and target
// overlap, this may overwrite source pixels before they are copied.
void Gpu::blit() {
    const uint32_t from = registers_[R::Blit], to = registers_[R::Blit + 4], size = registers_[R::Blit + 8];
    // A position has x in bits 0 to 10 and y in bits 11 to 21, counted in pixels: 0x1803 is x = 3,
    // y = 3.
    const uint32_t from_x = bits(from, 0, 11), from_y = bits(from, 11, 11);
    const uint32_t to_x = bits(to, 0, 11), to_y = bits(to, 11, 11);
    const uint32_t width = size & 0xFFFF, height = size >> 16;
    if (traces_.blits)
        std::printf("GPU DMA: [%08X %08X %08X %08X] { %u %u } --> { %u %u }, %ux%u\n", from, to, size,
                    registers_[R::Blit + 12], from_x, from_y, to_x, to_y, width, height);

    const auto pixel = [&](uint32_t x, uint32_t y) {
        // The two pixels of each 32-bit word are stored in swapped order, so x = 0 is at byte 2
        // and x = 1 at byte 0.
        const size_t offset = y * Memories::framebuffer_row + (x ^ 1) * 2;
        // Every pixel is checked as it is reached, so the pixels before a bad one have already
        // been copied.
        if (offset + 2 > memories_.framebuffer.size())
            refuse_display_write("blit out of the framebuffer RAM", from, to);
        return &memories_.framebuffer[offset];
    };
    for (uint32_t y = 0; y < height; ++y) {
        for (uint32_t x = 0; x < width; ++x)
            std::memcpy(pixel(to_x + x, to_y + y), pixel(from_x + x, from_y + y), 2);
    }
    // The copy is complete by now, so bit 0 is cleared at once. The other bits of Busy are kept.
    registers_[R::Busy] &= ~1u;
}

}  // namespace ivra::hikaru
