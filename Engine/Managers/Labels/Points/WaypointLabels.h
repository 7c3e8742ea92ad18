// The waypoints of a route: a flag that is always drawn, its name below or above it, and a mark where the route takes
// it up.
#pragma once

#include "Engine/Managers/Labels/Points/PoiSymbols.h"
#include "Engine/Managers/Labels/Points/TwoLineName.h"

class CWaypointLabels {
public:
    static PoiDrawStructure GetFlag(const CWaypointLabel& label);

    // After its flag was tried.
    void DrawName(CLabelFrame& frame, CWaypointLabel& label, const CPoiSymbols::TResult& flag);
    static bool DrawWaypointFoot(CLabelFrame& frame, const CWaypointLabel& label, const vec2i& symbolSize);

private:
    enum class EPlace : bool { Below, Above };

    // The waypoint that is being named.
    struct TNamed {
        CLabelFrame& frame;
        const CWaypointLabel& label;
        vec2i pixel;
        recti flag;
    };

    EPlacement DrawWaypointLabel(const TNamed& named);
    // For the shortened name. None when the flag is far off the screen.
    std::optional<recti> GetPoiTextRect(const TNamed& named, EPlace place) const;
    bool TryOneLine(const TNamed& named, EPlace place) const;
    bool TryTwoLines(const TNamed& named, EPlace place);
    static void ReserveTextBox(const TNamed& named);
    static recti GetBoxBeside(const TNamed& named, int32_t width, EPlace place);
    static TTextHalo GetHalo(const CLabelFrame& frame);

    CTwoLineName m_twoLines;
    z48PWString m_shortened;
    int32_t m_shortenedWidth = 0;
};
