#pragma once

#include <semaphore.h>

#include "Platform/Core/Z48MemMgr.h"

// A counting semaphore that starts at 0.
class z48PSemaphore : public z48PHeapObject {
public:
    z48PSemaphore();
    ~z48PSemaphore();
    z48PSemaphore(const z48PSemaphore&) = delete;
    z48PSemaphore& operator=(const z48PSemaphore&) = delete;

    bool Wait();
    bool TryWait();
    bool Post();

private:
    sem_t m_semaphore;
    bool m_created;
};
