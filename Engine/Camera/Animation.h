// Takes the camera smoothly from one pose to another.
//
// Whoever uses it prepares it with settings, calls one of the builders, starts it and then takes a step in every frame
// until one says that it was the last. The builder does all the work: it leaves a table of keys and a duration, and a
// step only looks between two keys. Times are milliseconds. Engine thread only.
#pragma once

#include <array>
#include <limits>
#include <optional>

#include "Engine/Camera/CameraPose.h"
#include "Engine/Camera/CardinalSpline.h"
#include "Platform/Time/Chronometer.h"

enum class EAnimationKind : int32_t { StartUp, ViewSwitch, Flick, Rotation, RectFlight, Route, Flight };

// How the way is spread over the time.
enum EAnimationEase : int32_t {
    eEaseNone,
    eEaseOutSmooth,
    eEaseAccelerate,
    eEaseDecelerate,
    eEaseGeometricAltitude,  // the altitude changes by the same factor all the time; flights only
};

struct TAnimationSettings {
    static constexpr uint32_t kCurvedPathFlag = 0x10;  // a flight rises on its way
    static constexpr uint32_t kKeepCurveFlag = 0x20;   // even where a flatter or straight way would suit it better

    EAnimationKind kind = EAnimationKind::Flight;
    EAnimationEase ease = eEaseNone;
    uint32_t flags = 0;
    // From this altitude or above, a flight over a rectangle need not rise.
    double altitudeLimit = std::numeric_limits<double>::infinity();
    int32_t keyCount = 2;   // 2 to 40
    int32_t minFrames = 0;  // however slow the frames are
    int32_t minDuration = 0;
    int32_t maxDuration = 0;
};

struct TRouteFlyOver {
    std::span<const vec2d> points;
    double length = 0;  // along the points, in map units
    double startAltitude = 0;
    double endAltitude = 0;
    TCameraAngles startAngles;
    TCameraAngles endAngles;
};

class CCameraAnimation {
public:
    static constexpr size_t kMaxKeys = 40;
    // Of a decelerating flight: the way to a key against the way to the one before it.
    static constexpr double kDeceleration = 0.9;

    struct TStep {
        TCameraPose pose;
        bool finished = false;
    };

    void Prepare(const TAnimationSettings& settings, double longitudeScale);
    const TAnimationSettings& GetSettings() const { return m_settings; }

    // --- Builders (AnimationPaths.cpp, AnimationFlyOver.cpp). One that runs while the animation plays gives it a new
    // way.

    // A curved path leaves `from` in the first direction, and comes to `to` out of the second.
    void BuildFlight(const TCameraPose& from, const vec3d& leaving, const TCameraPose& to, const vec3d& arriving);
    // Backward and up, then down into the view at the end.
    void FlyTo(const TCameraPose& from, const TCameraPose& to);
    void FlyFromAbove(const TCameraPose& from, const TCameraPose& to);
    // Straight. A zoom takes the longer the more the altitude changes.
    void MoveTo(const TCameraPose& from, const TCameraPose& to);
    void ZoomTo(const TCameraPose& from, const TCameraPose& to);
    // Round the point that the camera looks at: by an angle in radians, or to other angles at the same distance.
    void Orbit(const TCameraPose& from, double angle, bool ease);
    void RotateAroundTarget(const TCameraPose& from, const TCameraAngles& to);
    // Along a route, looking where it goes. False, with nothing changed, for less than two points.
    bool FlyOverRoute(const TRouteFlyOver& route);
    // Only time passes, the shortest duration of the settings. There are no steps.
    void BuildTimer();

    // --- Playing (Animation.cpp)

    void Start();
    // Nothing when it does not run or has no keys. After the last step it no longer runs.
    std::optional<TStep> Step(double longitudeScale, bool finishNow);
    // In place of a step, where only time passes.
    void CountFrame();
    void Reset();

    bool IsRunning() const { return m_stopwatch.IsRunning(); }
    bool IsFlyOver() const { return m_flyOver; }
    int32_t GetDuration() const { return m_duration; }
    // From 0 to 1, and 0 when it does not run.
    float GetProgress() const;
    int32_t GetProgressPercent() const { return static_cast<int32_t>(GetProgress() * 100); }

private:
    // The keys are spread evenly over the duration.
    struct TAnimationKey {
        vec3d position;  // in a fly-over: the parameter of its curves, the altitude, 0
        z48PQuaternion<float> orientation;
    };

    // The share of a straight way at which the altitude has done the same share of its factor.
    static double GetGeometricShare(double fromAltitude, double toAltitude, double share);

    std::span<TAnimationKey> BeginKeys(double duration);
    double GetFlightDuration(const TCameraPose& from, const TCameraPose& to) const;
    vec3d ChooseCurve(const TCameraPose& from, const TCameraPose& to);
    TAnimationKey TurnAroundTarget(const TCameraPose& from, const TCameraAngles& angles) const;
    void LayCurves(const TRouteFlyOver& route, int32_t duration);

    int32_t GetElapsed() const;
    int32_t GetLatestTime() const;
    TAnimationKey GetKeyAt(int32_t time) const;
    TCameraPose GetPoseOverRoute(const vec3d& key, double pitch, double longitudeScale) const;

    TAnimationSettings m_settings;
    double m_longitudeScale = 1;  // when it was built

    std::array<TAnimationKey, kMaxKeys> m_keys;
    size_t m_keyCount = 0;
    int32_t m_duration = 0;

    bool m_flyOver = false;
    CCardinalSpline m_groundTrack;   // what the camera looks at
    CCardinalSpline m_headingCurve;  // smoother; tells where it looks
    double m_endHeading = 0;

    z48PChronometer m_stopwatch;
    int32_t m_lastTime = 0;
    int32_t m_framesShown = 0;  // up to the least number
};
