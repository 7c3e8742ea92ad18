/*
 * Stores the route preferences in a stream and restores them from it. Two packed bytes come first,
 * gathered from m_choices, m_settings and the object's own members, then two bytes for each speed
 * and one for each factor. Write and Read must change together, since the stream gets neither a
 * version nor a length.
 */
#include "SearchSys/inc/Common/Preferences.h"

#include "Engine/Api/CommonSettings.h"
#include "Engine/Api/RoutePreferences.h"
#include "Platform/Core/Numbers.h"
#include "Platform/IO/StreamBase.h"

namespace {

// Bits 6 and 7 of the first byte are the operation mode, bit 5 is the route type, bits 3 and 4 the transport mode.
enum EChoices : uint8_t { kAvoidFerries = 0x01, kAvoidTollRoads = 0x02, kAvoidMotorways = 0x04 };
enum ESwitches : uint8_t { kNoTraffic = 0x10, kStoredFlag = 0x20, kAvoidTurnArounds = 0x40, kMetric = 0x80 };

}  // namespace

bool TRoutePreferences::Write(z48PStream& stream) const {
    if (!Z48_ASSERT(m_choices && m_settings)) return false;
    // Mode 2, route type 1, transport mode 1 and avoided ferries give 0xA9. The masks keep too
    // large a value out of the neighbouring bits.
    const auto mode = static_cast<uint32_t>(m_mode) & 3;
    uint32_t choices = mode << 6 | (m_choices->GetRouteType() & 1) << 5 | (m_choices->GetTransportMode() & 3) << 3;
    if (m_choices->GetAvoidMotorways()) choices |= kAvoidMotorways;
    if (m_choices->GetAvoidTollRoads()) choices |= kAvoidTollRoads;
    if (m_choices->GetAvoidFerries()) choices |= kAvoidFerries;
    uint32_t switches = 0;
    // The metric and traffic bits are the inverse of their settings; Read turns them back.
    if (!m_settings->GetUseImperial()) switches |= kMetric;
    if (m_choices->GetAvoidTurnArounds()) switches |= kAvoidTurnArounds;
    if (m_storedFlag) switches |= kStoredFlag;
    if (!m_choices->GetUseTraffic()) switches |= kNoTraffic;

    bool written = stream.Write(static_cast<uint8_t>(choices)) && stream.Write(static_cast<uint8_t>(switches));
    // Speeds go out in hundredths: 13.89 becomes 1389, and anything above 655.35 is cut to the
    // limit of the type.
    for (const double speed : m_speeds) written = written && stream.Write(z48Saturate<uint16_t>(speed * 100));
    for (const double factor : m_factors) written = written && stream.Write(z48Saturate<uint8_t>(factor));
    return written;
}

bool TRoutePreferences::Read(z48PStream& stream) {
    if (!Z48_ASSERT(m_choices && m_settings)) return false;
    uint8_t choices = 0, switches = 0;
    // Values are applied as they arrive: when the stream ends early, those already read stay set
    // although the answer is false.
    if (!stream.Read(choices)) return false;
    m_mode = static_cast<TOperationMode>(choices >> 6);
    m_choices->SetRouteType(choices >> 5 & 1);
    m_choices->SetTransportMode(choices >> 3 & 3);
    m_choices->SetAvoidMotorways(choices & kAvoidMotorways);
    m_choices->SetAvoidTollRoads(choices & kAvoidTollRoads);
    m_choices->SetAvoidFerries(choices & kAvoidFerries);

    if (!stream.Read(switches)) return false;
    m_settings->SetUseImperial(!(switches & kMetric));
    m_choices->SetAvoidTurnArounds(switches & kAvoidTurnArounds);
    m_storedFlag = switches & kStoredFlag;
    m_choices->SetUseTraffic(!(switches & kNoTraffic));

    for (uint32_t i = 0; i < kRoadClasses; ++i) {
        uint16_t speed = 0;
        if (!stream.Read(speed)) return false;
        // The stream holds m/s but SetSpeed gets whole km/h: 1389 gives 50.
        SetSpeed(i, z48Round<int32_t>(speed / 100.0 * kKmhPerMs));
    }
    for (double& factor : m_factors) {
        uint8_t whole = 0;
        if (!stream.Read(whole)) return false;
        factor = whole;
    }
    return true;
}
