/*
 * Takes over the choices of another set of preferences through its getters, so any implementation
 * of the interface can be the source.
 */
#include "Engine/ApiImpl/Values/RoutePreferencesImpl.h"

#include "Engine/ApiImpl/Values/OutOfMemory.h"

using namespace z48Api;

namespace z48ApiImpl {

EApiResult CRoutePreferencesImpl::Assign(const IRoutePreferences& other) {
    m_avoidMotorways = other.GetAvoidMotorways();
    m_avoidTollRoads = other.GetAvoidTollRoads();
    m_avoidFerries = other.GetAvoidFerries();
    m_avoidTurnArounds = other.GetAvoidTurnArounds();
    m_routeType = other.GetRouteType();
    m_transportMode = other.GetTransportMode();
    m_useTraffic = other.GetUseTraffic();
    // The list is copied last: when memory runs out here, the seven plain choices have already
    // changed.
    return CatchOutOfMemory([&] {
        other.GetValues(m_values);
        return KNoError;
    });
}

}  // namespace z48ApiImpl
