// The labels of one view that have found their places: what is to be painted, and the room that it takes.
//
// Placing paints nothing; it adds to these lists, which are painted when the frame has placed all. While the flat map
// only slides they are kept, and move along with it. The parts of all labels lie in a few arrays, those of one label
// next to each other and in the order of the labels, so that a frame like the last one allocates nothing.
#pragma once

#include <array>

#include "Engine/Graphics/Renderer.h"
#include "Engine/Managers/Labels/Candidates/Label.h"

// Which names keep each other at a distance.
enum class ENameStore : uint8_t { Places, Streets };

// Everything here is in pixels of the screen.
class CPlacedLabels {
public:
    struct TLabel {
        ELabelKind kind = ELabelKind::None;
        TLabelKey source = {};
        uint64_t look = 0;      // of the source, when it was placed
        bool isKept = true;     // otherwise it is placed anew in every frame
        bool isOnTop = false;   // painted after all others
        bool isHidden = false;  // not painted, but it keeps its room
        recti bounds = {};      // of all its room

        // A pin or a flag is better half covered than gone.
        static bool YieldsToOverlays(ELabelKind kind) { return !IsOwnedKind(kind) && kind != ELabelKind::Waypoint; }
    };

    struct TShape {
        enum class EForm : uint8_t { Filled, Outline };
        EForm form = EForm::Filled;
        recti box;
        TRgba color = 0;
        std::optional<TRgba> frame = {};  // around a filled one
    };
    struct TIcon {
        int32_t id = -1;
        recti box;
        int32_t textureSize = 0;  // the picture is made so wide and high, and stretched to the box
        TRgba tint = z48MakeRgba(255, 255, 255);
    };
    struct TText {
        uint32_t begin = 0;  // see GetText
        uint32_t length = 0;
        vec2i at;
        z48PVec2<float> direction;
        TRgba color = 0;
        TTextHalo halo;
        int32_t fontSize = 0;
        int32_t alignH = 0;
        int32_t alignV = 0;
        bool shaped = true;
    };
    using TQuad = std::array<vec2i, 4>;
    struct TName {
        ENameStore store;
        uint32_t hash;
        vec2i at;
        int32_t group;
    };

    template <class T>
    struct TPart : T {
        uint32_t label;  // its place among GetLabels
    };
    template <class T>
    using TParts = z48std::vector<TPart<T>>;

    // What is added from now on belongs to this label.
    void Begin(const TLabel& label) { m_labels.push_back(label); }
    void Add(const TShape& shape) { Append(m_shapes, shape); }
    void Add(const TIcon& icon) { Append(m_icons, icon); }
    void Add(TText style, z48PWTextRef text);
    void Add(const TName& name) { Append(m_names, name); }
    void AddRoom(const recti& box);
    void AddRoom(const TQuad& corners);

    const z48std::vector<TLabel>& GetLabels() const { return m_labels; }
    const TParts<TShape>& GetShapes() const { return m_shapes; }
    const TParts<TIcon>& GetIcons() const { return m_icons; }
    const TParts<TText>& GetTexts() const { return m_texts; }
    z48PWTextRef GetText(const TText& text) const { return {m_characters.data() + text.begin, text.length}; }
    const TParts<TName>& GetNames() const { return m_names; }
    const TParts<recti>& GetBoxes() const { return m_boxes; }
    const TParts<TQuad>& GetQuads() const { return m_quads; }

    // Whether the box touches the room of a label.
    bool IsRectCovered(const recti& box) const;

    // Those that touch the box go.
    void RemoveIn(const recti& box);
    // Those that touch one of the boxes are hidden if they yield, and no others.
    void HideIn(std::span<const recti> boxes);
    void Shift(const vec2i& by);
    void Clear();
    template <class F>
    void RemoveIf(F goes) {
        m_newPlaces.resize(m_labels.size());
        for (size_t i = 0; i < m_labels.size(); ++i) m_newPlaces[i] = goes(m_labels[i]) ? kGone : 0;
        Compact();
    }

private:
    static constexpr uint32_t kGone = UINT32_MAX;

    template <class T>
    void Append(TParts<T>& parts, const T& part) {
        parts.push_back({part, static_cast<uint32_t>(m_labels.size() - 1)});
    }
    // With the place of each label that touches the box, once or more.
    template <class F>
    void ForEachIn(const recti& box, F use) const;
    template <class T>
    void Compact(TParts<T>& parts) const;
    // Takes away the labels whose new place is kGone.
    void Compact();

    z48std::vector<TLabel> m_labels;
    TParts<TShape> m_shapes;
    TParts<TIcon> m_icons;
    TParts<TText> m_texts;
    z48std::vector<char16_t> m_characters;
    TParts<TName> m_names;
    TParts<recti> m_boxes;
    TParts<TQuad> m_quads;
    z48std::vector<uint32_t> m_newPlaces;  // of the labels, while some are removed
};
