// Lets a foreign thread work with the thread data that such threads share, one at a time.
#pragma once

#include <optional>

#include "Engine/Api/EngineLock.h"
#include "Platform/Core/Platform.h"

namespace z48ApiImpl {

class CEngineLockImpl final : public z48PHeapObject, public z48Api::IEngineLock {
public:
    void Lock() override {
        Unlock();
        m_held.emplace();
    }
    void Unlock() override { m_held.reset(); }
    void Release() override { delete this; }

private:
    std::optional<z48PThreadDataScope> m_held;
};

}  // namespace z48ApiImpl
