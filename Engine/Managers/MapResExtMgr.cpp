/*
 * Keeps the extensions in one list and passes what the scene asks on to them in list order. The
 * calls of the frame and PickAt go through AskActive or a similar loop and stop at the first
 * failure, while state and texts go through AskAll, which visits the whole list and combines the
 * answers. Calls meant for one kind look it up with GetDataset and have to cope with null.
 * UpdateStrings and CloseAllDatasets can end in a round of the observers, who may leave the list
 * during it.
 */
#include "Engine/Managers/MapResExtMgr.h"

#include <algorithm>

#include "Engine/MapRes/MapResExtDataset.h"
#include "Engine/MapResExt/Buildings.h"
#include "Engine/MapResExt/LandmarkData.h"
#include "Engine/MapResExt/SafetyCameras/SafetyCamera.h"
#include "Platform/Core/Assert.h"
#include "Platform/Core/Exception.h"
#include "Platform/IO/FileUtils.h"

namespace {

constexpr int32_t kBusLists = 5;

// The content store has many more types, but no extension shows them.
std::optional<CMapResExt::EKind> ContentTypeToExtensionType(int32_t contentType) {
    constexpr int32_t kSafetyCameras = 5, kBuildings = 22;
    if (contentType == kSafetyCameras) return CMapResExt::SafetyCameras;
    if (contentType == kBuildings) return CMapResExt::Buildings;
    return std::nullopt;
}

// The path is copied because GetFileExt cuts its argument down to the extension. Case does not
// count, so "SAFETY" matches too.
bool IsSafetyCameraFile(z48PWTextRef path) {
    z48PWString ending(path);
    z48PFileUtils::GetFileExt(ending);
    return ending.CompareNoCase(u"safety") == 0;
}

}  // namespace

// Buildings get null here although they have a dataset name below, so a caller has to check each
// result by itself.
const char* GetExtensionCategoryName(int32_t type) {
    if (type == CMapResExt::SafetyCameras) return "SafetyCamCateg";
    return type == kBusLists ? "BusListCateg" : nullptr;
}

const char* GetExtensionDatasetName(int32_t type) {
    if (type == CMapResExt::SafetyCameras) return "SafetyCamDataset";
    if (type == CMapResExt::Buildings) return "BuildingDataset";
    return type == kBusLists ? "BusListDataset" : nullptr;
}

template <class Ask>
bool CMapResExtMgr::AskActive(Ask ask) const {
    // An inactive extension counts as a success without being asked. True can therefore also mean
    // that nobody was asked, as with an empty list.
    return std::ranges::all_of(m_extensions,
                               [&](const auto& extension) { return !extension->IsActive() || ask(*extension); });
}

template <class Ask>
bool CMapResExtMgr::AskAll(Ask ask) const {
    bool succeeded = true;
    // The &= evaluates its right side even when succeeded is already false; with && the extensions
    // behind a failure would be left out.
    for (const auto& extension : m_extensions) succeeded &= ask(*extension);
    return succeeded;
}

// The extensions

bool CMapResExtMgr::CreateDefaultExtensions(ISafetyCameraScene& cameraScene, IBuildingScene& buildingScene,
                                            ILandmarkScene& landmarkScene) {
    // Landmarks are added last, so their presence is taken as the sign that an earlier call got
    // through. After a call that failed at the buildings, the next one finds the cameras in place
    // and goes on with the buildings.
    if (GetDataset(CMapResExt::Landmarks)) return true;
    if (!GetDataset(CMapResExt::SafetyCameras)) {
        if (!AddExtension(std::make_unique<CSafetyCamera>(m_scene, cameraScene))) return false;
    }
    if (!GetDataset(CMapResExt::Buildings)) {
        if (!AddExtension(std::make_unique<CBuildings>(m_scene, buildingScene))) return false;
    }
    return AddExtension(std::make_unique<CLandmarkData>(m_scene, landmarkScene));
}

bool CMapResExtMgr::AddExtension(std::unique_ptr<CMapResExt> extension) {
    // Init runs before the extension joins the list, so no loop over m_extensions meets one that
    // is not set up, and GetDataset does not find it yet during its own Init.
    if (!extension->Init()) {
        Z48_RAISE(excInitialization, 0);
        return false;
    }
    m_extensions.push_back(std::move(extension));
    return true;
}

CMapResExt* CMapResExtMgr::GetDataset(CMapResExt::EKind kind) const {
    const int32_t index = FindExtensionIndex(kind);
    // The list keeps ownership. Nothing here takes an extension out of it, so the pointer stays
    // good as long as the manager lives, even when the vector grows.
    return index < 0 ? nullptr : m_extensions[static_cast<size_t>(index)].get();
}

int32_t CMapResExtMgr::FindExtensionIndex(CMapResExt::EKind kind) const {
    // The projection goes through std::invoke, which dereferences the unique_ptr, so no lambda is
    // needed to compare kinds.
    const auto found = std::ranges::find(m_extensions, kind, &CMapResExt::GetKind);
    return found == m_extensions.end() ? -1 : static_cast<int32_t>(found - m_extensions.begin());
}

// The frame

bool CMapResExtMgr::UpdateDatasets(float altitude) {
    return std::ranges::all_of(m_extensions,
                               [&](const auto& extension) { return extension->UpdateVisibility(altitude); });
}

bool CMapResExtMgr::LoadVisibleItems() {
    // Read once, so that all extensions load for the same rectangle.
    const z48PEnvelopei area = m_scene.GetVisibleRect();
    return AskActive([&](CMapResExt& extension) { return extension.Update(area); });
}

bool CMapResExtMgr::CollectLabels(TOwnedLabels& labels) {
    return AskActive([&](CMapResExt& extension) { return extension.AddLabelObjects(labels); });
}

bool CMapResExtMgr::Draw() {
    return AskActive([](CMapResExt& extension) { return extension.Draw(); });
}

void CMapResExtMgr::Purge(bool all) {
    for (const auto& extension : m_extensions) {
        if (all) {
            extension->ReleaseItems();
        } else {
            extension->Reset(false);
        }
    }
}

bool CMapResExtMgr::PickAt(const z48PEnvelopei& area, z48Api::ILandmarkList& landmarks) {
    return AskActive([&](CMapResExt& extension) {
        // One that cannot list items answers true, because false would end the round for those
        // behind it.
        return !extension.CanListItems() || extension.GetItemsInEnvelope(area, landmarks);
    });
}

void CMapResExtMgr::SearchAlarms(IAlarmSearch& search) {
    // Goes by kind and not by list order, and does not look at IsActive. CreateDefaultExtensions
    // adds no RoadBlocks, so these take part only if AddExtension brought them in.
    for (const CMapResExt::EKind kind : {CMapResExt::SafetyCameras, CMapResExt::Landmarks, CMapResExt::RoadBlocks}) {
        if (kind == CMapResExt::SafetyCameras && !m_scene.WarnsOfCameras()) continue;
        if (CMapResExt* extension = GetDataset(kind)) extension->FindAlarms(search);
    }
}

// What concerns all of them

bool CMapResExtMgr::SaveState(TMapResExtState& state, bool flagOnly) {
    return AskAll([&](CMapResExt& extension) { return extension.SaveState(state, flagOnly); });
}

bool CMapResExtMgr::RestoreState(const TMapResExtState& state) {
    return AskAll([&](CMapResExt& extension) { return extension.RestoreState(state); });
}

void CMapResExtMgr::ReleaseState(TMapResExtState& state) {
    for (const auto& extension : m_extensions) extension->ReleaseState(state);
}

bool CMapResExtMgr::UpdateStrings() {
    // The observers are told even after a failure, since other extensions may have taken their new
    // texts.
    const bool updated = AskAll([](CMapResExt& extension) { return extension.UpdateStrings(); });
    TellObservers();
    return updated;
}

bool CMapResExtMgr::DropBuildingData() {
    // The cast relies on the kind alone: whatever reports Buildings has to be a CBuildings, also
    // when it came through AddExtension.
    if (auto* buildings = static_cast<CBuildings*>(GetDataset(CMapResExt::Buildings))) buildings->ResetTextures();
    return true;
}

// Files of datasets

bool CMapResExtMgr::ImportExtras(z48PWTextRef path) {
    if (IsSafetyCameraFile(path)) {
        CMapResExt* const cameras = GetDataset(CMapResExt::SafetyCameras);
        if (!cameras || !cameras->GetDatasets()) return false;
        // The cameras give back what they have loaded before the set of datasets behind them
        // changes.
        cameras->CloseDatasets();
        if (!cameras->GetDatasets()->InstallDataset(path)) return false;
        // Applies the present altitude at once instead of waiting for the next UpdateDatasets.
        cameras->UpdateVisibility(m_scene.GetCameraAltitude());
    }
    // Files of other types come straight here: nothing is installed for them, but the extensions
    // give back their data and the observers are told.
    CloseAllDatasets(true);
    return true;
}

bool CMapResExtMgr::RemoveDataset(int32_t contentType, z48PWTextRef path) {
    // Each step yields null when the one before it did. An unknown type, an absent extension and
    // an unknown path thus all end in the same false, before anything is closed.
    const std::optional<CMapResExt::EKind> kind = ContentTypeToExtensionType(contentType);
    CMapResExt* const extension = kind ? GetDataset(*kind) : nullptr;
    IMapResExt* const datasets = extension ? extension->GetDatasets() : nullptr;
    IMapResExtDataset* const dataset = datasets ? datasets->FindDataset(path) : nullptr;
    if (!dataset) return false;
    m_scene.RefreshLabels();
    extension->CloseDatasets();
    // CloseDatasets leaves the files open, so this one is closed by itself before it is deleted.
    // The object is still needed after that for its path.
    dataset->Close();
    return z48PFileUtils::DeleteFile(dataset->GetPath());
}

void CMapResExtMgr::CloseAllDatasets(bool notify) {
    for (const auto& extension : m_extensions) extension->CloseDatasets();
    if (notify) TellObservers();
}

void CMapResExtMgr::UnregisterDatasetStores() {
    for (const auto& extension : m_extensions) {
        // An extension without files of its own has no datasets and is passed over.
        if (IMapResExt* datasets = extension->GetDatasets()) datasets->UnregisterDatasets();
    }
}

void CMapResExtMgr::RemoveObserver(IMapResExtObserver& observer) {
    // Takes out one entry. AddObserver does not look for duplicates, so an observer added twice
    // has to be removed twice.
    if (const auto found = std::ranges::find(m_observers, &observer); found != m_observers.end()) {
        m_observers.erase(found);
    }
}

void CMapResExtMgr::TellObservers() const {
    const z48std::vector<IMapResExtObserver*> observers = m_observers;  // they may leave now
    for (IMapResExtObserver* observer : observers) {
        // An observer that was removed during this round may already be destroyed, so it is looked
        // up in the live list before the call. One that was added during the round is not in the
        // copy and waits for the next.
        if (std::ranges::count(m_observers, observer) > 0) observer->DatasetsChanged();
    }
}
