// What the map shows besides its tiles: safety cameras, road blocks, the user's places and buildings.
//
// An extension owns categories. A category lists the items that it shows in the present view; they belong to whoever
// has loaded them. Before items are freed, ReleaseItems takes them out of all lists and away from their labels.
//
// Engine thread only.
#pragma once

#include <memory>
#include <optional>
#include <span>

#include "Engine/Api/LandmarkStore.h"
#include "Engine/MapRes/MapResExtItem.h"
#include "Engine/MapRes/PlaceAhead.h"
#include "Icon/Icon_Impl.h"
#include "Platform/Text/StringImpl.h"

class CMapResExt;
class IAlarmSearch;
class IMapResExt;
class IMapResExtDataset;
class z48PDbItemGroup;

// What extensions need of the scene.
class IMapResExtScene {
public:
    virtual ~IMapResExtScene() = default;
    virtual int32_t GetCurrentMapId() const = 0;  // -1 for none
    // How the user measures distances.
    virtual bool IsMetric() const = 0;
    // Takes away the labels of all extensions and tells their owners.
    virtual void RemoveOwnedLabels() = 0;
    // Makes the labels of all views anew.
    virtual void RefreshLabels() = 0;
    // The store is about to go. It need not be registered.
    virtual void UnregisterLandmarkStore(z48Api::ILandmarkStore& store) = 0;

    // The view. Without one nothing is visible, and the altitude is 0.
    virtual z48PEnvelopei GetVisibleRect() const = 0;
    virtual float GetCameraAltitude() const = 0;
    virtual vec2i MapToScreen(const vec2i& place) const = 0;
    virtual vec2i GetIconSize() const = 0;  // pixels

    // Only who drives is warned of them.
    virtual bool WarnsOfCameras() const = 0;
    virtual std::optional<vec2i> GetVehiclePosition() const = 0;
    // Whether guidance follows a route that is ready, and where on it a place is that lies ahead, no farther than
    // alarms look. The tolerance is in map units.
    virtual bool IsRouteActive() const = 0;
    virtual std::optional<TPlaceAhead> FindAheadOnRoute(const vec2i& place, int32_t tolerance) const = 0;
};

// What extensions keep for a view of the map while another one is drawn.
struct TMapResExtState : z48PHeapObject {
    bool buildings = true;
    bool safetyCameras = true;
    bool roadBlocks = true;
    bool landmarks = true;
    // What each dataset has loaded. It may be gone.
    z48std::map<const IMapResExtDataset*, z48std::vector<std::shared_ptr<z48PDbItemGroup>>> loaded;
};

class CMapResExtCategory : public z48PHeapObject {
public:
    // Enabled, but not in range before the first UpdateVisibility.
    CMapResExtCategory(CMapResExt& extension, int32_t id, z48PWTextRef name, float maxAltitude);
    CMapResExtCategory(const CMapResExtCategory&) = delete;
    CMapResExtCategory& operator=(const CMapResExtCategory&) = delete;
    virtual ~CMapResExtCategory() = default;

    int32_t GetId() const { return m_id; }
    const z48ApiImpl::CStringImpl& GetName() const { return m_name; }
    void SetName(z48PWTextRef name) { m_name.Text() = name; }
    const z48Api::IconImpl& GetIcon() const { return m_icon; }
    void SetIcon(int32_t id) { m_icon.SetId(id); }
    CMapResExt& GetExtension() const { return m_extension; }

    void SetEnabled(bool enabled);
    // Enabled, and the camera is low enough.
    bool IsActive() const { return m_isEnabled && m_isInRange; }
    virtual bool UpdateVisibility(float altitude);

    const z48std::vector<CMapResExtItem*>& GetItems() const { return m_items; }
    void AddItem(CMapResExtItem& item);
    void ClearItems();
    // Lists the items of the area in place of those that are listed.
    virtual bool Update(const z48PEnvelopei& area);
    // Adds the items of the area.
    virtual bool LoadItemsInEnvelope(const z48PEnvelopei& area) = 0;

    bool Draw();
    // Asks for the labels of the items that have none yet.
    virtual bool AddLabelObjects(TOwnedLabels& labels) = 0;

protected:
    void SetInRange(bool inRange);
    // Lists these in place of those that are listed, which it hands out. Takes no memory.
    void SwapItems(z48std::vector<CMapResExtItem*>& items);
    bool AddLabelsOfKind(int32_t kind, TOwnedLabels& labels);

private:
    static constexpr int32_t kDefaultIcon = 105;

    CMapResExt& m_extension;
    int32_t m_id;
    z48ApiImpl::CStringImpl m_name;
    z48Api::IconImpl m_icon{kDefaultIcon};
    float m_maxAltitude;
    bool m_isEnabled = true;
    bool m_isInRange = false;
    z48std::vector<CMapResExtItem*> m_items;
};

class CMapResExt : public z48PHeapObject {
public:
    enum EKind : int32_t { SafetyCameras = 0, RoadBlocks = 1, Landmarks = 2, Buildings = 3 };
    // Which categories a list for the user shows.
    enum class ECategories : int32_t { OfCurrentDataset = 1, All = 2 };

    CMapResExt(IMapResExtScene& scene, EKind kind, z48PWTextRef name) : m_scene(scene), m_kind(kind), m_name(name) {}
    CMapResExt(const CMapResExt&) = delete;
    CMapResExt& operator=(const CMapResExt&) = delete;
    virtual ~CMapResExt() = default;

    // To be called once. After a failure the extension can't be used.
    virtual bool Init() = 0;

    IMapResExtScene& GetScene() const { return m_scene; }
    EKind GetKind() const { return m_kind; }
    const z48PWString& GetName() const { return m_name; }

    // For each of these the first category that fails ends the work.
    virtual bool UpdateVisibility(float altitude);
    virtual bool Update(const z48PEnvelopei& area);
    virtual bool LoadItems(const z48PEnvelopei& area);
    virtual bool Draw();
    virtual bool AddLabelObjects(TOwnedLabels& labels);

    // Whether any category is shown.
    bool IsActive() const { return m_isActive; }
    // An extension that is no longer active gives its items back.
    void SetActive(bool active);
    void ReleaseItems();
    // Frees what was loaded for the view: with all also what categories still list.
    virtual void Reset(bool all) = 0;

    uint32_t GetCategoryCount() const { return static_cast<uint32_t>(m_categories.size()); }
    virtual uint32_t GetCategoryCount(ECategories) const { return 0; }
    virtual CMapResExtCategory* GetCategory(uint32_t, ECategories) const { return nullptr; }
    CMapResExtCategory* GetCategory(int32_t id) const;
    int32_t IndexOfCategory(int32_t id) const;  // -1 when there is none
    CMapResExtCategory* FindCategory(z48PWTextRef name) const;
    void ClearAllItems();

    // Null for an extension whose items don't come from files.
    virtual IMapResExt* GetDatasets() { return nullptr; }
    // They give back what they have loaded. Their files stay open.
    void CloseDatasets();

    virtual void FindAlarms(IAlarmSearch&) {}
    // The language of the user interface has changed.
    virtual bool UpdateStrings() { return true; }

    // Whether the user can pick items on the map. The area is in fine units.
    virtual bool CanListItems() const { return false; }
    virtual bool GetItemsInEnvelope(const z48PEnvelopei& area, z48Api::ILandmarkList& landmarks);

    // All datasets are asked, also after one has failed.
    virtual bool SaveState(TMapResExtState& state, bool flagOnly);
    virtual bool RestoreState(const TMapResExtState& state);
    virtual void ReleaseState(TMapResExtState& state);

protected:
    // For a category that a dataset names. Null for a kind whose categories are fixed.
    virtual std::unique_ptr<CMapResExtCategory> CreateCategory(int32_t /*id*/, z48PWTextRef /*name*/,
                                                               float /*maxAltitude*/) {
        return nullptr;
    }
    void AddCategory(std::unique_ptr<CMapResExtCategory> category) { m_categories.push_back(std::move(category)); }
    std::span<const std::unique_ptr<CMapResExtCategory>> GetCategories() const { return m_categories; }
    // By name.
    void SortCategories();

private:
    friend CMapResExtCategory;

    bool HasActiveCategory() const;

    IMapResExtScene& m_scene;
    EKind m_kind;
    z48PWString m_name;
    bool m_isActive = true;
    z48std::vector<std::unique_ptr<CMapResExtCategory>> m_categories;
};
