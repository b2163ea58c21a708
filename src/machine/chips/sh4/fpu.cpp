/*
 * Executes the floating-point instructions of the SH-4 on the registers in `core.regs`. Each
 * instruction function gets the core and a decoded op, whose `n` and `m` select registers, and
 * returns the flow that its caller must act on. Two FPSCR bits are read again at each use: PR
 * chooses between floats and doubles for arithmetic, SZ between one register and a pair for moves.
 * Writes to FPSCR go through one helper, because the two register banks have to change places
 * together with its FR bit. Sums of products are left to `product_sums()`, and memory accesses to
 * the core.
 */
#include "machine/chips/sh4/fpu.h"

#include <emmintrin.h>

#include <algorithm>
#include <bit>
#include <cstring>

#include "machine/chips/sh4/fpu_arithmetic.h"
#include "machine/chips/sh4/fsca_table.h"
#include "machine/chips/sh4/sh4.h"

namespace ivra::sh4 {

namespace {

bool double_precision(const Sh4Core& core) {
    return core.regs.fpscr & fpscr_pr;
}
bool moves_pairs(const Sh4Core& core) {
    return core.regs.fpscr & fpscr_sz;
}

void check_enabled(const Sh4Core& core) {
    if (core.regs.sr & sr_fd) core.fatal("FPU instruction with the FPU disabled", core.regs.pc);
}
// For instructions that stop the emulation in double precision. FIPR, FTRV, FSCA and FSRRA don't
// call this: they leave the registers as they are when PR is set.
void check_single(const Sh4Core& core, const char* message) {
    if (double_precision(core)) core.fatal(message, core.regs.pc);
}

// --- FRn as a float, and DRn as a double. The even register holds the upper half of DRn.

template <class T>
T get(const Sh4Core& core, unsigned n);
template <>
float get(const Sh4Core& core, unsigned n) {
    return std::bit_cast<float>(core.regs.fr[n]);
}
template <>
double get(const Sh4Core& core, unsigned n) {
    // Masking lets an even or odd `n` name the same pair. For 1.0 in DR2, FR2 is 0x3FF00000 and
    // FR3 is 0. The upper half must be widened before the shift, since shifting a 32-bit value by
    // 32 is undefined.
    return std::bit_cast<double>(uint64_t{core.regs.fr[n & ~1u]} << 32 | core.regs.fr[n | 1]);
}

// The type of `value` decides how much is written: a float fills one register, a double two. So a
// literal needs its `f` suffix, or the neighbouring register is overwritten too.
void set(Sh4Core& core, unsigned n, float value) {
    core.regs.fr[n] = std::bit_cast<uint32_t>(value);
}
void set(Sh4Core& core, unsigned n, double value) {
    const auto bits = std::bit_cast<uint64_t>(value);
    core.regs.fr[n & ~1u] = static_cast<uint32_t>(bits >> 32);
    core.regs.fr[n | 1] = static_cast<uint32_t>(bits);
}

// --- Arithmetic. Never swap `a` and `b`: if they are both NaNs, the result must be `a`.

float add(float a, float b) {
    // If both operands are NaNs, ADDSS returns the first one. A plain `a + b` would leave the
    // order of the operands to the compiler.
    return _mm_cvtss_f32(_mm_add_ss(_mm_set_ss(a), _mm_set_ss(b)));
}
double add(double a, double b) {
    return _mm_cvtsd_f64(_mm_add_sd(_mm_set_sd(a), _mm_set_sd(b)));
}
float multiply(float a, float b) {
    return _mm_cvtss_f32(_mm_mul_ss(_mm_set_ss(a), _mm_set_ss(b)));
}
double multiply(double a, double b) {
    return _mm_cvtsd_f64(_mm_mul_sd(_mm_set_sd(a), _mm_set_sd(b)));
}
float square_root(float a) {
    return _mm_cvtss_f32(_mm_sqrt_ss(_mm_set_ss(a)));
}
double square_root(double a) {
    // The root is taken of the second operand. The first only supplies the upper half of the
    // vector, which is dropped.
    return _mm_cvtsd_f64(_mm_sqrt_sd(_mm_set_sd(a), _mm_set_sd(a)));
}
// For numbers that don't fit, FTRC returns 0x80000000, and the host's instruction does the same.
uint32_t truncate(float a) {
    // Rounds toward zero whatever the host's rounding mode is: -1.75 becomes 0xFFFFFFFF, which is
    // -1.
    return static_cast<uint32_t>(_mm_cvttss_si32(_mm_set_ss(a)));
}
uint32_t truncate(double a) {
    return static_cast<uint32_t>(_mm_cvttsd_si32(_mm_set_sd(a)));
}

// Calls `function` with doubles if FPSCR.PR is set, and with floats otherwise.
template <class Function>
Sh4Flow with_n(Sh4Core& core, const Sh4Op& op, Function function) {
    // The callers pass generic lambdas, so the type chosen here also picks the overloads of `set`,
    // `truncate` and `square_root` inside them.
    if (double_precision(core))
        function(get<double>(core, op.n));
    else
        function(get<float>(core, op.n));
    return Sh4Flow::Next;
}
template <class Function>
Sh4Flow with_n_and_m(Sh4Core& core, const Sh4Op& op, Function function) {
    if (double_precision(core))
        function(get<double>(core, op.n), get<double>(core, op.m));
    else
        function(get<float>(core, op.n), get<float>(core, op.m));
    return Sh4Flow::Next;
}

}  // namespace

// --- FPUL and FPSCR

namespace {

void set_fpscr(Sh4Core& core, uint32_t value) {
    value &= fpscr_kept;
    // `regs.fr` is always the active bank, so other code needn't look at the FR bit. The swap must
    // happen only if the bit changes: writing the same value twice must not swap twice. The old
    // FPSCR is needed for this, so it is replaced afterwards.
    if ((core.regs.fpscr ^ value) & fpscr_fr) std::swap(core.regs.fr, core.regs.xf);
    core.regs.fpscr = value;
    if (value & fpscr_sz && value & fpscr_pr) core.fatal("FPSCR with SZ and PR both set", value);
}

// Reads at the old address and then increments, while `push` decrements first. With Rn = 0x1000,
// `push` stores at 0x0FFC, and a `pop` from there brings Rn back to 0x1000.
Sh4Core::Loaded<uint32_t> pop(Sh4Core& core, const Sh4Op& op) {
    const auto loaded = core.load<uint32_t>(core.regs.r[op.n]);
    core.regs.r[op.n] += 4;
    return loaded;
}
Sh4Flow push(Sh4Core& core, const Sh4Op& op, uint32_t value) {
    core.regs.r[op.n] -= 4;
    return core.store<uint32_t>(core.regs.r[op.n], value);
}

}  // namespace

Sh4Flow lds_fpul(Sh4Core& core, const Sh4Op& op) {
    check_enabled(core);
    core.regs.fpul = core.regs.r[op.n];
    return Sh4Flow::Next;
}
Sh4Flow ldsl_fpul(Sh4Core& core, const Sh4Op& op) {
    check_enabled(core);
    const auto [value, flow] = pop(core, op);
    core.regs.fpul = value;
    return flow;
}
Sh4Flow sts_fpul(Sh4Core& core, const Sh4Op& op) {
    check_enabled(core);
    core.regs.r[op.n] = core.regs.fpul;
    return Sh4Flow::Next;
}
Sh4Flow stsl_fpul(Sh4Core& core, const Sh4Op& op) {
    check_enabled(core);
    return push(core, op, core.regs.fpul);
}

Sh4Flow lds_fpscr(Sh4Core& core, const Sh4Op& op) {
    check_enabled(core);
    set_fpscr(core, core.regs.r[op.n]);
    return Sh4Flow::Stop;
}
Sh4Flow ldsl_fpscr(Sh4Core& core, const Sh4Op& op) {
    check_enabled(core);
    set_fpscr(core, pop(core, op).value);
    return Sh4Flow::Stop;
}
Sh4Flow sts_fpscr(Sh4Core& core, const Sh4Op& op) {
    check_enabled(core);
    core.regs.r[op.n] = core.regs.fpscr;
    return Sh4Flow::Next;
}
Sh4Flow stsl_fpscr(Sh4Core& core, const Sh4Op& op) {
    check_enabled(core);
    return push(core, op, core.regs.fpscr);
}

Sh4Flow fschg(Sh4Core& core, const Sh4Op&) {
    set_fpscr(core, core.regs.fpscr ^ fpscr_sz);
    return Sh4Flow::Next;
}
Sh4Flow frchg(Sh4Core& core, const Sh4Op&) {
    // Flipping the bit directly in FPSCR would leave the banks unswapped.
    set_fpscr(core, core.regs.fpscr ^ fpscr_fr);
    return Sh4Flow::Next;
}

// --- One register

Sh4Flow fsts(Sh4Core& core, const Sh4Op& op) {
    // FPUL is just 32 bits without a type. FSTS and FLDS copy them unchanged, while FLOAT and FTRC
    // convert between an integer and a floating-point number.
    core.regs.fr[op.n] = core.regs.fpul;
    return Sh4Flow::Next;
}
Sh4Flow flds(Sh4Core& core, const Sh4Op& op) {
    core.regs.fpul = core.regs.fr[op.n];
    return Sh4Flow::Next;
}

Sh4Flow float_fpul(Sh4Core& core, const Sh4Op& op) {
    // The integer is signed: 0xFFFFFFFF becomes -1.0. A double holds each such integer exactly,
    // but a float may have to round above 2^24.
    const auto value = static_cast<int32_t>(core.regs.fpul);
    if (double_precision(core))
        set(core, op.n, static_cast<double>(value));
    else
        set(core, op.n, static_cast<float>(value));
    return Sh4Flow::Next;
}
Sh4Flow ftrc(Sh4Core& core, const Sh4Op& op) {
    return with_n(core, op, [&](auto n) { core.regs.fpul = truncate(n); });
}

// FNEG and FABS also work in double precision, because the even register holds the sign of DRn.
Sh4Flow fneg(Sh4Core& core, const Sh4Op& op) {
    core.regs.fr[op.n] ^= 0x80000000;
    return Sh4Flow::Next;
}
Sh4Flow fabs(Sh4Core& core, const Sh4Op& op) {
    core.regs.fr[op.n] &= 0x7FFFFFFF;
    return Sh4Flow::Next;
}

Sh4Flow fsqrt(Sh4Core& core, const Sh4Op& op) {
    check_enabled(core);
    return with_n(core, op, [&](auto n) { set(core, op.n, square_root(n)); });
}
Sh4Flow fsrra(Sh4Core& core, const Sh4Op& op) {
    const float n = get<float>(core, op.n);
    // For 4.0 the result is 0.5. A negative number leaves the register unchanged. The test is `!(n
    // < 0)` rather than `n >= 0` so that a NaN also gets through and gives a NaN. -0 gets through
    // too and gives minus infinity.
    if (!double_precision(core) && !(n < 0)) set(core, op.n, 1 / square_root(n));
    return Sh4Flow::Next;
}

Sh4Flow fldi0(Sh4Core& core, const Sh4Op& op) {
    check_single(core, "FLDI0 in double precision");
    set(core, op.n, 0.0f);
    return Sh4Flow::Next;
}
Sh4Flow fldi1(Sh4Core& core, const Sh4Op& op) {
    check_single(core, "FLDI1 in double precision");
    set(core, op.n, 1.0f);
    return Sh4Flow::Next;
}

// Here FPUL holds the bits of a float, not an integer: 0x3F800000 is 1.0, so FRn becomes
// 0x3FF00000 and the register after it 0.
Sh4Flow fcnvsd(Sh4Core& core, const Sh4Op& op) {
    set(core, op.n, double{std::bit_cast<float>(core.regs.fpul)});
    return Sh4Flow::Next;
}
Sh4Flow fcnvds(Sh4Core& core, const Sh4Op& op) {
    core.regs.fpul = std::bit_cast<uint32_t>(static_cast<float>(get<double>(core, op.n)));
    return Sh4Flow::Next;
}

// --- Two registers

Sh4Flow fadd(Sh4Core& core, const Sh4Op& op) {
    return with_n_and_m(core, op, [&](auto n, auto m) { set(core, op.n, add(n, m)); });
}
Sh4Flow fsub(Sh4Core& core, const Sh4Op& op) {
    // Unlike in a sum, the operands of a subtraction can't trade places, so the plain operator is
    // enough. The same goes for FDIV.
    return with_n_and_m(core, op, [&](auto n, auto m) { set(core, op.n, n - m); });
}
Sh4Flow fmul(Sh4Core& core, const Sh4Op& op) {
    return with_n_and_m(core, op, [&](auto n, auto m) { set(core, op.n, multiply(n, m)); });
}
Sh4Flow fdiv(Sh4Core& core, const Sh4Op& op) {
    return with_n_and_m(core, op, [&](auto n, auto m) { set(core, op.n, n / m); });
}
Sh4Flow fcmp_eq(Sh4Core& core, const Sh4Op& op) {
    // Comparisons with a NaN are false, so T becomes 0 here and in FCMP/GT.
    return with_n_and_m(core, op, [&](auto n, auto m) { core.regs.t = n == m; });
}
Sh4Flow fcmp_gt(Sh4Core& core, const Sh4Op& op) {
    return with_n_and_m(core, op, [&](auto n, auto m) { core.regs.t = n > m; });
}

// Computes FR0 * FRm + FRn, with FRn as the accumulator: 2 * 3 + 1 gives 7. The order of the
// arguments also decides which NaN is returned if there are several.
Sh4Flow fmac(Sh4Core& core, const Sh4Op& op) {
    check_single(core, "FMAC in double precision");
    set(core, op.n, product_sums().fmac(get<float>(core, 0), get<float>(core, op.m), get<float>(core, op.n)));
    return Sh4Flow::Next;
}

// --- Vectors

Sh4Flow fipr(Sh4Core& core, const Sh4Op& op) {
    // `op.n` and `op.m` are the first of four registers each, so they can be at most 12. The dot
    // product replaces the last element of the first vector: (1, 2, 3, 4) in FR4 to FR7 and four
    // ones in FR8 to FR11 put 10 into FR7.
    check_enabled(core);
    if (double_precision(core)) return Sh4Flow::Next;
    Vector x, y;
    std::memcpy(&x, &core.regs.fr[op.n], sizeof x);
    std::memcpy(&y, &core.regs.fr[op.m], sizeof y);
    set(core, op.n + 3u, product_sums().fipr(x, y));
    return Sh4Flow::Next;
}

Sh4Flow ftrv(Sh4Core& core, const Sh4Op& op) {
    check_enabled(core);
    if (double_precision(core)) return Sh4Flow::Next;
    Vector vector;
    std::memcpy(&vector, &core.regs.fr[op.n], sizeof vector);
    // The matrix is the inactive bank, with XF0 to XF3 as its first column. If it is the identity
    // except for a last column of (10, 20, 30, 1), the vector (1, 2, 3, 1) becomes (11, 22, 33,
    // 1).
    product_sums().ftrv(vector, std::bit_cast<Matrix>(core.regs.xf));
    std::memcpy(&core.regs.fr[op.n], &vector, sizeof vector);
    return Sh4Flow::Next;
}

Sh4Flow fsca(Sh4Core& core, const Sh4Op& op) {
    if (double_precision(core)) return Sh4Flow::Next;
    // The mask drops whole turns, so 0x14000 is the same quarter turn as 0x4000. It also keeps the
    // index inside the table.
    const auto [sine, cosine] = sh4_fsca_table()[core.regs.fpul & 0xFFFF];
    set(core, op.n, sine);
    set(core, op.n + 1u, cosine);
    return Sh4Flow::Next;
}

// --- Moves. If FPSCR.SZ is set, they move pairs of registers. In memory, the even register comes first.

namespace {

// An odd register number means a pair of the other bank.
uint32_t* pair(Sh4Core& core, unsigned n) {
    // With `n` = 4 this is FR4 and FR5, with `n` = 5 it is XF4 and XF5.
    return &(n & 1 ? core.regs.xf : core.regs.fr)[n & ~1u];
}

uint32_t move_size(const Sh4Core& core) {
    return moves_pairs(core) ? 8 : 4;
}

Sh4Flow load(Sh4Core& core, unsigned n, uint32_t address) {
    if (!moves_pairs(core)) {
        const auto [value, flow] = core.load<uint32_t>(address);
        core.regs.fr[n] = value;
        return flow;
    }
    const auto [value, flow] = core.load<uint64_t>(address);
    // The low half of `value` is the word at the lower address. On a little-endian host, `memcpy`
    // puts it into the even register.
    std::memcpy(pair(core, n), &value, sizeof value);
    return flow;
}

Sh4Flow store(Sh4Core& core, unsigned m, uint32_t address) {
    if (!moves_pairs(core)) return core.store<uint32_t>(address, core.regs.fr[m]);
    // The even register becomes the low half, and thus the first word in memory. For 1.0 in DR2,
    // the stored value is 0x000000003FF00000, so the halves are in the opposite order to that of
    // `get<double>`.
    return core.store<uint64_t>(address, load_le<uint64_t>(pair(core, m)));
}

}  // namespace

// With SZ set, each operand picks its own bank, so pairs can cross between banks: `m` = 2 and `n`
// = 1 copy FR2 and FR3 to XF0 and XF1.
Sh4Flow fmov(Sh4Core& core, const Sh4Op& op) {
    if (moves_pairs(core))
        std::copy_n(pair(core, op.m), 2, pair(core, op.n));
    else
        core.regs.fr[op.n] = core.regs.fr[op.m];
    return Sh4Flow::Next;
}

Sh4Flow fmov_load(Sh4Core& core, const Sh4Op& op) {
    return load(core, op.n, core.regs.r[op.m]);
}
Sh4Flow fmov_load_inc(Sh4Core& core, const Sh4Op& op) {
    const Sh4Flow flow = load(core, op.n, core.regs.r[op.m]);
    core.regs.r[op.m] += move_size(core);
    return flow;
}
Sh4Flow fmov_load_r0(Sh4Core& core, const Sh4Op& op) {
    // The sum wraps at 32 bits, so R0 can hold a negative offset: 0xFFFFFFFC means -4.
    return load(core, op.n, core.regs.r[0] + core.regs.r[op.m]);
}

Sh4Flow fmov_store(Sh4Core& core, const Sh4Op& op) {
    return store(core, op.m, core.regs.r[op.n]);
}
Sh4Flow fmov_store_dec(Sh4Core& core, const Sh4Op& op) {
    // The store has to use the reduced address. With SZ set and Rn = 0x100, the pair goes to 0xF8,
    // where FMOV @Rm+ can read it back.
    core.regs.r[op.n] -= move_size(core);
    return store(core, op.m, core.regs.r[op.n]);
}
Sh4Flow fmov_store_r0(Sh4Core& core, const Sh4Op& op) {
    return store(core, op.m, core.regs.r[0] + core.regs.r[op.n]);
}

}  // namespace ivra::sh4
