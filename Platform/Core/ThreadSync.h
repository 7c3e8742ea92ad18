// Locks. Every mutex of the engine is recursive.
#pragma once

#include <pthread.h>

#include "Platform/Core/Annotations.h"
#include "Platform/Core/Z48MemMgr.h"

class Z48_CAPABILITY("mutex") z48PMutex : public z48PHeapObject {
public:
    z48PMutex();
    ~z48PMutex();
    z48PMutex(const z48PMutex&) = delete;
    z48PMutex& operator=(const z48PMutex&) = delete;

    bool Lock() Z48_ACQUIRE();
    bool TryLock() Z48_TRY_ACQUIRE(true);
    bool Unlock() Z48_RELEASE();
    // Whether another thread holds it.
    bool IsLocked() Z48_NO_THREAD_SAFETY_ANALYSIS;

private:
    pthread_mutex_t m_mutex;
};

// Holds a mutex for a scope.
class Z48_SCOPED_CAPABILITY z48PMutexLock {
public:
    explicit z48PMutexLock(z48PMutex& mutex) Z48_ACQUIRE(mutex) : m_mutex(mutex) { m_mutex.Lock(); }
    ~z48PMutexLock() Z48_RELEASE() { m_mutex.Unlock(); }
    z48PMutexLock(const z48PMutexLock&) = delete;
    z48PMutexLock& operator=(const z48PMutexLock&) = delete;

private:
    z48PMutex& m_mutex;
};

// An object that lends its mutexes out. The key chooses one where it has several.
class z48PLockable {
public:
    virtual ~z48PLockable() = default;
    virtual z48PMutex* GetMutex(int32_t key) = 0;
};

// Holds the mutex of a lockable object for a scope; an object that has none for the key is not locked.
class z48PScopedLock {
public:
    explicit z48PScopedLock(z48PLockable& object, int32_t key = 0);
    ~z48PScopedLock();
    z48PScopedLock(const z48PScopedLock&) = delete;
    z48PScopedLock& operator=(const z48PScopedLock&) = delete;

private:
    z48PMutex* m_mutex;
};
