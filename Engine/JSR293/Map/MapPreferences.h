// What one view of the map shows. Its map service owns it.
//
// Most of it is not kept here but handed on to the controller, the scene or the layers, and so needs the rendering
// area. Engine thread only.
#pragma once

#include "Engine/Api/MapPreferences.h"
#include "Engine/JSR293/Map/LandmarkDisplayCustomization.h"
#include "Engine/JSR293/Map/MapDebugPreferences.h"
#include "Engine/JSR293/Map/MapLookPreferences.h"
#include "Engine/MapRes/Paths.h"
#include "Platform/Text/StringImpl.h"

// Declared without its header, because MapService.h includes this one to hold the preferences by
// value.
class CMapService;

// What is kept in members here outlives a detachment, since the object lives as long as its
// service. What is handed on to the view or its controller is out of reach without a rendering
// area, and the getters then return false or 0.
class CMapPreferences final : public z48Api::IMapPreferences {
    using TSurfaceOrientation = z48Api::IMapService::TSurfaceOrientation;

public:
    explicit CMapPreferences(CMapService& service);

    // --- For the map service

    CMapLookPreferences& GetPreferences2() { return m_preferences2; }
    const CMapLookPreferences& GetPreferences2() const { return m_preferences2; }
    const CLandmarkDisplayCustomization& GetDisplayCustomization() const { return m_displayCustomization; }
    CMapDebugPreferences& GetPreferences3() { return m_preferences3; }
    // A reference to the live text inside m_nameFilter, so what it shows changes with the next
    // Assign.
    const z48PWString& GetNameFilterText() const { return m_nameFilter.Text(); }
    // When a rendering area is prepared and there is no earlier view to return to.
    void SetFirstDefaults();

    // --- For the host

    // Those of the service.
    using IExtensible::GetExtension;
    // Overriding this one overload would hide the others of the base class, which is why the using
    // declaration above brings them back.
    void* GetExtension(int32_t id) override;

    void SetNightMode(bool night) override;
    bool GetNightMode() const override;
    bool SetColorScheme(const z48Api::IString& name) override;
    z48Api::IColorScheme& GetColorScheme() override;
    void GetColorSchemeName(z48Api::IString& name) override;
    void GetColorSchemeNames(z48Api::IList<z48Api::IString>& names) override;

    void Set3DMode(bool on, bool animate, z48Api::IProgressListener* listener) override;
    bool Get3DMode() const override;
    void Set3DViewAngle(int32_t degrees) override;
    int32_t Get3DViewAngle() const override;
    // Set3DViewAngle clamps to this and the maximum, so the limits the host reads are the ones
    // that apply: 120 becomes 90, and -100 becomes -90.
    int32_t GetMin3DViewAngle() const override { return -90; }
    int32_t GetMax3DViewAngle() const override { return 90; }
    z48Api::EApiResult SetDisplayOrientation(TSurfaceOrientation orientation) override;
    // The service casts this to a number and takes 1 and 3 as turned sideways, so the numeric
    // values of the enumeration matter.
    TSurfaceOrientation GetDisplayOrientation() const override { return m_displayOrientation; }

    z48Api::ILayerManager& GetLayerManager() override;
    void SetAreaPrePass(bool on) override;
    // Answers with the kept value even while detached, unlike GetNightMode.
    bool GetAreaPrePass() const override { return m_areaPrePass; }
    z48Api::ICategoryFilter& GetCategoryFilter() override;
    // Hands out the filter object itself. The host changes it through Assign, which is where the
    // map learns of it.
    z48Api::IString& GetNameFilter() override { return m_nameFilter; }
    // The override narrows the return type to the concrete class, so that the service can use it
    // without a cast.
    CLandmarkDisplayCustomization& GetDisplayCustomization() override { return m_displayCustomization; }
    void SetPoisAlongRouteOnly(bool on) override;
    bool GetPoisAlongRouteOnly() const override { return m_poisAlongRouteOnly; }
    z48Api::IRoutesCollection* GetRoutes() override;
    z48Api::IRouteList* GetRoutesObject() override;
    CPathList* GetPaths() override { return &m_paths; }
    // For the service, which passes the paths on to the scene unchanged; the host gets the pointer
    // above and may alter the list.
    const CPathList& GetPaths() const { return m_paths; }
    z48Api::EApiResult SetImageryMode(uint32_t flags) override;
    uint32_t GetImageryMode() const override;

    void SetCursorVisible(bool visible) override;
    bool IsCursorVisible() const override;
    void SetCursorIconEnabled(bool on) override;
    bool IsCursorIconEnabled() const override;
    // Needs no rendering area and requests no update: the service reads the flag when the scene
    // asks whether automatic zoom is on.
    void SetFollowZoomFlag(bool on) override { m_followZoom = on; }
    bool GetFollowZoomFlag() const override { return m_followZoom; }

    z48Api::EApiResult SetRenderingRect(const z48Api::TRect& rect) override;
    void SetNoLabelsRectangles(std::span<const z48Api::TRect> rects) override;
    void EnableMapRenderingFeature(uint32_t features, bool on) override;
    bool IsMapRenderingFeatureEnabled(uint32_t features) const override;
    void SetMapRenderingFeaturePosition(EMapRenderingFeature feature, const z48Api::TScreenPoint& position) override;
    z48Api::EApiResult SetMapRenderingFeatureRect(EMapRenderingFeature feature, const z48Api::TRect& rect) override;
    z48Api::TRect GetMapRenderingFeatureRect(EMapRenderingFeature feature) const override;

    void SetStoredValue(int32_t value) override;
    int32_t GetStoredValue() const override;
    void SetRedrawFlag(bool on) override;
    bool GetRedrawFlag() const override { return m_showsStreetInfo; }
    // Has no setter: it is 0 until SetFirstDefaults gives it its value.
    int32_t GetOverlayValue() const override { return m_overlayValue; }

private:
    // What points of interest must have in their names to be shown. The map follows each change.
    class CNameFilter final : public z48Api::IString {
    public:
        // Called while the owner is still being constructed, so it may do no more than store the
        // reference.
        explicit CNameFilter(CMapPreferences& owner) : m_owner(owner) {}

        const z48PWString& Text() const { return m_text.Text(); }

        z48Api::EApiResult Assign(const z48Api::IString& other) override {
            // Goes through the other overload, so that both ways of setting the text renew the
            // places.
            return Assign(other.GetData(), other.GetLength());
        }
        z48Api::EApiResult Assign(const char16_t* text, int32_t length) override;
        const char16_t* GetData() const override { return m_text.GetData(); }
        int32_t GetLength() const override { return m_text.GetLength(); }
        int32_t CompareCaseInsensitive(const z48Api::IString& other) const override {
            return m_text.CompareCaseInsensitive(other);
        }

    private:
        CMapPreferences& m_owner;
        z48ApiImpl::CStringImpl m_text;
    };

    // Symbols stand as long as they are in view. Now others are to be shown.
    void RenewPlaces();

    CMapService& m_service;
    // The host reaches this and m_preferences3 through GetExtension of the service, not through
    // this interface.
    CMapLookPreferences m_preferences2;
    CMapDebugPreferences m_preferences3;
    CLandmarkDisplayCustomization m_displayCustomization;
    CPathList m_paths;
    // Bound to this very object. In a copy of the preferences the filter would still renew the
    // places of the original, so they must not be copied.
    CNameFilter m_nameFilter{*this};

    TSurfaceOrientation m_displayOrientation = TSurfaceOrientation::Normal;
    // Holds no bits until SetFirstDefaults or the host adds some. Several may be changed in one
    // call.
    uint32_t m_features = 0;  // a sum of EMapRenderingFeature
    bool m_isNight = false;
    // Repeats what the view was last told. Both are set in SetImageryMode and have to change
    // together.
    bool m_showsImagery = false;
    bool m_areaPrePass = false;
    bool m_poisAlongRouteOnly = false;
    // The one switch here that starts on.
    bool m_followZoom = true;

    bool m_showsStreetInfo = false;
    int32_t m_storedValue = 0;
    int32_t m_overlayValue = 0;
};
