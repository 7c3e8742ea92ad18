/*
 * Finds the picture of the scene's current route drawing, draws it into a bitmap and reads or
 * changes its style. The drawing and style methods look the picture up anew through FindPicture,
 * so a change of route takes effect without any notice. Reading goes through ReadStyle, which has
 * a default style to fall back on. Writing goes straight into the picture's own style, so a value
 * set while there is no picture is dropped and does not reach a later one.
 */
#include "Engine/JSR293/Navigation/RoutePictureService.h"

#include <new>

#include "Engine/ApiImpl/Values/BitmapPixels.h"
#include "Engine/Managers/Scene/SceneMgr.h"
#include "Engine/Managers/Scene/SceneRoutes.h"
#include "Engine/MapRes/Route/RouteDrawingData.h"
#include "Platform/Core/Exception.h"

CRoutePicture* CRoutePictureService::FindPicture() const {
    const CRouteDrawingData* const drawing = m_scene.GetRoutes().GetCurrentRouteDrawing();
    return drawing ? drawing->GetPicture() : nullptr;
}

// Hands out a copy: changing it leaves the picture as it was, which is why the setters use
// FindPicture instead.
CRoutePicture::TStyle CRoutePictureService::ReadStyle() const {
    const CRoutePicture* const picture = FindPicture();
    return picture ? picture->style : CRoutePicture::TStyle();
}

void CRoutePictureService::DrawRoutePicture(z48Api::IBitmap& bitmap) {
    CRoutePicture* const picture = FindPicture();
    if (!picture) return;
    try {
        // The temporary that holds the pixels lives until Draw has returned. Only a lack of memory
        // is turned into a platform exception; others pass through.
        picture->Draw(CBitmapPixels(bitmap).Get());
    } catch (const std::bad_alloc&) {
        Z48_RAISE(excMemory, 0);
    }
}

void CRoutePictureService::SetLineWidth(int32_t width) {
    if (CRoutePicture* const picture = FindPicture()) picture->style.lineWidth = width;
}

void CRoutePictureService::SetOutlineWidth(int32_t width) {
    if (CRoutePicture* const picture = FindPicture()) picture->style.outlineWidth = width;
}

void CRoutePictureService::GetRouteColours(TRgba& line, TRgba& outline) const {
    line = ReadStyle().route.line;
    outline = ReadStyle().route.outline;
}

void CRoutePictureService::SetRouteColours(TRgba line, TRgba outline) {
    if (CRoutePicture* const picture = FindPicture()) picture->style.route = {line, outline};
}

void CRoutePictureService::GetTrackColours(TRgba& line, TRgba& outline) const {
    line = ReadStyle().track.line;
    outline = ReadStyle().track.outline;
}

void CRoutePictureService::SetTrackColours(TRgba line, TRgba outline) {
    if (CRoutePicture* const picture = FindPicture()) picture->style.track = {line, outline};
}

void CRoutePictureService::GetBackground(bool& transparent, TRgba& colour) const {
    transparent = ReadStyle().isTransparent;
    colour = ReadStyle().background;
}

void CRoutePictureService::SetBackground(bool transparent, TRgba colour) {
    CRoutePicture* const picture = FindPicture();
    if (!picture) return;
    picture->style.isTransparent = transparent;
    picture->style.background = colour;
}
