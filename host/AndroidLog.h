// The phone's system log, for a desk machine: lines go to standard error.
#pragma once

enum android_LogPriority { ANDROID_LOG_DEBUG = 3, ANDROID_LOG_INFO = 4, ANDROID_LOG_WARN = 5, ANDROID_LOG_ERROR = 6 };

// Writes one line; answers its length, or a negative number when it could not be written.
extern "C" int __android_log_print(int priority, const char* tag, const char* format, ...)
    __attribute__((format(printf, 3, 4)));
