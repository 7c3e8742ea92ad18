#include "Engine/MapResExt/SafetyCameras/SafetyCamera.h"

#include <algorithm>

#include "Engine/Layers/Layer.h"
#include "Engine/MapRes/AlarmSearch.h"
#include "Engine/MapResExt/SafetyCameras/CameraKinds.h"
#include "Engine/MapResExt/SafetyCameras/SafetyCameraDataset.h"
#include "Platform/Core/Log.h"
#include "Platform/Core/ScopeExit.h"
#include "Platform/IO/DirList.h"

// --- Cameras and their sorts

const CSafetyCamera& CSafetyCameraItem::GetCameras() const {
    return static_cast<const CSafetyCamera&>(GetCategory()->GetExtension());
}

TOwnedPoi CSafetyCameraItem::GetPoi() const {
    TOwnedPoi poi = CMapResExtPointItem::GetPoi();
    std::tie(poi.alarm, poi.alarmDistance) = GetCameras().GetAlarm(*this);
    return poi;
}

int32_t CSafetyCameraItem::GetPoiType() const {
    return eSafetyCameraPoi;
}

z48PWString CSafetyCameraItem::GetDisplayName() const {
    const CSafetyCamera& cameras = GetCameras();
    return AddSpeedConversion(GetCategory()->GetName().Text(), cameras.GetSpeedWords(), m_view.isInMiles,
                              !cameras.GetScene().IsMetric());
}

CSafetyCameraCategory::CSafetyCameraCategory(CSafetyCamera& cameras, int32_t id, z48PWTextRef name, float maxAltitude)
    : CMapResExtPointCategory(cameras, id, name, maxAltitude), m_cameras(cameras) {
    SetIcon(GetCategIconId(id));
    SetSettings({.value = 110});
}

bool CSafetyCameraCategory::UpdateVisibility(float) {
    SetInRange(m_cameras.GetView().IsCameraLayerVisible());
    return true;
}

std::unique_ptr<CMapResExtCategory> CSafetyCamera::CreateCategory(int32_t id, z48PWTextRef name, float maxAltitude) {
    return std::make_unique<CSafetyCameraCategory>(*this, id, name, maxAltitude);
}

bool CSafetyCamera::IsListed(const CMapResExtCategory& category, ECategories which) const {
    const IMapResExtDataset* const current = which == ECategories::OfCurrentDataset ? GetCurrentDataset() : nullptr;
    const auto* const entry = current ? current->FindIndexEntry(static_cast<uint32_t>(category.GetId())) : nullptr;
    return !current || (entry && entry->items > 0);
}

uint32_t CSafetyCamera::GetCategoryCount(ECategories which) const {
    return static_cast<uint32_t>(
        std::ranges::count_if(GetCategories(), [&](const auto& category) { return IsListed(*category, which); }));
}

CMapResExtCategory* CSafetyCamera::GetCategory(uint32_t index, ECategories which) const {
    for (const auto& category : GetCategories()) {
        if (IsListed(*category, which) && index-- == 0) return category.get();
    }
    return nullptr;
}

// --- Files

CSafetyCameraDataset& CSafetyCamera::GetCameras(uint32_t index) const {
    return static_cast<CSafetyCameraDataset&>(*GetDataset(index));
}

bool CSafetyCamera::HasCopy(const CSafetyCameraDataset& dataset) const {
    for (uint32_t i = 0; i < GetDatasetCount(); ++i) {
        if (GetCameras(i).IsCopyOf(dataset)) return true;
    }
    return false;
}

void CSafetyCamera::AddCategoriesOf(const CSafetyCameraDataset& dataset) {
    constexpr float kMaxAltitude = 8000;
    for (const auto& kind : dataset.GetKinds()) {
        const auto id = static_cast<int32_t>(kind.categoryId);
        if (!GetCategory(id)) AddCategory(CreateCategory(id, nullptr, kMaxAltitude));
    }
}

bool CSafetyCamera::RefreshDatasets(bool force) {
    z48PDirList files(m_view.GetExtrasFolder());
    files.Scan(u"*.safety", true, true);
    for (uint32_t i = GetDatasetCount(); i-- > 0;) {
        const IMapResExtDataset& dataset = *GetDataset(i);
        const int32_t unchanged = force ? -1 : files.FindEntry(dataset.GetPath(), &dataset.GetTimeStamp());
        if (unchanged < 0) {
            DeleteDataset(i);
        } else {
            files.RemoveAt(unchanged);
        }
    }
    for (files.First(); files.GetName(); files.Next()) {
        auto dataset = std::make_unique<CSafetyCameraDataset>(*this);
        if (!dataset->Load(files.GetName(), files.GetTime())) {
            Z48_LOG(Error, "Invalid safety camera content : \"%s\"", z48PAString(files.GetName()).c_str());
        } else if (HasCopy(*dataset)) {
            Z48_LOG(Info, "Safety camera content is there already : \"%s\"", z48PAString(files.GetName()).c_str());
        } else {
            AddCategoriesOf(*dataset);
            AddDataset(std::move(dataset));
        }
    }
    UpdateStrings();
    for (uint32_t i = 0; i < GetDatasetCount(); ++i) m_view.RegisterLandmarkStore(*GetDataset(i));
    return true;
}

bool CSafetyCamera::UpdateStrings() {
    constexpr int32_t kMph = 838, kKmh = 839;
    bool isOutdated = false;
    for (uint32_t i = 0; i < GetDatasetCount(); ++i) isOutdated |= GetCameras(i).UpdateStrings();
    if (isOutdated) ReleaseItems();

    const auto findText = [this](int32_t id) { return m_view.FindString(id); };
    for (const auto& category : GetCategories()) category->SetName(GetCameraKindName(category->GetId(), findText));
    SortCategories();
    const char16_t *const kmh = findText(kKmh), *const mph = findText(kMph);
    m_speedWords = {z48PWString(kmh ? kmh : u"Km/h"), z48PWString(mph ? mph : u"Mph")};
    return true;
}

const CSafetyCameraDataset* CSafetyCamera::FindDatasetAt(const vec2i& place) {
    for (uint32_t i = 0; i < GetDatasetCount(); ++i) {
        z48std::vector<CSafetyCameraDataset::TCoverage> coverage;
        if (!GetCameras(i).LoadCoverage(coverage)) continue;
        const auto isCovered = [&](const auto& polygon) { return polygon.IsCovered(place); };
        if (std::ranges::any_of(coverage, isCovered)) return &GetCameras(i);
    }
    return nullptr;
}

void CSafetyCamera::GetDatasetCoverage(uint32_t index, z48std::vector<vec2i>& outline, recti& box) {
    z48std::vector<CSafetyCameraDataset::TCoverage> coverage;
    if (index >= GetDatasetCount() || !GetCameras(index).LoadCoverage(coverage) || coverage.empty()) return;
    outline = std::move(coverage.front().outline);
    box = coverage.front().box;
}

// --- The view

bool CSafetyCamera::LoadItems(const z48PEnvelopei& area) {
    for (uint32_t i = 0; i < GetDatasetCount(); ++i) {
        if (GetCameras(i).IsOpen() && !GetCameras(i).LoadVisibleItems(area)) return false;
    }
    return true;
}

// What has left the view is gone already.
void CSafetyCamera::Reset(bool all) {
    if (!all) return;
    ClearAllItems();
    for (uint32_t i = 0; i < GetDatasetCount(); ++i) {
        GetCameras(i).ReleaseVisibleNodes();
        GetCameras(i).ReleaseAlarms();
    }
}

// --- Alarms

void CSafetyCamera::FindAlarms(IAlarmSearch& search) {
    const auto isWatched = [&](uint32_t i) { return GetCameras(i).IsOpen() && search.HasStore(GetCameras(i).GetId()); };
    bool isAnyWatched = false;
    for (uint32_t i = 0; i < GetDatasetCount(); ++i) isAnyWatched |= isWatched(i);
    // One that looks for other things leaves alone what another one has found.
    if (!isAnyWatched && &search != m_lastSearch) return;

    m_nearest = m_second = {};
    m_search = &search;
    const z48PScopeExit end([this] { m_search = nullptr; });
    for (uint32_t i = 0; i < GetDatasetCount(); ++i) {
        if (isWatched(i)) {
            GetCameras(i).SearchAlarms(search.GetSearchEnvelope());
        } else {
            GetCameras(i).ReleaseAlarms();
        }
    }
    m_lastSearch = isAnyWatched ? &search : nullptr;
}

void CSafetyCamera::NoteAhead(const CSafetyCameraItem& camera, int32_t distance) {
    if (distance >= m_second.distance) return;
    TAhead& ahead = distance < m_nearest.distance ? m_nearest : m_second;
    ahead = {camera.GetPosition(), camera.GetCategory()->GetId(), distance};
}

std::pair<TOwnedPoi::EAlarm, int32_t> CSafetyCamera::GetAlarm(const CSafetyCameraItem& camera) const {
    const auto isIt = [&](const TAhead& ahead) {
        return ahead.place == camera.GetPosition() && ahead.categoryId == camera.GetCategory()->GetId();
    };
    if (isIt(m_nearest)) return {TOwnedPoi::EAlarm::Nearest, m_nearest.distance};
    if (isIt(m_second)) return {TOwnedPoi::EAlarm::SecondNearest, m_second.distance};
    return {TOwnedPoi::EAlarm::None, 0};
}
