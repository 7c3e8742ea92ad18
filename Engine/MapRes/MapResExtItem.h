// A point that the map shows besides its tiles: a camera, a road block, a place of the user.
#pragma once

#include "Engine/Api/Forward.h"
#include "Engine/MapRes/OwnedLabel.h"
#include "Platform/Geometry/Envelope.h"
#include "Platform/Text/DString.h"

class CMapResExtCategory;

namespace z48ApiImpl {
class CLandmarkImpl;
}

class CMapResExtItem : public ILabelOwner, public z48PHeapObject {
public:
    void Set(int32_t id, const vec2i& position, z48PWTextRef name, CMapResExtCategory* category,
             EPointUnits units = EPointUnits::Map);

    int32_t GetId() const { return m_id; }
    const vec2i& GetPosition() const { return m_position; }
    EPointUnits GetUnits() const { return m_units; }
    vec2i GetMapPosition() const { return m_position / static_cast<int32_t>(m_units); }
    const z48PWString& GetName() const { return m_name; }
    CMapResExtCategory* GetCategory() const { return m_category; }

    // The map that the item was last reported for; -1 for none.
    int32_t GetMapId() const { return m_mapId; }
    void SetMapId(int32_t id) { m_mapId = id; }

    bool IsLabelled() const override { return m_isLabelled; }
    void SetLabelled() override { m_isLabelled = true; }
    void ClearLabelled() override { m_isLabelled = false; }
    // Whether a category lists the item.
    bool IsLoaded() const override { return m_isLoaded; }
    void SetLoaded(bool loaded) { m_isLoaded = loaded; }

    // The first compares the position as it stands, the second takes an area in fine units.
    bool IsInEnvelope(const z48PEnvelopei& area) const { return area.Contains(m_position); }
    bool IsInEnvelopeFine(const z48PEnvelopei& area) const;

    // Draws what is more than a label.
    virtual bool Draw() { return true; }

    // The item as a place of the category.
    void FillLandmark(const CMapResExtCategory& category, z48ApiImpl::CLandmarkImpl& landmark) const;
    // As a place of its own category. False when it has none or the list can't take it.
    bool AppendLandmark(z48Api::ILandmarkList& landmarks) const;

protected:
    void FillCoordinates(z48ApiImpl::CLandmarkImpl& landmark) const;

private:
    int32_t m_id = -1;
    vec2i m_position;
    EPointUnits m_units = EPointUnits::Map;
    z48PWString m_name;
    CMapResExtCategory* m_category = nullptr;
    int32_t m_mapId = -1;
    bool m_isLoaded = false;
    bool m_isLabelled = false;
};
