// Lets a thread of the host call the engine: between Lock and Unlock, both made on that thread.
#pragma once

namespace z48Api {

class IEngineLock {
public:
    virtual ~IEngineLock() = default;
    // Waits until no other thread holds a lock.
    virtual void Lock() = 0;
    virtual void Unlock() = 0;
    // Also unlocks.
    virtual void Release() = 0;
};

}  // namespace z48Api
