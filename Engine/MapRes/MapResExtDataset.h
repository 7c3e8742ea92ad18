// The files that extensions take their items from. What came from the content store has its header in front, see
// TContentHeader.
//
//     content id (4)  minor version (2)  major version (2)  content version (4)  name (184, UTF-16, filled with zeros)
//     what its kind keeps there, with a record database
#pragma once

#include <memory>

#include "Engine/Api/LandmarkStore.h"
#include "Engine/MapRes/MapResExtItem.h"
#include "Platform/Db/db_database.h"
#include "Platform/Text/StringImpl.h"
#include "Platform/Time/Time.h"

class CMapResExt;
struct TMapResExtState;

struct TExtDatasetHeader {
    static constexpr uint32_t kSize = 196;

    uint32_t contentId = 0;
    uint16_t majorVersion = 0;
    uint16_t minorVersion = 0;
    uint32_t contentVersion = 0;
    z48ApiImpl::CStringImpl name{};

    bool ReadFromStream(z48PStream& stream);
};

// One file. To the API it is a landmark store that can't be changed; a kind answers the questions that it can.
class IMapResExtDataset : public z48Api::ILandmarkStore, public z48PHeapObject {
    using EApiResult = z48Api::EApiResult;

public:
    using TItems = z48std::vector<std::unique_ptr<CMapResExtItem>>;

    struct TCategoryCount {
        uint32_t categoryId;
        uint32_t items;
    };

    explicit IMapResExtDataset(CMapResExt& extension) : m_extension(extension) {}

    // Without a path or time it reads the file that it had before. A database that is open stays so.
    bool Load(z48PWTextRef path = nullptr, const z48PTime* timeStamp = nullptr);
    void Close();

    CMapResExt& GetExtension() const { return m_extension; }
    const z48PWString& GetPath() const { return m_path; }
    const z48PTime& GetTimeStamp() const { return m_timeStamp; }
    const TExtDatasetHeader& GetHeader() const { return m_header; }
    // Where it begins in the file.
    int64_t GetBegin() const { return m_begin; }
    // Tells this version of this content from all others.
    uint64_t GetContentKey() const;

    // Null for a category that the file doesn't have.
    const TCategoryCount* FindIndexEntry(uint32_t categoryId) const;
    // None while the database is closed.
    uint32_t GetItemCount(uint32_t categoryId) const;
    // New items, without regard to the view. Fewer than asked for when it fails.
    virtual TItems FetchItems(uint32_t first, uint32_t count, uint32_t categoryId) = 0;

    virtual bool GetBounds(z48PEnvelopei& bounds) const = 0;
    // The items that are loaded for the view, and what is kept of them for views that are not drawn now.
    virtual void ReleaseVisibleNodes() = 0;
    virtual bool SaveViewNodes(TMapResExtState& state) = 0;
    virtual bool RestoreViewNodes(const TMapResExtState& state) = 0;
    virtual void ReleaseViewNodes(TMapResExtState& state) = 0;

    int32_t GetId() const override { return 0; }
    int32_t GetStoreClass() const override { return 0; }
    const z48Api::IString& GetName() const override { return m_header.name; }
    bool IsPublic() const override { return true; }
    EApiResult MakePublic() override { return z48Api::KNoError; }

    EApiResult AddCategory(z48Api::ILandmarkCategory&) override { return z48Api::KNotSupported; }
    EApiResult UpdateCategory(const z48Api::ILandmarkCategory&) override { return z48Api::KNotSupported; }
    EApiResult DeleteCategory(int32_t) override { return z48Api::KNotSupported; }
    EApiResult GetCategory(z48Api::ILandmarkCategory&, int32_t) override { return z48Api::KNotSupported; }
    EApiResult EnumerateCategories(z48Api::IList<z48Api::ILandmarkCategory>&) override { return z48Api::KNotSupported; }
    EApiResult GetCategories(z48Api::IList<z48Api::ILandmarkCategory>&, int32_t) override {
        return z48Api::KNotSupported;
    }
    EApiResult AddLandmark(z48Api::ILandmark&, int32_t) override { return z48Api::KNotSupported; }
    EApiResult UpdateLandmark(const z48Api::ILandmark&) override { return z48Api::KNotSupported; }
    EApiResult DeleteLandmark(int32_t) override { return z48Api::KNotSupported; }
    EApiResult RemoveLandmarkFromCategory(int32_t, int32_t) override { return z48Api::KNotSupported; }
    EApiResult RemoveLandmarkFromAllCategories(int32_t) override { return z48Api::KNotSupported; }
    EApiResult GetLandmark(z48Api::ILandmark&, int32_t) override { return z48Api::KNotSupported; }
    EApiResult GetCount(int32_t&, int32_t) override { return z48Api::KNotSupported; }
    EApiResult FillLandmarks(z48Api::ILandmarkList&, int32_t) override { return z48Api::KNotSupported; }
    EApiResult GetLandmarks(z48Api::ILandmarkList*&, int32_t) override { return z48Api::KNotSupported; }
    EApiResult Search(z48Api::ILandmarkList*&, const TSearch&) override { return z48Api::KNotSupported; }

protected:
    virtual bool IsVersionSupported(uint16_t major, uint16_t minor) const = 0;
    // Opens the database and fills the category index. The stream stands behind the header.
    virtual bool LoadDatabase(z48PStream& stream) = 0;

    // In place of that in the file, for a user with another language.
    void SetName(z48PWTextRef name) { m_header.name.Text() = name; }

    z48PDbDatabase m_database;
    z48std::vector<TCategoryCount> m_categoryIndex;  // by category id

private:
    CMapResExt& m_extension;
    z48PWString m_path;
    z48PTime m_timeStamp;
    TExtDatasetHeader m_header;
    int64_t m_begin = 0;
};

// The datasets of an extension.
class IMapResExt {
public:
    virtual ~IMapResExt() = default;

    // Follows the files of the kind; with force it reads all of them again.
    virtual bool RefreshDatasets(bool force) = 0;
    // Puts a new file in the place of the dataset that has its name, if that one's is still there, then refreshes.
    // False also when the new file could not be moved.
    bool InstallDataset(z48PWTextRef path);
    // Before the registry of landmark stores goes.
    void UnregisterDatasets();

    uint32_t GetDatasetCount() const { return static_cast<uint32_t>(m_datasets.size()); }
    IMapResExtDataset* GetDataset(uint32_t index) const;
    // Versions of the same content may lie side by side: what tells them apart is the file.
    IMapResExtDataset* FindDataset(z48PWTextRef path) const;

    // The one whose categories the user looks at; none for an index that doesn't exist.
    void SetCurrentDataset(int32_t index);
    IMapResExtDataset* GetCurrentDataset() const { return m_current; }

protected:
    void AddDataset(std::unique_ptr<IMapResExtDataset> dataset) { m_datasets.push_back(std::move(dataset)); }
    // With all that the map shows of it.
    void DeleteDataset(uint32_t index);

private:
    z48std::vector<std::unique_ptr<IMapResExtDataset>> m_datasets;
    IMapResExtDataset* m_current = nullptr;
};
