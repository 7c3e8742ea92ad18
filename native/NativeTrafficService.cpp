// The natives that ask for traffic events.
#include "native/ApiValues.h"
#include "native/LogTick.h"
#include "native/Map/MapRenderManager.h"
#include "native/Native.h"
#include "native/NativeTable.h"
#include "native/Store/StoreManager.h"

namespace NativeTrafficService {
namespace {

// Answers -1 without an engine.
template <class Call>
jint WithService(const char* name, Call call) {
    // Lives until the return, so its timing includes the work of the call passed in.
    const Velmor::CLogTick log(name, Velmor::CLogTick::Timed);
    JNIEngine* const engine = GetEngine();
    // The call runs before this function returns, which is why the lambdas below may capture their
    // arguments by reference. It is not run at all without an engine.
    if (engine) return call(*engine, engine->GetStoreManager().GetTrafficService());
    log.LogE("pEngine was NULL");
    return -1;
}

jint native_GetTrafficUpdateMode(JNIEnv*, jclass) {
    return WithService("NativeTrafficService::native_GetTrafficUpdateMode",
                       [](JNIEngine&, CTrafficService& traffic) { return static_cast<jint>(traffic.GetState()); });
}

// Finds the centre by way of the map's cursor: a viewport of 800 by 480 puts it at 400, 240, and
// the coordinates read there go into the query. The cursor is not put back afterwards.
jint native_QueryInMapCenter(JNIEnv*, jclass, jint radius) {
    return WithService("NativeTrafficService::native_QueryInMapCenter",
                       [&](JNIEngine& engine, CTrafficService& traffic) {
                           z48Api::IMapService& map = engine.GetMapService();
                           const z48Api::TRect view = engine.GetMapRenderManager().GetViewport();
                           const auto centre = ProduceCoordinates();
                           map.SetCursorPosition({view.width / 2, view.height / 2}, false);
                           // Reads the place under the cursor, so it must follow the move above;
                           // before it, the query would go to wherever the cursor was last.
                           map.GetCursorCoordinates(*centre);
                           return traffic.Query(centre->GetLatitude(), centre->GetLongitude(), radius);
                       });
}

jint native_Query(JNIEnv*, jclass, jdouble latitude, jdouble longitude, jint radius) {
    return WithService("NativeTrafficService::native_Query", [&](JNIEngine&, CTrafficService& traffic) {
        return traffic.Query(latitude, longitude, radius);
    });
}

// Passes on the service's own answer, so -1 for a missing engine shares its range with whatever
// the service returns.
jint native_Cancel(JNIEnv*, jclass) {
    return WithService("NativeTrafficService::native_Cancel",
                       [](JNIEngine&, CTrafficService& traffic) { return traffic.Cancel(); });
}

}  // namespace
}  // namespace NativeTrafficService

bool RegisterNatives_NativeTrafficService(JNIEnv* env) {
    const JNINativeMethod methods[] = {
        NATIVE_AS("VelmorTrafficGetTrafficUpdateMode", "()I", NativeTrafficService::native_GetTrafficUpdateMode),
        NATIVE_AS("VelmorTrafficQueryInMapCenter", "(I)I", NativeTrafficService::native_QueryInMapCenter),
        NATIVE_AS("VelmorTrafficQuery", "(DDI)I", NativeTrafficService::native_Query),
        NATIVE_AS("VelmorTrafficCancel", "()I", NativeTrafficService::native_Cancel),
    };
    // The string is just the name of the scope in the log; Java finds the methods through the
    // names in the table.
    return RegisterInScope(env, "RegisterNatives_NatvieTrafficService", methods);
}
