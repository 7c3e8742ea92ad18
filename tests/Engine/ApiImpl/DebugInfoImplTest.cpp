/*
 * Checks the debug interface on the test platform: host texts must reach the log, the wide ones as
 * UTF-8, and the memory figures must follow a real allocation.
 */
#include "Engine/ApiImpl/DebugInfoImpl.h"

#include "tests/support/TestPlatform.h"

using z48ApiImpl::CDebugInfoImpl;

namespace {

using DebugInfo = PlatformTest;

}  // namespace

TEST_F(DebugInfo, LogsTheHostsTexts) {
    CDebugInfoImpl info;
    // The text must not be taken as a format, or its %s would ask for an argument that nobody
    // passes.
    info.Log(ELogLevel::Warning, "100%s");
    info.LogW(ELogLevel::Error, u"gr\u00FCn");
    EXPECT_EQ(m_log.Count("100%s"), 1u);
    EXPECT_EQ(m_log.Count("gr\u00FCn"), 1u);
}

TEST_F(DebugInfo, MemoryFigures) {
    CDebugInfoImpl info;
    constexpr int32_t kBlock = 10'000'000;
    const int32_t before = info.GetUsedMemory();
    void* block = z48PHeapAllocate(kBlock);
    EXPECT_GE(info.GetUsedMemory(), before + kBlock);
    z48PHeapFree(block);
    // The block is freed by now, so only a remembered peak can still reach before + 10,000,000.
    EXPECT_GE(info.GetMaxUsedMemory(), before + kBlock);
    info.ResetMaxUsedMemory();
    EXPECT_EQ(info.GetMaxUsedMemory(), info.GetUsedMemory());
    EXPECT_GT(info.GetFreeSystemMemory(), 0);
}
