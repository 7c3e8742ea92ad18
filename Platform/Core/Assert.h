// A failed check is logged and execution goes on: the caller still has to do the safe thing.
#pragma once

#include <cstdint>
#include <string_view>

#include "Platform/Core/SourceName.h"

namespace z48AssertDetail {
void Report(const char* expression, std::string_view file, uint32_t line);
}

// Logs "Assert - "expression"" at level E when the condition is false. Answers the condition, so that a guard reads
//     if (!z48PAssert(text != nullptr, "pszStr != NULL", Z48_SOURCE, __LINE__)) return false;
constexpr bool z48PAssert(bool condition, const char* expression, std::string_view file, uint32_t line) {
    if (!condition) [[unlikely]]
        z48AssertDetail::Report(expression, file, line);
    return condition;
}

// Z48_ASSERT(p != nullptr) reports its own text; Z48_ASSERT_AS gives the text that the log is known to show.
#define Z48_ASSERT(condition) z48PAssert(static_cast<bool>(condition), #condition, Z48_SOURCE, __LINE__)
#define Z48_ASSERT_AS(condition, text) z48PAssert(static_cast<bool>(condition), text, Z48_SOURCE, __LINE__)
