/*
 * Holds at most twenty alarms, sorted by priority and then by distance, in arrays of fixed size.
 * Each entry points to a landmark of its own from the pool, and sorting moves the pointers, not
 * the landmarks. Add finds the place, hands out a cleared landmark and leaves the filling to the
 * caller, who should do it at once: a later Add may take the same landmark over.
 */
#include "Engine/JSR293/Alarms/AlarmList.h"

#include <algorithm>
#include <tuple>

#include "Engine/ApiImpl/Values/OutOfMemory.h"

using namespace z48Api;

namespace {

// By the class of the store that a place comes from. Lower ones come first.
int32_t GetPriority(IAlarmSearch::EKind kind) {
    constexpr int32_t kLast = INT32_MAX;
    constexpr int32_t kPriorities[] = {99, 20, 97, 90, kLast, 80, 50, kLast, 0, 10, 98, 30, kLast, kLast};
    const auto index = static_cast<size_t>(kind);
    return index < std::size(kPriorities) ? kPriorities[index] : kLast;
}

}  // namespace

CAlarmList::CAlarmList() {
    for (uint32_t i = 0; i < kCapacity; ++i) m_alarms[i].landmark = &m_landmarks[i];
}

z48ApiImpl::CLandmarkImpl* CAlarmList::Add(int32_t distance, IAlarmSearch::EKind kind) {
    TAlarm added = {.priority = GetPriority(kind), .distance = distance};
    const auto rank = [](const TAlarm& alarm) { return std::tuple(alarm.priority, alarm.distance); };
    const auto begin = m_alarms.begin(), end = begin + m_count;
    const auto place =
        std::upper_bound(begin, end, added, [&](const TAlarm& a, const TAlarm& b) { return rank(a) < rank(b); });
    // Only a full list gets here, when its last alarm matters at least as much as the new one.
    if (place == m_alarms.end()) return nullptr;

    // The last one of a full list makes room, otherwise the first that is free.
    if (m_count < kCapacity) ++m_count;
    const auto recycled = begin + (m_count - 1);
    // Saved before the move overwrites that entry. With A, B, C and a new one behind A, the fourth
    // entry's landmark goes to the new one, and B and C move up by one.
    added.landmark = recycled->landmark;
    std::move_backward(place, recycled, recycled + 1);
    *place = added;
    added.landmark->Clear();
    return added.landmark;
}

EApiResult CAlarmList::GetLandmark(ILandmark& landmark, uint32_t index) const {
    if (index >= m_count) return KOutOfRange;
    return z48ApiImpl::CatchOutOfMemory([&] {
        landmark.Assign(*m_alarms[index].landmark);
        return KNoError;
    });
}

double CAlarmList::GetDistance(uint32_t index) const {
    return index < m_count ? m_alarms[index].distance : KOutOfRange;
}
