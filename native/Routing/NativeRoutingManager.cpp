// The natives of routes and guidance.
#include "native/ApiValues.h"
#include "native/JNIEngine.h"
#include "native/LogTick.h"
#include "native/NativeTable.h"
#include "native/Routing/Itinerary.h"
#include "native/Routing/RoutingClasses.h"
#include "native/Routing/RoutingManager.h"

namespace NativeRoutingManager {
namespace {

// One native from its beginning to its end, and its way to the manager. False while no engine runs.
class CRoutingCall {
public:
    // log is declared before m_engine, so it is built first and destroyed last: its time covers
    // the whole call, the search for the engine included.
    explicit CRoutingCall(const char* name) : log(name, Velmor::CLogTick::Timed) {
        if (!m_engine) log.LogE("pEngine is NULL");
    }

    // Has to be asked before the arrow is used, which dereferences the engine without a check.
    // Being explicit, it works in conditions and with && and !, but doesn't turn into a number by
    // accident.
    explicit operator bool() const { return m_engine; }
    RoutingManager* operator->() const { return &m_engine->GetRoutingManager(); }

    const Velmor::CLogTick log;

private:
    // Asked for once, so that the check and the use within one native see the same pointer.
    JNIEngine* m_engine = GetEngine();
};

// Preferences are taken from any object that has the fields, but only written into one of the very class.
bool IsKindOf(JNIEnv* env, jobject object, jclass type) {
    // IsInstanceOf answers true for a null object, so null has to be ruled out first: the callers
    // read fields from the object afterwards.
    return object && env->IsInstanceOf(object, type);
}
bool IsExactly(JNIEnv* env, jobject object, jclass type) {
    // A subclass fails here, since its class is another object. IsSameObject is needed because two
    // references to one class may differ as pointers.
    return object && env->IsSameObject(TakeLocal(env, env->GetObjectClass(object)).Get(), type);
}

// --- The routes on the map

jstring native_GetRouteSummary(JNIEnv* env, jclass) {
    if (!PrepareID(env)) return nullptr;
    const CRoutingCall routing("NativeRoutingManager::native_GetRouteSummary");
    if (!routing) return nullptr;
    z48Api::TString summary;
    // Only the first route is named. Without one, summary stays empty and Java gets an empty
    // string; null is left for a missing engine, missing class ids or a string that couldn't be
    // made.
    if (const z48Api::IRoutesCollection* routes = routing->GetMapRoutes(); routes && routes->GetCount() > 0) {
        if (const z48Api::IRoute* route = routes->GetRoute(0)) {
            route->GetName(summary);
        } else {
            routing.log.LogE("IRoutesCollection GetItem 0 return NULL");
        }
    }
    LocalRef<jstring> text = NewJavaString(env, summary);
    if (!text) routing.log.LogE("NewString failed");
    // Detach gives the reference up to the JVM, which takes over what a native returns; text must
    // not release it on leaving.
    return text.Detach();
}

jobjectArray native_GetRouteItineraries(JNIEnv* env, jclass) {
    const TRoutingClasses* java = PrepareID(env);
    if (!java) return nullptr;
    const CRoutingCall routing("NativeRoutingManager::native_GetRouteItineraries");
    // Null means a failure or no engine. An engine without routes gives an array of length 0, see
    // NewItinerary.
    return routing ? NewItinerary(env, *java, routing->GetMapRoutes()).Detach() : nullptr;
}

void native_ClearRoute(JNIEnv*, jclass) {
    // The call is declared inside the condition, so it lives to the end of the statement and log
    // measures ClearRoute as well.
    if (const CRoutingCall routing{"NativeRoutingManager::native_ClearRoute"}) routing->ClearRoute();
}

// --- Preferences

jint native_SetRoutePreferences(JNIEnv* env, jclass, jobject object) {
    const CRoutingCall routing("NativeRoutingManager::native_SetRoutePreferences");
    const TRoutingClasses* java = PrepareID(env);
    // The order matters: the last test dereferences java, and the fields may be read only once it
    // has passed. Failing any of the three gives -1 and leaves the preferences as they were.
    if (!java || !routing || !IsKindOf(env, object, java->preferences.type)) return -1;
    const auto& fields = java->preferences;
    // The seven values are gathered in an object of their own, so that the manager is given them
    // all in one call.
    const auto chosen = ProduceValue<z48Api::IRoutePreferences>();
    // The manager's side is unsigned: a Java -1 becomes 4294967295 here, and the cast in
    // native_GetRoutePreferences would turn that into -1 again.
    chosen->SetTransportMode(static_cast<uint32_t>(env->GetIntField(object, fields.transportMode)));
    chosen->SetRouteType(static_cast<uint32_t>(env->GetIntField(object, fields.routeType)));
    chosen->SetAvoidFerries(env->GetBooleanField(object, fields.avoidFerries));
    chosen->SetAvoidMotorways(env->GetBooleanField(object, fields.avoidMotorways));
    chosen->SetAvoidTollRoads(env->GetBooleanField(object, fields.avoidTollRoads));
    chosen->SetAvoidTurnArounds(env->GetBooleanField(object, fields.avoidTurnArounds));
    chosen->SetUseTraffic(env->GetBooleanField(object, fields.useTraffic));
    routing->SetRoutePreferences(*chosen);
    return 0;
}

jint native_GetRoutePreferences(JNIEnv* env, jclass, jobject object) {
    const CRoutingCall routing("NativeRoutingManager::native_GetRoutePreferences");
    const TRoutingClasses* java = PrepareID(env);
    if (!java || !routing || !IsExactly(env, object, java->preferences.type)) return -1;
    const auto& fields = java->preferences;
    const auto chosen = ProduceValue<z48Api::IRoutePreferences>();
    routing->GetRoutePreferences(*chosen);
    env->SetIntField(object, fields.transportMode, static_cast<jint>(chosen->GetTransportMode()));
    env->SetIntField(object, fields.routeType, static_cast<jint>(chosen->GetRouteType()));
    env->SetBooleanField(object, fields.avoidFerries, chosen->GetAvoidFerries());
    env->SetBooleanField(object, fields.avoidMotorways, chosen->GetAvoidMotorways());
    env->SetBooleanField(object, fields.avoidTollRoads, chosen->GetAvoidTollRoads());
    env->SetBooleanField(object, fields.avoidTurnArounds, chosen->GetAvoidTurnArounds());
    env->SetBooleanField(object, fields.useTraffic, chosen->GetUseTraffic());
    return 0;
}

jint native_SetAlarmPreferences(JNIEnv* env, jclass, jobject object) {
    const CRoutingCall routing("NativeRoutingManager::native_SetAlarmPreferences");
    const TRoutingClasses* java = PrepareID(env);
    if (!java || !routing || !IsKindOf(env, object, java->alarms.type)) return -1;
    // A reference to the manager's own preferences, not a copy, so the loops below write straight
    // into them. ApplyAlarmPreferences has to come last, when all switches and distances are in.
    TAlarmPreferences& alarms = routing->GetAlarms().GetPreferences();
    for (size_t i = 0; i < std::size(kAlarmSwitches); ++i) {
        // Two tables run in step: row i of kAlarmSwitches holds the pointer to the member, and
        // entry i of switches the Java field, so both have to keep the same order. The pointer is
        // read from the row first and then applied to alarms.
        alarms.*kAlarmSwitches[i].value = env->GetBooleanField(object, java->alarms.switches[i]);
    }
    for (size_t i = 0; i < std::size(kAlarmDistances); ++i) {
        alarms.*kAlarmDistances[i].value = env->GetDoubleField(object, java->alarms.distances[i]);
    }
    routing->GetAlarms().ApplyAlarmPreferences();
    return 0;
}

jint native_GetAlarmPreferences(JNIEnv* env, jclass, jobject object) {
    const CRoutingCall routing("NativeRoutingManger::native_GetAlarmPreferences");
    const TRoutingClasses* java = PrepareID(env);
    if (!java || !routing || !IsExactly(env, object, java->alarms.type)) return -1;
    const TAlarmPreferences& alarms = routing->GetAlarms().GetPreferences();
    for (size_t i = 0; i < std::size(kAlarmSwitches); ++i) {
        // The same tables as in native_SetAlarmPreferences, used the other way, so a switch comes
        // back in the field it was set from.
        env->SetBooleanField(object, java->alarms.switches[i], alarms.*kAlarmSwitches[i].value);
    }
    for (size_t i = 0; i < std::size(kAlarmDistances); ++i) {
        env->SetDoubleField(object, java->alarms.distances[i], alarms.*kAlarmDistances[i].value);
    }
    return 0;
}

// --- Calculating

void native_SetDeparture(JNIEnv*, jclass, jdouble latitude, jdouble longitude, jdouble altitude) {
    const CRoutingCall routing("NativeRoutingManager::native_SetDeparture");
    if (routing) routing->SetRouteDeparture(latitude, longitude, altitude);
}

void native_SetDestination(JNIEnv*, jclass, jdouble latitude, jdouble longitude, jdouble altitude) {
    const CRoutingCall routing("NativeRoutingManager::native_SetDestination");
    if (routing) routing->SetRouteDestination(latitude, longitude, altitude);
}

void native_SetDestinations(JNIEnv* env, jclass, jdoubleArray latitudes, jdoubleArray longitudes,
                            jdoubleArray altitudes) {
    const CRoutingCall routing("NativeRoutingManager::native_SetDestinations");
    if (!routing) return;
    // A missing array counts as -1, which no real length equals, so one array without the other is
    // refused, even if the other is empty.
    const auto count = [env](jdoubleArray array) { return array ? env->GetArrayLength(array) : -1; };
    // Only latitudes and longitudes have to match: with 3 and 2 nothing is set. The altitudes
    // count for the message alone and aren't passed on.
    if (count(latitudes) != count(longitudes)) {
        routing.log.LogE("wrong input array counts:(%d,%d,%d)", count(latitudes), count(longitudes), count(altitudes));
        return;
    }
    routing->SetRouteDestinations(ReadJavaArray(env, latitudes), ReadJavaArray(env, longitudes));
}

jint native_StartRoutingForWalk(JNIEnv*, jclass) {
    const CRoutingCall routing("NativeRoutingManager::native_StartRoutingForWalk");
    // The flag is true for walking and false for driving, as in StartNavigation. Java gets
    // CalculateRoute's own code, or -1 without an engine.
    return routing ? routing->CalculateRoute(true) : -1;
}

jint native_StartRoutingForDrive(JNIEnv*, jclass) {
    const CRoutingCall routing("NativeRoutingManager::native_StartRouteingForDrive");
    return routing ? routing->CalculateRoute(false) : -1;
}

jint native_CancelRouting(JNIEnv*, jclass) {
    const CRoutingCall routing("NativeRoutingManager::native_CancelRouting");
    return routing ? routing->CancelCalculateRoute() : -1;
}

jboolean native_IsRoutingActive(JNIEnv*, jclass) {
    const CRoutingCall routing("NativeRoutingManager::native_IsRoutingActive");
    // Without an engine the answer is false, and && keeps the manager from being asked.
    return routing && routing->IsCalculateRouteRunning();
}

// --- Guidance

jint native_StartNavigationForWalk(JNIEnv*, jclass) {
    const CRoutingCall routing("NativeRoutingManager::native_StartNavigationForWalk");
    return routing ? routing->StartNavigation(true) : -1;
}

jint native_StartNavigationForDrive(JNIEnv*, jclass) {
    const CRoutingCall routing("NativeRoutingManager::native_StartNavigationForDrive");
    return routing ? routing->StartNavigation(false) : -1;
}

void native_CancelNavigation(JNIEnv*, jclass) {
    // Unlike native_CancelRouting this has no result, so Java can't tell from it whether an engine
    // was there.
    if (const CRoutingCall routing{"NativeRoutingManager::native_CancelNavigation"}) routing->CancelNavigation();
}

jboolean native_IsNavigationActive(JNIEnv*, jclass) {
    const CRoutingCall routing("NativeRoutingManager::native_IsNavigationActive");
    return routing && routing->IsNavigationActive();
}

void native_UpdateNavigationSound(JNIEnv*, jclass) {
    const CRoutingCall routing("NativeRoutingManager::native_UpdateNavigationSound");
    if (routing) routing->UpdateNavigationSound();
}

void native_SetMuteInNavigation(JNIEnv*, jclass, jboolean isMute) {
    // Muting goes straight to the prompts, with no look here at whether guidance is active.
    // Without an engine the wish is dropped and not kept for later.
    if (const CRoutingCall routing{"NativeRoutingManager::native_SetMuteInNavigation"})
        routing->GetPrompts().SetMute(isMute);
}

jboolean native_IsMuteInNavigation(JNIEnv*, jclass) {
    const CRoutingCall routing("NativeRoutingManager::native_IsMuteInNavigation");
    // False stands for a missing engine as well as for prompts that aren't muted.
    return routing && routing->GetPrompts().IsMute();
}

}  // namespace
}  // namespace NativeRoutingManager

bool RegisterNatives_NativeRoutingManager(JNIEnv* env) {
    const JNINativeMethod methods[] = {
        NATIVE_AS("VelmorGetRouteSummary", "()Ljava/lang/String;", NativeRoutingManager::native_GetRouteSummary),
        NATIVE_AS("VelmorGetRouteItineraries", "()[Lcom/kvo/velmor/engine/ItineraryData;",
                  NativeRoutingManager::native_GetRouteItineraries),
        NATIVE_AS("VelmorNavigationSetRoutePreferences", "(Lcom/kvo/velmor/engine/RoutePreferences;)I",
                  NativeRoutingManager::native_SetRoutePreferences),
        NATIVE_AS("VelmorNavigationGetRoutePreferences", "(Lcom/kvo/velmor/engine/RoutePreferences;)I",
                  NativeRoutingManager::native_GetRoutePreferences),
        NATIVE_AS("VelmorNavigationSetAlarmPreferences", "(Lcom/kvo/velmor/engine/AlarmPreferences;)I",
                  NativeRoutingManager::native_SetAlarmPreferences),
        NATIVE_AS("VelmorNavigationGetAlarmPreferences", "(Lcom/kvo/velmor/engine/AlarmPreferences;)I",
                  NativeRoutingManager::native_GetAlarmPreferences),
        NATIVE_AS("VelmorSetDeparture", "(DDD)V", NativeRoutingManager::native_SetDeparture),
        NATIVE_AS("VelmorSetDestination", "(DDD)V", NativeRoutingManager::native_SetDestination),
        NATIVE_AS("VelmorSetDestinations", "([D[D[D)V", NativeRoutingManager::native_SetDestinations),
        NATIVE_AS("VelmorSetMuteInNavigation", "(Z)V", NativeRoutingManager::native_SetMuteInNavigation),
        NATIVE_AS("VelmorIsMuteInNavigation", "()Z", NativeRoutingManager::native_IsMuteInNavigation),
        NATIVE_AS("VelmorStartRoutingForWalk", "()I", NativeRoutingManager::native_StartRoutingForWalk),
        NATIVE_AS("VelmorStartRoutingForDrive", "()I", NativeRoutingManager::native_StartRoutingForDrive),
        NATIVE_AS("VelmorCancelRouting", "()I", NativeRoutingManager::native_CancelRouting),
        NATIVE_AS("VelmorIsRoutingActive", "()Z", NativeRoutingManager::native_IsRoutingActive),
        NATIVE_AS("VelmorClearRoute", "()V", NativeRoutingManager::native_ClearRoute),
        NATIVE_AS("VelmorStartNavigationForWalk", "()I", NativeRoutingManager::native_StartNavigationForWalk),
        NATIVE_AS("VelmorStartNavigationForDrive", "()I", NativeRoutingManager::native_StartNavigationForDrive),
        NATIVE_AS("VelmorCancelNavigation", "()V", NativeRoutingManager::native_CancelNavigation),
        NATIVE_AS("VelmorUpdateNavigationSound", "()V", NativeRoutingManager::native_UpdateNavigationSound),
        NATIVE_AS("VelmorIsNavigationActive", "()Z", NativeRoutingManager::native_IsNavigationActive),
    };
    return RegisterInScope(env, "RegisterNatives_NatvieRoutingManager", methods);
}
