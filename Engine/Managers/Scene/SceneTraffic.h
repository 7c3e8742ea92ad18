// Between the traffic service and guidance, which has the messages: brings them from the map server, as the user has
// it. Engine thread only.
#pragma once

#include <memory>
#include <optional>

#include "Engine/Api/Traffic.h"
#include "SearchSys/src/Traffic/Tmc.h"

class COffboardTraffic;
class CSceneMgr;

class CSceneTraffic final : public z48PHeapObject {
public:
    explicit CSceneTraffic(CSceneMgr& scene);
    ~CSceneTraffic();

    // With guidance. Before it goes a download is cancelled.
    void Open();
    void Close();
    // Null without guidance.
    CTmc* GetHandler() const { return m_tmc; }
    const z48Api::ITransferStatistics& GetStatistics() const;

    // Which has the user's choices. Null for none.
    void SetService(z48Api::ITraffic* service);
    // See CNavigationSys::UpdateTmc.
    z48Api::EApiResult UpdateTmc(std::optional<vec2i> place, bool notifiesMap,
                                 std::optional<z48Api::IProgressListener*> listener);
    bool WantsUpdates() const { return m_service && m_service->IsAutomaticUpdate(); }
    int32_t GetInterval() const;

private:
    CSceneMgr& m_scene;
    std::unique_ptr<COffboardTraffic> m_provider;
    CTmc* m_tmc = nullptr;
    z48Api::ITraffic* m_service = nullptr;
};
