/*
 * Keeps the present position and the last valid one, and tells listeners about them at the pace
 * each has asked for. Guidance drives it through UpdatePositionAndState, which ends in
 * TellListeners. m_listenings owns the entries and m_order holds the same ones for walking, so
 * adding and removing must touch both.
 */
#include "Engine/ApiImpl/Position/PositionService.h"

#include <algorithm>

#include "Engine/ApiImpl/Values/OutOfMemory.h"
#include "Engine/Gps/GpsSys.h"
#include "Platform/Time/Clock.h"

using namespace z48Api;

namespace z48ApiImpl {

// Counts from now, so the first call comes after the interval and not at once.
CPositionService::TListening::TListening(IPositionListener& to, int32_t interval)
    : listener(to), intervalMs(interval), lastTold(z48PClock::Steady()) {}

CPositionService::~CPositionService() {
    Stop();
}

void CPositionService::SetPositionSource(IPositionSource* source) {
    if (source) m_gps.SetPositionSource(source);
}

EApiResult CPositionService::SetAccelerationSource(IAccelerationSource* source) {
    m_gps.SetAccelerationSource(source);
    return KNoError;
}

void CPositionService::Stop() {
    m_status = TStatus::OutOfService;
    m_statistics.Reset();
    m_gps.SetAccelerationSource(nullptr);
    // Goes to m_gps directly, since SetPositionSource of this class ignores null.
    m_gps.SetPositionSource(nullptr);
}

// --- Listeners

EApiResult CPositionService::AddPositionListener(IPositionListener* listener, int32_t intervalMs) {
    if (!listener) return KBadArgument;
    return CatchOutOfMemory([&] {
        m_listenings.push_back(std::make_unique<TListening>(*listener, intervalMs));
        if (m_order.Add(m_listenings.back().get())) return KNoError;
        m_listenings.pop_back();
        return KOutOfMemory;
    });
}

EApiResult CPositionService::RemovePositionListener(IPositionListener* listener) {
    const auto at = std::ranges::find_if(m_listenings, [&](const auto& each) { return &each->listener == listener; });
    if (at == m_listenings.end()) return KNotFound;
    // Out of m_order first, because erase frees the entry.
    m_order.Remove(at->get());
    m_listenings.erase(at);
    return KNoError;
}

int32_t CPositionService::GetUpdateInterval() const {
    const auto shortest = std::ranges::min_element(m_listenings, {}, [](const auto& each) { return each->intervalMs; });
    return shortest == m_listenings.end() ? 0 : (*shortest)->intervalMs;
}

// --- Positions

void CPositionService::UpdatePositionAndState(const IPosition& position, TStatus status, bool isSimulated) {
    m_position.Assign(position);
    const TStatus last = std::exchange(m_status, status);
    // The change to OutOfService goes on below; repeats of it replace m_position and stop here.
    if (last == TStatus::OutOfService && status == last) return;
    if (m_position.isValid) {
        if (!isSimulated) m_lastValid.Assign(m_position);
        m_statistics.Update(m_position);
    }
    if (!isSimulated) TellListeners();
}

void CPositionService::TellListeners() {
    const int64_t now = z48PClock::Steady();
    z48PWalkList<TListening>::CCursor listenings(m_order);
    while (TListening* listening = listenings.Next()) {
        // From microseconds to whole milliseconds, and the interval must be exceeded: with 1000, a
        // listener is told after 1001 ms but not after 1000.9.
        if ((now - listening->lastTold) / 1000 <= listening->intervalMs) continue;
        // Set before the call, in which the listener may remove itself and so free this entry.
        listening->lastTold = now;
        listening->listener.PositionInfoUpdated(m_position, m_status);
    }
}

}  // namespace z48ApiImpl
