// What Java hears of what lies ahead.
#include "native/JNIEngine.h"
#include "native/Jni/JavaArrays.h"
#include "native/LogTick.h"
#include "native/Routing/NavigationAlarms.h"

using Velmor::CLogTick;

void JNIEngine::updateNavigationSpeedAlarm(int32_t kind, double speed) const {
    m_callbacks.Call("updateNavigationSpeedAlarm", kind, speed);
}

// The alarms go over as five parallel arrays: entry i of each belongs to alarm i, so all have to
// be made from the same span in the same order.
void JNIEngine::updateNavigationLandmark(std::span<const CAlarmData> alarms) const {
    // Kept in a variable declared before log, so that the text lives longer than log does.
    const std::string name =
        CLogTick::ToBString("JNIEngine::updateNavigationLandmark %d", static_cast<int>(alarms.size()));
    const CLogTick log(name.c_str(), CLogTick::Timed);
    // Makes the array of one member's values, one for each alarm.
    const auto makeArray = [&](auto member) {
        return NewJavaArray(m_java.GetEnv(), alarms, member, [](const char* cause) {
            CLogTick("JNIEngine::updateNavigationLandmark").LogW("%s", cause);
        });
    };
    const auto types = makeArray(&CAlarmData::type), categories = makeArray(&CAlarmData::category),
               delays = makeArray(&CAlarmData::trafficDelay);
    const auto names = makeArray(&CAlarmData::name);
    const auto distances = makeArray(&CAlarmData::distance);
    // One missing array is enough to leave Java uncalled, since the others would mean little
    // without it.
    if (!types || !categories || !names || !distances || !delays) return;
    m_callbacks.Call("updateNavigationLandmark", types.Get(), categories.Get(), names.Get(), distances.Get(),
                     delays.Get());
}

void JNIEngine::updateNavigationLandmarkZero() const {
    m_callbacks.Call("updateNavigationLandmarkZero");
}
