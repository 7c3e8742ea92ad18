// One file of safety cameras.
//
//     header (see TExtDatasetHeader)
//     version 7: kinds (4), for each of them its number (4) and how many cameras there are (4)
//     version 6: size of what follows (4), values that nobody uses (4 for their number, 4 for each), kinds (4), for
//                each its number (4), an unused value (4) and how many cameras there are (4)
//     a record database with the data table "DatasetData"
//
// The table's own parts are a list of where the cameras of each kind are found one by one, and the area that the file
// covers with the languages of its texts. Cameras are read as groups of the spatial index, or kind by kind.
#pragma once

#include "Engine/MapRes/MapResExtAccess.h"
#include "Engine/MapResExt/SafetyCameras/SafetyCamera.h"
#include "Platform/Db/db_data_table.h"

class z48PBitStream;

class CSafetyCameraDataset final : public IMapResExtDataset, private z48PDbItemOwner {
    using EApiResult = z48Api::EApiResult;

public:
    struct TCoverage {
        bool IsCovered(const vec2i& place) const;

        z48std::vector<vec2i> outline;
        recti box;
    };

    explicit CSafetyCameraDataset(CSafetyCamera& cameras);
    ~CSafetyCameraDataset() override;

    std::span<const TCategoryCount> GetKinds() const { return m_categoryIndex; }
    bool IsOpen() const { return m_table.is_open(); }
    // Whether the other file tells the same, wherever it lies.
    bool IsCopyOf(const CSafetyCameraDataset& other) const {
        return GetContentKey() == other.GetContentKey() && m_storedName == other.m_storedName;
    }
    // The language of the texts, and the name of the file in that of the user. True when texts have to be read anew.
    bool UpdateStrings();
    // False when it can't be read; there are no outlines then.
    [[nodiscard]] bool LoadCoverage(z48std::vector<TCoverage>& coverage);

    // Loading and searching log a failure. What an alarm search has read serves the next one, until it is released.
    bool LoadVisibleItems(const z48PEnvelopei& area);
    bool SearchAlarms(const z48PEnvelopei& area);
    void ReleaseAlarms() { m_alarms.clear(); }

    TItems FetchItems(uint32_t first, uint32_t count, uint32_t categoryId) override;
    bool GetBounds(z48PEnvelopei& bounds) const override;
    void ReleaseVisibleNodes() override { m_visible.clear(); }
    bool SaveViewNodes(TMapResExtState& state) override;
    bool RestoreViewNodes(const TMapResExtState& state) override;
    void ReleaseViewNodes(TMapResExtState& state) override;

    // --- As a landmark store

    int32_t GetId() const override;
    int32_t GetStoreClass() const override { return z48Api::ILandmarkStoreManager::ESafetyCameras; }
    EApiResult GetCategory(z48Api::ILandmarkCategory& category, int32_t id) override;
    EApiResult EnumerateCategories(z48Api::IList<z48Api::ILandmarkCategory>& categories) override;
    // The id of a camera is that of its category.
    EApiResult GetCategories(z48Api::IList<z48Api::ILandmarkCategory>& categories, int32_t landmarkId) override;
    // Of all categories with -1.
    EApiResult GetCount(int32_t& count, int32_t categoryId) override;
    EApiResult FillLandmarks(z48Api::ILandmarkList& landmarks, int32_t categoryId) override;
    EApiResult GetLandmarks(z48Api::ILandmarkList*& landmarks, int32_t categoryId) override;
    EApiResult Search(z48Api::ILandmarkList*& landmarks, const TSearch&) override;

private:
    // As it is stored.
    struct TRecord {
        vec2i place;
        int32_t text = -1;  // a bit of the packed texts, -1 for none
        uint16_t flags = 0;
        int32_t categoryId = -1;
    };
    struct TCameraList {
        uint32_t categoryId;
        uint32_t offset;
    };
    struct TNode;

    bool IsVersionSupported(uint16_t major, uint16_t) const override { return major == 6 || major == 7; }
    bool LoadDatabase(z48PStream& stream) override;
    bool ReadKinds(z48PStream& stream, int64_t& databasePosition);

    // z48PDbItemOwner
    std::unique_ptr<z48PDbItemGroup> load_node(z48PStream& stream, uint32_t count) override;
    bool ProcessNode(z48PDbItemGroup& group, const z48PEnvelopei& area) override;
    bool IsAreaRelevant(const z48PEnvelopei& cell, const z48PEnvelopei& area) override;
    bool ReadCategoryIndex(z48PStream& stream) override;
    bool ReadLanguages(z48PStream& stream) override;
    bool SkipCoverage(z48PStream& stream) const;

    static bool ReadOutline(z48PStream& stream, z48std::vector<vec2i>& outline);
    static bool ReadPackedOutline(z48PBitStream& stream, z48std::vector<vec2i>& outline);

    bool ReadPlace(z48PBitStream& stream, TRecord& record) const;
    bool FillCamera(const TRecord& record, CSafetyCameraItem& camera);
    void ShowCamera(CSafetyCameraItem& camera);
    void ReportCamera(const CSafetyCameraItem& camera, IAlarmSearch& search);

    CSafetyCamera& m_cameras;
    z48PDbDataTable m_table{*this};
    z48PDbDataTable::TResults m_visible;
    z48PDbDataTable::TResults m_alarms;

    z48std::vector<TCameraList> m_lists;  // by category id
    z48std::vector<TLanguageCode> m_languages;
    size_t m_language = 0;
    int64_t m_coveragePosition = 0;
    z48PWString m_storedName;  // that in the file; the user may see another one
    // Its places lie right on the roads, and roads lie close together there.
    bool m_isTight = false;
    CMapResExtAccess m_access;
};
