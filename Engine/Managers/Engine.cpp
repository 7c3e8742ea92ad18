/*
 * Starts the engine and takes it down, gives its fonts away and brings them back, and checks for
 * the resource files. Create puts the engine into the owner's pointer and then runs Init, which
 * builds the parts in the order in which they need each other: scene, renderer, labels, server
 * client, tables, and the automatic updates last. A start that fails destroys the engine and
 * leaves the pointer null.
 */
#include "Engine/Managers/Engine.h"

#include <algorithm>
#include <cinttypes>
#include <iterator>

#include "Engine/Gps/GpsSys.h"
#include "Engine/Graphics/Hardware/FontManagerOGL.h"
#include "Engine/Graphics/Hardware/OpenGLRenderer.h"
#include "Engine/Managers/EngineForServer.h"
#include "Engine/Managers/Labels/LabelMgr.h"
#include "Engine/Managers/Scene/SceneMgr.h"
#include "Engine/Managers/Scene/SceneWorld.h"
#include "Engine/Utils/ResourceFiles.h"
#include "Engine/Utils/Server/OffboardComm.h"
#include "Platform/Core/Log.h"
#include "Platform/Core/System.h"
#include "Platform/Core/TryStep.h"
#include "Platform/Geometry/SolarPosition.h"
#include "Platform/IO/FileUtils.h"

bool CEngine::Create(std::unique_ptr<CEngine>& engine, IEngineOwner& owner) {
    const bool isComplete = z48PTryStep([&] {
        engine.reset(new CEngine(owner));
        if (!engine->Init()) engine.reset();
    });
    // A step that was cut short can leave a half-made engine behind in the owner's pointer.
    if (!isComplete) engine.reset();
    return engine != nullptr;
}

CEngine::CEngine(IEngineOwner& owner)
    : m_owner(owner), m_settings(owner.CreateSettings(*this)), m_gps(new CGpsSys), m_scene(new CSceneMgr(*this)) {
    m_updateTimer.AddObserver(this);
}

CEngine::~CEngine() {
    // The destructor also runs after a failed Init, when parts may be missing: ReleaseFonts then
    // returns early without a renderer. The server goes first, while the scene still exists.
    m_server.reset();
    ReleaseFonts();
    SpaUnloadTables();
}

// The owner hears how far it is.
bool CEngine::Init() {
    Z48_LOG(Info, "Init engine started: free system memory %" PRIu64, z48PSystem::GetFreeMemory());
    InitGps();
    m_owner.SetProgress(21);
    if (!Z48_LOG_UNLESS(m_scene->Init(), "Scene manager init failed!")) return false;
    m_owner.SetProgress(30);
    // The label manager below takes the renderer by reference, so this can't move behind it.
    CreateRenderer();
    ApplyServiceOptions();
    if (!Z48_LOG_UNLESS(CreateLabelMgr(), "Memory allocation failed for LabelMgr!")) return false;
    m_owner.SetProgress(40);
    m_owner.SetProgress(70);
    m_scene->GetWorldMap().SelectLevel();
    CreateServerClient();
    if (!LoadTables()) return false;
    Z48_LOG(Info, "Init engine ended: free system memory %" PRIu64, z48PSystem::GetFreeMemory());
    return StartAutoUpdateMode();
}

void CEngine::InitGps() {
    m_gps->Create(m_owner.GetCompassService());
}

void CEngine::CreateRenderer() {
    m_renderer.reset(new COpenGLRenderer(*m_scene));
    m_scene->m_world->WatchContext();
}

bool CEngine::CreateLabelMgr() {
    m_scene->m_labels.reset(new CLabelMgr(*m_scene, *m_renderer));
    return m_scene->m_labels->Init();
}

void CEngine::CreateServerClient() {
    // Made before the client that is given it, and declared before it too, so that it is also
    // destroyed later.
    m_forServer.reset(new CEngineForServer(*this));
    m_server.reset(new COffboardComm(*m_forServer));
}

bool CEngine::LoadTables() {
    return Z48_LOG_UNLESS(SpaLoadTables(), "Error loading SPA data");
}

bool CEngine::ReleaseFonts() {
    const CFontManagerHW* fonts = m_renderer ? m_renderer->GetFontManager() : nullptr;
    if (!fonts || fonts->IsReleased()) return false;
    m_renderer->ReleaseFonts();
    return true;
}

void CEngine::RestoreFonts() {
    if (!m_renderer) return;
    m_renderer->RestoreFonts();
    m_renderer->RequestScreenAdjust();
    m_scene->RequestUpdateOfAllViews(SU_ALL);
}

void CEngine::ApplyServiceOptions() {
    m_keepsFrames = m_owner.DoSurfacesKeepFrames();
}

bool CEngine::AllResourcesAvailable() {
    z48PWString folder;
    z48PSystem::GetAppResBasePath(folder, z48PSystem::Primary);
    for (const char16_t* resource : kResourceFiles) {
        z48PWString path = folder + resource;
        // One missing file is enough: the search ends there, and the log names that file alone.
        if (z48PSystem::FindFirstFile(path)) continue;
        Z48_LOG(Fatal, "Engine resource not found: %s", z48PAString(resource).c_str());
        return false;
    }
    return true;
}

bool CEngine::AnyResourcePresent() {
    z48PWString folder;
    // The answer tells which storage the path belongs to. If it is not the one asked for, files
    // found there would say nothing about the card.
    if (z48PSystem::GetAppResBasePath(folder, z48PSystem::Secondary) != z48PSystem::Secondary) return false;
    // An empty file counts as present, since its size is 0.
    return std::any_of(std::begin(kResourceFiles), std::end(kResourceFiles),
                       [&](const char16_t* resource) { return z48PFileUtils::GetFileSize(folder + resource) >= 0; });
}
