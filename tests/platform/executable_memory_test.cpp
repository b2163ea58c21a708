/*
 * Checks that executable memory runs code close to the program, passes from owner to owner by
 * moving, and comes out empty when the system can't provide it.
 */
#include "platform/executable_memory.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <cstring>
#include <vector>

namespace ivra {
namespace {

int a_function_of_the_program() {
    return 0;
}

TEST(ExecutableMemory, RunsNearTheProgram) {
    constexpr uint8_t return_42[] = {0xB8, 42, 0, 0, 0, 0xC3};  // mov eax, 42; ret
    constexpr size_t size = 32 << 20;
    // Keeping all nine blocks alive makes each find a new place, 288 MiB in total.
    std::vector<ExecutableMemory> memories;
    for (int i = 0; i < 9; ++i) {
        const ExecutableMemory& memory = memories.emplace_back(size);
        ASSERT_NE(memory.data(), nullptr);
        EXPECT_EQ(memory.size(), size);
        std::memcpy(memory.data(), return_42, sizeof return_42);
        EXPECT_EQ(reinterpret_cast<int (*)()>(memory.data())(), 42);

        const auto program = reinterpret_cast<intptr_t>(&a_function_of_the_program);
        const auto start = reinterpret_cast<intptr_t>(memory.data());
        EXPECT_LT(std::abs(start - program), INT32_MAX);
        // Both ends are checked, because a signed 32-bit offset must reach the whole block.
        EXPECT_LT(std::abs(start + static_cast<intptr_t>(size) - program), INT32_MAX);
    }
}

TEST(ExecutableMemory, IsGivenBackByItsLastOwner) {
    ExecutableMemory first(4096);
    uint8_t* const place = first.data();
    {
        const ExecutableMemory second = std::move(first);
        EXPECT_EQ(second.data(), place);
        EXPECT_EQ(first.size(), 0u);
    }
    // Getting the same address again shows that the end of second's scope released it.
    EXPECT_EQ(ExecutableMemory(4096).data(), place);
}

TEST(ExecutableMemory, IsNoneWhenTheSystemRefuses) {
    // 2^60 bytes is more than a process's address space can hold on x86-64.
    const ExecutableMemory memory(size_t{1} << 60);
    EXPECT_EQ(memory.data(), nullptr);
    EXPECT_EQ(memory.size(), 0u);
}

}  // namespace
}  // namespace ivra
