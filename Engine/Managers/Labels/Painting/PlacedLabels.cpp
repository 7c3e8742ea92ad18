/*
 * Holds the parts of labels in flat arrays, each part with the index of its label. Begin has to
 * come before any part is added, since parts and bounds go to the last label. To remove labels,
 * they are marked in m_newPlaces; Compact then closes the gaps, renumbers the parts and moves the
 * characters together.
 */
#include "Engine/Managers/Labels/Painting/PlacedLabels.h"

#include <algorithm>

namespace {

recti GetQuadBounds(const CPlacedLabels::TQuad& corners) {
    recti bounds;
    bounds.SetFromPoints(corners);
    return bounds;
}

// The bounds of a slanting name hold much that it does not touch.
bool QuadTouches(const CPlacedLabels::TQuad& corners, const recti& box) {
    if (GetQuadBounds(corners).IsDisjoint(box)) return false;
    const CPlacedLabels::TQuad boxCorners = {box.GetCorner(0), box.GetCorner(1), box.GetCorner(2), box.GetCorner(3)};
    // Two shapes are apart if their spans across some edge are. Two edges are enough, as opposite
    // sides are parallel and the bounds have settled the box's own axes. For corners (0,0),
    // (10,10), (8,12), (-2,2) the first edge gives 0 to 40, and a box from (8,0) to (10,2) gives
    // -100 to -60: it is clear of the name, though inside its bounds.
    for (size_t i = 0; i < 2; ++i) {
        const vec2d edge = vec2d(corners[i + 1]) - vec2d(corners[i]);
        const auto getSpan = [&](const CPlacedLabels::TQuad& points) {
            const auto across = [&](size_t point) { return edge.Cross(vec2d(points[point])); };
            return std::minmax({across(0), across(1), across(2), across(3)});
        };
        const auto own = getSpan(corners), other = getSpan(boxCorners);
        if (own.second < other.first || other.second < own.first) return false;
    }
    return true;
}

}  // namespace

void CPlacedLabels::Add(TText style, z48PWTextRef text) {
    if (text.IsEmpty()) return;
    // An offset is stored, not a pointer, because the characters move in memory when the array
    // grows.
    style.begin = static_cast<uint32_t>(m_characters.size());
    style.length = static_cast<uint32_t>(text.size());
    m_characters.insert(m_characters.end(), text.View().begin(), text.View().end());
    Append(m_texts, style);
}

void CPlacedLabels::AddRoom(const recti& box) {
    Append(m_boxes, box);
    m_labels.back().bounds.Union(box);
}

void CPlacedLabels::AddRoom(const TQuad& corners) {
    Append(m_quads, corners);
    m_labels.back().bounds.Union(GetQuadBounds(corners));
}

// Coarser than RemoveIn and HideIn: a slanting name counts here with its whole bounds. Hidden
// labels count too.
bool CPlacedLabels::IsRectCovered(const recti& box) const {
    return std::ranges::any_of(m_boxes, [&](const recti& room) { return room.Intersects(box); }) ||
           std::ranges::any_of(m_quads, [&](const TQuad& room) { return GetQuadBounds(room).Intersects(box); });
}

template <class F>
void CPlacedLabels::ForEachIn(const recti& box, F use) const {
    for (const TPart<recti>& room : m_boxes) {
        if (!room.IsDisjoint(box)) use(room.label);
    }
    for (const TPart<TQuad>& room : m_quads) {
        if (QuadTouches(room, box)) use(room.label);
    }
}

void CPlacedLabels::RemoveIn(const recti& box) {
    // 0 means that the label stays; Compact puts in the real place. Marking a label twice does no
    // harm.
    m_newPlaces.assign(m_labels.size(), 0);
    ForEachIn(box, [this](uint32_t label) { m_newPlaces[label] = kGone; });
    Compact();
}

void CPlacedLabels::HideIn(std::span<const recti> boxes) {
    for (TLabel& label : m_labels) label.isHidden = false;
    for (const recti& box : boxes) {
        if (!box.IsEmpty())
            ForEachIn(box, [this](uint32_t label) {
                // The value depends on the kind alone, so a second hit can't undo the first.
                m_labels[label].isHidden = TLabel::YieldsToOverlays(m_labels[label].kind);
            });
    }
}

// Each list that holds pixels has to be moved here, or its parts come apart from their labels when
// the map slides.
void CPlacedLabels::Shift(const vec2i& by) {
    for (TLabel& label : m_labels) label.bounds += by;
    for (TShape& shape : m_shapes) shape.box += by;
    for (TIcon& icon : m_icons) icon.box += by;
    for (TText& text : m_texts) text.at += by;
    for (TName& name : m_names) name.at += by;
    for (recti& box : m_boxes) box += by;
    for (TQuad& quad : m_quads) {
        for (vec2i& corner : quad) corner += by;
    }
}

void CPlacedLabels::Clear() {
    m_labels.clear();
    m_shapes.clear();
    m_icons.clear();
    m_texts.clear();
    m_characters.clear();
    m_names.clear();
    m_boxes.clear();
    m_quads.clear();
}

template <class T>
void CPlacedLabels::Compact(TParts<T>& parts) const {
    // Indexes the table by the old place, so it may run only once for each list and removal.
    for (TPart<T>& part : parts) part.label = m_newPlaces[part.label];
    std::erase_if(parts, [](const TPart<T>& part) { return part.label == kGone; });
}

void CPlacedLabels::Compact() {
    uint32_t count = 0;
    for (size_t i = 0; i < m_labels.size(); ++i) {
        // With the second of three labels gone, the places become 0, kGone, 1. The count never
        // passes i, so no label is overwritten before it was copied.
        if (m_newPlaces[i] == kGone) continue;
        m_newPlaces[i] = count;
        m_labels[count++] = m_labels[i];
    }
    // If none went, all places are as before and the parts need no change.
    if (count == m_labels.size()) return;
    m_labels.resize(count);
    Compact(m_shapes);
    Compact(m_icons);
    Compact(m_texts);
    Compact(m_names);
    Compact(m_boxes);
    Compact(m_quads);

    // The texts lie in the order of their characters, so each one moves towards the front or
    // stays, and never over one that is still to be moved. If the first of two texts with 5 and 4
    // characters goes, the second moves from 5 to 0.
    uint32_t end = 0;
    for (TText& text : m_texts) {
        std::char_traits<char16_t>::move(m_characters.data() + end, m_characters.data() + text.begin, text.length);
        text.begin = end;
        end += text.length;
    }
    m_characters.resize(end);
}
