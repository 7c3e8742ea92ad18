// Hands the ticks of a source on to a target that does not register with the source itself.
#pragma once

#include <cstdint>

#include "Platform/Core/Z48MemMgr.h"

class z48PTickListener {
public:
    virtual ~z48PTickListener() = default;
    virtual void OnTick(int32_t value, int32_t flag) = 0;
};

class z48PTickSource {
public:
    virtual ~z48PTickSource() = default;
    // 0 or a negative code.
    virtual int32_t AddListener(z48PTickListener* listener, int32_t period) = 0;
    virtual void RemoveListener(z48PTickListener* listener) = 0;
};

class z48PListenerRelay : public z48PHeapObject, private z48PTickListener {
public:
    z48PListenerRelay() = default;
    ~z48PListenerRelay() override { Detach(); }
    z48PListenerRelay(const z48PListenerRelay&) = delete;
    z48PListenerRelay& operator=(const z48PListenerRelay&) = delete;

    // What the source answers, KBadArgument when either is missing.
    int32_t Attach(z48PTickListener* target, z48PTickSource* source);
    // KNoError, or KNotFound when there is no source.
    int32_t Detach();

private:
    void OnTick(int32_t value, int32_t flag) override;

    z48PTickListener* m_target = nullptr;
    z48PTickSource* m_source = nullptr;
};
