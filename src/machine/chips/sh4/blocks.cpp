/*
 * Decodes runs of SH-4 instructions into large shared buffers and files each block under its start
 * address. Lookup goes through a page table in which unused entries lead to a shared empty page
 * and an empty block, so it needs no null checks. Callers must check full() before add(), which
 * doesn't check for space itself, and clear() invalidates every block handed out.
 */
#include "machine/chips/sh4/blocks.h"

#include <algorithm>

#include "base/bytes.h"

namespace ivra {

namespace {

constexpr size_t ops_capacity = 1 << 20;
constexpr size_t code_capacity = ops_capacity * 2;
constexpr size_t page_count = 1 << 20;

}  // namespace

Sh4Blocks::Sh4Blocks()
    : pages_(page_count, &empty_page_),
      ops_(std::make_unique_for_overwrite<Sh4Op[]>(ops_capacity)),
      code_(std::make_unique_for_overwrite<uint8_t[]>(code_capacity)) {
    empty_page_.fill(&nowhere_);
}

Sh4Block* Sh4Blocks::add(uint32_t pc, std::span<const uint8_t> code, size_t most) {
    const auto instructions = sh4_instructions();
    Sh4Op* const ops = &ops_[ops_used_];
    const auto decode = [&](size_t i) {
        ops[i] = sh4_decode(load_le<uint16_t>(&code[2 * i]), pc + 2 * static_cast<uint32_t>(i));
        return instructions[ops[i].row].kind;
    };
    most = std::min({most, most_instructions, code.size() / 2});
    size_t count = 0;
    Sh4Kind last;
    // One instruction is decoded before the limit is tested, so `code` must hold at least 2 bytes.
    do {
        last = decode(count++);
    } while (count < most && last != Sh4Kind::Jump && last != Sh4Kind::EndsBlock);

    size_t decoded = count;
    if (sh4_has_slot(last)) {
        // The delay slot lies beyond `code`, so the block stops before the instruction that needs
        // it.
        if (2 * count == code.size()) {
            if (--count == 0) return nullptr;
        } else {
            decode(decoded++);
        }
    }

    code = code.first(2 * decoded);
    std::ranges::copy(code, &code_[code_used_]);
    blocks_.push_back({.start = pc,
                       .count = static_cast<uint32_t>(count),
                       .ops = ops,
                       .code = code,
                       .decoded = &code_[code_used_]});
    ops_used_ += decoded;
    code_used_ += code.size();

    Page*& page = pages_[pc >> 12];
    if (page == &empty_page_) {
        // The new page starts as a copy of the empty one, so its other entries still lead to the
        // empty block.
        page = used_pages_.emplace_back(pc >> 12, std::make_unique<Page>(empty_page_)).second.get();
    }
    return (*page)[pc >> 1 & 0x7FF] = &blocks_.back();
}

bool Sh4Blocks::full() const {
    // One add() needs at most 64 instructions and a delay slot. The code buffer has 2 bytes per op
    // and can't fill up first.
    return ops_used_ + most_instructions + 1 > ops_capacity;
}

void Sh4Blocks::clear() {
    for (const auto& [number, page] : used_pages_) pages_[number] = &empty_page_;
    used_pages_.clear();
    blocks_.clear();
    ops_used_ = code_used_ = 0;
}

}  // namespace ivra
