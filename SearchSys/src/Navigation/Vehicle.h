// Where the vehicle is, how it moves, and on which road: what the core makes of each fix, with the help of the
// smoother.
//
// Guidance reads it, and tells it when the route under it is another one. Engine thread only.
#pragma once

#include "SearchSys/src/Navigation/Matching/Smoother.h"
#include "SearchSys/src/Navigation/NavPartners.h"
#include "SearchSys/src/Navigation/Restart.h"

class CVehicle {
public:
    explicit CVehicle(const TNavPartners& partners) : m_partners(partners) {}

    // The map or the route's engine is another one.
    void Bind();
    void Restart(ERestart extent);
    // Until the next one there is none.
    void ForgetFix() { m_fix = {}; }
    // The roads around are searched for anew, since the route is another one.
    void SearchRoadsAnew();
    // Goes on from the last position, at rest. The position stays valid, or the view begins anew.
    void ResetSmoothing(bool keepsValid, bool clearsView);
    void SetLookAheadTime(int32_t milliseconds);

    // --- The fix

    // A fix is there in each frame. Most of them are the last one again.
    enum class EFix : uint8_t {
        Ignored,      // of a network, while an estimate is better
        Unprocessed,  // of a network, which is too rough for the smoother
        Unchanged,    // the position is an estimate between two fixes
        WithoutSignal,
        New,
    };
    struct TNews {
        EFix fix = EFix::Ignored;
        bool isElsewhere = false;  // or the compass shows another heading
        bool hasMoved = false;
        // The signal was lost on the route, and the vehicle is firmly on a road again.
        bool isLost = false;
        bool isFoundAgain = false;
    };
    // Replaces the position by the smoothed one.
    TNews Take(Z48::TAdvancedLocation& fix, const TGuidanceNow& guidance);

    // On its road, once that is known.
    const TNavFix& GetFix() const { return m_fix; }
    // Where the receiver has found it. In absolute map units.
    const vec2d& GetOwnPlace() const { return m_ownPlace; }
    const CGPSInfo::TMotion& GetMotion() const { return m_info.motion; }
    const CGPSInfo::TRoad& GetRoad() const { return m_info.road; }
    const CGPSInfo::TMatches& GetMatches() const { return m_info.match; }
    // The road that it is on.
    const TLinkMapMatchInfo& GetMatch() const { return m_info.match.current; }

    // In absolute map units; what the view goes by.
    const vec2d& GetCorridor() const { return m_corridor; }
    bool HasCorridor() const { return m_corridor.x != Z48::TAdvancedLocation::kUndefined; }
    bool IsNoRoad() const { return m_isNoRoad; }
    bool IsPositionKnown() const { return m_isPositionKnown; }
    // The signal, on the route. It is found again when the vehicle is firmly on a road.
    bool IsLost() const { return m_isLost; }
    bool IsMoving() const { return m_fix.speed > m_info.motion.minimumSpeed; }
    // Only of such a vehicle it can be said that it has left the route.
    bool IsFirmlyOnRoad() const;
    bool IsMatchDoubtful() const { return m_smoother.IsMatchDoubtful(); }
    bool IsMotionReliable() const { return m_smoother.IsMotionReliable(); }
    // In metres. At a junction that is nearer the driver has decided where to go.
    double GetDecidedDistance() const;
    // In radians, clockwise from north.
    std::optional<double> GetHeading(bool prefersCompass) const;
    std::optional<int32_t> GetSpeedLimit() const;  // km/h
    int32_t GetLookAheadMs() const { return m_lookAheadMs; }
    float StepViewDistance() { return m_viewDistance = m_smoother.StepViewDistanceRamp(); }

    // --- The link of the route's path under it

    int32_t GetPathLink() const { return static_cast<int32_t>(GetMatch().pathLink); }
    void SetPathLink(int32_t link) { m_info.match.current.pathLink = static_cast<uint32_t>(link); }
    void ForgetPathLink() { SetPathLink(TLinkMapMatchInfo::kNoPathLink); }
    // With the roads around.
    void ForgetMatches();

    // It has not moved yet, and will drive along its road.
    void AssumeHeadingOfRoad();
    // Whether the fix has jumped by more than a kilometre since the last call.
    bool TakeJumpFlag() { return m_smoother.TakeJumpFlag(); }

    CSmoother& GetSmoother() { return m_smoother; }
    const CSmoother& GetSmoother() const { return m_smoother; }

private:
    static constexpr float kUsualViewDistance = 680;  // metres

    EFix Smooth(TGpsPositionEx& smoothed, Z48::TAdvancedLocation& fix, const TGuidanceNow& guidance);
    void ChooseHeading(TGpsPositionEx& fix);
    int32_t GetMinimumSpeed(const TGpsPositionEx& smoothed, EFix how) const;
    bool SetFix(const TGpsPositionEx& smoothed, Z48::TAdvancedLocation& fix, EFix how);
    void TakeRoughFix();
    bool MovesViewAtRest(bool isFast);
    void NoteMotion();
    bool NotePosition();
    bool Move(bool isFast, TNews& news, ENavigationState state);
    double GetNoticedDistance() const;
    bool MoveView(bool isNew, bool moves);
    void MoveCorridor();
    bool MayHaveRoad() const;
    void RampViewDistance();
    void ForgetPlace();

    const TNavPartners& m_partners;
    CSmoother m_smoother;
    CGPSInfo m_info;
    TNavFix m_fix;
    vec2d m_ownPlace;
    int32_t m_lookAheadMs = 0;  // the shown position is ahead by so much

    vec2d m_corridor{Z48::TAdvancedLocation::kUndefined, Z48::TAdvancedLocation::kUndefined};
    float m_viewDistance = kUsualViewDistance;  // metres
    bool m_isNoRoad = false;                    // far and wide
    bool m_isPositionKnown = false;
    bool m_isLost = false;
    bool m_isSubstituted = false;  // the fix of a network, by an estimate
    bool m_isStandingStill = false;
    bool m_isCreeping = false;  // as slow as a vehicle that stands, but the receiver tells of a motion
    // Of the steady clock, in microseconds.
    int64_t m_knownTime = 0;
    std::optional<int64_t> m_lastSatelliteFix;
    int64_t m_lastTick = 0;
};
