/*
 * Formats each event as one line of text that begins with the address of the current instruction.
 */
#include "machine/chips/arm7/watcher.h"

#include "machine/chips/arm7/arm7.h"

namespace ivra {

uint32_t Arm7Trace::instruction() const {
    // R15 is two instructions ahead: 0x100C while 0x1004 executes.
    return arm_.regs.r[15] - 8;
}

void Arm7Trace::access(char kind, uint32_t address, unsigned bytes, uint32_t value) {
    std::fprintf(file_, "arm7 %08x %c %08x %u %0*x\n", instruction(), kind, address, bytes,
                 static_cast<int>(bytes * 2), value);
}

void Arm7Trace::notice(const char* message, uint32_t value) {
    std::fprintf(file_, "arm7 %08x # %s %08x\n", instruction(), message, value);
}

}  // namespace ivra
