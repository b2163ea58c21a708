// The FPU's instructions, one function for each row of the instruction table.
#pragma once

#include "machine/chips/sh4/instruction.h"

namespace ivra::sh4 {

using Execute = Sh4Flow(Sh4Core&, const Sh4Op&);

Execute lds_fpul, ldsl_fpul, sts_fpul, stsl_fpul;
// LDS may change the mode of the FPU, and translated code only works for one mode. So the LDS functions
// return Stop, which makes translated code check the mode.
Execute lds_fpscr, ldsl_fpscr, sts_fpscr, stsl_fpscr;
Execute fschg, frchg;
Execute fsts, flds, float_fpul, ftrc, fneg, fabs, fsqrt, fsrra, fldi0, fldi1, fcnvsd, fcnvds;
Execute fipr, fsca, ftrv;
Execute fadd, fsub, fmul, fdiv, fcmp_eq, fcmp_gt, fmac;
Execute fmov;                                       // FRm,FRn
Execute fmov_load, fmov_load_inc, fmov_load_r0;     // @Rm  @Rm+  @(R0,Rm)
Execute fmov_store, fmov_store_dec, fmov_store_r0;  // @Rn  @-Rn  @(R0,Rn)

}  // namespace ivra::sh4
