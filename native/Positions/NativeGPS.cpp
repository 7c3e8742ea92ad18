// The natives through which Java hands over its positions and satellites.
#include <algorithm>
#include <array>
#include <optional>

#include "Platform/Core/Numbers.h"
#include "native/NativeEntry.h"
#include "native/NativeTable.h"
#include "native/Positions/PositionManager.h"
#include "native/Store/StoreManager.h"

namespace {

// Java numbers satellites as it likes. Each gets a place of its own when it is first reported. Only those of the
// engine's thread count.
thread_local std::array<std::optional<jint>, ExternalPosition::kSatellites> g_satellites;

void jni_VelmorInitializeGps(JNIEnv*, jclass) {
    // Clears the places of the calling thread only, as the table is thread-local.
    g_satellites = {};
    if (JNIEngine* engine = GetEngine()) engine->GetPositionManager().ReplayLog();
}
void jni_VelmorUninitializeGps(JNIEnv*, jclass) {}

// The kind of provider makes no difference.
void jni_VelmorSetGpsPosition(JNIEnv*, jclass, jlong satelliteTime, jlong fixTime, jdouble latitude, jdouble longitude,
                              jboolean, jdouble altitude, jboolean, jdouble accuracy, jboolean hasBearing,
                              jdouble bearing, jboolean hasSpeed, jdouble speed, jint) {
    JNIEngine* engine = GetEngine();
    if (!engine) return;
    // The two unnamed flags before altitude and accuracy are ignored and those values taken as
    // they come, while bearing and speed keep their flags.
    engine->GetPositionManager().SetGpsPosition({.satelliteTime = satelliteTime,
                                                 .fixTime = fixTime,
                                                 .latitude = latitude,
                                                 .longitude = longitude,
                                                 .altitude = altitude,
                                                 .accuracy = accuracy,
                                                 .hasBearing = hasBearing != JNI_FALSE,
                                                 .bearing = bearing,
                                                 .hasSpeed = hasSpeed != JNI_FALSE,
                                                 .speed = speed});
    // Runs for each fix that finds an engine, whatever the position manager has done with it.
    engine->GetStoreManager().TriggerTrafficUpdate(latitude, longitude);
}

// Begins a round of reports: the next satellite gets place 0 again, whatever its number.
void jni_VelmorStartGpsSatellite(JNIEnv*, jclass) {
    g_satellites = {};
}

void jni_VelmorSetGpsSatellite(JNIEnv*, jclass, jint number, jdouble azimuth, jdouble elevation, jdouble signal,
                               jboolean isUsed) {
    JNIEngine* engine = GetEngine();
    // Places fill from the front without gaps, so a known number is found before the first free
    // place. After 7 and 93 have taken places 0 and 1, another report of 7 finds 0 again, and 12
    // gets 2.
    const auto place = std::ranges::find_if(g_satellites, [&](const auto& at) { return !at || *at == number; });
    // A 33rd number finds no place and is dropped. Without an engine no place is used up.
    if (!engine || place == g_satellites.end()) return;
    *place = number;

    const auto index = static_cast<int32_t>(place - g_satellites.begin());
    ExternalSatelliteInfo satellite;
    satellite.inUse = isUsed != JNI_FALSE;
    // A plain cast of a double beyond the range of int32_t would be undefined, so such values are
    // brought to fit first.
    satellite.azimuth = z48Saturate<int32_t>(azimuth);
    satellite.elevation = z48Saturate<int32_t>(elevation);
    satellite.signalStrength = z48Saturate<int32_t>(signal);
    // The same numbering as in the list that ExternalPosition sets up, not Java's own number.
    satellite.id = index + 1;
    engine->GetPositionManager().GetPosition().SetSatellite(index, satellite);
}

void jni_VelmorFinishGpsSatellite(JNIEnv*, jclass, jint usedCount) {
    // The count is taken from Java as it is, not added up from the satellites reported as used.
    if (JNIEngine* engine = GetEngine()) engine->GetPositionManager().GetPosition().SetSatelliteCount(usedCount);
}

void jni_VelmorSetGpsStatus(JNIEnv*, jclass, jint) {}

}  // namespace

bool RegisterNatives_NativeGPS(JNIEnv* env) {
    const JNINativeMethod methods[] = {
        NATIVE(VelmorInitializeGps, "()V"),
        NATIVE(VelmorUninitializeGps, "()V"),
        NATIVE(VelmorSetGpsPosition, "(JJDDZDZDZDZDI)V"),
        NATIVE(VelmorStartGpsSatellite, "()V"),
        NATIVE(VelmorSetGpsSatellite, "(IDDDZ)V"),
        NATIVE(VelmorFinishGpsSatellite, "(I)V"),
        NATIVE(VelmorSetGpsStatus, "(I)V"),
    };
    return RegisterLogged(env, __func__, methods);
}
