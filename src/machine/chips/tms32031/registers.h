// The registers of a TMS32031 by their numbers, and the bits of its status.
#pragma once

#include <array>
#include <cstdint>

#include "machine/chips/tms32031/float_format.h"

namespace ivra {

namespace tms32031 {
inline constexpr unsigned reg_ar0 = 8;  // after R0 to R7
inline constexpr unsigned reg_dp = 16, reg_ir0 = 17, reg_ir1 = 18, reg_bk = 19, reg_sp = 20;
inline constexpr unsigned reg_st = 21, reg_ie = 22, reg_if = 23, reg_iof = 24;
inline constexpr unsigned reg_rs = 25, reg_re = 26, reg_rc = 27;

inline constexpr uint32_t flag_c = 1 << 0, flag_v = 1 << 1, flag_z = 1 << 2, flag_n = 1 << 3;
inline constexpr uint32_t flag_uf = 1 << 4;                     // a float underflowed
inline constexpr uint32_t flag_lv = 1 << 5, flag_luf = 1 << 6;  // sticky copies of V and UF
inline constexpr uint32_t status_saturate = 1 << 7;             // integers saturate on overflow
inline constexpr uint32_t status_repeat = 1 << 8;               // repeats the code from RS to RE
inline constexpr uint32_t status_interrupts = 1 << 13;
}  // namespace tms32031

struct Tms32031Registers {
    std::array<uint32_t, 32> r;       // R0 to R7 hold integers or mantissas
    std::array<int32_t, 8> exponent;  // the exponents of R0 to R7
    uint32_t pc;                      // 24 bits

    uint32_t& status() { return r[tms32031::reg_st]; }

    TmsFloat real(unsigned number) const { return {r[number], exponent[number]}; }
    void set_real(unsigned number, TmsFloat value) {
        r[number] = value.mantissa;
        exponent[number] = value.exponent;
    }
};

}  // namespace ivra
