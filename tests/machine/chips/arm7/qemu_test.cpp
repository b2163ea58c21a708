// Runs the same random program on the emulated ARM7 and on qemu. The program records all registers and flags
// after every instruction, and the test compares these records.
#include <elf.h>
#include <gtest/gtest.h>
#include <sys/stat.h>
#include <unistd.h>

#include <array>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <random>
#include <vector>

#include "base/shell.h"
#include "machine/chips/arm7/arm7_machine.h"
#include "machine/chips/arm7/disassembler.h"
#include "machine/chips/arm7/random_instructions.h"

namespace ivra {
namespace {

// Addresses in memory.
constexpr uint32_t code = 0x10000, data = 0x100000, records = 0x200000, memory_bytes = 0x400000;

struct Record {
    std::array<uint32_t, 14> r;  // R0 to R12, R14
    uint32_t flags;
};

struct Program {
    std::vector<uint32_t> words;
    std::vector<uint32_t> tested;  // indices into `words`
};

Program random_program(std::mt19937& random) {
    const auto below = [&](uint32_t limit) { return static_cast<uint32_t>(random()) % limit; };
    const std::vector<Arm7Pattern> patterns = arm7_patterns();
    Program program{{0xE3A0D602, 0xE3A08601, 0xE8985CFF},
                    {}};  // mov sp, #records; mov r8, #data; ldmia r8, {r0-r7, r10-r12, lr}
    const auto add = [&](std::initializer_list<uint32_t> more) {
        program.words.insert(program.words.end(), more);
    };
    for (unsigned i = 0; i < 16000; ++i) {
        add({0xE3A08601,                    // mov r8, #data
             0xE2888A01 + below(30),        // add r8, r8, #(0x1000 to 0x1E000)
             0xE3A09E00 | below(16) * 2});  // mov r9, #(0 to 480)
        program.tested.push_back(static_cast<uint32_t>(program.words.size()));
        add({arm7_random_word(patterns[below(static_cast<uint32_t>(patterns.size()))], random),
             0xE2200001,    // eor r0, r0, #1
             0xE8AD5FFF,    // stmia sp!, {r0-r12, lr}
             0xE10FE000,    // mrs lr, cpsr
             0xE20EE20F,    // and lr, lr, #0xf0000000
             0xE48DE004});  // str lr, [sp], #4
    }
    add({0xE3A07004, 0xE3A00001, 0xE3A01602, 0xE04D2001, 0xEF000000,  // write(1, records, sp - records)
         0xE3A07001, 0xE3A00000, 0xEF000000});                        // exit(0)
    return program;
}

std::vector<Record> run_on_qemu(std::span<const uint8_t> memory, size_t count) {
    constexpr uint32_t offset = 0x1000;
    Elf32_Ehdr header{};
    std::memcpy(header.e_ident, ELFMAG "\1\1\1", 7);
    header.e_type = ET_EXEC;
    header.e_machine = EM_ARM;
    header.e_version = EV_CURRENT;
    header.e_entry = code;
    header.e_phoff = header.e_ehsize = sizeof header;
    header.e_flags = EF_ARM_EABI_VER5;
    header.e_phentsize = sizeof(Elf32_Phdr);
    header.e_phnum = 1;
    const Elf32_Phdr part{
        PT_LOAD, offset, code, code, records - code, memory_bytes - code, PF_R | PF_W | PF_X, offset};
    std::vector<char> file(offset);
    std::memcpy(&file[0], &header, sizeof header);
    std::memcpy(&file[sizeof header], &part, sizeof part);
    file.insert(file.end(), &memory[code], &memory[records]);

    const TemporaryFolder folder;
    const std::string path = folder.write("program", {file.data(), file.size()});
    chmod(path.c_str(), 0700);
    std::vector<Record> output(count);
    std::FILE* pipe = popen(("qemu-arm -cpu sa1110 " + shell_word(path)).c_str(), "r");
    output.resize(std::fread(output.data(), sizeof(Record), count, pipe));
    pclose(pipe);
    return output;
}

TEST(Arm7AndQemu, ComputeTheSame) {
    if (std::system("qemu-arm --version > /dev/null 2>&1") != 0) GTEST_SKIP() << "qemu-arm is not installed";

    std::mt19937 random(11);
    const Program program = random_program(random);
    std::vector<uint8_t> memory(memory_bytes);
    std::memcpy(&memory[code], program.words.data(), program.words.size() * 4);
    for (uint32_t address = data; address < records; address += 4)
        store_le<uint32_t>(&memory[address], static_cast<uint32_t>(random()));
    store_le<uint32_t>(&memory[8], 0xEAFFFFFE);  // software interrupts stop here
    const std::vector<Record> expected = run_on_qemu(memory, program.tested.size());
    ASSERT_EQ(expected.size(), program.tested.size());

    Arm7Machine machine;
    machine.core.map_ram(memory, memory_bytes);
    machine.core.set_cpsr(arm7::user);
    machine.core.regs.jump(code);
    machine.core.run(static_cast<uint32_t>(program.words.size()) * 20);
    for (size_t i = 0; i < expected.size(); ++i) {
        const auto found = load_le<Record>(&memory[records + i * sizeof(Record)]);
        const uint32_t word = program.words[program.tested[i]];
        ASSERT_EQ(found.r, expected[i].r)
            << i << ": " << arm7_disassemble(word, code + program.tested[i] * 4);
        ASSERT_EQ(found.flags, expected[i].flags) << i << ": " << arm7_disassemble(word, 0);
    }
}

}  // namespace
}  // namespace ivra
