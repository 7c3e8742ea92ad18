// Runs the platform for as long as it lives and collects what is logged. At the end all engine memory that was taken in
// between must have been given back. A test that needs nothing else of its own derives from PlatformTest.
#pragma once

#include <gtest/gtest.h>

#include "tests/support/TestLog.h"

class TestPlatform {
public:
    TestPlatform();
    ~TestPlatform();
    TestPlatform(const TestPlatform&) = delete;
    TestPlatform& operator=(const TestPlatform&) = delete;

    TestLog log;

private:
    size_t m_memoryBefore;
};

class PlatformTest : public testing::Test {
protected:
    TestPlatform m_platform;
    TestLog& m_log = m_platform.log;
};
