#include "machine/chips/m68020/disassembler.h"

#include "machine/chips/m68020/control.h"
#include "machine/chips/m68020/instructions.h"
#include "machine/chips/m68k/disassembly.h"

namespace ivra {

namespace {

// In a row's name, these small letters stand for operands in the word after the opcode:
//
//   r  a register
//   o  a data register
//   m  the registers of a long product
//   a  the registers of a long quotient and its remainder
//   g  the L in DIVUL and DIVSL
//   f  a bit field
//   k  a control register
//   h  the register that CAS compares with memory
//   u  the register that CAS stores
//   j  all operands of CAS2
//
// A row can have two names, separated by a bar. The second name applies if bit 11 of the word after the
// opcode is set.
class Disassembly68020 : public m68k::Disassembly {
public:
    using Disassembly::Disassembly;

protected:
    void begin(std::string_view& name) override {
        Disassembly::begin(name);
        if (name.find_first_of("romafkhj") != name.npos) extension_ = next_word();
        const size_t bar = name.find('|');
        if (bar != name.npos) name = extension_ & 0x0800 ? name.substr(bar + 1) : name.substr(0, bar);
    }

    std::string write_operand(std::string_view letters) override {
        if (letters == "b" && (opcode() & 0xFF) == 0xFF) {
            const uint32_t here = next_address();
            return hex(here + next_long());
        }
        if (letters == "r") return reg(extension_ >> 12);
        if (letters == "o") return reg(extension_ >> 12 & 7);
        const std::string low = reg(extension_ >> 12 & 7), high = reg(extension_ & 7);
        const bool is_long = extension_ & 0x0400;
        if (letters == "m") return is_long ? high + ":" + low : low;
        if (letters == "a") return is_long || high != low ? high + ":" + low : low;
        if (letters == "g") return is_long || high == low ? "" : "l";
        if (letters == "f") {
            const unsigned offset = extension_ >> 6 & 31, width = extension_ & 31;
            return (extension_ & 0x0800 ? reg(offset & 7) : std::to_string(offset)) + ":" +
                   (extension_ & 0x0020 ? reg(width & 7) : std::to_string(width != 0 ? width : 32));
        }
        if (letters == "k") {
            const m68020::ControlRegister* control = m68020::control_register(extension_);
            return control ? lower_ascii(control->name) : hex(extension_ & 0x0FFF);
        }
        if (letters == "h") return reg(extension_ & 7);
        if (letters == "u") return reg(extension_ >> 6 & 7);
        if (letters == "j") {
            const uint16_t first = extension_, second = next_word();
            return reg(first & 7) + ":" + reg(second & 7) + "," + reg(first >> 6 & 7) + ":" +
                   reg(second >> 6 & 7) + ",(" + reg(first >> 12) + "):(" + reg(second >> 12) + ")";
        }
        return Disassembly::write_operand(letters);
    }

    // In "([8,a0],d1.w*4,2)", for example, the square brackets contain the address of a pointer.
    std::string indexed(const std::string& base) override {
        const uint32_t here = next_address();
        const uint16_t extension = next_word();
        const unsigned scale = 1 << (extension >> 9 & 3);
        std::string index = "," + index_register(extension) + (scale > 1 ? "*" + std::to_string(scale) : "");
        if (!(extension & 0x0100))
            return "(" + displacement(base, here, static_cast<int8_t>(extension)) + "," + base + index + ")";

        if (extension & 0x0040) index.clear();
        const std::string shown_base = !(extension & 0x0080) ? base : base == "pc" ? "zpc" : "";
        const std::string inner = displacement(shown_base, here, next_displacement(extension >> 4 & 3)) +
                                  (shown_base.empty() ? "" : "," + shown_base);
        if ((extension & 3) == 0) return "(" + inner + index + ")";
        const std::string outer = "," + std::to_string(next_displacement(extension & 3));
        const bool index_last = extension & 4;
        return index_last ? "([" + inner + "]" + index + outer + ")"
                          : "([" + inner + index + "]" + outer + ")";
    }

private:
    int32_t next_displacement(unsigned size) {
        if (size < 2) return 0;
        return size == 2 ? static_cast<int16_t>(next_word()) : static_cast<int32_t>(next_long());
    }
};

}  // namespace

M68kText m68020_disassemble(std::span<const uint8_t> code, uint32_t address) {
    Disassembly68020 disassembly(code, address);
    return disassembly.write(m68020_instruction(disassembly.opcode()).name);
}

}  // namespace ivra
