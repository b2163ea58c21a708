// The game's ROM board: EPROMs in banks 0x10 to 0x13 and mask ROMs in 0x20 to 0x2F of the bank space.
#pragma once

#include <cstdint>
#include <span>

#include "library/game.h"

namespace ivra::hikaru {

class RomBoard {
public:
    explicit RomBoard(const Game& game);  // the game must outlive the board

    uint64_t read(uint32_t bank_address, uint32_t size) const;
    // Returns the chips' bytes from `bank_address` to the end of the bank, or to the point where the bank's
    // contents repeat. Empty if there is no chip.
    std::span<const uint8_t> bytes_from(uint32_t bank_address) const;
    bool has_socket(uint32_t bank_address) const;

    // Saves 48 bytes that describe the board, so that the state of a different board can be refused.
    template <class Visitor>
    void visit_state(Visitor& v) {
        v.range(present_, present_, present_);
        v.gap(3);
        for (Banks* banks : {&eprom_banks_, &mask_rom_banks_}) {
            v.range(banks->first, banks->first, banks->first);
            v.range(banks->last, banks->last, banks->last);
        }
        v.gap(4);
        v.range(eprom_mib_, eprom_mib_, eprom_mib_);
        v.gap(20);
    }

private:
    struct Banks {
        uint32_t first = 0, last = 0;
        bool has(uint32_t bank) const { return bank >= first && bank <= last; }
    };
    struct Place {
        std::span<const uint8_t> chips;
        size_t position = 0;
        size_t left = 0;  // bytes until the bank ends or repeats; 0 if the bank has no socket
    };
    Place place(uint32_t bank_address) const;

    uint8_t present_;
    Banks eprom_banks_, mask_rom_banks_;
    uint32_t eprom_mib_;  // each chip's size
    std::span<const uint8_t> eproms_, mask_roms_;
};

}  // namespace ivra::hikaru
