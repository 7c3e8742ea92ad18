// The pool of administrative areas, which gives each the small number by which Java knows it. It only grows, so a
// number holds from one search to the next.
#pragma once

#include <cstdint>
#include <optional>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "Engine/Api/AdminArea.h"
#include "Engine/Api/List.h"
#include "Engine/Api/TypeImplementation.h"

class AdminCacheManager {
public:
    static constexpr int32_t kCapacity = 50000;  // whole countries: a user who searches all day must not fill it
    static constexpr int32_t kNone = -1;

    // Where the areas of a list belong.
    enum class EParents {
        Root,    // all lie in the area that was searched
        InList,  // each names its parent in the list; those that name none lie in the area that was searched
    };

    // The number of the area, also of one that is there already; kNone when the pool is full.
    int32_t addAdmin2Pool(const z48Api::IAdminArea& area, int32_t parent);
    // The number of each. Adds nothing when there might not be room for all.
    std::optional<std::vector<int32_t>> addList2AdminPool(const z48Api::IAdminAreaList& areas, int32_t rootIndex,
                                                          EParents parents);
    // The numbers that were given out are not given again.
    void cleanAdminPool();

    // An area without a name is the same as none.
    static bool isAdminSame(const z48Api::IAdminArea& a, const z48Api::IAdminArea& b);
    int32_t isAdminExist(const z48Api::IAdminArea& area) const;
    int32_t GetCount() const { return static_cast<int32_t>(m_entries.size()); }
    // Null for any number that names no area. The area stays where it is when the pool grows.
    const z48Api::IAdminArea* GetPoolAdmin(int32_t index) const;
    // The area itself and those around it, up to its country as far as they are known.
    std::vector<const z48Api::IAdminArea*> GetChain(int32_t index) const;

    static void dumpAdminList(const z48Api::IAdminAreaList* areas);
    void dumpAdminByIndex(int32_t index) const;
    void dumpAdminPool() const;

private:
    struct TEntry {
        z48Api::CApiPtr<z48Api::IAdminArea> area;  // null after a cleaning
        int32_t parent = kNone;
    };

    // Finds or adds, with no word about the parent.
    int32_t Take(const z48Api::IAdminArea& area);
    // Answers whether the area had none so far.
    bool Adopt(int32_t index, int32_t parent);
    void DumpEntry(const char* scope, int32_t index) const;

    std::vector<TEntry> m_entries;
    std::unordered_multimap<std::u16string_view, int32_t> m_byName;  // of those with a name; it lies in the area
};
