/*
 * Writes a failed check to the log at error level, under the caller's file and line.
 */
#include "Platform/Core/Assert.h"

#include "Platform/Core/Log.h"

void z48AssertDetail::Report(const char* expression, std::string_view file, uint32_t line) {
    z48PLog::Write(z48PLogRecord{ELogLevel::Error, "", file, line}, "Assert - \"%s\"", expression);
}
