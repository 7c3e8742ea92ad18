/*
 * Turns a landmark that has been read into a small item of its own, and that item into the
 * description of an icon to be drawn. The constructor takes over what drawing needs, so the caller
 * can reuse its landmark for the next one.
 */
#include "Engine/MapResExt/LandmarkDataItem.h"

#include "Engine/ApiImpl/Values/LandmarkImpl.h"
#include "Engine/Layers/Layer.h"
#include "Engine/MapRes/MapResExtPoints.h"

using z48ApiImpl::CLandmarkImpl;

// The draw key and the pin flag are computed from m_icon, so it has to be declared before them.
// The number is -1 except in Pin mode.
CLandmarkDataItem::CLandmarkDataItem(const TLandmarkKey& key, const CLandmarkImpl& landmark,
                                     ILandmarkSources::TDisplayMode mode)
    : m_key(key),
      m_position(landmark.GetMapPosition()),
      m_icon(landmark.GetIcon().GetId() == z48Api::IIcon::kNoId ? CLandmarkImpl::kDefaultIcon
                                                                : landmark.GetIcon().GetId()),
      m_number(mode == ILandmarkSources::TDisplayMode::Pin ? landmark.GetHashNumber() : -1),
      m_drawKey(MakeDrawKey(landmark.GetName().Text(), m_icon, m_position)),
      m_isInPin(mode != ILandmarkSources::TDisplayMode::Symbol && !HasDefaultIcon()) {}

bool CLandmarkDataItem::HasDefaultIcon() const {
    return m_icon == CLandmarkImpl::kDefaultIcon;
}

// Built anew on each call, so it shows the selection and grouping of that moment.
TOwnedPoi CLandmarkDataItem::GetPoi() const {
    return {.icon = z48Api::IconImpl(m_icon),
            .position = m_position,
            .poiType = eCustomPoi,
            .key = m_drawKey,
            .growsWithMap = !HasDefaultIcon(),
            .isInPin = m_isInPin,
            .number = m_number,
            .selectionId = selectionId,
            .group = grouping.group,
            .standsForGroup = grouping.isGrouped,
            .leadsGroup = grouping.isLeader,
            .order = static_cast<uint32_t>(m_key.id)};
}
