// The marker of the vehicle on the map: an arrow that points where it goes, round it a circle as large as the position
// is uncertain, and a fan for the uncertainty of the heading.
//
// All views show the same vehicle; whether they do stands in TArrowView. Engine thread only.
#pragma once

#include <array>
#include <optional>
#include <span>

#include "Engine/ApiImpl/Values/AdvancedLocation.h"
#include "Engine/Graphics/Overlays/IconTexture.h"
#include "Engine/Managers/Position/AnimatedValue.h"
#include "Icon/Icon_Impl.h"
#include "Platform/Geometry/Vector2.h"

class CSceneMgr;

// As much of it as can be seen: what differs by less than a pixel or a degree is the same picture.
struct TArrowLook {
    vec2i pixel;
    int32_t heading = 0;  // degrees
    int32_t headingError = 0;
    int32_t accuracy = 0;  // pixels
    bool isLive = false;
    bool isMoving = false;
    int32_t iconMode = 0;
    Z48::TAdvancedLocation::EKind kind{};

    bool operator==(const TArrowLook&) const = default;
};

struct TArrowView {
    bool isShown = true;
    bool isAccuracyShown = true;
    std::optional<TArrowLook> look;  // for which a frame was last asked
};

class CNavigationArrow : public z48PHeapObject {
public:
    explicit CNavigationArrow(CSceneMgr& scene) : m_scene(scene) {}

    // --- Where the vehicle is

    // In map units. None takes the arrow off the map, and so does a place beyond its edges.
    void SetPosition(const std::optional<vec2d>& position);
    const std::optional<vec2d>& GetPosition() const { return m_position; }
    // The same in whole map units.
    std::optional<vec2i> GetPlace() const { return m_position ? std::optional(vec2i(*m_position)) : std::nullopt; }

    struct TFix {
        vec2d position;                 // map units
        std::optional<double> heading;  // radians, clockwise from north; none when it is still the last one
        double speed = 0;               // km/h
        double accuracy = 0;            // metres
        double headingError = 0;        // degrees to either side
    };
    void UpdateFix(const TFix& fix);
    // Without a fix it stands where the vehicle was last, if anybody knows.
    void ShowLastKnown(const std::optional<vec2d>& position);
    // The next one doesn't count: it is the first after the end of a simulated drive.
    void SkipNextFix() { m_skipsNextFix = true; }
    // Positions of a network have an icon of their own.
    void SetPositionKind(Z48::TAdvancedLocation::EKind kind) { m_kind = kind; }

    // --- What it looks like

    static constexpr size_t kIcons = 8;
    // For a vehicle whose position is known now +1, in a view that isn't one for driving +2, in a flat one +4.
    void SetCustomIcons(std::span<const z48Api::IIcon* const, kIcons> icons);
    // In pixels. Without one it follows from the size of the view.
    void SetSize(const vec2i& size) { m_customSize = size; }
    vec2i GetSize() const;

    // --- The frame

    // In the active view; none where it is not to be seen.
    std::optional<TArrowLook> GetLook() const;
    // In the update of the scene.
    void PrepareFrame(bool showsHeadingError);
    // Over the map, in the projection of the screen.
    void Draw();
    // The cursor picks it there.
    bool IsUnderCursor() const;

private:
    // Of the arrow on the ground, counter-clockwise from its back left one, in 1/32 map units.
    using TCorners = vec2i[4];

    bool IsInView() const;
    void ComputeCorners(TCorners& corners) const;
    int32_t ChooseIcon() const;
    const z48Api::IIcon* ChooseCustomIcon() const;
    bool IsForDriving() const;
    bool IsMoving() const { return m_speed > 1; }  // km/h
    void DrawAccuracyCircle();
    void DrawHeadingFan() const;
    void DrawArrow();

    CSceneMgr& m_scene;

    std::optional<vec2d> m_position;
    double m_heading = 0;       // radians
    double m_headingError = 0;  // radians
    double m_speed = 0;
    TAnimatedValue m_accuracy{900};
    Z48::TAdvancedLocation::EKind m_kind = Z48::TAdvancedLocation::EKind::Satellite;
    bool m_skipsNextFix = false;
    bool m_isLive = false;
    bool m_showsHeadingError = false;

    std::optional<vec2i> m_customSize;
    std::array<z48Api::CIconContainer, kIcons> m_customIcons;
    TIconTexture m_arrowTexture{ETextureOwner::NavArrow};
    TIconTexture m_circleTexture{ETextureOwner::NavArrow, TIconTexture::EChannels::Alpha};
};
