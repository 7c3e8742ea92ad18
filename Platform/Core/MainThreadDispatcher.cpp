#include "Platform/Core/MainThreadDispatcher.h"

#include <new>
#include <utility>

#include "Platform/Core/Exception.h"
#include "Platform/Core/Platform.h"

z48PMainThreadDispatcher::~z48PMainThreadDispatcher() {
    Run();
}

void z48PMainThreadDispatcher::Run() {
    if (m_running.empty()) {
        z48PMutexLock lock(m_lock);
        m_running.swap(m_posted);
    }
    // A listener may forget itself or others while it is called, so each round begins anew.
    while (!m_running.empty()) {
        const auto first = m_running.begin();
        try {
            if (!MakeNextCall(*first->first, first->second)) Finish(m_running, first);
        } catch (const std::bad_alloc&) {
            Z48_RAISE(excMemory, 0);  // the listener's failure, not that of those behind it
        }
    }
}

// Each call is taken out before it is made. False when none is left.
bool z48PMainThreadDispatcher::MakeNextCall(z48Api::IProgressListener& target, TCalls& calls) {
    if (const auto start = std::exchange(calls.start, std::nullopt)) {
        target.NotifyStart(*start);
    } else if (const auto progress = std::exchange(calls.progress, std::nullopt)) {
        target.NotifyProgress(*progress);
    } else if (const auto completion = std::exchange(calls.completion, std::nullopt)) {
        target.NotifyComplete(completion->code, completion->text ? &*completion->text : nullptr);
    } else {
        return false;
    }
    return true;
}

void z48PMainThreadDispatcher::Finish(TQueue& queue, TQueue::iterator entry) {
    for (z48PSemaphore* sleeper : entry->second.waiting) sleeper->Post();
    queue.erase(entry);
}

void z48PMainThreadDispatcher::Forget(z48Api::IProgressListener* target) {
    z48PMutexLock lock(m_lock);
    for (TQueue* queue : {&m_posted, &m_running}) {
        if (const auto entry = queue->find(target); entry != queue->end()) Finish(*queue, entry);
    }
}

template <class Set>
void z48PMainThreadCall::Post(Set set) {
    z48PMainThreadDispatcher* dispatcher = z48Platform::GetMainThreadDispatcher();
    if (!dispatcher) return;
    z48PSemaphore told;
    {
        z48PMutexLock lock(dispatcher->m_lock);
        auto& calls = dispatcher->m_posted[m_target];
        set(calls);
        if (m_wait) calls.waiting.push_back(&told);
    }
    if (m_wait) told.Wait();
}

void z48PMainThreadCall::NotifyStart(bool determinate) {
    if (z48Platform::IsEngineThread()) return m_target->NotifyStart(determinate);
    Post([&](auto& calls) { calls.start = determinate; });
}

void z48PMainThreadCall::NotifyProgress(int32_t percent) {
    if (z48Platform::IsEngineThread()) return m_target->NotifyProgress(percent);
    Post([&](auto& calls) { calls.progress = percent; });
}

void z48PMainThreadCall::NotifyComplete(int32_t code, const z48Api::IString* text) {
    if (z48Platform::IsEngineThread()) return m_target->NotifyComplete(code, text);
    Post([&](auto& calls) {
        calls.completion = {code, std::nullopt};
        if (text) calls.completion->text.emplace(*text);
    });
}
