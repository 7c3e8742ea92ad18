/*
 * Declares the core that callers know as IGpsAndNav. Most of its public methods pass a question on
 * to the vehicle, its smoother or the route guidance, which hold the actual state. The interfaces
 * for routing engines and for traffic are inherited privately, so only the core itself can hand
 * them out, which it does when it binds an engine or starts traffic. Engines that are merely
 * attached get a bystander instead, which shares the traffic but has no influence.
 */
#pragma once

#include "Platform/Core/ThreadSync.h"
#include "SearchSys/src/Navigation/IGpsAndNav.h"
#include "SearchSys/src/Navigation/RouteGuidance.h"

// Brings together whom the core works with, the vehicle, and its guidance, and answers the threads of calculations.
class z48GpsAndNav final : public IGpsAndNav, private IRouteMatcher, private ITmcGuidance {
public:
    z48GpsAndNav();
    ~z48GpsAndNav() override;

    bool Init(const TPartners& partners) override;
    bool InitTraffic(IReader* reader, IUIString* strings) override;
    uint32_t GetMapId() const override;
    void SetRoutingEngine(CRoutingEngine* engine) override;
    CRoutingEngine* GetRoutingEngine() const override { return m_partners.routing; }
    // Changes only the matcher of that engine. The one that is followed stays in
    // m_partners.routing, so BindEngine can use this for the old engine before it replaces it.
    void AttachRoutingEngine(CRoutingEngine& engine) override { engine.SetMatcher(&m_bystander); }
    // Goes to the preferences of the bound engine, or to the defaults of CSearchSys without one.
    // The mode is not carried over to an engine that is bound later.
    void SetNavOperationMode(TOperationMode mode) override { m_partners.preferences->SetNavOperationMode(mode); }
    TOperationMode GetNavOperationMode() const override { return m_partners.preferences->GetNavOperationMode(); }

    bool OnGpsPosition(Z48::TAdvancedLocation& fix, bool& changed) override;
    vec2d GetCorridorPosition() const override { return m_vehicle.GetCorridor(); }
    double GetAccuracy() const override { return m_vehicle.GetFix().accuracy; }
    double GetCompassValue() const override { return m_vehicle.GetFix().compassAccuracy; }
    std::optional<double> GetHeading(bool prefersCompass) const override {
        return m_vehicle.GetHeading(prefersCompass);
    }
    bool HasCompass() const override { return m_vehicle.GetFix().compassHeading.has_value(); }
    float GetSpeed() const override { return static_cast<float>(m_vehicle.GetFix().speed); }
    std::optional<int32_t> GetSpeedLimit() const override { return m_vehicle.GetSpeedLimit(); }
    // Not const, because each call moves the distance on by a step. An additional call in a frame
    // would make it glide faster.
    float GetViewDistance() override { return m_vehicle.StepViewDistance(); }
    // Speed alone is not enough: after a restart that drops the headings, the vehicle must first
    // have shown a direction.
    bool IsInMotion() const override { return !m_vehicle.GetMotion().headings.IsEmpty() && m_vehicle.IsMoving(); }
    bool IsNoRoad() const override { return m_vehicle.IsNoRoad(); }
    bool IsExtrapolating() const override { return GetSmoother().IsExtrapolating(); }
    // Excludes IsPositionUnknown: here the fix is invalid, but the vehicle still holds its
    // position as known. Once it no longer does, this turns false and the other true.
    bool IsPositionLost() const override { return !m_vehicle.GetFix().isValid && m_vehicle.IsPositionKnown(); }
    bool IsPositionUnknown() const override { return !m_vehicle.IsPositionKnown(); }

    CMatchLinkView GetMatchLinkView() const override {
        // A view of the list of the vehicle, not a copy, so ClearMatchLinks ends it as well as the
        // next fix.
        return {m_vehicle.GetMatches().links, m_vehicle.GetMatches().best};
    }
    const TLinkMapMatchInfo* GetMatchedLink() const override;
    int32_t GetPathLink() const override { return m_vehicle.GetPathLink(); }
    bool IsFollowingRoute() const override { return m_guidance.IsFollowingRoute(); }
    void SetFollowingRoute(bool follows) override { m_guidance.SetFollowingRoute(follows); }
    bool HasRoute(bool complete) const override { return m_partners.HasRoute(complete); }
    bool IsOnRoute() const override { return m_guidance.IsOnRoute(); }
    const TNavInfo& GetNavInfo() const override { return m_guidance.GetNavInfo(); }
    int32_t GetNextTurnSegment() const override;
    void AnnounceGuidance() override { m_guidance.AnnounceGuidance(); }
    void ResetAnnouncement() override { m_guidance.ResetAnnouncement(); }

    void Reset(bool reportsTunnel) override;
    // Unlike Reset, this leaves alone what was told about tunnels and when.
    void ResetGpsInfo() override { Restart(ERestart::Vehicle); }
    void ClearMatchLinks() override { m_vehicle.ForgetMatches(); }
    void ResetSmoothing(bool keepsValid, bool clearsView) override { m_vehicle.ResetSmoothing(keepsValid, clearsView); }

    void SetLookAheadTime(int32_t milliseconds) override { m_vehicle.SetLookAheadTime(milliseconds); }
    // Goes through the vehicle, since the private GetSmoother gives only a const smoother.
    bool HasDisplayedHeadingChanged() override { return m_vehicle.GetSmoother().HasDisplayedHeadingChanged(); }
    bool IsRouteStraightAhead(uint32_t metres) override { return GetSmoother().IsRouteStraightAhead(metres); }
    bool HasRouteSpline() const override { return GetSmoother().HasRouteSpline(); }
    bool TakeSplineUpdated() override { return m_vehicle.GetSmoother().TakeSplineUpdated(); }
    ISmootherVisualInfo* GetSmootherVisualInfo() override { return &m_vehicle.GetSmoother(); }

    CTmc* GetTraffic() const override { return m_partners.traffic.get(); }
    void ResetTraffic() override;

private:
    // What a calculation may ask on its thread, as it was at the last fix.
    struct TSnapshot {
        // Without a match on the route, its pathLink is TRoutePosition::kNoPathLink.
        TMatch match;
        // May be older than the match, because an empty list of matches does not replace it. Room
        // is reserved in the constructor, so that filling it under the lock need not allocate.
        z48std::vector<TLinkRef> candidates;
        // The only part that a calculation writes. It is empty again as soon as TakeOldTotals has
        // passed it on.
        std::optional<TTotals> oldTotals;  // that it has told
    };

    // IRouteMatcher
    ITmcBlocks* GetTmc() const override { return m_partners.traffic ? &m_partners.traffic->GetBlocks() : nullptr; }
    TMatch GetMatch() const override;
    bool IsCandidate(const TLinkRef& link) const override;
    void SetOldTotals(const TTotals& totals) override;
    std::optional<TTotals> GetOldTotals() const override;
    // From then on GetOldTotals has nothing to give, until a calculation sets new totals and a fix
    // brings them in.
    void OnOldTotalsSent() override { m_guidance.GetComparison().ForgetOldTotals(); }
    // Restarts less than Reset and ResetGpsInfo do, which pass ERestart::Vehicle.
    void RestartMatching() override { Restart(ERestart::Matching); }
    void OnSegmentsChanged() override { m_guidance.OnSegmentsChanged(); }

    // For engines whose route is not followed. They know the traffic, and nothing that they do changes guidance.
    class CBystander final : public IRouteMatcher {
    public:
        // Runs while the core is still being built, so it may only keep the reference and not call
        // the core.
        explicit CBystander(const z48GpsAndNav& core) : m_core(core) {}
        // Asks the core each time rather than keeping the pointer, so it gives null once the
        // traffic is gone.
        ITmcBlocks* GetTmc() const override { return m_core.GetTmc(); }
        // An empty match, so a calculation for such an engine does not start from the place of the
        // vehicle on the followed route.
        TMatch GetMatch() const override { return {}; }
        bool IsCandidate(const TLinkRef&) const override { return false; }
        void SetOldTotals(const TTotals&) override {}
        void RestartMatching() override {}
        void OnSegmentsChanged() override {}

    private:
        const z48GpsAndNav& m_core;
    };

    // ITmcGuidance
    std::optional<TPlace> GetPlaceOnRoute() const override;
    void OnTrafficChanged() override { m_guidance.OnTrafficChanged(); }

    bool BindMap(IReader* reader, IUIString* strings);
    void BindEngine(CRoutingEngine* engine);
    void Restart(ERestart extent);
    void TakeOldTotals();
    void TellTunnel();
    void TakeSnapshot();
    const CSmoother& GetSmoother() const { return m_vehicle.GetSmoother(); }

    // Must stay before the vehicle and the guidance, which are built with references to it and are
    // destroyed before it. New partners are therefore written into this object.
    TNavPartners m_partners;
    CBystander m_bystander{*this};
    CVehicle m_vehicle{m_partners};
    // Comes after m_vehicle for the same reason, as it refers to it.
    CRouteGuidance m_guidance{m_partners, m_vehicle};

    // When a tunnel was last told as entered or left; 0 when no pause has to be kept.
    int64_t m_tunnelTime = 0;  // of the steady clock, in microseconds
    // What guidance was told last, which may lag behind the road during the pause.
    bool m_isTunnelTold = false;

    // Mutable, because the const questions of a calculation take it too.
    mutable z48PMutex m_snapshotLock;  // nothing else is locked meanwhile
    TSnapshot m_snapshot Z48_GUARDED_BY(m_snapshotLock);
};
