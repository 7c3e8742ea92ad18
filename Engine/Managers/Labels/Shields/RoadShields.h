// Where on its road does a road number stand? On the middle of a segment: where it stood before, or else on the longest
// one that has room, or from far above on the one nearest to the middle of the road. Engine thread only.
#pragma once

#include "Engine/Managers/Labels/Geometry/ViewClipper.h"
#include "Engine/Managers/Labels/LabelFrame.h"
#include "Engine/Managers/Labels/Shields/ShieldRules.h"

class CRoadShields {
public:
    EPlacement DrawRoadNumber(CLabelFrame& frame, CRoadLabel& label);

private:
    enum class ETry : uint8_t {
        Drawn,
        NoRoom,
        Stop,  // the number stands nearby: the rest of the road need not be tried
    };
    // A shield whose place is (0, 0).
    struct TLayout {
        TRoadNumberClass number;
        int32_t secondLine = 0;  // where in the text it begins, if there is one
        int32_t lineHeight = 0;
        std::optional<TRoadShield> shield;
        recti box;
    };
    struct TRoadSegment {
        int32_t length;
        uint32_t order;  // along the walk
        vec2i middle;    // in 1/32 map units
    };

    ETry TryFromMiddle(CLabelFrame& frame, CRoadLabel& label);
    ETry TryLongestFirst(CLabelFrame& frame, CRoadLabel& label);
    ETry DrawShieldAt(CLabelFrame& frame, CRoadLabel& label, const vec2i& place, bool wasDrawn);
    void LayOut(const CLabelFrame& frame, const CRoadLabel& label);
    void Draw(CLabelFrame& frame, const CRoadLabel& label, const vec2i& pixel) const;

    // Of the present number, once a place is worth a try.
    std::optional<TLayout> m_layout;
    z48PWString m_text;

    CViewClipper m_clipper;
    z48std::vector<TRoadSegment> m_segments;
};
