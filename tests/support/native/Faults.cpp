// Makes memory and files fail the engine at random, and counts what the process has allocated. Java's class Faults
// switches it; the linker leads the engine's calls here, see the library for DayTest.
#include <jni.h>
#include <malloc.h>

#include <atomic>
#include <cerrno>
#include <cstdio>
#include <new>

namespace {

// One call in so many fails; 0 stands for none.
std::atomic<uint32_t> g_refuseOneIn = 0, g_failOneIn = 0;
std::atomic<uint32_t> g_faults = 0;

bool IsDue(uint32_t oneIn) {
    if (oneIn == 0) return false;
    static std::atomic<uint32_t> threads = 0;
    thread_local uint32_t random = 0x9E3779B9 * ++threads;
    random ^= random << 13;
    random ^= random >> 17;
    random ^= random << 5;
    if (random % oneIn != 0) return false;
    ++g_faults;
    return true;
}

}  // namespace

extern "C" {

void* __real_malloc(size_t size);
void* __real_realloc(void* block, size_t size);
void* __real__Znwm(size_t size);
size_t __sanitizer_get_current_allocated_bytes();
size_t __real_fread(void* buffer, size_t size, size_t count, FILE* file);
FILE* __real_fopen(const char* path, const char* mode);

void* __wrap_malloc(size_t size) {
    return IsDue(g_refuseOneIn) ? nullptr : __real_malloc(size);
}

void* __wrap_realloc(void* block, size_t size) {
    return IsDue(g_refuseOneIn) ? nullptr : __real_realloc(block, size);
}

// The bridge's "new".
void* __wrap__Znwm(size_t size) {
    if (IsDue(g_refuseOneIn)) throw std::bad_alloc();
    return __real__Znwm(size);
}

size_t __wrap_fread(void* buffer, size_t size, size_t count, FILE* file) {
    if (!IsDue(g_failOneIn)) return __real_fread(buffer, size, count, file);
    file->_flags |= _IO_ERR_SEEN;
    errno = EIO;
    return 0;
}

FILE* __wrap_fopen(const char* path, const char* mode) {
    if (!IsDue(g_failOneIn)) return __real_fopen(path, mode);
    errno = EIO;
    return nullptr;
}

JNIEXPORT void JNICALL Java_com_kvo_velmor_tests_Faults_begin(JNIEnv*, jclass, jint refuseOneIn, jint failOneIn) {
    g_refuseOneIn = static_cast<uint32_t>(refuseOneIn);
    g_failOneIn = static_cast<uint32_t>(failOneIn);
}

JNIEXPORT jint JNICALL Java_com_kvo_velmor_tests_Faults_end(JNIEnv*, jclass) {
    g_refuseOneIn = g_failOneIn = 0;
    return static_cast<jint>(g_faults.exchange(0));
}

JNIEXPORT jlong JNICALL Java_com_kvo_velmor_tests_Faults_getAllocatedBytes(JNIEnv*, jclass) {
#if __SANITIZE_ADDRESS__
    return static_cast<jlong>(__sanitizer_get_current_allocated_bytes());
#else
    return static_cast<jlong>(mallinfo2().uordblks);
#endif
}
}
