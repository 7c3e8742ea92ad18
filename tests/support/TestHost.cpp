/*
 * Stands in for the application around the engine, with a clock and a timer that move only when
 * the test says so. A tick passes from the host to its timer, back to the host as the timer's
 * listener, and on to the listener that the engine registered.
 */
#include "tests/support/TestHost.h"

#include "Platform/Core/Platform.h"
#include "Platform/Text/LanguageCode.h"
#include "Platform/Time/Time.h"

int32_t HandTimer::StartTimer(int32_t periodMs) {
    if (refuses) return -1;
    period = periodMs;
    return 0;
}

void HandTimer::Tick() {
    // A period of 0 counts as not running.
    if (m_listener && period) m_listener->OnTimer();
}

TestHost::TestHost(bool hasTimer) : m_hasTimer(hasTimer) {
    timer.RegisterListener(this);
    z48Platform::SetHostServices(this);
}

TestHost::~TestHost() {
    z48Platform::SetHostServices(nullptr);
}

void TestHost::GetLanguage(TLanguageCode& language) {
    language = {.language = TLanguageCode::Pack("eng")};
}

int64_t TestHost::GetTime(bool satellite) {
    return satellite ? 0 : z48PTime::GetCurrentLocalTime().GetSeconds();
}

// A refused listener stays registered, as a careless host would have it.
bool TestHost::StartTimer(uint32_t periodMs, z48Api::ITimerListener* listener) {
    if (!CanStartTimer()) return false;
    m_listener = listener;
    return timer.StartTimer(static_cast<int32_t>(periodMs)) == 0;
}

void TestHost::StopTimer(z48Api::ITimerListener* listener) {
    // There is one listener at a time, and a stop from another leaves it running.
    if (listener != m_listener) return;
    m_listener = nullptr;
    timer.StopTimer();
}

void TestHost::OnTimer() {
    if (m_listener) m_listener->OnTimer();
}

// The clock moves first, so the listener already sees the new time. It is called once per tick
// whatever the period: 5000 milliseconds with a period of 1000 give one call, not five.
void TestHost::Tick(int64_t milliseconds) {
    clock.AdvanceMs(milliseconds);
    timer.Tick();
}
