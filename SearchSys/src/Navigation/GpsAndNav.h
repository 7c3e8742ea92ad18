#pragma once

#include "Platform/Core/ThreadSync.h"
#include "SearchSys/src/Navigation/IGpsAndNav.h"
#include "SearchSys/src/Navigation/NavigationState.h"

// For each fix: the smoother finds the vehicle's road, then TNavInfo is filled, the state of guidance moves, and what
// is due is said. Each of these steps is a class of its own; this one orders them.
class z48GpsAndNav final : public IGpsAndNav, private IRouteMatcher, private ITmcGuidance {
public:
    z48GpsAndNav();
    ~z48GpsAndNav() override;
    // Creates what it owns; false when memory runs out.
    bool Create();

    bool Init(const TPartners& partners) override;
    bool InitTraffic(IReader* reader, IUIString* strings) override;
    uint32_t GetMapId() const override;
    void SetRoutingEngine(CRoutingEngine* engine) override;
    CRoutingEngine* GetRoutingEngine() const override { return m_context.routing; }
    void AttachRoutingEngine(CRoutingEngine& engine) override { engine.SetMatcher(&m_bystander); }
    void SetNavOperationMode(TOperationMode mode) override { m_context.preferences->SetNavOperationMode(mode); }
    TOperationMode GetNavOperationMode() const override { return m_context.preferences->GetNavOperationMode(); }

    bool OnGpsPosition(Z48::TAdvancedLocation& fix, bool& changed) override;
    vec2d GetCorridorPosition() const override { return m_context.corridor; }
    double GetAccuracy() const override { return m_context.fix.accuracy; }
    double GetCompassValue() const override { return m_context.fix.compassAccuracy; }
    std::optional<double> GetHeading(bool prefersCompass) const override;
    bool HasCompass() const override { return m_context.fix.compassHeading.has_value(); }
    float GetSpeed() const override { return static_cast<float>(m_context.fix.speed); }
    std::optional<int32_t> GetSpeedLimit() const override;
    float GetViewDistance() override { return m_viewDistance = m_context.smoother->StepViewDistanceRamp(); }
    bool IsInMotion() const override {
        return !m_context.gps.motion.headings.IsEmpty() && m_context.fix.speed > m_context.gps.motion.minimumSpeed;
    }
    bool IsNoRoad() const override { return m_context.isNoRoad; }
    bool IsExtrapolating() const override { return m_context.smoother->IsExtrapolating(); }
    bool IsPositionLost() const override { return !m_context.fix.isValid && m_context.isPositionKnown; }
    bool IsPositionUnknown() const override { return !m_context.isPositionKnown; }

    const TLinkMapMatchInfo* GetMatchedLink() const override;
    int32_t GetPathLink() const override { return m_context.GetPathLink(); }
    bool IsFollowingRoute() const override { return m_context.isFollowingRoute; }
    void SetFollowingRoute(bool follows) override;
    bool HasRoute(bool complete) const override { return m_context.HasRoute(complete); }
    bool IsOnRoute() const override;
    const TNavInfo& GetNavInfo() const override { return m_context.info; }
    int32_t GetNextTurnSegment() const override;
    void AnnounceGuidance() override;
    void ResetAnnouncement() override { m_prompts.StartManoeuvre(); }

    void Reset(bool reportsTunnel) override;
    void ResetGpsInfo() override { ResetGpsInfo(true); }
    void ClearMatchLinks() override;
    void ResetSmoothing(bool keepsValid, bool clearsView) override;

    void SetLookAheadTime(int32_t milliseconds) override;
    bool HasDisplayedHeadingChanged() override { return m_context.smoother->HasDisplayedHeadingChanged(); }
    bool IsRouteStraightAhead(uint32_t metres) override { return m_context.smoother->IsRouteStraightAhead(metres); }
    bool HasRouteSpline() const override { return m_context.smoother->HasRouteSpline(); }
    bool TakeSplineUpdated() override { return m_context.smoother->TakeSplineUpdated(); }
    ISmootherVisualInfo* GetSmootherVisualInfo() override { return m_context.smoother.get(); }

    CTmc* GetTraffic() const override { return m_context.traffic.get(); }
    void ResetTraffic() override;

private:
    // What a calculation may ask on its thread, as it was at the last fix.
    struct TSnapshot {
        TMatch match;
        z48std::vector<TLinkRef> candidates;
        std::optional<TTotals> oldTotals;  // that it has told
    };

    // IRouteMatcher
    ITmcBlocks* GetTmc() const override { return m_context.traffic ? &m_context.traffic->GetBlocks() : nullptr; }
    TMatch GetMatch() const override;
    bool IsCandidate(const TLinkRef& link) const override;
    void SetOldTotals(const TTotals& totals) override;
    std::optional<TTotals> GetOldTotals() const override;
    void OnOldTotalsSent() override { m_recalculation.ForgetOldTotals(); }
    void RestartMatching() override;
    void ForgetTrafficEvent() override { m_information.OnSegmentsChanged(); }

    // For engines whose route is not followed. They know the traffic, and nothing that they do changes guidance.
    class CBystander final : public IRouteMatcher {
    public:
        explicit CBystander(const z48GpsAndNav& core) : m_core(core) {}
        ITmcBlocks* GetTmc() const override { return m_core.GetTmc(); }
        TMatch GetMatch() const override { return {}; }
        bool IsCandidate(const TLinkRef&) const override { return false; }
        void SetOldTotals(const TTotals&) override {}
        void RestartMatching() override {}
        void ForgetTrafficEvent() override {}

    private:
        const z48GpsAndNav& m_core;
    };

    // ITmcGuidance
    std::optional<TPlace> GetPlaceOnRoute() const override;
    void OnTrafficChanged() override { m_traffic.RequestSearch(); }

    bool BindMap(IReader* reader, IUIString* strings);
    void BindEngine(CRoutingEngine* engine);
    void BindSmoother();

    // The steps for a fix.
    enum class EFix : uint8_t {
        Ignored,
        Unchanged,  // the position is an estimate between two fixes
        New,
        Unprocessed,  // of a network, which is too rough for the smoother
    };
    void NoticeRoute();
    EFix SmoothFix(TGpsPositionEx& smoothed, Z48::TAdvancedLocation& fix);
    void ChooseHeading(TGpsPositionEx& fix);
    // Whether the compass shows another heading, or the position comes from elsewhere.
    bool SetFix(const TGpsPositionEx& smoothed, Z48::TAdvancedLocation& fix, EFix how);
    int32_t GetMinimumSpeed(const TGpsPositionEx& smoothed, EFix how) const;
    bool ProcessPosition(bool isNew);
    bool StandStill(bool isFast);
    void NoteMotion();
    bool NotePosition();
    void HandleLostGps();
    bool HandleMotion(bool isFast);
    bool UpdateHeadingHistory(bool isNew, bool moves);
    void MoveCorridor();
    void RampViewDistance();
    void TakeOldTotals();
    void TellTunnel();
    void TakeSnapshot();

    void ResetGpsInfo(bool full);
    void ResetMatch(bool full);
    void ForgetPlace();

    TNavContext m_context;
    CBystander m_bystander{*this};
    CVoicePrompts m_prompts;
    CTrafficAhead m_traffic;
    CRecalculation m_recalculation;
    CNavInformation m_information;
    CNavigationState m_state;

    float m_viewDistance;          // metres
    bool m_isSubstituted = false;  // the fix of a network, by an estimate
    bool m_isStandingStill = false;
    bool m_isLossTold = false;
    // Of the steady clock, in microseconds.
    int64_t m_knownTime = 0;
    std::optional<int64_t> m_lastSatelliteFix;
    int64_t m_lastTick = 0;
    int64_t m_tunnelTime = 0;
    bool m_isTunnelTold = false;

    mutable z48PMutex m_snapshotLock;  // nothing else is locked meanwhile
    TSnapshot m_snapshot Z48_GUARDED_BY(m_snapshotLock);
};
