// A map service from its making to its release, and how it gets the engine.
#include "Engine/JSR293/Map/MapService.h"

#include <utility>

#include "Engine/ApiImpl/Values/StoreId.h"
#include "Engine/Graphics/ScaleIndicator.h"
#include "Engine/JSR293/JSRServer.h"
#include "Engine/JSR293/Landmarks/MapPoiLandmarkStore.h"
#include "Engine/Layers/LayerMgr.h"
#include "Engine/Managers/Engine.h"
#include "Engine/Managers/Scene/SceneLayerView.h"
#include "Engine/Managers/Scene/SceneMaps.h"
#include "Engine/Managers/Scene/SceneMgr.h"
#include "Engine/QTMap/HeldMap.h"
#include "Platform/Core/Assert.h"
#include "Platform/Core/Log.h"
#include "Platform/Core/Platform.h"
#include "Platform/Core/ScopeExit.h"
#include "Platform/Core/TryStep.h"

using namespace z48Api;

// Several members receive the unfinished service and may keep the reference, but not call through
// it yet. The map, the layer view and the layers stay null until InitInstance, so GetLayerMgr must
// not be used before that.
CMapService::CMapService(CJSRClient& client, CEngine& engine, IMapServiceListener* listener)
    : m_server(client.GetServer()),
      m_engine(engine),
      m_scene(engine.GetSceneMgr()),
      m_listener(listener),
      m_landmarks(*this, client.GetLandmarkStoreMgr()),
      m_routes(*this, m_scene.GetRoutes(), m_server.GetHostNotices()),
      m_drawing(*this, *engine.GetRenderer()) {}

EApiResult CMapService::InitInstance() {
    // Checked first, so that nothing has been made when this fails.
    if (!Z48_LOG_UNLESS(CEngine::AllResourcesAvailable(), "Resource file not found")) return KResourceMissing;
    m_map.reset(new CHeldMap(m_scene.GetMaps().GetOpenMaps()));
    m_layerView.reset(new CSceneLayerView(m_scene, *this));
    // Refers to the layer view and so is made after it. The members are declared in the same
    // order, which destroys the layers first.
    m_layers.reset(new CLayerMgr(*m_layerView));
    return KNoError;
}

bool CMapService::ShowsPoisInPins() const {
    using TDisplayMode = z48Api::ILandmarkDisplayCustomization::TDisplayMode;
    const TDisplayMode mode = m_preferences.GetDisplayCustomization().GetDisplayMode(StoreId::kMapPois);
    // Both modes count here, while NumbersLandmarksOf accepts Pin alone.
    return mode == TDisplayMode::Icon || mode == TDisplayMode::Pin;
}

TBadgeStyle CMapService::GetBadgeStyle(bool highlighted) const {
    using ESide = z48Api::IMapPreferences2::EPoiLabelSide;
    const CMapLookPreferences::TPoiLabelStyle& style = m_preferences.GetPreferences2().GetPoiLabelStyle(highlighted);
    const ESide side = m_preferences.GetPreferences2().GetPoiLabelSide();
    // Splits the side into two flags: TopLeft sets isLeft alone, BottomRight isLow alone,
    // BottomLeft both. A background of -1 stands for none.
    return {.color = style.colour,
            .fontSize = style.fontSize,
            .background = style.background ? style.background->GetId() : -1,
            .isLeft = side == ESide::TopLeft || side == ESide::BottomLeft,
            .isLow = side == ESide::BottomRight || side == ESide::BottomLeft};
}

bool CMapService::NumbersLandmarksOf(int32_t storeId) const {
    return m_preferences.GetDisplayCustomization().GetDisplayMode(storeId) ==
           z48Api::ILandmarkDisplayCustomization::TDisplayMode::Pin;
}

std::optional<recti> CMapService::GetFeatureBox(uint32_t feature) const {
    // Also ends here while detached, since no feature counts as enabled then.
    if (!m_preferences.IsMapRenderingFeatureEnabled(feature)) return std::nullopt;
    const z48Api::TRect box = GetFeatureRect(feature);
    return recti(box.x, box.y, box.x + box.width, box.y + box.height, true);
}

bool CMapService::DescribeScaleIndicator(TScaleIndicator& indicator) const {
    constexpr uint32_t kFeature = z48Api::IMapPreferences::EMRF_MapScale;
    indicator.area = GetFeatureRect(kFeature);
    indicator.isNight = IsNightMode();
    if (const auto& style = m_preferences.GetPreferences2().GetScaleBarTextStyle()) {
        indicator.textStyle = {style->fontSize, style->position};
    }
    // The indicator has been filled in either way; this tells whether the feature is on. Its text
    // style is left as the caller passed it if the host has set none.
    return m_preferences.IsMapRenderingFeatureEnabled(kFeature);
}

bool CMapService::IsPoiTypeShown(uint32_t type) const {
    // The filter works with categories, so the type is shifted: type 5 is looked up as
    // kFirstCategory + 5.
    return m_landmarks.GetFilter().Contains(StoreId::kMapPois,
                                            CMapPoiLandmarkStore::kFirstCategory + static_cast<int32_t>(type));
}

// The listener of an animation hears of its end while the service is still whole.
void CMapService::Release() {
    // The flag is set before anything else happens, so a second call, even one made during the
    // first, does nothing.
    if (std::exchange(m_isReleased, true)) return;
    Z48_LOG(Info, "CMapService::Release - %p", static_cast<void*>(this));
    m_listener = nullptr;
    DetachRenderingArea();
    // Comes last because the client may drop the service here, after which no member may be
    // touched.
    m_server.GetClient().RemoveMapService(this);
}

CMapService::~CMapService() {
    // Holds back the host's listeners during the teardown. Forget runs while the hold still
    // stands, so no notice for this service is left when it ends.
    const CHostNotices::THold hold(m_server.GetHostNotices());
    // Needed here too, as a service can be dropped without Release, for instance when InitInstance
    // has failed.
    DetachRenderingArea();
    Deactivate();
    m_server.GetHostNotices().Forget(*this);
}

IMapServiceListener* CMapService::SetListener(IMapServiceListener* listener) {
    return std::exchange(m_listener, listener);
}

// The pointer must be of the very type that the extension's id stands for.
void* CMapService::GetExtension(int32_t id) {
    switch (id) {
        case IMapPreferences2::kExtensionId:
            return static_cast<IMapPreferences2*>(&m_preferences.GetPreferences2());
        case IMapPreferences3::kExtensionId:
            return static_cast<IMapPreferences3*>(&m_preferences.GetPreferences3());
        case IMapDrawing::kExtensionId:
            return static_cast<IMapDrawing*>(&m_drawing);
        case IMapRouteAnimation::kExtensionId:
            // The service implements this interface itself. The cast moves the pointer to that
            // base, which need not lie at the start of the object, and a void pointer can't be
            // adjusted later.
            return static_cast<IMapRouteAnimation*>(this);
        default:
            return nullptr;
    }
}

// --- Getting the engine

CMapService::TRenderStateSwitch::TRenderStateSwitch(const CMapService& service)
    : m_server(service.m_server),
      m_previous(m_server.GetActiveMapService()),
      m_hold(std::in_place, m_server.GetHostNotices()) {
    if (!z48Platform::IsEngineThread()) {
        Z48_LOG(Fatal, "Fatal error, engine called from another thread !!!");
        Z48_ASSERT(false);
    }
    // A nested switch to the same service skips the activation. The cast lets const queries take
    // the engine too.
    if (m_previous != &service) const_cast<CMapService&>(service).Activate();
}

// The listeners find the service still active, so that they can draw on it. They may release any service.
CMapService::TRenderStateSwitch::~TRenderStateSwitch() {
    m_hold.reset();
    // The listeners may have released the earlier service, so the client is asked about the
    // pointer before it is followed.
    if (m_previous == m_server.GetActiveMapService() || !m_server.GetClient().HasMapService(m_previous)) return;
    // Activation can run out of memory, and an exception that left a destructor would end the
    // program.
    z48PTryStep([this] {
        if (m_previous->IsAttached()) m_previous->Activate();
    });
}

// A view that there was no memory to take up whole is not active: the next operation or frame tries again.
void CMapService::Activate() {
    bool isWhole = false;
    const z48PScopeExit undo([&] {
        if (!isWhole) Deactivate();
    });
    // Set before the view is activated, because Deactivate does nothing for a service that is not
    // active and the undo would then have no effect.
    m_server.SetActiveMapService(this);
    if (IsAttached()) {
        m_engine.ActivateViewState(GetView(), GetCurrentMapId());
    } else {
        // Without a view of its own the service must not leave the engine on that of another.
        m_engine.DetachView();
    }
    isWhole = true;
}

void CMapService::Deactivate() {
    // Otherwise the view of whichever service is active now would be detached.
    if (!IsActive()) return;
    m_engine.DetachView();
    m_server.SetActiveMapService(nullptr);
}

bool CMapService::IsActive() const {
    return m_server.GetActiveMapService() == this;
}

CMapController& CMapService::GetController() const {
    // The controller comes with the view, so callers must have checked IsAttached.
    return *GetView().controller;
}

void CMapService::RequestUpdate(uint32_t what) const {
    if (IsAttached()) GetView().RequestUpdate(what);
}
