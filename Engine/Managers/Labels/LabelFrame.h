// What every step that places labels gets of the frame: how the view is, which room is taken, and where to put what it
// has placed.
//
// A step tests against the raster and the name stores. When its label fits it calls BeginLabel, adds what is to be
// painted, and occupies the room. Whether the label outlives the frame is not its concern. Engine thread only.
#pragma once

#include "Engine/Managers/Labels/LabelStyles.h"
#include "Engine/Managers/Labels/Occupancy/LabelNameStore.h"
#include "Engine/Managers/Labels/Occupancy/LabelRaster.h"
#include "Engine/Managers/Labels/Painting/PlacedLabels.h"
#include "Engine/Managers/Labels/Words/StreetWords.h"

class CMapController;

constexpr recti Grown(recti box, int32_t by) {
    box.Inflate(by, by);
    return box;
}

// How the view is in this frame. Lengths are pixels.
struct TLabelConditions {
    recti screen;       // labels stay inside it: all of the view, or what lies below the sky
    vec2i viewport;     // the size of the view
    int32_t scale = 1;  // the renderer's, rounded; lengths in the steps are given for the scale 1
    int32_t zoomLevel = 0;
    uint8_t countryStyle = kNoCountryStyle;  // of the country in the middle of the view

    bool isFlat = true;
    bool isGlobe = false;
    bool isFollowing = false;       // the vehicle
    bool isSimple3D = false;        // tilted and not following
    bool isNearView = false;        // tilted, or flat and very close: street names stand upright above their roads
    bool isCacheable = false;       // what is placed now stays while the map slides
    bool isPinched = false;         // fingers zoom or turn the view
    bool holdsNames = false;        // while they do, from far away, areas and waters go without names
    bool hasHeadingJumped = false;  // since the last frame
    bool isOverImagery = false;     // texts need a halo
    bool hasDarkHalo = false;       // by night and over imagery

    bool operator==(const TLabelConditions&) const = default;

    // Labels are placed anew in each frame. To keep them from flickering, new ones need more room than they take, and
    // those that were drawn before may reach out of the screen.
    bool IsSticky() const { return isFollowing || isSimple3D; }
    // While following, no new label begins below this row.
    int32_t GetFollowLimit() const { return viewport.y * 3 / 4; }
    // Where a symbol or a sign may stand. In a sticky view a new one keeps so far from the sides and the top.
    recti GetSymbolArea(bool wasDrawn, int32_t margin = 30) const;
};

// What is worked on in each frame and keeps its memory.
struct TLabelRoom {
    CLabelRaster raster;
    CLabelNameStore placeNames;
    CLabelNameStore streetNames;

    CLabelNameStore& GetNames(ENameStore store) { return store == ENameStore::Places ? placeNames : streetNames; }
};

class CLabelFrame : public TLabelConditions {
public:
    CLabelFrame(const TLabelConditions& conditions, CRenderer& newRenderer, const CMapController& newController,
                const TLabelStyles& newStyles, TLabelRoom& room, CPlacedLabels& placed)
        : TLabelConditions(conditions),
          renderer(newRenderer),
          controller(newController),
          styles(newStyles),
          m_room(room),
          m_placed(placed) {}

    CRenderer& renderer;  // to measure with, and to choose colour and alignment in; nothing is drawn while placing
    const CMapController& controller;
    const TLabelStyles styles;
    z48PWTextRef currentStreet;           // on which the vehicle is, if that is known
    std::span<const recti> oneWayArrows;  // on the map, in 1/32 of its units

    // --- The kind that is being placed

    // The renderer gets its font, alignment and colour.
    void SetCurrentKind(ELabelKind kind);
    ELabelKind GetCurrentKind() const { return m_kind; }

    // As wide as the scale, if the layer has one.
    TTextHalo GetHalo(ELayerGroup group, uint32_t layer) const;
    int32_t MmToPixels(double millimetres) const;
    // While following: whether the text holds the name of the current street, or is a part of it.
    bool MatchesFilter(z48PWTextRef text) const;

    // --- What is taken

    const CLabelRaster& GetRaster() const { return m_room.raster; }
    bool IsFree(const recti& box) const { return !m_room.raster.TestRect(box); }
    const CLabelNameStore& GetNames(ENameStore store) const { return m_room.GetNames(store); }
    const CPlacedLabels& GetPlaced() const { return m_placed; }
    // Room that belongs to no label, for this frame.
    void Reserve(const recti& box) { m_room.raster.MarkRect(box); }

    // --- A label that has found its place

    // With a source, that candidate is not tried again while the label is kept, and the label goes with its tile.
    void BeginLabel(const CLabel* source) { Begin(source, {}); }
    // One that is not to be kept, or is painted on top.
    void Begin(const CLabel* source, CPlacedLabels::TLabel label);

    // In the renderer's present font size, colour and alignment; see CRenderer::DrawRotatedText.
    void AddText(z48PWTextRef text, const vec2i& at, const TTextHalo& halo = {},
                 const z48PVec2<float>& direction = {1, 0}, bool shaped = true);
    // A whole name of the map, written from left to right.
    void AddName(z48PWTextRef name, const vec2i& at, const TTextHalo& halo = {});
    // Texts lie on icons, and those on shapes.
    void AddIcon(int32_t icon, const recti& box, int32_t textureSize) {
        m_placed.Add(CPlacedLabels::TIcon{icon, box, textureSize});
    }
    void AddShape(const CPlacedLabels::TShape& shape) { m_placed.Add(shape); }
    // The foot of a name that stands above its road.
    void DrawPositionMarker(const vec2i& at);

    void Occupy(const recti& box);
    void Occupy(const CPlacedLabels::TQuad& corners);
    void RememberName(ENameStore store, uint32_t hash, const vec2i& at, int32_t group = CLabelNameStore::kNoGroup);
    void RememberName(ENameStore store, z48PWTextRef text, const vec2i& at, int32_t group = CLabelNameStore::kNoGroup) {
        RememberName(store, HashText(text), at, group);
    }

    // Each label that is placed gets a lower rank than the one before it; one that is not gets 0.
    void AssignDrawOrder(EPlacement placement, CLabel& label);

private:
    TLabelRoom& m_room;
    CPlacedLabels& m_placed;
    ELabelKind m_kind = ELabelKind::None;
    int16_t m_drawOrder = INT16_MAX;
};
