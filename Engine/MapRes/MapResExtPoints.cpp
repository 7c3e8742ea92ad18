/*
 * Gives point items their icon, their distance from the vehicle and their box on the screen, and
 * keeps the warning settings of their categories. Distances are stored in metres and converted
 * only when they are read or set, by what the scene says of the user's units. Each setter of a
 * single setting also marks the category as changed, which ResetSettings takes back.
 */
#include "Engine/MapRes/MapResExtPoints.h"

#include <bit>

#include "Platform/Core/Numbers.h"
#include "Platform/Geometry/LocalProjection.h"
#include "SearchSys/src/Common/HelperFunctions.h"

namespace {

constexpr int32_t kExtensionLabel = 89;
constexpr double kMetresPerYard = 0.9144;
constexpr double kMaxWarningDistance = 1000;

}  // namespace

// The length of the name seeds the key, and each unit is mixed in after a rotation by 5: "A" gives
// rotl(1, 5) ^ 65 = 97. Of the icon only the bits from 18 up count, so icons that differ below
// them share a key at the same place and name.
uint32_t MakeDrawKey(z48PWTextRef name, int32_t icon, const vec2i& position) {
    constexpr int kIconGroupShift = 18;
    uint32_t key = static_cast<uint32_t>(name.size());
    for (const char16_t unit : name.View()) key = unit ^ std::rotl(key, 5);
    return key ^ static_cast<uint32_t>(icon) >> kIconGroupShift ^ static_cast<uint32_t>(position.x) ^
           static_cast<uint32_t>(position.y);
}

TOwnedPoi CMapResExtPointItem::GetPoi() const {
    return {GetIcon(), GetPosition(), GetUnits(), GetPoiType(), GetMapId(), GetDrawKey()};
}

z48Api::IconImpl CMapResExtPointItem::GetIcon() const {
    // Without a category the item's own id serves as the icon id.
    return GetCategory() ? GetCategory()->GetIcon() : z48Api::IconImpl(GetId());
}

std::optional<int32_t> CMapResExtPointItem::GetDistance(const IMapResExtScene& scene, bool alongRoute,
                                                        int32_t tolerance) const {
    // If no route is active, the straight distance is given even when the one along the route was
    // asked for.
    if (alongRoute && scene.IsRouteActive()) {
        const std::optional<TPlaceAhead> ahead = scene.FindAheadOnRoute(GetMapPosition(), tolerance);
        return ahead ? std::optional(ahead->distance) : std::nullopt;
    }
    const std::optional<vec2i> vehicle = scene.GetVehiclePosition();
    if (!vehicle) return std::nullopt;
    return GetApproxDistanceM(*vehicle, GetMapPosition());
}

recti CMapResExtPointItem::GetScreenEnvelope(const IMapResExtScene& scene) const {
    const vec2i size = scene.GetIconSize();
    // Centres the icon on the point. With an odd size of 33 the box runs from 16 before it to 17
    // behind it.
    const vec2i corner = GetScreenPoint(scene) - size / 2;
    return {corner, corner + size};
}

void CMapResExtPointCategory::ResetSettings() {
    // The fields that are not named here fall back to their defaults, such as 500 metres and both
    // monitors on.
    m_settings = {.value = m_settings.value};
    m_isDefault = true;
}

void CMapResExtPointCategory::SetMonitor(bool monitor) {
    m_settings.monitor = monitor;
    m_isDefault = false;
}

void CMapResExtPointCategory::SetMonitorOnRoute(bool monitor) {
    m_settings.monitorOnRoute = monitor;
    m_isDefault = false;
}

int32_t CMapResExtPointCategory::GetWarningDistance() const {
    const bool metric = GetExtension().GetScene().IsMetric();
    return z48Round<int32_t>(m_settings.warningDistance * (metric ? 1 : CHelperFunctions::kYardsPerMetre));
}

void CMapResExtPointCategory::SetWarningDistance(int32_t distance) {
    const double metres = distance * (GetExtension().GetScene().IsMetric() ? 1 : kMetresPerYard);
    // The limit applies after conversion: 1093 yards are 999.4 metres and pass, 1094 are 1000.4
    // and leave everything as it was.
    if (metres < 0 || metres >= kMaxWarningDistance) return;
    m_settings.warningDistance = metres;
    m_isDefault = false;
}

bool CMapResExtPointCategory::AddLabelObjects(TOwnedLabels& labels) {
    return AddLabelsOfKind(kExtensionLabel, labels);
}

bool CMapResExtPoints::Update(const z48PEnvelopei& area) {
    // The old items go first, so that only those of the new area remain.
    ClearAllItems();
    return LoadItems(area);
}
