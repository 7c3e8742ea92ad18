#include "Engine/Managers/Guidance/Drive.h"

#include "Engine/Api/RoutePreferences.h"
#include "SearchSys/src/Routing/PRRouting.h"

bool CDrive::IsRouteReady() const {
    return m_route.engine && m_route.engine->HasRoute(true);
}

bool CDrive::IsOnFoot() const {
    using z48Api::IRoutePreferences;
    const IRoutePreferences* const choices = m_route.engine ? m_route.engine->GetPreferences().GetChoices() : nullptr;
    return choices && choices->GetTransportMode() == IRoutePreferences::Walking;
}
