// Where in an area is there room for its name? Engine thread only.
#pragma once

#include <optional>

#include "Engine/Managers/Labels/Geometry/ViewClipper.h"

class CAreaAnchorFinder {
public:
    // The place on the map in the middle of the widest of three rows through what the screen shows of the outline. None
    // when the area is too narrow in all three. The scale is the renderer's, rounded.
    std::optional<vec2i> FindAreaLabelAnchor(std::span<const vec2i> outline, const CMapController& controller,
                                             const recti& screen, int32_t scale);

    // Whether the upper and the lower edge of the rectangle lie in the polygon, which is closed and has that envelope.
    // No polygon holds everything.
    bool IsRectInsidePolygon(const recti& rect, const recti& envelope, std::span<const vec2i> polygon);

    // A name that was laid out along a row through an area. All is in pixels.
    struct TPosition {
        std::span<const recti> lineBoxes;  // none when it could not be laid out
        int32_t rowWidth = 0;
        double offset = 0.5;          // where the row lies, from the area's top (0) to its bottom (1)
        bool isOnAreaColour = false;  // what is drawn along the edges of the boxes is the area, and nothing else
    };
    // Larger is better: inside the area, or else on the screen in a wide row near the middle.
    int32_t ScoreAreaLabelPosition(const TPosition& position, const recti& envelope, std::span<const vec2i> polygon,
                                   const recti& screen);

private:
    bool IsRowInside(const recti& rect, int32_t y, std::span<const vec2i> polygon);

    CViewClipper m_clipper;
    z48std::vector<int32_t> m_crossings;
};
