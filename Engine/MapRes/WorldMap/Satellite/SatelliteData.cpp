/*
 * Connects a scene's satellite view with the file cache, the server's requests, the terrain and
 * the pool of loaded squares. Init counts the views that use it: the first starts the parts, the
 * last to be released stops them. Update fits the level to the camera and drops the squares when
 * they no longer suit it. Pieces from the server go into the cache through AddSquareData, and
 * Render draws what the view's squares hold, either flat or through the terrain.
 */
#include "Engine/MapRes/WorldMap/Satellite/SatelliteData.h"

#include "Engine/Camera/MapController.h"
#include "Engine/Graphics/Renderer.h"
#include "Engine/MapRes/WorldMap/Satellite/SatSquareChooser.h"
#include "Platform/Core/Exception.h"
#include "Platform/Core/Log.h"
#include "Platform/Core/System.h"

// ---- Views

TSatelliteView* CSatelliteData::GetView() const {
    TSatelliteView* const view = m_scene.GetSatelliteView();
    return view && view->isUser ? view : nullptr;
}

bool CSatelliteData::Init(bool start) {
    TSatelliteView* const view = m_scene.GetSatelliteView();
    if (!view || view->isUser == start) return true;
    if (!start) {
        ReleaseView(*view);
        return true;
    }
    // The user is counted only after a successful start, so a failure leaves the count at zero and
    // the next call tries again.
    if (m_userCount == 0 && !Start()) return false;
    ++m_userCount;
    view->isUser = true;
    // Comes after isUser is set, because GetView ignores a view that is not a user.
    Update();
    return true;
}

bool CSatelliteData::Start() {
    if (!m_cache.Open(m_scene.GetTilesFolder())) {
        Z48_RAISE(excMemory, 0);
    } else if (HasTerrain() && !m_terrain.Open()) {
        Z48_RAISE(excFileAccess, 2);
    } else {
        PrefetchBaseSquares();
        Z48_LOG(Info, "Memory used by satellite data manager: %d", GetMemoryUsage());
        return true;
    }
    const z48PException* const error = z48PSystem::GetLastError();
    Z48_LOG(Error, "Error initializing satellite data manager ( %d )", error ? error->systemError : 0);
    // Closes whatever was opened before the step that failed.
    Stop();
    return false;
}

void CSatelliteData::ReleaseView(TSatelliteView& view) {
    // Resetting the view lets go of its squares, which must happen before ReleaseUnused can find
    // their entries expired. The old flag is kept, so that a view that was never a user does not
    // lower the count.
    const bool wasUser = std::exchange(view, {}).isUser;
    m_pool.ReleaseUnused();
    if (!wasUser || --m_userCount > 0) return;
    if (m_scene.IsOnline()) m_scene.EndSatelliteReply();
    Stop();
}

void CSatelliteData::Stop() {
    m_cache.Close();
    m_requests.Cancel();
    m_terrain.Close();
}

// While an animation runs a coarser level will do, and it gets no finer until the end. It does get coarser, or a flight
// upward would need millions of squares.
bool CSatelliteData::Update() {
    constexpr int32_t kNoLevel = TSatelliteView::kNoLevel;
    TSatelliteView* const view = GetView();
    if (!view) return false;
    if (m_isFrozen) return true;
    const CMapController& controller = m_scene.GetController();
    m_terrain.AdaptToCamera();

    const int32_t before = view->level;
    int32_t level =
        m_scene.GetSatelliteMode() & SM_ANY ? CSatSquareChooser::ChooseLevel(controller, HasTerrain()) : kNoLevel;
    // If level 9 suits the view when an animation begins, 8 is used. Should 10 suit it later, 8
    // remains; should 6, it becomes 6 and stays no finer than that. The first update after the end
    // takes the level as chosen.
    if (!controller.IsAnimationActive()) {
        view->isLowered = false;
    } else if (view->isLowered) {
        level = level == kNoLevel ? before : std::min(level, before);
    } else if (level > 0) {
        --level;
        view->isLowered = true;
    }
    view->level = level;
    const auto showsRelief = [](int32_t of) { return of > CSatSquareChooser::kFinestPictures; };
    // Pictures and bare relief are loaded in different forms, so crossing from level 12 to 13 or
    // back leaves no square of use. A change among picture levels keeps the old ones.
    if (level == kNoLevel || showsRelief(level) != showsRelief(before)) ReleaseSquares();
    return level != kNoLevel;
}

void CSatelliteData::ReloadSquares(bool updateFirst) {
    if (updateFirst) Update();
    m_cache.ForgetAbsentSquares();  // without memory no file is found
    ReleaseSquares();
}

void CSatelliteData::ReleaseSquares() {
    if (TSatelliteView* const view = GetView()) {
        view->squares.clear();
        // Nothing is drawn until the view is given content again. Data that another view holds
        // survives in the pool.
        view->hasContent = false;
    }
    m_pool.ReleaseUnused();
}

void CSatelliteData::ToggleFrozen() {
    m_isFrozen = !m_isFrozen;
    // On freezing this returns at once; on thawing it catches up with the camera.
    Update();
}

bool CSatelliteData::AreVisibleSquaresCached() {
    const TSatelliteView* const view = GetView();
    // Without a view there is nothing to wait for. A square counts if it is loaded or if the cache
    // has it.
    return !view || std::ranges::all_of(view->squares,
                                        [&](const TSatSquare& square) { return square.data || HasSquare(square.id); });
}

int32_t CSatelliteData::GetMemoryUsage() const {
    // Covers the cache and the squares of the current view, but not the terrain's own memory.
    size_t bytes = m_cache.GetMemoryUsage();
    if (const TSatelliteView* const view = GetView()) {
        for (const TSatSquare& square : view->squares)
            bytes += sizeof square + (square.data ? sizeof *square.data + square.data->GetMemorySize() : 0);
    }
    return z48Saturate<int32_t>(bytes);
}

// ---- The map server

void CSatelliteData::CancelRequests() {
    m_requests.Cancel();
    m_cache.AbandonSquares();
}

bool CSatelliteData::AddSquareData(const TSatSquarePiece& piece, recti& changed) {
    if (!m_cache.AddSquareData(piece)) return false;
    // The area is reported as changed only with the last piece, since the square can't be read
    // before. Until then the caller's rectangle is left alone.
    if (!piece.isLast) return true;
    m_requests.OnSquareArrived(piece.square);
    // The new data may bring other heights than those known so far.
    m_terrain.ForgetElevationRange(piece.square);
    changed = piece.square.GetSquareRect();
    return true;
}

// ---- Drawing

bool CSatelliteData::IsShown() const {
    const TSatelliteView* const view = GetView();
    return view && view->hasContent;
}

void CSatelliteData::Render() {
    if (!IsShown()) return;
    CRenderer& renderer = m_scene.GetRenderer();
    renderer.UseSecondBuffer(false);
    renderer.PushStates();
    renderer.DisableState(RS_BLEND);
    renderer.DisableState(RS_CULL_FACE);
    if (HasTerrain()) {
        m_terrain.Render();
    } else {
        renderer.SetFillMode(true);
        for (const TSatSquare& square : GetView()->squares) {
            if (square.data) RenderSquare(square);
        }
    }
    renderer.PopStates();
}

// A square without an image is black.
void CSatelliteData::RenderSquare(const TSatSquare& square) const {
    static constexpr uint16_t kTriangles[] = {0, 1, 2, 0, 2, 3};
    constexpr float kInset = 0.4f;  // of a pixel of the image, so that its edge takes no colour from beyond
    CRenderer& renderer = m_scene.GetRenderer();
    const bool hasImage = square.data->HasImage();
    const uint32_t texture = square.data->GetTexture(renderer);
    // The device has refused the texture, or it was lost. The square is left out rather than drawn
    // black, which would mean that it has no image.
    if (hasImage && texture == kNoDeviceObject) return;
    hasImage ? renderer.EnableState(RS_TEXTURE) : renderer.DisableState(RS_TEXTURE);
    if (hasImage) renderer.UseTexture(texture);
    renderer.SetColor(hasImage ? z48MakeRgba(255, 255, 255) : 0);

    const recti rect = square.id.GetSquareRect();
    const vec2i corners[] = {rect.GetMin(), rect.GetMaxXMinY(), rect.GetMax(), rect.GetMinXMaxY()};
    // The size is at least 1 for the division below, as a square without an image may have none.
    const z48PVec2<float> size(square.data->GetTextureSize());
    const float u = kInset / std::max(size.x, 1.0f), v = kInset / std::max(size.y, 1.0f);
    // The corners start in the south-west, while the first row of the image is the northern one,
    // so v runs the other way. With 128 pixels the inset is 0.4 / 128 = 0.003125, and u goes from
    // there to 0.996875.
    const float texCoords[] = {u, 1 - v, 1 - u, 1 - v, 1 - u, v, u, v};
    renderer.DrawPolygon3D({.vertexCount = 4,
                            .indexCount = 6,
                            .vertices = corners,
                            .texCoords = hasImage ? texCoords : nullptr,
                            .indices = kTriangles,
                            .flags = PF_2D | PF_INT_VERTEX | PF_WORLD | PF_SHIFTED,
                            .shift = square.shift},
                           false);
}
