// The Java classes in which routes, lanes and their preferences travel, and their members.
#pragma once

#include <jni.h>

#include <array>

#include "native/Routing/RoutingManager.h"

namespace NativeRoutingManager {

// A field of Java's alarm preferences, and where the bridge keeps it.
template <class T>
struct TAlarmField {
    const char* name;
    T TAlarmPreferences::*value;
};
inline constexpr TAlarmField<bool> kAlarmSwitches[] = {
    {"mSpeedAlarm", &TAlarmPreferences::speedAlarm},
    {"mMonitorSafetyCamera", &TAlarmPreferences::monitorSafetyCamera},
    {"mMonitorSafetyCameraOnRoute", &TAlarmPreferences::monitorSafetyCameraOnRoute},
    {"mMonitorTraffic", &TAlarmPreferences::monitorTraffic},
    {"mMonitorTrafficOnRoute", &TAlarmPreferences::monitorTrafficOnRoute},
    {"mMonitorPOIRestArea", &TAlarmPreferences::monitorRestArea},
    {"mMonitorPOIRestAreaOnRoute", &TAlarmPreferences::monitorRestAreaOnRoute},
    {"mMonitorPOITollStation", &TAlarmPreferences::monitorTollStation},
    {"mMonitorPOITollStationOnRoute", &TAlarmPreferences::monitorTollStationOnRoute},
};
inline constexpr TAlarmField<double> kAlarmDistances[] = {
    {"mAlarmSafetyCameraDistance", &TAlarmPreferences::safetyCameraDistance},
    {"mAlarmTrafficDistance", &TAlarmPreferences::trafficDistance},
    {"mAlarmPOIRestAreaDistance", &TAlarmPreferences::restAreaDistance},
    {"mAlarmPOITollStationDistance", &TAlarmPreferences::tollStationDistance},
};

struct TRoutingClasses {
    struct {
        jclass type;
        jmethodID create;
        jfieldID latitude, longitude, altitude, turn, followRoad, turnInfo, turnEvent, distance;
    } itinerary;
    struct {
        jclass type;
        jfieldID transportMode, routeType, avoidFerries, avoidMotorways, avoidTollRoads, avoidTurnArounds, useTraffic;
    } preferences;
    struct {
        jclass type;
        // In the order of their tables.
        std::array<jfieldID, std::size(kAlarmSwitches)> switches;
        std::array<jfieldID, std::size(kAlarmDistances)> distances;
    } alarms;
    struct {
        jclass type;
        jmethodID create;
        jfieldID left, normal, right;
    } laneInfo;
    struct {
        jclass type;
        jmethodID create;
        jfieldID items;
    } lanes, lane, direction;  // a direction has no items
};

// Looked up once for the process. Null, after a line in the log, as long as the application lacks any of it.
const TRoutingClasses* PrepareID(JNIEnv* env);

}  // namespace NativeRoutingManager
