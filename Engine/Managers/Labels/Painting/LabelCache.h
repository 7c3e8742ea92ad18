// How much of the last frame's labels does a view keep?
//
// All of them, and nothing is placed, when neither the view nor its candidates have changed. Those that are still near
// the screen when the flat map has only slid: they slide along, and new ones take the room that is left. Otherwise
// none.
//
// One that slides under the compass or the scale bar is hidden until it comes out again. If it were placed anew, it
// would be pushed along in front of them, step by step.
#pragma once

#include "Engine/Managers/Labels/LabelFrame.h"

class CQTMapMgr;

class CLabelCache {
public:
    // What the places of labels depend on, beside the candidates.
    struct TSight {
        TLabelConditions conditions;
        vec3i position;  // of the camera
        vec3 angles;
        vec2i placeAtCorner;  // fine; stands for the projection
        float altitude = 0;
        double longitudeScale = 0;
        int32_t dpi = 0;
        float fontScale = 0;
        bool isAtRest = true;  // nothing moves the view, and it does not follow the vehicle
        bool streetPass = true;
        bool areaPass = true;
        bool inPins = false;
        bool holdsNames = false;
        recti turnArrow;                // on the map
        std::array<recti, 2> overlays;  // compass and scale bar; empty when not shown
        std::optional<int32_t> selection;

        bool operator==(const TSight&) const = default;
    };

    CPlacedLabels& GetPlaced() { return m_placed; }
    // Of the last frame.
    const TSight& GetSight() const { return m_sight; }

    // The next frame places all labels anew. Until then they are there to be looked at.
    void Invalidate() { m_isValid = false; }
    // The next frame looks for room again, and keeps what it can.
    void Disturb() { m_isSettled = false; }
    void ShiftLabels(const vec2i& by);

    // Whether the view has been put somewhere else at once, or given another look. Its labels then owe nothing to the
    // last frame, so that the same view gives the same picture however it was reached.
    bool HasJumped(const CMapController& controller, bool isAtRest) const;

    // --- A frame

    bool IsSettled(const TSight& sight, std::span<const recti> reserved) const;
    // Drops what can't be kept, also what has slid into a reserved rectangle. The map may be null.
    void Begin(const TSight& sight, std::span<const recti> reserved, const CMapController& controller,
               const CQTMapMgr* map);
    // The room and the names of those that are left are taken.
    void RegisterCachedLabels(TLabelRoom& room);
    // Whether the source has one of them on or near the screen.
    bool Holds(const TLabelKey& source) const;
    // A frame that does not get here has left nothing to keep.
    void End() { m_isValid = m_isSettled = true; }

private:
    bool HasOnlySlid(const TSight& sight) const;
    bool FollowMap(const CMapController& controller);
    void PruneLabelCache(const CQTMapMgr* map);

    CPlacedLabels m_placed;
    z48std::vector<TLabelKey> m_sources;  // ascending
    TSight m_sight;
    z48std::vector<recti> m_reserved;
    bool m_isValid = false;
    bool m_isSettled = false;

    // A fine place, and where the labels take it to be. Shifts that they are told of are rounded; this one is exact.
    vec2i m_anchor;
    vec2i m_anchorPixel;
};
