// Which routes a map service shows, and what its host hears of their animation.
#pragma once

#include "Engine/ApiImpl/Route/RoutesCollection.h"
#include "Engine/JSR293/HostNotices.h"
#include "Engine/Managers/Scene/ViewOwner.h"
#include "Platform/Api/ProgressListener.h"

class CSceneRoutes;

class CShownRoutes final : private IRoutesView, private z48Api::IProgressListener {
public:
    CShownRoutes(CMapService& service, CSceneRoutes& drawn, CHostNotices& notices);
    ~CShownRoutes() override;

    z48ApiImpl::CRoutesCollection& GetCollection() { return m_collection; }
    std::optional<TShownRoute> Get(int32_t index) const;
    // While the service is the active one. The listener may be null.
    void StartAnimation(const z48Api::IRoute& route, int32_t durationMs, z48Api::IProgressListener* listener);

private:
    uintptr_t GetViewKey() const override;
    void OnRouteAdded() override { RenewLabels(); }
    void OnRouteRemoved() override { RenewLabels(); }
    void RenewLabels();

    // The drawn route tells these in the middle of a frame, and the host hears of them afterwards.
    void NotifyStart(bool) override;
    void NotifyProgress(int32_t percent) override { Post(THostNotice::AnimationProgressed, percent, m_listener); }
    void NotifyComplete(int32_t code, const z48Api::IString*) override;
    void Post(THostNotice::EKind kind, int32_t value, z48Api::IProgressListener* listener);

    CMapService& m_service;
    CSceneRoutes& m_drawn;
    CHostNotices& m_notices;
    z48ApiImpl::CRoutesCollection m_collection;
    z48Api::IProgressListener* m_listener = nullptr;
    z48Api::IProgressListener* m_nextListener = nullptr;  // until its animation has started
};
