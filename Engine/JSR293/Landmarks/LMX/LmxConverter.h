// Landmarks to and from exchange documents and list files.
#pragma once

#include "Engine/Api/LandmarkFiles.h"
#include "Engine/JSR293/Landmarks/LMX/LmxLandmark.h"

// Keeps nothing between its operations. A file that it writes is replaced only by a complete one, and a store is
// changed only once the whole document has been read.
class CLmxConverter final : public z48Api::ILmxConverter, public z48PHeapObject {
    using EApiResult = z48Api::EApiResult;
    using ILandmarkList = z48Api::ILandmarkList;
    using IString = z48Api::IString;

public:
    // A document with more is refused: all of them are in memory at once.
    static constexpr int32_t kMaxLandmarks = 250'000;

    // Tells the categories of exported landmarks. May be null.
    explicit CLmxConverter(z48Api::ILandmarkStoreManager* stores) : m_stores(stores) {}

    EApiResult ExportToString(IString& document, const ILandmarkList& landmarks) override;
    EApiResult ImportFromString(ILandmarkList*& landmarks, const IString& document) override;
    EApiResult ExportToFile(const IString& path, const ILandmarkList& landmarks, const IString* category) override;
    EApiResult ExportStoreToFile(const IString& path, z48Api::ILandmarkStore& store, const IString* category) override;
    // When the store refuses a landmark, those before it stay.
    EApiResult ImportFromFile(const IString& path, z48Api::ILandmarkStore& store, const IString* category) override;
    EApiResult LoadList(ILandmarkList*& landmarks, const IString& path) override;
    EApiResult SaveList(const IString& path, const ILandmarkList& landmarks, bool overwrite) override;

    // Adds to the list. Throws std::bad_alloc.
    [[nodiscard]] static bool Parse(CLmxLandmarkList& landmarks, z48PStream& stream, const IString* category);

    // See LandmarkListFile.cpp. Reading adds to the list, where the landmarks before a broken one stay.
    [[nodiscard]] static EApiResult WriteListFile(z48PWTextRef path, const ILandmarkList& landmarks, bool overwrite);
    [[nodiscard]] static EApiResult ReadListFile(ILandmarkList& landmarks, z48PWTextRef path);

private:
    EApiResult WriteDocument(z48PStream& stream, const ILandmarkList& landmarks, const IString* category);

    z48Api::ILandmarkStoreManager* const m_stores;
};
