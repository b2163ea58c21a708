// Translates the master processor's program into x86-64 code. Instructions that have to be read through the
// bus are interpreted instead.
//
// The processor usually runs for only a few cycles at a time, so translated code can be entered at nearly
// every instruction. The translator is not told about stores into the program, so the code for each
// instruction first checks that the instruction's words are still the same.
#pragma once

#include <cstdint>

#include "jit/translator.h"
#include "machine/chips/c82/mp/translator_code.h"

namespace ivra {

class C82MpTranslator final : public jit::Translator<uint64_t> {
public:
    explicit C82MpTranslator(C82& chip);

    // False if the next instruction has to be interpreted.
    bool run_until(uint64_t time);

private:
    using Place = C82MpPlace;

    void write_shared() override;
    const uint8_t* write_block(const uint64_t& place, Links& links) override;
    const uint8_t* write_exit(const uint64_t& place) override;

    const uint8_t* find(uint64_t place);
    template <class Write>
    const uint8_t* write(Write write);
    static int32_t run_instruction(C82MpFrame& frame, C82MpFunction function, uint32_t word, uint32_t operand,
                                   uint32_t address, int32_t cycles_left);

    C82& chip_;
    C82::Mp& mp_;
    C82MpSharedCode shared_;
    void (*enter_)(C82MpRegisters*, const uint8_t* code, C82MpFrame*) = nullptr;
    C82MpFrame frame_;
};

}  // namespace ivra
