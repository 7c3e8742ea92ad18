/*
 * Links the routes in a collection to the view that draws them. Changes to the collection come in
 * through IRoutesView and renew the labels, while the progress of an animation comes in through
 * IProgressListener and goes out as notices for the host's listener.
 */
#include "Engine/JSR293/Map/ShownRoutes.h"

#include "Engine/JSR293/Map/MapService.h"
#include "Engine/Managers/Scene/SceneRoutes.h"
#include "Platform/Core/Log.h"

CShownRoutes::CShownRoutes(CMapService& service, CSceneRoutes& drawn, CHostNotices& notices)
    : m_service(service), m_drawn(drawn), m_notices(notices) {
    m_collection.SetMapView(this);
}

// The service is past redrawing.
CShownRoutes::~CShownRoutes() {
    // Without a listener, an end that is reported while the routes are being left posts nothing.
    m_listener = nullptr;
    m_drawn.LeaveRoutes(m_service);
    // The collection loses its view before it is cleared, or each removal could ask the service
    // for a redraw.
    m_collection.SetMapView(nullptr);
    m_collection.Clear();
}

std::optional<TShownRoute> CShownRoutes::Get(int32_t index) const {
    const z48ApiImpl::CRouteImpl* const route = m_collection.GetRoute(index);
    if (!route) return std::nullopt;
    return TShownRoute{route->GetRouteId(),
                       {.outline = m_collection.GetFirstColour(index),
                        .ahead = m_collection.GetSecondColour(index),
                        .passed = m_collection.GetThirdColour(index)},
                       static_cast<int32_t>(m_collection.GetDisplayMode(index))};
}

uintptr_t CShownRoutes::GetViewKey() const {
    return CSceneRoutes::GetViewKey(m_service);
}

void CShownRoutes::RenewLabels() {
    m_service.InvalidateLabelCache();
    m_service.Redraw();
}

// --- The animation

void CShownRoutes::StartAnimation(const z48Api::IRoute& route, int32_t durationMs,
                                  z48Api::IProgressListener* listener) {
    const z48ApiImpl::CRouteImpl& own = z48ApiImpl::CRouteImpl::From(route);
    // A route without a service is only logged; the listener hears nothing.
    if (!Z48_LOG_UNLESS(own.GetService(),
                        "CMapService::StartRouteAnimation - nav service pointer null for route index %d",
                        own.GetRouteId())) {
        return;
    }
    // It waits here because the present listener is still needed, to be told in NotifyStart that
    // its animation was cancelled.
    m_nextListener = listener;
    m_drawn.StartRouteAnimation(own.GetRouteId(), durationMs, this);
}

// An animation that runs already goes on for the new listener.
void CShownRoutes::NotifyStart(bool) {
    NotifyComplete(z48Api::KCancelled, nullptr);
    m_listener = m_nextListener;
    Post(THostNotice::AnimationStarted, 0, m_listener);
}

void CShownRoutes::NotifyComplete(int32_t code, const z48Api::IString*) {
    // The listener is forgotten as the notice is posted, so a second end reaches nobody.
    Post(THostNotice::AnimationEnded, code, std::exchange(m_listener, nullptr));
}

void CShownRoutes::Post(THostNotice::EKind kind, int32_t value, z48Api::IProgressListener* listener) {
    if (listener) m_notices.Post({&m_service, kind, value, listener});
}
