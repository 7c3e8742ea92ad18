// The candidates: things in view that may get a label.
//
// A candidate lasts for as long as each collection finds its source again, and remembers how it was last placed. Its
// text is its own. What else it points to is the source's: every collection sets that anew, and a view collects again
// before it is drawn whenever tiles or items may have gone.
#pragma once

#include <optional>
#include <span>

#include "Engine/Managers/Labels/LabelKinds.h"
#include "Engine/MapRes/Data/TileId.h"
#include "Engine/MapRes/OwnedLabel.h"
#include "Platform/Geometry/Vector2.h"
#include "Platform/Text/DString.h"

class CLink;
class CNodData;

// Tells a source from all others, from frame to frame and also after its tile was loaded anew.
struct TLabelKey {
    ELabelKind kind = ELabelKind::None;  // None for no source
    TTileId tile = {};
    uint32_t item = 0;    // which one it is there
    uint64_t detail = 0;  // what else it takes; should differ when other data have taken its place

    constexpr auto operator<=>(const TLabelKey&) const = default;
};

// The place on the map, 26 bits a coordinate, and 12 bits of a value.
constexpr uint64_t PackLabelKey(const vec2i& place, uint32_t value) {
    constexpr auto pack = [](int32_t v) { return uint64_t{(static_cast<uint32_t>(v) + 0x2000000) & 0x3FFFFFF}; };
    return pack(place.x) | pack(place.y) << 26 | uint64_t{value} << 52;
}

// Tells the ways apart in which the symbol of one source is drawn.
constexpr uint64_t PackSymbolLook(int32_t icon, int32_t number, bool isInPin, bool standsForGroup) {
    return uint64_t{static_cast<uint32_t>(icon)} << 32 | static_cast<uint32_t>(number) << 2 | (isInPin ? 2u : 0u) |
           (standsForGroup ? 1u : 0u);
}

// What has become of a candidate in a frame. Whoever chooses between two forms answers Even or Odd, and the rank
// remembers which.
enum class EPlacement : uint8_t { None = 0, Placed = 1, Even = 2, Odd = 3 };

class CLabel : public z48PHeapObject {
public:
    explicit CLabel(const TLabelKey& newKey) : key(newKey), kind(newKey.kind) {}
    virtual ~CLabel() = default;
    CLabel(const CLabel&) = delete;
    CLabel& operator=(const CLabel&) = delete;

    bool WasDrawn() const { return rank != 0; }
    // As if it had never been placed.
    virtual void ForgetPlace() { rank = 0; }
    // A label that has been kept is placed anew when this changes.
    virtual uint64_t GetLook() const { return 0; }

    const TLabelKey key;
    const ELabelKind kind;  // tells the class, too
    // On the map. Areas, roads and rivers get theirs when they are placed, the last two in 1/32 map units.
    std::optional<vec2i> position;
    z48PWString text;
    // 0 when the last frame did not show it; else the higher, the earlier it was placed.
    int16_t rank = 0;

private:
    friend class CLabelCandidates;
    uint32_t m_collection = 0;  // the last one that has found it
};

// Names of streets and ferries, and road numbers.
class CRoadLabel final : public CLabel {
public:
    using CLabel::CLabel;
    void ForgetPlace() override {
        CLabel::ForgetPlace();
        position.reset();
        segment = -1;
    }

    const CLink* link = nullptr;
    uint64_t road = 0;      // the same for the links of one road
    int32_t nameKind = -1;  // the category of a number; -1 for a name

    // Where a name that is written straight was last placed: the end of its segment, and its angle in radians.
    int32_t segment = -1;
    float angle = 0;
};

// Areas and rivers.
class CAreaLabel final : public CLabel {
public:
    using CLabel::CLabel;
    void ForgetPlace() override {
        CLabel::ForgetPlace();
        position.reset();
    }

    std::span<const vec2i> outline;
};

// Places, exits, freeway signs and points of interest.
class CNodeLabel final : public CLabel {
public:
    using CLabel::CLabel;
    void ForgetPlace() override {
        CLabel::ForgetPlace();
        state = EState::Free;
        representative.reset();
        standsForGroup = false;
    }
    uint64_t GetLook() const override { return PackSymbolLook(icon, -1, false, standsForGroup); }

    enum class EState : uint8_t {
        Grouped,  // another symbol of its group stands for it
        Drawn,
        Free,  // to be tried
    };

    const CNodData* node = nullptr;
    uint8_t nodeType = 0;
    // Of places.
    bool hasDot = false;
    bool isImportant = false;
    // Of points of interest.
    int32_t icon = -1;
    vec2i pixel;
    EState state = EState::Free;
    std::optional<TLabelKey> representative;  // while it is grouped
    bool standsForGroup = false;              // others name it as theirs
    int32_t selectionId = -1;                 // of the selection that holds it
};

// What extensions of the map, landmarks and road blocks ask for.
class CExtensionLabel final : public CLabel {
public:
    using CLabel::CLabel;
    uint64_t GetLook() const override {
        return PackSymbolLook(poi.icon.GetId(), poi.number, poi.isInPin, poi.standsForGroup);
    }

    TOwnedPoi poi;
    vec2i pixel;
};

class CWaypointLabel final : public CLabel {
public:
    using CLabel::CLabel;
    void ForgetPlace() override {
        CLabel::ForgetPlace();
        name = EPlacement::None;
    }
    uint64_t GetLook() const override { return PackSymbolLook(icon, number, style != EStyle::Flags, false); }

    // How the route shows its waypoints.
    enum class EStyle : uint8_t { Flags, Pins, NumberedPins };

    EStyle style = EStyle::Flags;
    int32_t number = 0;
    int32_t icon = -1;
    uint16_t sortNumber = 0;             // the greater one comes first
    std::optional<vec2i> foot;           // where the route takes it up
    EPlacement name = EPlacement::None;  // in the last frame: Even on two lines, Odd on one
};

// Cities, waters and countries of the world map.
class CWorldLabel final : public CLabel {
public:
    using CLabel::CLabel;

    bool isCapital = false;
    uint8_t importance = 0;  // the greater one comes first
};
