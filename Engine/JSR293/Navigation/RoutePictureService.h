// The picture of the route that guidance has, as the host sees it. Without such a route nothing is drawn or set, and
// the style is the one that every picture begins with. Engine thread only.
#pragma once

#include "Engine/Api/RoutePicture.h"
#include "Engine/MapRes/Route/RoutePicture.h"

class CSceneMgr;

class CRoutePictureService final : public z48Api::IRoutePicture, private z48Api::IRoutePictureStyle {
public:
    explicit CRoutePictureService(const CSceneMgr& scene) : m_scene(scene) {}

    void DrawRoutePicture(z48Api::IBitmap& bitmap) override;
    void SetPictureListener(z48Api::IRoutePictureListener* listener) override { m_listener = listener; }
    z48Api::IRoutePictureStyle& GetStyle() override { return *this; }
    // Guidance tells it after each position. Null for none.
    z48Api::IRoutePictureListener* GetPictureListener() const { return m_listener; }

private:
    using TRgba = z48Api::TRgba;

    int32_t GetLineWidth() const override { return ReadStyle().lineWidth; }
    void SetLineWidth(int32_t width) override;
    int32_t GetOutlineWidth() const override { return ReadStyle().outlineWidth; }
    void SetOutlineWidth(int32_t width) override;
    void GetRouteColours(TRgba& line, TRgba& outline) const override;
    void SetRouteColours(TRgba line, TRgba outline) override;
    void GetTrackColours(TRgba& line, TRgba& outline) const override;
    void SetTrackColours(TRgba line, TRgba outline) override;
    void GetBackground(bool& transparent, TRgba& colour) const override;
    void SetBackground(bool transparent, TRgba colour) override;

    CRoutePicture* FindPicture() const;
    CRoutePicture::TStyle ReadStyle() const;

    const CSceneMgr& m_scene;
    z48Api::IRoutePictureListener* m_listener = nullptr;
};
