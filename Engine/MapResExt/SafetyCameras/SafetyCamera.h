// Where speed and traffic lights are watched: the user's camera files ("*.safety" among the extras), shown on the map
// and looked through for those that the driver comes up to.
//
// Each file is a dataset, and to the API a landmark store. The sorts of cameras are the categories of all of them.
// Engine thread only.
#pragma once

#include "Engine/MapRes/MapResExtDataset.h"
#include "Engine/MapRes/MapResExtPoints.h"
#include "Engine/MapResExt/SafetyCameras/CameraRules.h"
#include "Platform/Text/LanguageCode.h"

class CSafetyCamera;
class CSafetyCameraDataset;

// What cameras ask of the scene beside what all extensions do.
class ISafetyCameraScene {
public:
    virtual z48PWString GetExtrasFolder() const = 0;
    // Null for a text that the language lacks.
    virtual const char16_t* FindString(int32_t id) const = 0;
    virtual TLanguageCode GetTextLanguage() const = 0;
    // False when its name is taken: nothing finds its landmarks then, but the map shows them.
    virtual bool RegisterLandmarkStore(z48Api::ILandmarkStore& store) = 0;

    // --- The view

    virtual bool IsCameraLayerVisible() const = 0;
    // Null without a view.
    virtual const z48Api::ICategoryFilter* GetShownCategories() const = 0;
    virtual bool IsPlaceVisible(const vec2i& place) const = 0;
    virtual bool IsCellVisible(const z48PEnvelopei& cell) const = 0;

protected:
    ~ISafetyCameraScene() = default;
};

class CSafetyCameraItem final : public CMapResExtPointItem {
public:
    explicit CSafetyCameraItem(const TCameraView& view = {}) : m_view(view) {}

    const TCameraView& GetView() const { return m_view; }
    const CSafetyCamera& GetCameras() const;
    // A balloon points at it when it is one of the next two.
    TOwnedPoi GetPoi() const override;
    // Of its sort, with its speed as the driver reckons.
    z48PWString GetDisplayName() const;

private:
    int32_t GetPoiType() const override;

    TCameraView m_view;
};

class CSafetyCameraCategory final : public CMapResExtPointCategory {
public:
    CSafetyCameraCategory(CSafetyCamera& cameras, int32_t id, z48PWTextRef name, float maxAltitude);

    // It follows its layer.
    bool UpdateVisibility(float altitude) override;
    // The files hold the cameras of all categories together.
    bool LoadItemsInEnvelope(const z48PEnvelopei&) override { return true; }

private:
    CSafetyCamera& m_cameras;
};

class CSafetyCamera final : public CMapResExtPoints, public IMapResExt {
public:
    CSafetyCamera(IMapResExtScene& scene, ISafetyCameraScene& view)
        : CMapResExtPoints(scene, SafetyCameras, u"Safety Camera"), m_view(view) {}

    ISafetyCameraScene& GetView() const { return m_view; }
    const TSpeedWords& GetSpeedWords() const { return m_speedWords; }

    // --- CMapResExt

    bool Init() override { return RefreshDatasets(false); }
    IMapResExt* GetDatasets() override { return this; }
    bool UpdateStrings() override;
    bool CanListItems() const override { return true; }

    using CMapResExt::GetCategory;
    using CMapResExt::GetCategoryCount;
    uint32_t GetCategoryCount(ECategories which) const override;
    CMapResExtCategory* GetCategory(uint32_t index, ECategories which) const override;

    // The first file that fails ends it.
    bool LoadItems(const z48PEnvelopei& area) override;
    void Reset(bool all) override;
    void FindAlarms(IAlarmSearch& search) override;

    // --- Files

    // A file that can't be read is left out, and so is a copy of another one.
    bool RefreshDatasets(bool force) override;
    // Null when no file covers the place.
    const CSafetyCameraDataset* FindDatasetAt(const vec2i& place);
    // The first outline of what a file covers, and its box. Both stay as they are when there is none.
    void GetDatasetCoverage(uint32_t index, z48std::vector<vec2i>& outline, recti& box);

    // --- For the datasets

    // Null unless alarms are being looked for.
    IAlarmSearch* GetSearch() const { return m_search; }
    void NoteAhead(const CSafetyCameraItem& camera, int32_t distance);
    // Whether the last search has found it among the next two, and how many metres ahead.
    std::pair<TOwnedPoi::EAlarm, int32_t> GetAlarm(const CSafetyCameraItem& camera) const;

private:
    // Its item may be gone.
    struct TAhead {
        vec2i place;
        int32_t categoryId = -1;
        int32_t distance = INT32_MAX;
    };

    CSafetyCameraDataset& GetCameras(uint32_t index) const;
    std::unique_ptr<CMapResExtCategory> CreateCategory(int32_t id, z48PWTextRef name, float maxAltitude) override;
    bool HasCopy(const CSafetyCameraDataset& dataset) const;
    void AddCategoriesOf(const CSafetyCameraDataset& dataset);
    // A sort that the user could pick in such a list.
    bool IsListed(const CMapResExtCategory& category, ECategories which) const;

    ISafetyCameraScene& m_view;
    TSpeedWords m_speedWords;

    IAlarmSearch* m_search = nullptr;
    const IAlarmSearch* m_lastSearch = nullptr;  // that has looked for cameras; it may be gone
    TAhead m_nearest, m_second;
};
