// Keeps pedestrians from trembling: as long as the fixes stay within a few metres the position does not move, and the
// heading is that of the last ten metres.
#pragma once

#include "SearchSys/src/Navigation/Matching/GpsPositionEx.h"

class C3DFile;

class CWalkingFilter {
public:
    void Reset();
    void Apply(TGpsPositionEx& fix, const C3DFile& map);

private:
    enum class EState { Idle, Running, Directed };

    // How fast the way from the reference was gone.
    double GetSpeed(const TGpsPositionEx& fix, double metres) const;

    EState m_state = EState::Idle;
    TGpsPositionEx m_accepted;   // the last position that was let through
    TGpsPositionEx m_reference;  // from which heading and speed are taken; its own are those of the filter
    z48PTime m_speedTime;
};
