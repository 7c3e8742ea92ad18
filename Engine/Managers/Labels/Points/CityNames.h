// The names of cities, towns and quarters, of the map and of the world, with their dots. A name stands once on a
// screen.
#pragma once

#include "Engine/Managers/Labels/LabelScene.h"

// Where a name stands of its point.
enum class ETextSide : uint8_t { Centre, AboveRight, BelowRight, AboveLeft, BelowLeft, Above, Below };

struct TSideText {
    int32_t width = 0;
    int32_t ascent = 0;
    int32_t descent = 0;
    ETextSide side = ETextSide::Centre;
    uint32_t cityClass = 0;  // the larger cities keep more distance
    bool isRoomy = false;    // for a line below it
};
recti GetSideTextRect(const TSideText& text, const vec2i& anchor, int32_t scale);

class CCityNames {
public:
    explicit CCityNames(const CLabelScene& scene) : m_scene(scene) {}

    void BeginFrame(const CLabelCandidates& candidates);
    // The position of a capital on the globe is its pixel.
    EPlacement DrawCityName(CLabelFrame& frame, const CLabel& label);

private:
    class CAttempt;
    struct TCity {
        std::tuple<int32_t, int32_t, size_t> order;  // its place, and its turn
        const CLabel* label;
    };

    // One of the same name at the same place that has had its turn.
    const CLabel* FindEarlierCityLabel(const CLabel& label) const;

    const CLabelScene& m_scene;
    z48std::vector<TCity> m_cities;  // ascending
    z48PWString m_shortened;
};
