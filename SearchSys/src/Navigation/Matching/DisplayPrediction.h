// Where the vehicle is at this moment. Fixes come once a second, pictures far more often.
//
// The position is carried forward with the vehicle's motion: along the smoothed route where there is one, and otherwise
// straight on. What a new fix corrects is not shown at once: the position glides there, unless it is far away.
#pragma once

#include "Platform/Core/GradualCorrection.h"
#include "Platform/Geometry/Vector2.h"
#include "SearchSys/src/Navigation/Matching/FixMotion.h"

class CRouteSplineProcessor;

class CDisplayPrediction {
public:
    // The next position is shown at once.
    void ClearGlides();

    // The scale is that of the map's longitudes. With a new fix it works out acceleration and heading rate of the
    // motion. Only with save the position on the smoothed route moves on.
    void PredictPosition(TGpsPositionEx& out, TFixMotion& motion, bool isNewFix, CRouteSplineProcessor& spline,
                         double xScale, bool save);

private:
    // Degrees; y is the latitude.
    struct TPose {
        vec2d position;
        double heading = 0;
    };

    static void MeasureMotion(TFixMotion& motion, bool isOnSpline);
    static double GetHeadingRate(const TFixMotion& motion, double seconds);
    static TPose Extrapolate(const TGpsPositionEx& fix, int64_t milliseconds, double xScale);
    std::optional<TPose> PredictOnSpline(const TFixMotion& motion, bool isNewFix, CRouteSplineProcessor& spline,
                                         bool save);
    TPose PredictFreely(TFixMotion& motion, bool isNewFix, double xScale);
    void Glide(TPose& pose, int64_t milliseconds);

    // Of the steady clock.
    int64_t m_now = 0;
    bool m_hasSlept = false;  // there was no picture for a while, and no fix since
    int64_t m_last = 0;
    // What is still to be glided away, and since when.
    TPose m_offset;
    int64_t m_positionMs = 0;
    int64_t m_headingMs = 0;
    TGradualCorrection m_splineGlide;
};

// So many metres in the direction of the fix's course. The longitudes are shortened by the scale.
void MoveAlongCourse(Z48::TAdvancedLocation& fix, double metres, double xScale);
