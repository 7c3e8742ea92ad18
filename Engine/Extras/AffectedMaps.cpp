/*
 * Finds the installed maps of one map zone and keeps only the ids of those that the road map list
 * also has. Items are looked up again by id on each access, so no pointer is held that could go
 * stale when the list changes. The owner must outlive the list.
 */
#include "Engine/Extras/AffectedMaps.h"

#include <algorithm>
#include <memory>

#include "Engine/Extras/Items/ContentStoreItem.h"
#include "Engine/Extras/OnlineEngine.h"
#include "Engine/MapRes/Data/ListInstalledMaps.h"

using namespace z48Api;

CAffectedMaps* CAffectedMaps::Find(IContentOwner& owner, int32_t serverMapZone) {
    const CInstalledMapsList* const maps = owner.GetEngine().GetInstalledMaps();
    const IExtrasList* const items = owner.GetRoadMaps();
    if (!maps || !items) return nullptr;
    z48std::vector<int64_t> keys;
    for (const std::shared_ptr<TRegion>& region : maps->GetRegions()) {
        const TContentHeader& header = region->file->GetHeader();
        if (region->GetMapId() != static_cast<uint32_t>(serverMapZone)) continue;
        // The key is built as the item list builds its ids, so the two can be compared below.
        keys.push_back(MakeItemKey(ERoadMap, header.id, header.zoneId));
    }
    std::unique_ptr<CAffectedMaps> found(new CAffectedMaps(owner));
    for (int32_t i = 0; i < items->GetCount(); ++i) {
        const int64_t id = items->GetAt(i)->GetId();
        if (std::find(keys.begin(), keys.end(), id) != keys.end()) found->m_ids.push_back(id);
    }
    // An empty result is freed by the unique_ptr; otherwise ownership passes to the caller.
    return found->m_ids.empty() ? nullptr : found.release();
}

IExtrasItem* CAffectedMaps::GetAt(int32_t index) const {
    const IExtrasList* const items = m_owner.GetRoadMaps();
    if (index < 0 || index >= GetCount() || !items) return nullptr;
    for (int32_t i = 0; i < items->GetCount(); ++i) {
        // The index counts the ids kept here, not the places in the owner's list, hence the
        // search.
        if (items->GetAt(i)->GetId() == m_ids[static_cast<size_t>(index)]) return items->GetAt(i);
    }
    return nullptr;
}
