// All that the map shows besides its tiles. The manager owns the extensions and passes on to them what the scene asks,
// in the order in which they were added. Where one fails, those behind it are not asked, unless something else is said.
//
// Engine thread only.
#pragma once

#include "Engine/MapRes/MapResExt.h"

class IBuildingScene;
class ILandmarkScene;
class ISafetyCameraScene;

// What the categories and the files of an extension are called; null where there is no name. Bus lists have one, though
// no extension shows them.
const char* GetExtensionCategoryName(int32_t type);
const char* GetExtensionDatasetName(int32_t type);

class IMapResExtObserver {
public:
    // They have other names, or are other ones.
    virtual void DatasetsChanged() = 0;

protected:
    ~IMapResExtObserver() = default;
};

class CMapResExtMgr {
public:
    explicit CMapResExtMgr(IMapResExtScene& scene) : m_scene(scene) {}

    // --- The extensions

    // Safety cameras, buildings and landmarks, in this order.
    bool CreateDefaultExtensions(ISafetyCameraScene& cameraScene, IBuildingScene& buildingScene,
                                 ILandmarkScene& landmarkScene);
    // Sets it up. One that fails is deleted.
    bool AddExtension(std::unique_ptr<CMapResExt> extension);
    // The first of its kind, or null.
    CMapResExt* GetDataset(CMapResExt::EKind kind) const;
    int32_t GetExtensionCount() const { return static_cast<int32_t>(m_extensions.size()); }
    // -1 when there is none.
    int32_t FindExtensionIndex(CMapResExt::EKind kind) const;

    // --- The frame, in this order. All but the first and the last leave out extensions that are not active.

    bool UpdateDatasets(float altitude);
    bool LoadVisibleItems();
    bool CollectLabels(TOwnedLabels& labels);
    bool Draw();
    // Frees what the view does not show any more or, with all, whatever was loaded for it.
    void Purge(bool all);

    // The area is in fine units.
    bool PickAt(const z48PEnvelopei& area, z48Api::ILandmarkList& landmarks);
    // Also among what is not shown.
    void SearchAlarms(IAlarmSearch& search);
    bool IsRouteActive() const { return m_scene.IsRouteActive(); }

    // --- All extensions are asked, also after one has failed.

    bool SaveState(TMapResExtState& state, bool flagOnly);
    bool RestoreState(const TMapResExtState& state);
    void ReleaseState(TMapResExtState& state);
    bool UpdateStrings();
    // The graphics context has been lost.
    bool DropBuildingData();

    // --- Files of datasets

    bool ImportExtras(z48PWTextRef path);
    // By the type that the content store has for it. Its file is deleted.
    bool RemoveDataset(int32_t contentType, z48PWTextRef path);
    // They give back what they have loaded. Their files stay open.
    void CloseAllDatasets(bool notify);
    // Before the registry of landmark stores goes.
    void UnregisterDatasetStores();

    void AddObserver(IMapResExtObserver& observer) { m_observers.push_back(&observer); }
    void RemoveObserver(IMapResExtObserver& observer);

private:
    template <class Ask>
    bool AskActive(Ask ask) const;
    template <class Ask>
    bool AskAll(Ask ask) const;
    void TellObservers() const;

    IMapResExtScene& m_scene;
    z48std::vector<std::unique_ptr<CMapResExt>> m_extensions;
    z48std::vector<IMapResExtObserver*> m_observers;
};
