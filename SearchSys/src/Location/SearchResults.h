// What a search has found: locations, and administrative areas.
//
// The thread of the search writes them while its engine is busy; afterwards its owner reads them. Nothing is locked.
#pragma once

#include "Platform/Core/Z48Std.h"
#include "SearchSys/inc/Location/AdminData.h"
#include "SearchSys/inc/Location/LocationData.h"

class CLocationEngine;

// How the API reads a location. It holds until the list changes.
class CLocationItemView {
public:
    CLocationItemView(TLocationData& item, const CLocationEngine* engine, bool storedPositions)
        : m_item(item), m_engine(engine), m_storedPositions(storedPositions) {}

    // In absolute map units; that of a house lies beside its link. False when the link can't be read: the position is
    // then the one that the search has left.
    bool GetPosition(vec2i& position) const;
    // By which it is shown.
    int32_t GetCategoryCode() const;
    uint8_t GetKind() const { return m_item.kind; }
    uint8_t GetCategory() const { return m_item.category; }
    uint8_t GetSubCategory() const { return m_item.subCategory; }
    int32_t GetLinkOrArea() const { return m_item.linkOrArea; }
    int32_t GetTileOrCountry() const { return m_item.tileOrCountry; }
    bool IsAddress() const { return GetKind() == LocationKind::kNumberedStreet || GetKind() == LocationKind::kLink; }
    const z48PWStringBase& GetName() const { return m_item.name; }
    int32_t GetResultDistance() const { return m_item.distance; }
    void SetMark(uint8_t mark) { m_item.mark = mark; }
    uint8_t GetMark() const { return m_item.mark; }
    // Whether its position is final.
    bool IsStoredPositions() const { return m_storedPositions; }

private:
    TLocationData& m_item;
    const CLocationEngine* m_engine;
    bool m_storedPositions;
};

// The same for an area.
class CAdminItemView {
public:
    explicit CAdminItemView(const TAdminData& area) : m_area(area) {}

    uint8_t GetLevel() const { return static_cast<uint8_t>(m_area.level); }
    uint8_t GetAreaFlags() const { return m_area.areaFlags; }
    uint32_t GetCountry() const { return m_area.country; }
    uint32_t GetCountryCode() const { return m_area.countryCode; }
    int32_t GetParentRef() const { return m_area.parentRef; }
    bool IsTopMarked() const { return m_area.mark == TAdminData::kMatch; }
    bool HasRecordFlags() const { return m_area.flags & TAdminData::kRecordFlags; }
    const vec2i& GetPosition() const { return m_area.position; }
    const z48PWStringBase& GetName() const { return m_area.name; }
    const z48PWStringBase& GetSecondText() const { return m_area.secondText; }
    int32_t GetAreaOffset() const { return m_area.offset; }
    uint32_t GetAreaSize() const { return m_area.size; }

private:
    const TAdminData& m_area;
};

class CSearchResults {
public:
    enum class EOrder : uint8_t {
        Nearest,          // equally near ones stay as they are
        Distance,         // then by name
        Rank,             // then by name
        Name,             // then by distance
        Mark,             // then by distance
        RankAndDistance,  // then by their records
    };
    enum class EAdminOrder : uint8_t { Parent, Level };  // each then by name

    static constexpr uint32_t kCountryIsGone = 1;  // of nResultFlags: that of the request is no longer installed

    // Without an engine positions are not looked up in the map.
    explicit CSearchResults(const CLocationEngine* engine = nullptr) : m_engine(engine) {}

    void Clear();
    void ClearItems() { m_items.clear(); }

    // False, with the lists as they were, when memory runs out.
    [[nodiscard]] bool AddItem(const TLocationData& item, bool inFront = false);
    [[nodiscard]] bool Insert(int32_t index, const TLocationData& item);
    [[nodiscard]] bool AddAdmin(const TAdminData& area);
    [[nodiscard]] bool InsertAdmin(const TAdminData& area);  // in front, and without counting it

    // An index lies below the count.
    int32_t GetItemCount() const { return static_cast<int32_t>(m_items.size()); }
    CLocationItemView GetItem(int32_t index) { return {m_items[index], m_engine, m_storedPositions}; }
    int32_t GetAdminCount() const { return static_cast<int32_t>(m_admins.size()); }
    CAdminItemView GetAdmin(int32_t index) const { return CAdminItemView(m_admins[index]); }
    // Whether the positions are final, as those of the map server are.
    bool IsStoredPositions() const { return m_storedPositions; }
    void SetStoredPositions(bool stored) { m_storedPositions = stored; }

    // For the searches.
    z48std::vector<TLocationData>& GetItems() { return m_items; }
    z48std::vector<TAdminData>& GetAdmins() { return m_admins; }
    void MarkAdmin(int32_t index);  // as a match
    void Sort(EOrder order);
    void SortAdmins(EAdminOrder order);
    // Of neighbours with the same name, and unless told otherwise the same position, one stays: the nearest, or the
    // first if that has a rank.
    void RemoveDuplicates(bool nameOnly);
    void CutItems(size_t count);

    uint32_t nPlainAdminCount = 0;  // areas that were added without being a match
    uint32_t nResultFlags = 0;

private:
    const CLocationEngine* m_engine;
    z48std::vector<TLocationData> m_items;
    z48std::vector<TAdminData> m_admins;
    bool m_storedPositions = false;
};
