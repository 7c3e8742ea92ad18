/*
 * Holds a point of an extension and turns it into a landmark. The position stays in the units it
 * was set in; the value of EPointUnits says how many of them make a map unit, and serves as the
 * factor for fine areas and for degrees. Name, icon and id of the landmark come from the category,
 * while the item's name becomes the description.
 */
#include "Engine/MapRes/MapResExtItem.h"

#include "Engine/ApiImpl/Values/LandmarkImpl.h"
#include "Engine/MapRes/MapResExt.h"
#include "Platform/Geometry/MapUnits.h"

using z48ApiImpl::CLandmarkImpl;

void CMapResExtItem::Set(int32_t id, const vec2i& position, z48PWTextRef name, CMapResExtCategory* category,
                         EPointUnits units) {
    m_id = id;
    m_position = position;
    m_units = units;
    m_name = name;
    m_category = category;
}

bool CMapResExtItem::IsInEnvelopeFine(const z48PEnvelopei& area) const {
    // Map positions are scaled up to fine units, in 64 bits since the product may not fit into 32.
    const int64_t scale = m_units == EPointUnits::Fine ? 1 : static_cast<int64_t>(EPointUnits::Fine);
    return z48PEnvelope<int64_t>(area).Contains(m_position.x * scale, m_position.y * scale);
}

void CMapResExtItem::FillCoordinates(CLandmarkImpl& landmark) const {
    const double unitsPerDegree = kMapUnitsPerDegree * static_cast<int32_t>(m_units);
    const z48ApiImpl::CCoordinatesImpl place(m_position.y / unitsPerDegree, m_position.x / unitsPerDegree);
    landmark.SetQualifiedCoordinates(z48ApiImpl::CQualifiedCoordinatesImpl(place));
}

void CMapResExtItem::FillLandmark(const CMapResExtCategory& category, CLandmarkImpl& landmark) const {
    FillCoordinates(landmark);
    landmark.SetName(category.GetName().Text());
    landmark.SetDescription(m_name);
    landmark.SetIcon(category.GetIcon());
    landmark.SetId(category.GetId());
    // The item's own id goes here, as the landmark id is taken by the category's.
    landmark.SetStoreId(m_id);
}

bool CMapResExtItem::AppendLandmark(z48Api::ILandmarkList& landmarks) const {
    if (!m_category) return false;
    CLandmarkImpl landmark;
    FillLandmark(*m_category, landmark);
    return landmarks.Add(landmark) == z48Api::KNoError;
}
