// Extensions whose items are icons among the labels of the map, and that can warn of them on the road.
#pragma once

#include "Engine/MapRes/MapResExt.h"

// The same for items that look the same at the same place, so that one icon serves them.
uint32_t MakeDrawKey(z48PWTextRef name, int32_t icon, const vec2i& position);

class CMapResExtPointItem : public CMapResExtItem {
public:
    TOwnedPoi GetPoi() const override;
    uint32_t GetDrawKey() const { return MakeDrawKey(GetName(), GetIcon().GetId(), GetPosition()); }

    // Metres from the vehicle: along the route if that is wanted and there is one, otherwise as the crow flies. None
    // when the route does not lead there, or the position is not known.
    std::optional<int32_t> GetDistance(const IMapResExtScene& scene, bool alongRoute, int32_t query) const;
    vec2i GetScreenPoint(const IMapResExtScene& scene) const { return scene.MapToScreen(GetMapPosition()); }
    // What its icon covers.
    recti GetScreenEnvelope(const IMapResExtScene& scene) const;

protected:
    // The map layer that the icon belongs to, as the layer manager numbers points of interest.
    virtual int32_t GetPoiType() const = 0;

private:
    z48Api::IconImpl GetIcon() const;
};

class CMapResExtPointCategory : public CMapResExtCategory {
public:
    struct TSettings {
        bool monitor = true;
        int32_t value = -1;            // for the kind of alarm
        double warningDistance = 500;  // in metres
        bool monitorOnRoute = true;
    };

    using CMapResExtCategory::CMapResExtCategory;

    const TSettings& GetSettings() const { return m_settings; }
    // Whether the user has changed nothing.
    bool IsDefault() const { return m_isDefault; }
    // What the kind of alarm begins with: the user has not changed that.
    void SetSettings(const TSettings& settings) { m_settings = settings; }
    // All but the value.
    void ResetSettings();

    void SetMonitor(bool monitor);
    void SetMonitorOnRoute(bool monitor);
    // In metres or yards, as the user measures. Distances of a kilometre and more are ignored.
    int32_t GetWarningDistance() const;
    void SetWarningDistance(int32_t distance);

    bool AddLabelObjects(TOwnedLabels& labels) override;

private:
    TSettings m_settings;
    bool m_isDefault = true;
};

class CMapResExtPoints : public CMapResExt {
public:
    using CMapResExt::CMapResExt;

    bool Update(const z48PEnvelopei& area) override;
    // The label manager draws the icons.
    bool Draw() override { return true; }
};
