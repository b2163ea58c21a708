// The registers of an SH-4. Their order matters, because some code accesses them as an array of 70 words.
#pragma once

#include <array>
#include <cstdint>

namespace ivra {

struct Sh4Registers {
    std::array<uint32_t, 16> r;  // R0 to R7 belong to the current bank
    uint32_t pc;                 // address of the current instruction, even in a delay slot
    uint32_t pr, gbr, vbr, dbr, mach, macl, spc, ssr, sgr;
    uint32_t sr;  // without T
    uint32_t t;   // 0 or 1
    uint32_t fpul, fpscr;
    std::array<uint32_t, 16> fr;   // floats as bits; FRn holds the upper half of DRn
    std::array<uint32_t, 8> bank;  // R0 to R7 of the other bank
    std::array<uint32_t, 16> xf;   // the other FPU bank

    uint32_t status() const { return sr | t; }
    bool operator==(const Sh4Registers&) const = default;
};
static_assert(sizeof(Sh4Registers) == 70 * 4);

namespace sh4 {
// SR
inline constexpr uint32_t sr_md = 1u << 30, sr_rb = 1u << 29, sr_bl = 1u << 28, sr_fd = 1u << 15;
inline constexpr uint32_t sr_m = 1u << 9, sr_q = 1u << 8, sr_imask = 0xF0, sr_s = 1u << 1;
inline constexpr uint32_t sr_kept = sr_md | sr_rb | sr_bl | sr_fd | sr_m | sr_q | sr_imask | sr_s;
// FPSCR
inline constexpr uint32_t fpscr_fr = 1u << 21, fpscr_sz = 1u << 20, fpscr_pr = 1u << 19;
inline constexpr uint32_t fpscr_kept = 0x003FFFFF;
}  // namespace sh4

}  // namespace ivra
