// What Java hears of what lies ahead.
#include "native/JNIEngine.h"
#include "native/LogTick.h"
#include "native/Routing/NavigationAlarms.h"

using Velmor::CLogTick;

namespace {

// Null, and a line in the log, when memory runs out.
template <class Element, class Array, class GetValue>
LocalRef<Array> MakeArray(JNIEnv* env, std::span<const CAlarmData> alarms, Array (JNIEnv::*make)(jsize),
                          void (JNIEnv::*set)(Array, jsize, jsize, const Element*), GetValue getValue) {
    const auto count = static_cast<jsize>(alarms.size());
    LocalRef<Array> array = TakeLocal(env, (env->*make)(count));
    if (!array) {
        CLogTick("JNIEngine::updateNavigationLandmark").LogW("NewIntArray failed");
        return array;
    }
    std::vector<Element> values;
    for (const CAlarmData& alarm : alarms) values.push_back(alarm.*getValue);
    (env->*set)(array.Get(), 0, count, values.data());
    return array;
}

LocalRef<jobjectArray> MakeNames(JNIEnv* env, std::span<const CAlarmData> alarms) {
    const CLogTick log("JNIEngine::updateNavigationLandmark");
    const LocalRef<jclass> type = FindJavaClass(env, "java/lang/String");
    const auto count = static_cast<jsize>(alarms.size());
    LocalRef<jobjectArray> names;
    if (type) names = TakeLocal(env, env->NewObjectArray(count, type.Get(), nullptr));
    if (!names) log.LogW("NewObjectArray failed");
    for (jsize i = 0; names && i < count; ++i) {
        const LocalRef<jstring> name = NewJavaString(env, alarms[static_cast<size_t>(i)].name);
        if (!name) {
            log.LogW("NewString in for loop failed");
            return {};
        }
        env->SetObjectArrayElement(names.Get(), i, name.Get());
    }
    return names;
}

}  // namespace

void JNIEngine::updateNavigationSpeedAlarm(int32_t kind, double speed) const {
    m_callbacks.Call("updateNavigationSpeedAlarm", kind, speed);
}

void JNIEngine::updateNavigationLandmark(std::span<const CAlarmData> alarms) const {
    const std::string name =
        CLogTick::ToBString("JNIEngine::updateNavigationLandmark %d", static_cast<int>(alarms.size()));
    const CLogTick log(name.c_str(), CLogTick::Timed);
    JNIEnv* const env = m_callbacks.GetEnv();
    const auto makeInts = [&](int32_t CAlarmData::*value) {
        return MakeArray<jint>(env, alarms, &JNIEnv::NewIntArray, &JNIEnv::SetIntArrayRegion, value);
    };
    const auto types = makeInts(&CAlarmData::type), categories = makeInts(&CAlarmData::category),
               delays = makeInts(&CAlarmData::trafficDelay);
    const auto names = MakeNames(env, alarms);
    const auto distances =
        MakeArray<jdouble>(env, alarms, &JNIEnv::NewDoubleArray, &JNIEnv::SetDoubleArrayRegion, &CAlarmData::distance);
    if (!types || !categories || !names || !distances || !delays) return;
    m_callbacks.Call("updateNavigationLandmark", types.Get(), categories.Get(), names.Get(), distances.Get(),
                     delays.Get());
}

void JNIEngine::updateNavigationLandmarkZero() const {
    m_callbacks.Call("updateNavigationLandmarkZero");
}
