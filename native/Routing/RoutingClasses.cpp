/*
 * Looks up the Java classes for routes, preferences and lanes together with their constructors and
 * fields, and keeps the result for the process. PrepareID runs one finder through three groups of
 * lookups, which fill a local structure. That structure becomes the shared one only if every
 * lookup has succeeded; otherwise the next call starts again from the beginning. The order of the
 * lookups matters, since a member is searched in the class that was found last.
 */
#include "native/Routing/RoutingClasses.h"

#include <optional>
#include <vector>

#include "native/Jni/JavaObjects.h"
#include "native/LogTick.h"

// Works by joining string literals, so the name has to be a literal, too. "L"
// ROUTING_CLASS("LaneInfo$Lanes;") becomes "Lcom/kvo/velmor/engine/LaneInfo$Lanes;", with the
// semicolon of the signature inside the argument.
#define ROUTING_CLASS(name) "com/kvo/velmor/engine/" name

namespace NativeRoutingManager {
namespace {

// Finds one class after the other, and the members of the last one. After a failure it finds nothing more.
class CClassFinder {
public:
    explicit CClassFinder(JNIEnv* env) : m_env(env) {}

    // The log names a class that is part of another one by that.
    jclass FindClass(const char* name, const char* relatedTo = nullptr) {
        // Once a lookup has failed, no more JNI lookups are made, so the log has only the first
        // failure.
        if (m_hasFailed) return nullptr;
        // Only the pointer is kept for the log, so the text must live as long as members of this
        // class are looked up.
        m_name = relatedTo ? relatedTo : name;
        m_relation = relatedTo ? " related" : "";
        // A local reference would end with the native call, so a global one is kept. What the
        // caller gets is the bare handle; the vector owns the reference until Keep detaches it.
        m_classes.push_back(MakeGlobal(m_env, FindJavaClass(m_env, name).Get()));
        m_hasFailed = !m_classes.back();
        if (m_hasFailed) m_log.LogE("jenv->FindClass %s%s failed", m_name, m_relation);
        return m_classes.back().Get();
    }
    jmethodID FindConstructor(const char* signature = "()V") { return Find(&JNIEnv::GetMethodID, "<init>", signature); }
    jfieldID FindField(const char* name, const char* signature) { return Find(&JNIEnv::GetFieldID, name, signature); }

    // When all was found, the classes stay loaded for good.
    bool Keep() {
        // After a failure nothing is detached, and the references stay with the finder.
        if (m_hasFailed) return false;
        for (GlobalRef<jclass>& type : m_classes) type.Detach();
        return true;
    }

private:
    // One body for methods and fields: the JNIEnv function passed in decides whether Id is
    // jmethodID or jfieldID.
    template <class Id>
    Id Find(Id (JNIEnv::*find)(jclass, const char*, const char*), const char* name, const char* signature) {
        if (m_hasFailed) return nullptr;
        const Id id = (m_env->*find)(m_classes.back().Get(), name, signature);
        // A failed lookup leaves a Java exception pending, and most JNI calls are not allowed
        // until it is cleared. ClearJavaException stands first so that it also runs when id is
        // null; the other way round, || would skip it.
        m_hasFailed = ClearJavaException(m_env) || !id;
        if (m_hasFailed) m_log.LogE("%s%s jenv->GetMethodID/GetFieldID failed", m_name, m_relation);
        return id;
    }

    const Velmor::CLogTick m_log{"NativeRoutingManager::PrepareID", Velmor::CLogTick::Timed};
    JNIEnv* m_env;
    std::vector<GlobalRef<jclass>> m_classes;
    const char* m_name = "";
    const char* m_relation = "";
    bool m_hasFailed = false;
};

void FindItinerary(CClassFinder& finder, TRoutingClasses& found) {
    // The initializers in braces run in the order they are written, so FindClass comes first and
    // the members after it are searched in the class it found. The type has to stay at the head of
    // each such list.
    found.itinerary = {.type = finder.FindClass(ROUTING_CLASS("ItineraryData")),
                       .create = finder.FindConstructor(),
                       .latitude = finder.FindField("mLatitude", "D"),
                       .longitude = finder.FindField("mLongitude", "D"),
                       .altitude = finder.FindField("mAltitude", "D"),
                       .turn = finder.FindField("mTurn", "Ljava/lang/String;"),
                       .followRoad = finder.FindField("mFollowRoad", "Ljava/lang/String;"),
                       .turnInfo = finder.FindField("mTurnInfo", "I"),
                       .turnEvent = finder.FindField("mTurnEvent", "I"),
                       .distance = finder.FindField("mDistanceToNextTurn", "D")};
}

void FindPreferences(CClassFinder& finder, TRoutingClasses& found) {
    found.preferences = {.type = finder.FindClass(ROUTING_CLASS("RoutePreferences")),
                         .transportMode = finder.FindField("mTransportMode", "I"),
                         .routeType = finder.FindField("mRouteType", "I"),
                         .avoidFerries = finder.FindField("mAvoidFerries", "Z"),
                         .avoidMotorways = finder.FindField("mAvoidMotorways", "Z"),
                         .avoidTollRoads = finder.FindField("mAvoidTollRoads", "Z"),
                         .avoidTurnArounds = finder.FindField("mAvoidTurnAroundInstruction", "Z"),
                         .useTraffic = finder.FindField("mUseTraffic", "Z")};

    // From here on fields are searched in the alarm class, so all fields of the route preferences
    // must have been looked up before.
    found.alarms.type = finder.FindClass(ROUTING_CLASS("AlarmPreferences"));
    // The IDs get the index of their table entry: switches[0] belongs to "mSpeedAlarm" and
    // distances[0] to "mAlarmSafetyCameraDistance". A new table entry is looked up here without
    // any change to the loops.
    for (size_t i = 0; i < std::size(kAlarmSwitches); ++i) {
        found.alarms.switches[i] = finder.FindField(kAlarmSwitches[i].name, "Z");
    }
    for (size_t i = 0; i < std::size(kAlarmDistances); ++i) {
        found.alarms.distances[i] = finder.FindField(kAlarmDistances[i].name, "D");
    }
}

// The classes are nested: a LaneInfo has three Lanes, each with an array of LaneItem, each of
// those with an array of LaneDirection. All four pass kLaneInfo as the related name, so a failure
// in any of them is logged under LaneInfo.
void FindLanes(CClassFinder& finder, TRoutingClasses& found) {
    constexpr char kLaneInfo[] = ROUTING_CLASS("LaneInfo");
    constexpr char kGroup[] = "L" ROUTING_CLASS("LaneInfo$Lanes;");
    found.laneInfo = {.type = finder.FindClass(kLaneInfo, kLaneInfo),
                      .create = finder.FindConstructor(),
                      .left = finder.FindField("mLeftExtendedLanes", kGroup),
                      .normal = finder.FindField("mNormalLanes", kGroup),
                      .right = finder.FindField("mRightExtendedLanes", kGroup)};
    found.lanes = {.type = finder.FindClass(ROUTING_CLASS("LaneInfo$Lanes"), kLaneInfo),
                   .create = finder.FindConstructor(),
                   .items = finder.FindField("mItems", "[L" ROUTING_CLASS("LaneInfo$LaneItem;"))};
    found.lane = {.type = finder.FindClass(ROUTING_CLASS("LaneInfo$LaneItem"), kLaneInfo),
                  .create = finder.FindConstructor(),
                  .items = finder.FindField("mLaneDirections", "[L" ROUTING_CLASS("LaneInfo$LaneDirection;"))};
    found.direction = {.type = finder.FindClass(ROUTING_CLASS("LaneInfo$LaneDirection"), kLaneInfo),
                       .create = finder.FindConstructor("(II)V"),
                       .items = nullptr};
    // Its constructor fills them.
    finder.FindField("mSuggestion", "I");
    // The IDs of these two fields are dropped, but a missing one still marks the finder as failed
    // and makes PrepareID return null.
    finder.FindField("mShape", "I");
}

}  // namespace

// The static stays empty after a failure, so each later call tries the whole lookup again. After a
// success it is never replaced, and the pointer holds for the rest of the process.
const TRoutingClasses* PrepareID(JNIEnv* env) {
    static std::optional<TRoutingClasses> classes;
    if (classes) return &*classes;
    CClassFinder finder(env);
    TRoutingClasses found{};
    FindItinerary(finder, found);
    FindPreferences(finder, found);
    FindLanes(finder, found);
    return finder.Keep() ? &classes.emplace(found) : nullptr;
}

}  // namespace NativeRoutingManager

#undef ROUTING_CLASS
