/*
 * Turns the engine's routes and lanes into Java objects through the class and field ids in
 * TRoutingClasses. NewItinerary first gathers the instructions of all legs into one flat list and
 * then makes an array of exactly that size; NewLaneInfo fills nested arrays, group by group and
 * lane by lane. A helper that fails answers with an empty reference or false, and its caller gives
 * up at once, so a half-filled object is dropped and not returned.
 */
#include "native/Routing/Itinerary.h"

#include "Engine/Api/Instruction.h"
#include "native/ApiValues.h"
#include "native/Jni/TString.h"
#include "native/LogTick.h"

using namespace z48Api;
using Velmor::CLogTick;

namespace NativeRoutingManager {
namespace {

// --- Instructions

// A route whose map was closed has none any more.
bool CollectInstructions(const IRoutesCollection& routes, IList<IRouteInstruction>& turns) {
    const CLogTick log("NativeRoutingManager::GetRouteIntineraryCount", CLogTick::Timed);
    // turns goes from leg to leg without being cleared, as it has to hold the instructions of all
    // of them at the end.
    const auto legs = ProduceValue<IList<IRouteSegment>>();
    for (int32_t i = 0; i < routes.GetCount(); ++i) {
        const IRoute* route = routes.GetRoute(i);
        if (!route) {
            log.LogE("IRoutesCollection GetRoute %d return NULL", i);
            return false;
        }
        // Only want of memory ends the work here. Any other code goes on with the legs that are in
        // the list, whereas a leg has to answer KNoError.
        if (route->GetSegments(*legs) == KOutOfMemory) {
            log.LogE("IRouteSegmentList GetItem %d return NULL", legs->GetCount());
            return false;
        }
        for (const IRouteSegment& leg : *legs) {
            if (leg.GetInstructions(turns) == KNoError) continue;
            log.LogE("IRouteIntrustionList GetItem %d return NULL", turns.GetCount());
            return false;
        }
    }
    return true;
}

LocalRef<jobject> NewItineraryData(JNIEnv* env, const TRoutingClasses& classes, const IRouteInstruction& turn,
                                   const CLogTick& log) {
    const auto& java = classes.itinerary;
    LocalRef<jobject> data = TakeLocal(env, env->NewObject(java.type, java.create));
    if (!data) {
        log.LogE("NewObject failed");
        return {};
    }
    const LocalRef<jstring> text = NewJavaString(env, turn.GetName());
    // A turn without a road gets an empty Java string, so that a null reference can only mean that
    // the string couldn't be made.
    const LocalRef<jstring> road = turn.HasRoad() ? NewJavaString(env, turn.GetRoad(0)) : NewJavaString(env, TString());
    if (!text || !road) {
        log.LogE("NewString failed");
        return {};
    }
    const ICoordinates& position = turn.GetTurnCoordinates();
    env->SetDoubleField(data.Get(), java.latitude, position.GetLatitude());
    env->SetDoubleField(data.Get(), java.longitude, position.GetLongitude());
    env->SetDoubleField(data.Get(), java.altitude, position.GetAltitude());
    env->SetObjectField(data.Get(), java.turn, text.Get());
    env->SetObjectField(data.Get(), java.followRoad, road.Get());
    env->SetIntField(data.Get(), java.turnInfo, static_cast<jint>(turn.GetTurnIconRef().GetKind()));
    env->SetIntField(data.Get(), java.turnEvent, turn.GetTurnIconRef().GetIndex());
    env->SetDoubleField(data.Get(), java.distance, turn.GetDistanceToTurn());
    return data;
}

// --- Lanes

// An array of what is made of each item of the list.
template <class List, class Make>
LocalRef<jobjectArray> NewLaneArray(JNIEnv* env, jclass type, const char* name, const List& items, const CLogTick& log,
                                    Make make) {
    LocalRef<jobjectArray> array = TakeLocal(env, env->NewObjectArray(items.GetCount(), type, nullptr));
    if (!array) log.LogE("NewObjectArray %s failed", name);
    // The array is tested in the loop's condition: a failed one skips the loop and is returned as
    // the empty reference it is.
    for (int32_t i = 0; array && i < items.GetCount(); ++i) {
        const LocalRef<jobject> element = make(*items.Get(i));
        if (!element) {
            log.LogE("NewObject %s failed", name);
            return {};
        }
        env->SetObjectArrayElement(array.Get(), i, element.Get());
    }
    return array;
}

LocalRef<jobject> NewLaneItem(JNIEnv* env, const TRoutingClasses& java, const Lane::IItem& lane, const CLogTick& log) {
    LocalRef<jobject> item = TakeLocal(env, env->NewObject(java.lane.type, java.lane.create));
    if (!item) return {};
    // A lane is itself a list of directions, so the helper that makes the array of lanes runs
    // again inside it.
    const auto directions = NewLaneArray(env, java.direction.type, "LaneDirection", lane, log, [&](const auto& way) {
        // NewObject takes C varargs, where nothing converts an argument to the constructor's type,
        // so the enum is cast to jint by hand.
        return TakeLocal(env, env->NewObject(java.direction.type, java.direction.create,
                                             static_cast<jint>(way.suggestion), way.shape));
    });
    if (!directions) return {};
    env->SetObjectField(item.Get(), java.lane.items, directions.Get());
    return item;
}

bool MakeLanes(JNIEnv* env, const TRoutingClasses& java, jobject group, const Lane::IList& lanes) {
    const CLogTick log("NativeRoutingManager::NewLaneInfoLanes", CLogTick::Timed);
    // Zero is a valid count and gives an empty array; a negative one can't be the length of a Java
    // array.
    if (lanes.GetCount() < 0) {
        log.LogE("IList::GetCount = %d", lanes.GetCount());
        return false;
    }
    const auto items = NewLaneArray(env, java.lane.type, "LaneItem", lanes, log,
                                    [&](const Lane::IItem& lane) { return NewLaneItem(env, java, lane, log); });
    if (items) env->SetObjectField(group, java.lanes.items, items.Get());
    return static_cast<bool>(items);
}

}  // namespace

LocalRef<jobjectArray> NewItinerary(JNIEnv* env, const TRoutingClasses& classes, const IRoutesCollection* routes) {
    const CLogTick log("NativeRoutingManager::native_GetRouteItineraries");
    const auto turns = ProduceValue<IList<IRouteInstruction>>();
    // No routes at all skips the gathering and gives an array of length 0, so Java can tell that
    // from the null of a failure.
    if (routes && !CollectInstructions(*routes, *turns)) return {};
    auto array = TakeLocal(env, env->NewObjectArray(turns->GetCount(), classes.itinerary.type, nullptr));
    if (!array) {
        log.LogE("NewObjectArray failed");
        return {};
    }
    jsize index = 0;
    for (const IRouteInstruction& turn : *turns) {
        // The reference is held for one turn of the loop only, as the array keeps the object by
        // itself; a long route would otherwise pile up local references.
        const LocalRef<jobject> data = NewItineraryData(env, classes, turn, log);
        if (!data) return {};
        env->SetObjectArrayElement(array.Get(), index++, data.Get());
    }
    return array;
}

LocalRef<jobject> NewLaneInfo(JNIEnv* env, const Lane::IInfo& lanes) {
    // This one is called without class ids and fetches them itself. A null env ends it here,
    // before any JNI call.
    const TRoutingClasses* java = env ? PrepareID(env) : nullptr;
    if (!java) return {};
    const CLogTick log("NativeRoutingManager::NewLaneInfo", CLogTick::Timed);
    LocalRef<jobject> info = TakeLocal(env, env->NewObject(java->laneInfo.type, java->laneInfo.create));
    if (!info) {
        log.LogE("NewObject failed");
        return {};
    }
    const std::pair<jfieldID, const Lane::IList&> groups[] = {{java->laneInfo.left, lanes.GetLeftExtendedLanes()},
                                                              {java->laneInfo.normal, lanes.GetNormalLanes()},
                                                              {java->laneInfo.right, lanes.GetRightExtendedLanes()}};
    for (const auto& [field, list] : groups) {
        // The three groups aren't made here: the constructor has to have put them into the
        // object's fields, and they are filled in place. A null field counts as a failure.
        const LocalRef<jobject> group = TakeLocal(env, env->GetObjectField(info.Get(), field));
        if (group && MakeLanes(env, *java, group.Get(), list)) continue;
        log.LogE("%s failed", group ? "MakeLanes" : "GetObjectField");
        return {};
    }
    return info;
}

}  // namespace NativeRoutingManager
