#include "Platform/Core/SemaphoreP.h"

#include <cerrno>

#include "Platform/Core/Exception.h"

z48PSemaphore::z48PSemaphore() : m_created(sem_init(&m_semaphore, 0, 0) == 0) {
    if (!m_created) Z48_RAISE(excKernelObject, errno);
}

z48PSemaphore::~z48PSemaphore() {
    if (m_created) sem_destroy(&m_semaphore);
}

bool z48PSemaphore::Wait() {
    if (!m_created) return false;
    while (sem_wait(&m_semaphore) != 0) {
        if (errno != EINTR) return false;
    }
    return true;
}

bool z48PSemaphore::TryWait() {
    return m_created && sem_trywait(&m_semaphore) == 0;
}

bool z48PSemaphore::Post() {
    return m_created && sem_post(&m_semaphore) == 0;
}
