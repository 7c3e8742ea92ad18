// One landmark on the map: as much of it as its icon needs. Whoever wants more asks its store.
#pragma once

#include "Engine/MapRes/OwnedLabel.h"
#include "Engine/MapResExt/LandmarkSources.h"

class CLandmarkDataItem final : public ILabelOwner {
public:
    CLandmarkDataItem(const TLandmarkKey& key, const z48ApiImpl::CLandmarkImpl& landmark,
                      ILandmarkSources::TDisplayMode mode);

    const TLandmarkKey& GetKey() const { return m_key; }
    const vec2i& GetPosition() const { return m_position; }
    bool HasDefaultIcon() const;

    bool IsLabelled() const override { return m_isLabelled; }
    void SetLabelled() override { m_isLabelled = true; }
    void ClearLabelled() override { m_isLabelled = false; }
    bool IsLoaded() const override { return isSeen; }
    TOwnedPoi GetPoi() const override;

    bool isSeen = true;        // by the last load
    int32_t selectionId = -1;  // of the selection that it was last picked for

    // What the last grouping has made of it.
    struct TGrouping {
        recti box = {};  // on the screen; empty when it is too small to be drawn
        uint32_t group = 0;
        bool isGrouped = false;  // there are others in its group
        bool isLeader = false;
    } grouping;

private:
    TLandmarkKey m_key;
    vec2i m_position;
    int32_t m_icon;
    int32_t m_number;
    uint32_t m_drawKey;
    bool m_isInPin;
    bool m_isLabelled = false;
};
