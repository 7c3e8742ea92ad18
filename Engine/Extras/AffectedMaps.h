// The installed maps that lie in the zone of an item: an update of it concerns them.
#pragma once

#include "Engine/Api/ExtrasItem.h"
#include "Platform/Core/Z48Std.h"

class IContentOwner;

class CAffectedMaps final : public z48PHeapObject, public z48Api::IExtrasList {
public:
    // For the caller, who releases it; null when there are none.
    static CAffectedMaps* Find(IContentOwner& owner, int32_t serverMapZone);

    int32_t GetCount() const override { return static_cast<int32_t>(m_ids.size()); }
    // Null also for a map that has gone since.
    z48Api::IExtrasItem* GetAt(int32_t index) const override;
    void Release() override { delete this; }

private:
    explicit CAffectedMaps(IContentOwner& owner) : m_owner(owner) {}

    IContentOwner& m_owner;
    z48std::vector<int64_t> m_ids;
};
