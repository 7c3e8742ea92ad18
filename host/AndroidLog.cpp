#include "host/AndroidLog.h"

#include <cstdarg>
#include <cstdio>

int __android_log_print(int priority, const char* tag, const char* format, ...) {
    const bool isKnown = priority >= ANDROID_LOG_DEBUG && priority <= ANDROID_LOG_ERROR;
    const char letter = isKnown ? "DIWE"[priority - ANDROID_LOG_DEBUG] : '?';
    va_list args;
    va_start(args, format);
    flockfile(stderr);  // a line stays in one piece
    std::fprintf(stderr, "%c/%s: ", letter, tag);
    const int length = std::vfprintf(stderr, format, args);
    std::fputc('\n', stderr);
    funlockfile(stderr);
    va_end(args);
    return length;
}
