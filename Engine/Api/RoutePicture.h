// A small overview of the route being followed, drawn into a 16-bit bitmap of the host.
#pragma once

#include <cstdint>

#include "Engine/Api/Forward.h"
#include "Engine/Api/Types.h"

namespace z48Api {

class IRoutePictureListener {
public:
    virtual ~IRoutePictureListener() = default;
    // After each position.
    virtual void RoutePictureChanged() = 0;
};

// Widths are pixels; the width of the outline is added to that of the line.
class IRoutePictureStyle {
public:
    virtual ~IRoutePictureStyle() = default;
    virtual int32_t GetLineWidth() const = 0;
    virtual void SetLineWidth(int32_t width) = 0;
    virtual int32_t GetOutlineWidth() const = 0;
    virtual void SetOutlineWidth(int32_t width) = 0;

    virtual void GetRouteColours(TRgba& line, TRgba& outline) const = 0;
    virtual void SetRouteColours(TRgba line, TRgba outline) = 0;
    // Of the way driven.
    virtual void GetTrackColours(TRgba& line, TRgba& outline) const = 0;
    virtual void SetTrackColours(TRgba line, TRgba outline) = 0;

    // A transparent background leaves what the bitmap held.
    virtual void GetBackground(bool& transparent, TRgba& colour) const = 0;
    virtual void SetBackground(bool transparent, TRgba colour) = 0;
};

class IRoutePicture {
public:
    static constexpr int32_t kExtensionId = 20091119;

    virtual ~IRoutePicture() = default;
    virtual void DrawRoutePicture(IBitmap& bitmap) = 0;
    virtual void SetPictureListener(IRoutePictureListener* listener) = 0;
    virtual IRoutePictureStyle& GetStyle() = 0;
};

}  // namespace z48Api
