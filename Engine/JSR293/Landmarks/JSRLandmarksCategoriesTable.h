// The categories of a landmark store and the landmarks in them.
//
// Categories have even keys. That a landmark belongs to one is stored twice, so that it is found from both sides:
//
//     "LmkCateg.table"   key of the category       the category
//                        the same + 1              landmark, as often as the category has landmarks
//     "LmkCtgMpp.tbl"    landmark                  key of the category, as often as the landmark has categories
//
// A store begins with 15 categories. Their ids are 0 to 14 and their keys twice that; others have their id for a key,
// from 30 on.
#pragma once

#include "Engine/ApiImpl/Values/LandmarkCategoryImpl.h"
#include "Engine/Landmarks/DatabaseRecords.h"
#include "Platform/Core/Z48Std.h"

class CLandmarksCategoriesTable {
public:
    using TIds = z48std::vector<int32_t>;

    static constexpr int32_t kDefaultCategories = 15;
    // One of those that a store begins with, named in the user's language.
    static z48ApiImpl::CLandmarkCategoryImpl GetDefaultCategory(int32_t id);
    // Adds all of them to the list. False when it doesn't take one.
    static bool ListDefaultCategories(z48Api::IList<z48Api::ILandmarkCategory>& categories);

    // A new table gets the default categories.
    bool Create(z48PDbDatabase& database);
    bool Open(z48PDbDatabase& database);

    // In ascending order, and behind them those that came since the table was opened.
    const TIds& GetCategoryIds() const { return m_ids; }
    int32_t GetCategoryCount() const { return static_cast<int32_t>(m_ids.size()); }
    // -1 outside of that list.
    int32_t GetCategoryId(int32_t index) const;
    bool HasCategory(int32_t id) const;

    // Gives the category its id, the lowest that is free.
    bool InsertCategory(z48ApiImpl::CLandmarkCategoryImpl& category);
    // With the id that it has. False when that is taken, or none that a category can have.
    bool StoreCategory(z48ApiImpl::CLandmarkCategoryImpl& category);
    // With the name that is stored; default categories have none.
    bool FindCategory(int32_t id, z48ApiImpl::CLandmarkCategoryImpl& category);
    bool UpdateCategory(z48ApiImpl::CLandmarkCategoryImpl& category);
    // Its landmarks stay, without it.
    bool DeleteCategory(int32_t id);

    // False when there is no such category, or the landmark does not belong to it.
    bool AddMember(int32_t id, int32_t landmarkId);
    bool RemoveMember(int32_t id, int32_t landmarkId);
    bool RemoveFromAll(int32_t landmarkId);
    // In the order in which they came. Null when there can be no such category, or when they can't be read.
    const TIds* GetMembers(int32_t id);
    // Adds to the ids. False when they can't be read.
    bool GetCategoriesOf(int32_t landmarkId, TIds& ids);

private:
    using TTable = CLandmarkStoreTable;

    // Both take one record away. False when there is none.
    bool RemoveFromCategory(uint32_t key, int32_t landmarkId);
    bool RemoveFromMapping(uint32_t key, int32_t landmarkId);

    TTable m_categories;
    TTable m_mapping;
    TIds m_ids;
    // The landmarks of the categories that were asked for: each has a record of its own, and there may be many.
    z48std::map<uint32_t, TIds> m_members;
};
