/*
 * Runs a file copy on a worker thread, while a repeating timer watches it and reports to the
 * listener. The copy leaves its percentage and result in atomics for the timer, and sees a cancel
 * request at its next report. The timer stops itself at the tick that finds the thread ended, so a
 * running timer also marks the job as busy.
 */
#include "Platform/IO/FileCopyJob.h"

#include "Platform/Api/ApiResult.h"

z48PFileCopyJob::~z48PFileCopyJob() {
    m_timer.Stop();
    m_cancelled = true;
    Join();
}

bool z48PFileCopyJob::Start(z48Api::IProgressListener* listener, z48PWTextRef source, z48PWTextRef target,
                            bool overwrite) {
    constexpr uint32_t kReportEveryMs = 200;
    if (m_timer.IsRunning()) return false;
    m_source = source;
    m_target = target;
    m_listener = listener;
    m_overwrite = overwrite;
    m_percent = kNotTold;
    m_cancelled = m_copied = false;
    if (m_timer.StartRepeating(kReportEveryMs) && z48PThread::Start()) return true;
    m_timer.Stop();
    return false;
}

bool z48PFileCopyJob::Cancel() {
    if (!IsStarted()) return false;
    m_cancelled = true;
    return true;
}

void z48PFileCopyJob::Run() {
    m_copied = z48PFileUtils::CopyFileWithProgress(this, m_source, m_target, m_overwrite);
}

bool z48PFileCopyJob::NotifyCopied(int64_t copied, int64_t total) {
    // The copy loop reports only after a block, so total is above 0: 50 of 200 bytes give 25.
    if (m_percent != kNotTold) m_percent = static_cast<int32_t>(copied * 100 / total);
    return !m_cancelled;
}

void z48PFileCopyJob::TimerEvent() {
    if (!IsStarted()) {
        m_timer.Stop();
        m_listener->NotifyComplete(m_copied ? z48Api::KNoError : z48Api::KCancelled, nullptr);
    } else if (m_percent == kNotTold) {
        m_percent = 0;
        m_listener->NotifyStart(true);
    } else {
        m_listener->NotifyProgress(m_percent);
    }
}
