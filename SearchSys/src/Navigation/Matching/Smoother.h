// Makes of noisy fixes a place on the right road, and lets the vehicle glide along it between them.
//
//     smoother.Init({.info = &info, .map = file, .engine = engine, .preferences = &preferences});
//     ... for each fix: const bool isNew = smoother.Process(smoothed, fix, guidance);
//
// What it finds out about the motion and the road it writes into the vehicle's CGPSInfo. Engine thread only.
#pragma once

#include <cstdint>

#include "Platform/Core/Z48MemMgr.h"
#include "SearchSys/src/Navigation/Matching/DisplayPrediction.h"
#include "SearchSys/src/Navigation/Matching/FixInterval.h"
#include "SearchSys/src/Navigation/Matching/FrozenFixes.h"
#include "SearchSys/src/Navigation/Matching/GapBridge.h"
#include "SearchSys/src/Navigation/Matching/MapMatcher.h"
#include "SearchSys/src/Navigation/Matching/PositionMarker.h"
#include "SearchSys/src/Navigation/Matching/RoadNames.h"
#include "SearchSys/src/Navigation/Matching/SlowMotion.h"
#include "SearchSys/src/Navigation/Matching/SmoothedValue.h"
#include "SearchSys/src/Navigation/Matching/SmootherVisualInfo.h"
#include "SearchSys/src/Navigation/Matching/ViewDistanceRamp.h"
#include "SearchSys/src/Navigation/Matching/WalkingFilter.h"

class TRoutePreferences;

// A point on the smoothed route ahead of the vehicle, for a view that follows it.
struct TFollowCar {
    bool isByDistance = false;  // ahead is metres, not seconds; set when there is no smoothed route
    double ahead = 0;
    // Metres along the smoothed route between which the point stays, and that are added then.
    double minimum = 0;
    double maximum = 0;
    double offset = 0;

    vec2d position{Z48::TAdvancedLocation::kUndefined, Z48::TAdvancedLocation::kUndefined};  // degrees
    // Radians, clockwise from north.
    double splineHeading = 0;
    double carHeading = 0;
    double speed = 0;         // metres per second
    double acceleration = 0;  // metres per second squared
};

class CSmoother : public z48PHeapObject, public ISmootherVisualInfo {
public:
    // They belong to others and outlive the smoother, or are replaced before by another call of Init.
    struct TPartners {
        CGPSInfo* info = nullptr;
        C3DFile* map = nullptr;
        CRoutingEngine* engine = nullptr;  // null: without a route
        const TRoutePreferences* preferences = nullptr;
    };

    virtual ~CSmoother() = default;
    // Matching begins anew. False without a CGPSInfo or a map: then fixes are passed on as they are.
    bool Init(const TPartners& partners);

    // --- For each fix

    // Takes the fix, which may be replaced by an estimated one, and tells where the vehicle is now. Whether it was a
    // new one.
    bool Process(TGpsPositionEx& out, TGpsPositionEx& in, const TGuidanceNow& guidance);
    // For fixes that are not processed.
    void UpdateFixRate();

    // --- Beginning anew

    void Reset();
    // The road is searched for anew at the next fix, since the route is another one.
    void ResetMatching();
    // Goes on from the last position that was told, at rest.
    void RestartFromLastOutput(bool keepValid);

    // --- What it thinks of the matches

    bool IsExtrapolating() const;
    // Near enough to one to tell which it is.
    bool IsOnRoad() const { return m_matcher.IsMatched(); }
    // Enough to judge by it whether the vehicle has left the route.
    bool IsMotionReliable() const;
    bool IsMatchDoubtful() const;
    // Whether the fix has jumped by more than a kilometre since the last call.
    bool TakeJumpFlag();

    // --- The smoothed route

    bool HasRouteSpline() const;
    bool TakeSplineUpdated();
    bool IsRouteStraightAhead(uint32_t metres) const;
    // Notes where on it the vehicle is, for ComputeFollowCarInfo.
    bool StoreSplinePosition();
    void ComputeFollowCarInfo(TFollowCar& follow);

    // --- The shown position

    // How far ahead of the vehicle it lies; 0 for where the vehicle is.
    void SetLookAheadTime(int32_t milliseconds);
    // Enough to draw it again.
    bool HasDisplayedHeadingChanged();
    // The metres of road that the map shows glide from one value to another.
    void StartViewDistanceRamp(float from, float to);
    float StepViewDistanceRamp();
    bool IsViewDistanceRampRunning() const;

    // --- ISmootherVisualInfo

    uint32_t GetChainCount(TChainType type) const override;
    std::optional<TBuffPoints> GetChainPts(TChainType type, uint32_t chain) override;
    std::optional<TBuffPoints> GetSplinePts(uint32_t pathLink, const TReach& reach) override;
    bool IsPathLinkInSplineChain(uint32_t pathLink) const override;
    uint32_t GetSplineState() const override;

private:
    // --- The steps of Process

    void BridgeGap(TGpsPositionEx& fix, const TGuidanceNow& guidance);
    void MakeEGPSFix(TGpsPositionEx& fix);
    // Whether it was a new one.
    bool ProcessNewFix(const TGpsPositionEx& fix, const TGuidanceNow& guidance);
    void Match(const TGuidanceNow& guidance);
    // The last fix, which has come again. Whether that was due.
    bool MatchAgain(const TGuidanceNow& guidance);
    void NoteSlowMotion(const TGpsPositionEx& fix);
    void UpdateWalking();
    void PredictPosition(TGpsPositionEx& out, bool isNewFix);
    void ApplyLookAhead(TGpsPositionEx& out);

    // --- The steps of ApplyMatch

    void ApplyMatch(double heading);
    void DescribeRoad();
    void SnapToRoad();
    void SettleHeading(double heading);

    bool IsReady() const { return m_partners.info && m_partners.map; }
    bool IsWalkWanted() const;
    bool IsSimulated() const { return m_motion.current.kind == TGpsPositionEx::EKind::Emulator; }
    double GetMatchingHeading() const;
    double GetXScale() const;
    CRouteSplineProcessor& GetSpline() { return m_matcher.GetSpline(); }
    const CRouteSplineProcessor& GetSpline() const { return m_matcher.GetSpline(); }

    TPartners m_partners;
    CMapMatcher m_matcher;
    CRoadNames m_names;
    bool m_isMatchDue = false;  // since matching began anew

    TFixMotion m_motion;
    std::optional<double> m_storedHeading;  // for a vehicle that is too slow to have one
    CFixInterval m_interval;
    CFrozenFixes m_frozenFixes;
    TSlowMotionHistory m_slowMotion;
    CWalkingFilter m_walkingFilter;

    CGapBridge m_bridge;
    float m_lastGoodSpeed = 0;  // metres per second
    bool m_isInTunnel = false;
    int64_t m_lastAlongRoute = 0;  // in a tunnel, or since matching began anew

    CDisplayPrediction m_prediction;
    double m_lookAheadMs = 0;
    float m_lookAheadDistance = 0;  // metres
    TSmoothedValue m_lookAhead;
    TSmoothedValue m_followCar;
    CViewDistanceRamp m_viewDistance;

    TGpsPositionEx m_lastInput;
    TGpsPositionEx m_lastOutput;
    TGpsPositionEx m_lastReported;  // when the shown heading was last said to have changed
    CPositionMarker m_marker;
};
