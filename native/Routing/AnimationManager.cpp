/*
 * A request flies the map to a place or draws the route, with this object as the listener, and the
 * end of the move goes back to Java with the pair of numbers that came with a request.
 * FlyToWholeRoute fills m_routes, and DrawAlongRoute, CopyRoutesToMap and HasShown work on that
 * copy, not on the planner's own list, so it has to run before them. Guidance may swap the copy
 * for its first route.
 */
#include "native/Routing/AnimationManager.h"

#include "Engine/Api/GeographicArea.h"
#include "Engine/Api/MapDrawing.h"
#include "Engine/Api/QualifiedCoordinates.h"
#include "native/ApiValues.h"
#include "native/JNIEngine.h"
#include "native/Log.h"
#include "native/Map/MapRenderManager.h"
#include "native/Routing/RoutingManager.h"

using namespace z48Api;

AnimationManager::AnimationManager(JNIEngine& engine) : m_engine(engine), m_routes(ProduceValue<IRouteList>()) {}

void AnimationManager::RoutingAnimation(int32_t value, int32_t step) {
    BRIDGE_LOG("AnimationManager::RoutingAnimation()");
    // Stored before anything can fail; NotifyComplete sends back whichever pair was stored last.
    m_value = value;
    m_step = step;
    if (!m_engine.GetMapRenderManager().IsAttachedSurface()) {
        BRIDGE_LOG("AnimationManager::RoutingAnimation(): IsAttachedSurface() is false");
        return;
    }
    switch (step) {
        case ToDestination:
            return FlyToDestination();
        case ToWholeRoute:
            return FlyToWholeRoute();
        case AlongRoute:
            return DrawAlongRoute();
        case ToDeparture:
            return FlyToDeparture();
    }
}

void AnimationManager::FlyToDestination() {
    constexpr int32_t kDetailLevel = 90;
    BRIDGE_LOG("AnimationManager::RoutingAnimationStep1()");
    const ILandmarkList& destinations = m_engine.GetRoutingManager().GetDestinations();
    // The last of the destinations is the end of the route: of three, the one at index 2.
    if (const ILandmark* last = destinations.Get(destinations.GetCount() - 1)) {
        FlyTo(*last, kDetailLevel);
    } else {
        BRIDGE_LOG("AnimationManager::RoutingAnimationStep1(): GetEndPoint() is NULL");
    }
}

void AnimationManager::FlyToWholeRoute() {
    constexpr int32_t kLevelThatFits = -1;
    BRIDGE_LOG("AnimationManager::RoutingAnimationStep2()");
    const RoutingManager& routing = m_engine.GetRoutingManager();
    ThrowIfOutOfMemory(m_routes->Assign(routing.GetRouteList()));
    // Whoever is guided and has planned nothing else since looks at his own way.
    const auto followed = ProduceValue<IRoute>();
    // The followed route is asked for only when the planned list is empty. It joins m_routes, so
    // that the drawing step finds it as well.
    if (m_routes->GetCount() == 0 && routing.GetCurrentRoute(*followed) == KNoError) {
        ThrowIfOutOfMemory(m_routes->Add(*followed));
    }
    const auto box = ProduceValue<IRectangleGeographicArea>();
    const auto corner = ProduceValue<ICoordinates>();
    if (const IRoute* route = m_routes->Get(0)) route->GetBoundingBox(*box);
    box->GetFirstCorner(*corner);
    // Without a route the box stays as it was produced, so this one check covers both that case
    // and a route that gave no valid box.
    if (!corner->IsValid()) {
        BRIDGE_LOG("AnimationManager::RoutingAnimationStep2(): pIRouteList is NULL");
        return;
    }
    m_engine.GetMapService().CenterOnArea(*box, kLevelThatFits, GetScreenCentre(), IMapService::TAnimation::Far, this);
}

void AnimationManager::DrawAlongRoute() {
    constexpr int32_t kDurationMs = 1000;
    BRIDGE_LOG("AnimationManager::RoutingAnimationStep3()");
    // The routes go onto the map even if the animation can't start, for want of a route or of the
    // extension.
    CopyRoutesToMap();
    auto* animation = m_engine.GetMapService().GetExtension<IMapRouteAnimation>();
    if (const IRoute* route = m_routes->Get(0); route && animation) {
        animation->StartRouteAnimation(*route, kDurationMs, this);
    } else {
        BRIDGE_LOG("####AnimationManager::RoutingAnimationStep3() CopyRoutesToMap() fail");
    }
}

void AnimationManager::FlyToDeparture() {
    constexpr int32_t kZoomLevel = 2;
    BRIDGE_LOG("AnimationManager::RoutingAnimationStep4()");
    const ILandmark& departure = m_engine.GetRoutingManager().GetDeparture();
    if (departure.GetQualifiedCoordinates().GetCoordinates().IsValid()) {
        FlyTo(departure, GetZoomLevels(m_engine.GetSettings().is3D).detailLevels[kZoomLevel]);
    } else {
        BRIDGE_LOG("AnimationManager::RoutingAnimationStep4(): GetStartPoint() is NULL");
    }
}

void AnimationManager::FlyTo(const ILandmark& place, int32_t detailLevel) {
    m_engine.GetMapService().CenterOnCoordinates(place.GetQualifiedCoordinates().GetCoordinates(), detailLevel,
                                                 GetScreenCentre(), IMapService::TAnimation::Far, this);
}

TScreenPoint AnimationManager::GetScreenCentre() const {
    const TRect viewport = m_engine.GetMapRenderManager().GetViewport();
    // A viewport of 1080 by 1920 gives the point (540, 960).
    return {viewport.width / 2, viewport.height / 2};
}

void AnimationManager::CopyRoutesToMap() {
    BRIDGE_LOG("AnimationManager::CopyRoutesToMap()");
    m_engine.GetMapRenderManager().CopyRoutesToMap(m_routes.Get());
}

void AnimationManager::OnFirstRoute(const IRoute& route) {
    // An empty list means that nothing was shown or that it was forgotten, and guidance then
    // brings no route in. Otherwise its one route replaces them all, so alternatives go too.
    if (m_routes->GetCount() == 0) return;
    m_routes->Clear();
    ThrowIfOutOfMemory(m_routes->Add(route));
}

bool AnimationManager::HasShown(const IRouteList& routes) const {
    // Only the first route of each list is compared; if either has none, the answer is false.
    const IRoute *shown = m_routes->Get(0), *route = routes.Get(0);
    return shown && route && shown->IsEqual(*route);
}

bool AnimationManager::StopRoutingAnimation() const {
    BRIDGE_LOG("AnimationManager::StopRoutingAnimation()");
    // Nothing is stopped here: the answer to CancelAnimation is handed on as it came.
    if (m_engine.CancelAnimation()) return true;
    BRIDGE_LOG("AnimationManager::StopRoutingAnimation(): CancelAnimation() is false");
    return false;
}

void AnimationManager::NotifyStart(bool determinate) {
    BRIDGE_LOG("AnimationManager::ProgressListener::NotifyStart hasProgress=(%d)", determinate);
}

void AnimationManager::NotifyComplete(int32_t code, const IString*) {
    BRIDGE_LOG("AnimationManager::ProgressListener::NotifyComplete reason=(%d)", code);
    // The code is only logged, so Java hears the same call whatever the reason for the end.
    m_engine.animationComplete(m_value, m_step);
}
