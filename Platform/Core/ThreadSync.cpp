/*
 * Wraps a recursive pthread mutex and raises excThreadSync when a call on it fails, and holds the
 * mutex of a lockable object for a scope.
 */
#include "Platform/Core/ThreadSync.h"

#include "Platform/Core/Exception.h"

namespace {

// The calls below answer their error; errno stays as it was.
bool CheckSync(int32_t error, uint32_t line) {
    if (error) z48PRaise(z48PException::excThreadSync, error, line, Z48_SOURCE);
    return error == 0;
}

}  // namespace

z48PMutex::z48PMutex() {
    pthread_mutexattr_t attributes;
    CheckSync(pthread_mutexattr_init(&attributes), __LINE__);
    CheckSync(pthread_mutexattr_settype(&attributes, PTHREAD_MUTEX_RECURSIVE), __LINE__);
    CheckSync(pthread_mutex_init(&m_mutex, &attributes), __LINE__);
    pthread_mutexattr_destroy(&attributes);
}

z48PMutex::~z48PMutex() {
    CheckSync(pthread_mutex_destroy(&m_mutex), __LINE__);
}

bool z48PMutex::Lock() {
    return CheckSync(pthread_mutex_lock(&m_mutex), __LINE__);
}

// A mutex held elsewhere is an ordinary answer here, so nothing is raised.
bool z48PMutex::TryLock() {
    return pthread_mutex_trylock(&m_mutex) == 0;
}

bool z48PMutex::Unlock() {
    return CheckSync(pthread_mutex_unlock(&m_mutex), __LINE__);
}

// Finds out by taking the mutex for a moment. A thread that holds it already gets false, since it
// may lock again, and the answer can be out of date as soon as it is given.
bool z48PMutex::IsLocked() {
    if (!TryLock()) return true;
    Unlock();
    return false;
}

z48PScopedLock::z48PScopedLock(z48PLockable& object, int32_t key) Z48_NO_THREAD_SAFETY_ANALYSIS
    : m_mutex(object.GetMutex(key)) {
    if (m_mutex) m_mutex->Lock();
}

z48PScopedLock::~z48PScopedLock() Z48_NO_THREAD_SAFETY_ANALYSIS {
    if (m_mutex) m_mutex->Unlock();
}
