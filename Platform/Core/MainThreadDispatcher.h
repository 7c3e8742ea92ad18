// Brings what worker threads have to tell to the engine thread, where listeners expect to be called.
//
//     z48PMainThreadCall(listener).NotifyComplete(0, nullptr);
//
// calls the listener at once on the engine thread; from any other thread the call waits in the dispatcher for the next
// tick of the timers. For each listener one call of each kind can wait: a later one replaces it.
#pragma once

#include <optional>

#include "Platform/Api/ProgressListener.h"
#include "Platform/Core/SemaphoreP.h"
#include "Platform/Core/ThreadSync.h"
#include "Platform/Core/Z48Std.h"
#include "Platform/Text/StringImpl.h"

class z48PMainThreadDispatcher : public z48PHeapObject {
public:
    // Makes the calls that still wait.
    ~z48PMainThreadDispatcher();

    // Both on the engine thread. The timer manager runs the calls at the start of each tick; a listener that was handed
    // to worker threads forgets itself in its destructor.
    void Run() Z48_EXCLUDES(m_lock);
    void Forget(z48Api::IProgressListener* target) Z48_EXCLUDES(m_lock);

private:
    friend class z48PMainThreadCall;

    struct TCompletion {
        int32_t code;
        std::optional<z48ApiImpl::CStringImpl> text;
    };
    // What one listener is still to be told, in this order.
    struct TCalls {
        std::optional<bool> start;
        std::optional<int32_t> progress;
        std::optional<TCompletion> completion;
        z48std::vector<z48PSemaphore*> waiting;  // of threads that sleep until it has been told
    };
    using TQueue = z48std::map<z48Api::IProgressListener*, TCalls>;

    static bool MakeNextCall(z48Api::IProgressListener& target, TCalls& calls);
    static void Finish(TQueue& queue, TQueue::iterator entry);

    // Nothing is called and no other lock taken while it is held.
    z48PMutex m_lock;
    TQueue m_posted Z48_GUARDED_BY(m_lock);
    TQueue m_running;  // engine thread
};

// Stands in for a listener on whatever thread.
class z48PMainThreadCall : public z48Api::IProgressListener {
public:
    // With wait a call returns when the listener has been told, or has gone.
    explicit z48PMainThreadCall(z48Api::IProgressListener* target, bool wait = false)
        : m_target(target), m_wait(wait) {}

    void NotifyStart(bool determinate) override;
    void NotifyProgress(int32_t percent) override;
    void NotifyComplete(int32_t code, const z48Api::IString* text) override;

private:
    template <class Set>
    void Post(Set set);

    z48Api::IProgressListener* m_target;
    bool m_wait;
};
