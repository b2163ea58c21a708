/*
 * Logs unknown accesses, and traces the host's accesses and a limited number of Z80 instructions.
 */
#include "base/log.h"
#include "machine/chips/mie/mie.h"

namespace ivra {

void Mie::report(unsigned oddity, char kind, const char* what, uint16_t address, uint8_t value) {
    if (reported_.test(oddity)) return;
    reported_.set(oddity);
    log_once_printf(stderr, "%s: unknown %c %s %04x pc %04x value %02x\n",
                    has_large_rom() ? "i/o board" : "mie", kind, what, address, z80_.regs.pc, value);
}

void Mie::set_trace(std::FILE* file, uint32_t instructions, uint16_t start) {
    trace_ = file;
    trace_left_ = instructions;
    trace_start_ = start;
    trace_waits_ = true;
}

void Mie::trace_instruction() {
    if (trace_waits_ && z80_.regs.pc == trace_start_) {
        trace_waits_ = false;
        z80_.trace = trace_;
    }
    // The count is tested before it drops. With 2, the calls see 2, 1 and 0, and the third ends
    // the trace. The wrapped count does no harm, because set_trace() sets it again.
    if (z80_.trace && trace_left_-- == 0) z80_.trace = nullptr;
}

void Mie::trace_host_access(char kind, uint16_t address, uint8_t value) {
    if (trace_) std::fprintf(trace_, "host 0000 %c %04x 1 %02x\n", kind, address, value);
}

}  // namespace ivra
