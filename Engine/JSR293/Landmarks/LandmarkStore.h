// The user's saved places, in one file.
#pragma once

#include "Engine/ApiImpl/Values/LandmarkImpl.h"
#include "Engine/JSR293/Landmarks/LandmarkStoreBase.h"
#include "Engine/Landmarks/LandmarksDatabase.h"

class CLandmarkStoreMgr;
enum class ELandmarkStoreEvent : int32_t;

// The landmarks that the last search of a store has found.
class CLandmarkIdList final : public ISearchResultSource {
public:
    explicit CLandmarkIdList(CLandmarksDatabase& database) : m_database(database) {}

    // The ids may be changed.
    z48std::vector<int32_t>& GetIds() { return m_ids; }

    int32_t GetCount() const override { return static_cast<int32_t>(m_ids.size()); }
    bool FillResult(int32_t index, z48ApiImpl::CLandmarkImpl& landmark, uint32_t fields) override;

private:
    CLandmarksDatabase& m_database;
    z48std::vector<int32_t> m_ids;
};

// Every change is in the file when the operation returns, and the manager tells its listeners of it.
class CLandmarkStore final : public CLandmarkStoreBase {
public:
    CLandmarkStore(CLandmarkStoreMgr& manager, z48PWTextRef path)
        : CLandmarkStoreBase(u"", -1), m_manager(manager), m_path(path) {}

    // Makes the file of a new store.
    static z48Api::EApiResult Create(z48PWTextRef path, const TLandmarkStoreHeader& header);
    z48Api::EApiResult Open() override;
    const z48PWString& GetPath() const { return m_path; }
    // Of a store that is deleted while someone still holds it: every operation fails from now on.
    void Abandon() { m_database.Discard(); }

    CLandmarksDatabase& GetDatabase() { return m_database; }

    int32_t GetSearchableType() const override { return 5; }
    CLandmarkIdList& GetResultSource() override { return m_results; }
    // Landmarks without a category of the filter are not found. The point is the middle of a square.
    void AsyncSearchAround(const vec2i& point, ISearchListener* listener, const z48Api::IString* text) override;
    void AsyncSearchText(const z48ApiImpl::CStringImpl& text, ISearchListener* listener) override;

    bool IsPublic() const override { return m_database.GetHeader().isPublic; }
    z48Api::EApiResult MakePublic() override;

    z48Api::EApiResult AddCategory(z48Api::ILandmarkCategory& category) override;
    z48Api::EApiResult UpdateCategory(const z48Api::ILandmarkCategory& category) override;
    z48Api::EApiResult DeleteCategory(int32_t categoryId) override;
    z48Api::EApiResult GetCategory(z48Api::ILandmarkCategory& category, int32_t categoryId) override;
    z48Api::EApiResult EnumerateCategories(z48Api::IList<z48Api::ILandmarkCategory>& categories) override;
    z48Api::EApiResult GetCategories(z48Api::IList<z48Api::ILandmarkCategory>& categories, int32_t landmarkId) override;

    z48Api::EApiResult AddLandmark(z48Api::ILandmark& landmark, int32_t categoryId) override;
    z48Api::EApiResult UpdateLandmark(const z48Api::ILandmark& landmark) override;
    z48Api::EApiResult DeleteLandmark(int32_t landmarkId) override;
    z48Api::EApiResult RemoveLandmarkFromCategory(int32_t landmarkId, int32_t categoryId) override;
    z48Api::EApiResult RemoveLandmarkFromAllCategories(int32_t landmarkId) override;

    z48Api::EApiResult GetLandmark(z48Api::ILandmark& landmark, int32_t landmarkId) override;
    z48Api::EApiResult GetCount(int32_t& count, int32_t categoryId) override;
    z48Api::EApiResult FillLandmarks(z48Api::ILandmarkList& landmarks, int32_t categoryId) override;
    z48Api::EApiResult GetLandmarks(z48Api::ILandmarkList*& landmarks, int32_t categoryId) override;
    z48Api::EApiResult Search(z48Api::ILandmarkList*& landmarks, const TSearch& search) override;

private:
    using TIds = z48std::vector<int32_t>;

    // Saves a change and tells of it.
    z48Api::EApiResult Save(ELandmarkStoreEvent event, int32_t itemId);
    // For what could not be written.
    static z48Api::EApiResult GetStorageError(z48PWTextRef path);
    z48Api::EApiResult GetStorageError() const { return GetStorageError(m_path); }

    // With the name in the user's language.
    bool ReadCategory(int32_t id, z48ApiImpl::CLandmarkCategoryImpl& category);
    // These are in ascending order, but for a single category.
    bool ListLandmarks(int32_t categoryId, TIds& ids);
    bool ListCandidates(const TSearch& search, TIds& ids);
    void ApplyCategoryFilter(TIds& ids);
    z48Api::EApiResult AddCategories(const TIds& ids, z48Api::IList<z48Api::ILandmarkCategory>& categories);
    // Those that the search finds among them.
    z48Api::EApiResult AddLandmarks(const TIds& ids, const TSearch& search, z48Api::ILandmarkList& landmarks);

    CLandmarkStoreMgr& m_manager;
    const z48PWString m_path;
    CLandmarksDatabase m_database;
    CLandmarkIdList m_results{m_database};
};
