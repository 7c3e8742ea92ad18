/*
 * Starts the platform, sends its log to the collecting sink and compares engine memory from before
 * Init with that after Done.
 */
#include "tests/support/TestPlatform.h"

#include "Platform/Core/Platform.h"

TestPlatform::TestPlatform() : m_memoryBefore(z48PMemMgr::Get().GetCurrent()) {
    EXPECT_FALSE(z48Platform::IsInitialized()) << "two platforms at once";
    EXPECT_TRUE(z48Platform::Init());
    z48Platform::GetLog()->SetSink(log.MakeSink());
    log.Clear();
}

TestPlatform::~TestPlatform() {
    z48Platform::Done();
    EXPECT_EQ(z48PMemMgr::Get().GetCurrent(), m_memoryBefore) << "bytes of engine memory are left";
}
