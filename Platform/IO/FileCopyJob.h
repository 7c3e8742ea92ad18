// Copies one file on a thread of its own and tells a listener on the engine thread how it goes.
#pragma once

#include <atomic>

#include "Platform/Api/ProgressListener.h"
#include "Platform/Core/Thread.h"
#include "Platform/IO/FileUtils.h"
#include "Platform/Time/Timers.h"

class z48PFileCopyJob final : public z48PThread, private z48PTimerObserver, private z48PCopyProgress {
public:
    z48PFileCopyJob() { m_timer.AddObserver(this); }
    // Stops a copy; the listener hears nothing more.
    ~z48PFileCopyJob() override;

    // False until the listener of the copy before has heard of its end. It is told KNoError then, and KCancelled when
    // nothing was copied, whatever the reason.
    bool Start(z48Api::IProgressListener* listener, z48PWTextRef source, z48PWTextRef target, bool overwrite);
    // False when none runs.
    bool Cancel();

private:
    void Run() override;
    bool NotifyCopied(int64_t copied, int64_t total) override;
    void TimerEvent() override;

    static constexpr int32_t kNotTold = -1;  // that the copy has begun

    z48Api::IProgressListener* m_listener = nullptr;
    z48PWString m_source;
    z48PWString m_target;
    bool m_overwrite = false;
    z48PTimer m_timer;
    std::atomic<int32_t> m_percent = kNotTold;
    std::atomic<bool> m_cancelled = false;
    std::atomic<bool> m_copied = false;
};
