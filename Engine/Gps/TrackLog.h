// The log of all fixes, for whoever looks into a fault: there is one when the host allows it and the storage card has a
// file "TrackGPS.txt".
// Engine thread only.
#pragma once

#include <memory>

#include "Engine/Navigation/GPSLogGenerator.h"

class CTrackLog : public z48PHeapObject {
public:
    // Null when there is to be none, or it can't be written.
    static std::unique_ptr<CTrackLog> CreateIfWanted();

    // A fix is written once; that there is none, once in a second.
    void WriteGPSPosToFile(const Z48::TAdvancedLocation& location);
    void WriteAccToFile(const Z48::TAdvancedLocation& location);
    // Where the vehicle has been estimated to be, or that the last fix has been drawn.
    void WriteDrawingMark(const Z48::TAdvancedLocation& location, bool withPosition);

private:
    CTrackLog() : m_log(GPSLogGenerator::MakePath(u"GpsLog_")) {}

    GPSLogGenerator m_log;
    z48PTime m_lastSatelliteTime;
    int64_t m_lastWritten = 0;  // microseconds of the steady clock
};
