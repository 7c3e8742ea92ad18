// How far from the route the vehicle may seem to be before its road is searched for anew.
#pragma once

#include <cstdint>

#include "SearchSys/src/Navigation/GpsInfo.h"

class CMatchTolerance {
public:
    // With each fix. Notes in the motion how precise the fixes are, and what follows for being off the road.
    void Update(float accuracy, bool isWalking, CGPSInfo::TMotion& motion);
    // A search has led back to the same road: it is the fixes that are off.
    void Widen() { m_isForced = true; }
    void Reset() { m_isForced = m_isPoor = false; }

    bool IsPoor() const { return m_isPoor; }
    // The highest score of a match that is not doubted.
    int32_t GetLimit(bool isWalking) const {
        return m_isForced || m_isPoor ? (isWalking ? 120 : 60) : GetStrictLimit(isWalking);
    }

private:
    static int32_t GetStrictLimit(bool isWalking) { return isWalking ? 65 : 10; }

    bool m_isForced = false;
    bool m_isPoor = false;  // the fixes are not precise
};
