/*
 * Runs machine code from a CodeMemory block and takes and frees many blocks, to show that code
 * there reaches the program with a 32-bit jump, can't be written once sealed and gives its room
 * back.
 */
#include "platform/CodeMemory.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <cstring>
#include <new>
#include <vector>

namespace platform {
namespace {

int Callee() { return 42; }

TEST(CodeMemory, RunsCodeThatCallsTheProgramDirectly) {
    const CodeMemory another(64 << 20);
    CodeMemory code(100);
    // A jump counts from its own end: 1 byte of opcode and 4 of offset.
    const int64_t distance = reinterpret_cast<uint8_t*>(&Callee) - (code.Data() + 5);
    ASSERT_LT(std::llabs(distance), 0x7FFFFFFF);
    const int32_t offset = static_cast<int32_t>(distance);
    code.Data()[0] = 0xE9;  // jmp Callee
    std::memcpy(code.Data() + 1, &offset, 4);
    code.Seal();
    EXPECT_EQ(reinterpret_cast<int (*)()>(code.Data())(), 42);
    EXPECT_DEATH(code.Data()[0] = 0, "");
    EXPECT_THROW(CodeMemory(size_t{1} << 40), std::bad_alloc);
}

TEST(CodeMemory, HoldsThousandsOfBlocksAndUsesFreedRoomAgain) {
    std::vector<CodeMemory> held;
    for (int i = 0; i < 5000; ++i) held.emplace_back(100).Data()[0] = 1;
    // Together 4000 MiB, nearly all that a signed 32-bit offset spans, so freed room must be used
    // again.
    for (int i = 0; i < 20; ++i) EXPECT_NO_THROW(CodeMemory(200 << 20));
}

}  // namespace
}  // namespace platform
