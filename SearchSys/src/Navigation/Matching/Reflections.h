// Between high houses a receiver takes the echo of a satellite for the satellite itself. Its fixes leap to the next
// street, go on there beside the vehicle, and leap back after some seconds. How fast it goes, and in which direction,
// they tell as well as ever, so they are moved back by what they have leapt.
//
// A leap may also put right what was wrong before. So it is believed at once from beside the road, and shortly after
// that, another one or a pause. One that was not is believed after a while, or as soon as it leads away from the road,
// and then so is the next, which may be the way back.
#pragma once

#include <cstdint>
#include <optional>

#include "Platform/Geometry/Vector2.h"
#include "SearchSys/src/Navigation/Matching/GpsPositionEx.h"

class CReflections {
public:
    void Reset() { *this = {}; }
    // With each picture, which mostly has the last fix again. Whether the vehicle was found on its road so far.
    void Correct(TGpsPositionEx& fix, bool isOnRoad);

private:
    void Take(const TGpsPositionEx& fix, bool isOnRoad);

    std::optional<TGpsPositionEx> m_last;  // as the receiver told it
    vec2d m_leap;                          // metres, eastward and northward; none once the fixes have leapt back
    bool m_isMovedBack = false;            // by the leap
    int64_t m_lastDoubt = 0;               // the last leap, pause or fix beside the road; of the steady clock
};
