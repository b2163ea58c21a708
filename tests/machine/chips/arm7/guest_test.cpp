/*
 * Runs compiled programs on the emulated ARM7 board and requires the results that qemu-arm gives
 * for them. Three of these programs then run once for each choice of GuestOptions, which may
 * change the speed of emulation but not the exit status, cycles or instruction count. The last
 * test needs no compiler: it writes a minimal ELF file by hand and checks what Guest::load
 * accepts.
 */
#include <tuple>

#include "base/temporary_folder.h"
#include "tools/guest/arm7.h"
#include "tools/guest/comparison.h"

namespace ivra {
namespace {

TEST(Arm7Guest, CompiledProgramsRunAsOnQemu) {
    expect_guests_run_as_on_qemu(arm7_guest_map, "arm7", "qemu-arm",
                                 {"copy", "dispatch", "fields", "numbers", "sort"},
                                 [](Guest& guest) { return Arm7GuestBoard(guest).run(); });
}

TEST(Arm7Guest, EveryWayTakesTheSameCycles) {
    const TemporaryFolder folder;
    for (const std::string program : {"dispatch", "fields", "sort"}) {
        const std::string file = folder / program;
        const int built = build_guest("arm7", program, file);
        if (built == no_compiler) GTEST_SKIP() << "the compiler is not installed";
        ASSERT_EQ(built, 0);
        std::vector<std::tuple<int, uint64_t, uint64_t>> runs;
        // The run with default options comes first and is the reference for the later ones, so its
        // own comparison is trivially true.
        for (const GuestOptions way : {GuestOptions{}, {.translate = false}, {false, false}}) {
            auto guest = Guest::load(arm7_guest_map, file, {});
            ASSERT_TRUE(guest);
            guest->print = [](char) {};
            const GuestRun run = Arm7GuestBoard(*guest, way).run();
            runs.emplace_back(run.status, run.cycles, run.instructions);
            EXPECT_EQ(runs.back(), runs.front()) << program;
        }
    }
}

// A program's file contains no bytes for variables that start with the value 0. Linkers may give these
// variables an offset beyond the end of the file.
TEST(Guest, MemoryWithoutContentsMayLieBehindTheFile) {
    struct {
        Elf32_Ehdr header{};
        Elf32_Phdr part{};
    } file;
    std::memcpy(file.header.e_ident, ELFMAG, SELFMAG);
    file.header.e_ident[EI_CLASS] = ELFCLASS32;
    file.header.e_ident[EI_DATA] = ELFDATA2LSB;
    file.header.e_type = ET_EXEC;
    file.header.e_machine = EM_ARM;
    file.header.e_phoff = sizeof file.header;
    file.header.e_phnum = 1;
    file.part.p_type = PT_LOAD;
    // The file has 52 + 32 = 84 bytes, so this offset is far behind its end. While p_filesz is 0,
    // nothing has to be read from there.
    file.part.p_offset = 0x10000;
    file.part.p_vaddr = 0x8000;
    file.part.p_memsz = 0x100;
    const TemporaryFolder folder;
    // Captures by reference, so that the second call writes the changed header.
    const auto load = [&] {
        const char* const bytes = reinterpret_cast<const char*>(&file);
        return Guest::load(arm7_guest_map, folder.write("program", {bytes, sizeof file}), {}).has_value();
    };
    EXPECT_TRUE(load());
    // Now one byte at 0x10000 must come from the file, which ends at 84, so loading has to fail.
    file.part.p_filesz = 1;
    EXPECT_FALSE(load());
}

}  // namespace
}  // namespace ivra
