/*
 * Writes fixes, accelerations and drawing marks as sentences through GPSLogGenerator. The time of
 * the last fix and that of the last entry are kept between calls to hold back repeats; a sentence
 * that fails is reported in the program's log and not to the caller.
 */
#include "Engine/Gps/TrackLog.h"

#include "Platform/Core/Log.h"
#include "Platform/Core/System.h"
#include "Platform/IO/FileUtils.h"
#include "Platform/Time/Clock.h"

using Z48::TAdvancedLocation;

std::unique_ptr<CTrackLog> CTrackLog::CreateIfWanted() {
    z48PWString folder;
    z48PSystem::GetAppResBasePath(folder, z48PSystem::Secondary);
    if (z48PFileUtils::GetFileSize(folder + u"TrackGPS.txt") < 0) return nullptr;
    // std::make_unique can't reach the private constructor.
    std::unique_ptr<CTrackLog> log(new CTrackLog);
    if (!log->m_log.Init()) return nullptr;
    log->m_log.AddSentence("ZORVA48 GPS TRACK");
    return log;
}

void CTrackLog::WriteGPSPosToFile(const TAdvancedLocation& location) {
    const int64_t now = z48PClock::Steady();
    if (IsLoggable(location)) {
        if (location.satelliteTime == m_lastSatelliteTime) return;
        m_lastSatelliteTime = location.satelliteTime;
    } else if (m_lastWritten != 0 && now - m_lastWritten < z48PTime::kPerSecond) {
        return;
    }
    // Set for fixes too, so a lost fix is noted a second after the last entry at the earliest.
    m_lastWritten = now;
    Z48_LOG_UNLESS(m_log.AddPositionKind(location), "Failed to add custom nmea TYPE sentence to file!");
    // Without a loggable fix the sentences carry the satellite time of the last one that was.
    if (!Z48_LOG_UNLESS(m_log.AddFixQuality(m_lastSatelliteTime, location), "Failed to add GPGGA sentence to file!"))
        return;
    Z48_LOG_UNLESS(m_log.AddFix(m_lastSatelliteTime, location), "Failed to add GPRMC sentence to file!");
}

void CTrackLog::WriteAccToFile(const TAdvancedLocation& location) {
    Z48_LOG_UNLESS(m_log.AddAcceleration(location), "Failed to add acceleration nmea TYPE sentence to file!");
}

void CTrackLog::WriteDrawingMark(const TAdvancedLocation& location, bool withPosition) {
    Z48_LOG_UNLESS(m_log.AddDrawingMark(location, withPosition), "Failed to add custom nmea DRAW sentence to file!");
}
