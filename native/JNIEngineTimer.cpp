// What happens later: the engine's tick, the bridge's timers and the calls that Java hands back after a delay.
#include "native/JNIEngine.h"
#include "native/Jni/JNIBundle.h"
#include "native/Log.h"
#include "native/LogTick.h"
#include "native/Timer.h"

namespace {

constexpr uint32_t kTicksPerLine = 100;
constexpr int32_t kSlowTickMs = 1000;

// Both count on from one engine to the next: Java may still hold a handle of an earlier one.
uint32_t g_tickCount = 0;
int32_t g_lastHandle = 0;

}  // namespace

void JNIEngine::UnregisterListener() {
    m_timerListener = nullptr;
    m_isTimerStarted = false;
}

int32_t JNIEngine::StartTimer(int32_t) {
    m_isTimerStarted = true;
    return 0;
}

void JNIEngine::NotifyListener() {
    if (!m_timerListener || !m_isTimerStarted) return;
    const int32_t start = Velmor::GetTickCount();
    if (g_tickCount++ % kTicksPerLine == 0) {
        BRIDGE_LOG("timerListener->OnTimer() count %d", static_cast<int>(g_tickCount));
    }
    m_timerListener->OnTimer();
    for (size_t i = 0; i < m_timers.size(); ++i) m_timers[i]->Tick();  // their observers may change the list
    const int32_t duration = Velmor::GetTickCount() - start;
    if (duration > kSlowTickMs) BRIDGE_LOG("NotifyListener cost (%d) ms", duration);
}

void JNIEngine::EnableTimerForPeriod(int64_t milliseconds) const {
    m_callbacks.Call("enableTimerForPeriod", milliseconds);
}

void JNIEngine::PostDelay(TPostedCall call, const JNIBundle& bundle, int32_t milliseconds) {
    const int32_t handle = ++g_lastHandle;
    m_postedCalls.emplace(handle, std::move(call));
    BRIDGE_LOG("PostDelay %d +", milliseconds);
    m_callbacks.Call<jint>("postDelay", handle, bundle.GetBundle(), milliseconds);
    BRIDGE_LOG("PostDelay --");
}

int32_t JNIEngine::RunPostedCall(int32_t handle, JNIBundle& bundle) {
    const auto posted = m_postedCalls.extract(handle);
    return posted ? posted.mapped()(bundle) : z48Api::KNotFound;
}
