#include "Engine/Managers/InfoTool/InfoToolMgr.h"

#include <algorithm>
#include <array>

#include "Engine/Api/LandmarkStore.h"
#include "Engine/ApiImpl/Values/StoreId.h"
#include "Engine/Camera/MapController.h"
#include "Engine/Layers/LayerMgr.h"
#include "Engine/Managers/InfoTool/AddressItem.h"
#include "Engine/Managers/InfoTool/PoiPicking.h"
#include "Engine/Managers/Labels/LabelMgr.h"
#include "Engine/Managers/Position/VehicleOnMap.h"
#include "Engine/Managers/Scene/SceneExtensions.h"
#include "Engine/Managers/Scene/SceneMgr.h"
#include "Engine/Managers/Scene/SceneRoutes.h"
#include "Engine/MapRes/Route/RouteDrawingData.h"
#include "Engine/QTMap/QTMapMgr.h"
#include "Platform/Core/Edition.h"

using z48ApiImpl::CLandmarkImpl;

namespace {

bool IsFromFileStore(const z48Api::ILandmark& landmark) {
    return StoreId::GetClass(landmark.GetStoreId()) == z48Api::ILandmarkStoreManager::EFile;
}

recti CoverInMapUnits(const recti& fine) {
    constexpr auto up = [](int32_t value) { return static_cast<int32_t>((int64_t{value} + kFineUnits - 1) >> 5); };
    return {fine.minX >> 5, fine.minY >> 5, up(fine.maxX), up(fine.maxY)};
}

}  // namespace

// --- The selection

void CInfoToolMgr::ClearSelection() {
    m_selection.Clear();
    m_selectionBox.Reset();
}

bool CInfoToolMgr::UpdateSelection() try {
    m_serial = m_serial == INT32_MAX ? 1 : m_serial + 1;
    const bool hadItems = m_selection.GetCount() > 0;
    ClearSelection();
    m_marks.ForgetBalloonRect();
    if (!m_scene.IsViewAtRest()) return true;

    const std::optional<vec2i> place = GetCursorPlace();
    const bool searches = m_scene.GetView()->isCursorVisible;
    if (searches && place) SelectPlaces(*place);
    const bool hasOtherRoutes = SelectRoutes(place);
    if (hasOtherRoutes || (searches && (hadItems || m_selection.GetCount() > 0))) {
        m_scene.GetViewOwner()->OnSelectionChanged();
    }
    return true;
} catch (const std::bad_alloc&) {
    return false;
}

void CInfoToolMgr::SelectPlaces(const vec2i& place) {
    const CLabelMgr& labels = *m_scene.GetLabelMgr();
    const recti fineArea = ToFineArea(GetTouchBox()), area = CoverInMapUnits(fineArea);
    CollectPoisInRect(m_scene, {place, area, fineArea, m_serial}, m_selection);

    const vec2i half = labels.GetSymbolSizes().symbol / 2;
    SelectExtensionItems(
        place, labels.CheckDisplayMode() ? ToFineArea(recti(m_scene.GetView()->cursor, half.x, half.y)) : fineArea);
    for (int32_t i = 0; i < m_selection.GetCount(); ++i) {
        const vec2i at = GetItem(i).GetMapPosition();
        m_selectionBox.Union({at, at + vec2i(1, 1)});
    }

    SelectAddress(place, area);
    if (z48Platform::GetEdition().vehicleCanBePicked) SelectOwnPosition();
}

void CInfoToolMgr::SelectExtensionItems(const vec2i& place, const recti& fineArea) {
    const int32_t first = m_selection.GetCount();
    m_scene.GetExtensions().GetManager().PickAt(fineArea, m_selection);
    for (int32_t i = m_selection.GetCount(); i-- > first;) {
        if (!IsOffered(GetItem(i))) m_selection.Remove(i);
    }
    if (m_selection.GetCount() - first >= 2 && !IsFromFileStore(GetItem(first))) PutNearestFirst(first, place);
}

// The user's own places always are, others when the last frame had room for their symbols.
bool CInfoToolMgr::IsOffered(const CLandmarkImpl& item) const {
    if (IsFromFileStore(item)) return true;
    const vec2i place = item.GetMapPosition();
    return std::ranges::any_of(m_scene.GetView()->labels.candidates.GetAll(), [&](const auto& label) {
        if (!IsOwnedKind(label->kind) || !label->WasDrawn()) return false;
        const TOwnedPoi& poi = static_cast<const CExtensionLabel&>(*label).poi;
        // The landmark's position is rounded, and the label's may be finer.
        const vec2d apart = vec2d(poi.position) / static_cast<double>(poi.units) - vec2d(place);
        return std::abs(apart.x) < 1 && std::abs(apart.y) < 1;
    });
}

void CInfoToolMgr::PutNearestFirst(int32_t first, const vec2i& place) {
    const double scale = m_scene.GetController()->GetCamera().GetLongitudeScale();
    const auto getDistance = [&](int32_t index) {
        const vec2d way = vec2d(GetItem(index).GetMapPosition()) - vec2d(place);
        return std::trunc(std::hypot(way.x * scale, way.y));
    };
    int32_t nearest = first;
    for (int32_t i = first + 1; i < m_selection.GetCount(); ++i) {
        if (getDistance(i) < getDistance(nearest)) nearest = i;
    }
    if (nearest == first) return;
    const CLandmarkImpl displaced = GetItem(first);
    m_selection.Get(first)->Assign(GetItem(nearest));
    m_selection.Get(nearest)->Assign(displaced);
}

// Only on the map that is drawn can a road be seen.
void CInfoToolMgr::SelectAddress(const vec2i& place, const recti& area) {
    IViewOwner& owner = *m_scene.GetViewOwner();
    const CQTMapMgr* const map = m_scene.GetCurrentMap();
    if (!m_scene.GetView()->isContentShown || !map || owner.GetMapIdAt(place) != map->GetMapId()) {
        return owner.AddPlacesAt(place, m_selection);
    }
    const std::optional<CLandmarkImpl> address = BuildAddressInfo(m_scene, place, area);
    if (!address) return;
    ThrowIfOutOfMemory(m_selection.Add(*address));
    if (m_scene.GetLabelMgr()->CheckDisplayMode()) m_marks.AllowHighlightInPin();
}

void CInfoToolMgr::SelectOwnPosition() {
    const CNavigationArrow& arrow = m_scene.GetVehicle().GetArrow();
    if (!m_scene.IsViewAtRest() || !arrow.IsUnderCursor()) return;
    const vec2d degrees = *arrow.GetPosition() / kMapUnitsPerDegree;
    CLandmarkImpl vehicle;
    vehicle.SetName(u"[GPS]");
    vehicle.SetDescription(u"[GPS]");
    vehicle.SetQualifiedCoordinates(
        z48ApiImpl::CQualifiedCoordinatesImpl(z48ApiImpl::CCoordinatesImpl(degrees.y, degrees.x)));
    ThrowIfOutOfMemory(m_selection.Add(vehicle));
}

bool CInfoToolMgr::SelectRoutes(const std::optional<vec2i>& place) {
    constexpr double kReachPixels = 32;
    const auto reach =
        z48Saturate<int32_t>(m_scene.GetController()->GetCamera().GetOrigin().unitsPerPixel * kReachPixels);
    m_routePoint.reset();
    z48std::vector<uint32_t> routes;
    for (int32_t i = 0; const std::optional<TShownRoute> route = m_scene.GetViewOwner()->GetShownRoute(i); ++i) {
        const CRouteDrawingData* const drawing = m_scene.GetRoutes().GetRouteDrawing(route->id);
        const auto nearest = drawing && place ? drawing->FindNearest(*place, reach) : std::nullopt;
        if (!nearest || nearest->distance >= reach) continue;
        routes.push_back(route->id);
        m_routePoint = {route->id, nearest->segment};
    }
    std::ranges::sort(routes);
    m_routes.swap(routes);
    return m_routes != routes;
}

// --- Boxes

std::optional<vec2i> CInfoToolMgr::GetCursorPlace() const {
    vec2i place;
    if (m_scene.GetController()->GetCamera().IsInSky(m_scene.GetView()->cursor)) return std::nullopt;
    return m_scene.GetView()->GetCursorWorldPos(place, false) ? std::optional(place) : std::nullopt;
}

// A pin is touched above the place that it stands on.
recti CInfoToolMgr::GetTouchBox() const {
    constexpr float kReachMm = 4, kMmPerInch = 25.4f;
    const CLabelMgr& labels = *m_scene.GetLabelMgr();
    const vec2i cursor = m_scene.GetView()->cursor;
    if (labels.CheckDisplayMode()) {
        const vec2i half = labels.GetSymbolSizes().pin / 2;
        return recti(cursor + vec2i(0, half.y / 2), half.x, half.y);
    }
    const int32_t reach = z48Round<int32_t>(static_cast<float>(labels.GetDpi()) * kReachMm / kMmPerInch) + 2;
    return recti(cursor, reach, reach);
}

recti CInfoToolMgr::ToFineArea(const recti& pixels) const {
    const C3DCamera& camera = m_scene.GetController()->GetCamera();
    std::array<vec2i, 4> corners;
    for (int32_t i = 0; i < std::ssize(corners); ++i) {
        if (!camera.TransformToWorldS2D(pixels.GetCorner(i), corners[static_cast<size_t>(i)])) return {};
    }
    recti area;
    area.SetFromPoints(corners);
    return area;
}

int32_t CInfoToolMgr::GetCursorIconSize() const {
    const std::optional<double> inches = z48Platform::GetEdition().placeMarkInches;
    return inches ? z48Round<int32_t>(m_scene.GetDisplayDpi().y * *inches)
                  : m_scene.GetLabelMgr()->GetSymbolSizes().symbol.y;
}

recti CInfoToolMgr::GetCursorWorldRect(bool isIconBox, bool isShifted) const {
    constexpr int32_t kLift = 20;
    const vec2i symbol = m_scene.GetLabelMgr()->GetSymbolSizes().symbol;
    const vec2i half = (isIconBox ? vec2i(GetCursorIconSize(), GetCursorIconSize()) : symbol) / 2;
    recti box(m_scene.GetView()->cursor + vec2i(0, isIconBox || isShifted ? kLift : 0), half.x, half.y);
    if (isShifted) box.Inflate(symbol.y / 2, symbol.y / 2);
    return ToFineArea(box);
}

recti CInfoToolMgr::GetSelectionScreenRect() const {
    constexpr double kPinHeight = 4.8;
    if (m_selection.GetCount() == 0) return {};
    CLabelMgr& labels = *m_scene.GetLabelMgr();
    const z48Api::ICoordinates& place = GetItem(0).GetQualifiedCoordinates().GetCoordinates();
    const vec2i pixel = m_scene.GetViewOwner()->GeoToScreen(place.GetLatitude(), place.GetLongitude());
    vec2i size(GetCursorIconSize(), GetCursorIconSize());
    if (const std::optional<uint32_t> layer = GetPickedPoiLayer(GetItem(0))) {
        size.x = labels.GetSymbolSizeAtRow(pixel.y, m_scene.GetLayerMgr()->GetPoiVisibilityValue(*layer));
        size.y = labels.CheckDisplayMode() ? z48Round<int32_t>(size.x * kPinHeight) : size.x;
    }
    return recti(pixel, size.x / 2 + 1, size.y / 2 + 1);
}

// --- The pulse

void CInfoToolMgr::StartPulse(uint32_t durationMs, bool enable) {
    if (!enable) return StopPulse();
    m_pulse.Start(durationMs);
    m_scene.RequestUpdate(SU_ALL);
}

int32_t CInfoToolMgr::GetPulseScale() {
    const int32_t percent = m_pulse.GetScale();
    if (IsPulsing()) m_scene.RequestUpdate(SU_ALL);
    return percent;
}
