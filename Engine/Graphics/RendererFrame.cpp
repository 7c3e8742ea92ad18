// What happens in a frame, around the drawing of the scene?
#include <algorithm>

#include "Engine/Api/RenderContext.h"
#include "Engine/Graphics/Hardware/FontManagerOGL.h"
#include "Engine/Graphics/Renderer.h"
#include "Platform/Core/Assert.h"
#include "Platform/Core/Log.h"

// Puts a frame around the drawing of the scene. BeginFrame makes the context current, follows a
// change of screen and prepares surface, states and labels; EndFrame adds the overlays, saves a
// picture if one is wanted and releases the context. MakeSnapshot runs a whole frame of its own
// and hands its request to EndFrame through m_snapshot, which it sets only while that frame runs.
void CRenderer::FollowScreen() {
    if (!m_adjustScreen || !GetContext()) return;
    m_adjustScreen = false;
    AdjustOnScreenResolution();
    if (m_fonts) m_fonts->AttachRenderer();
}

void CRenderer::BeginFrame() {
    MakeCurrent();
    FollowScreen();
    m_counts = {};
    ApplyMatrices();
    BeginSurface(GetDeviceViewport(), m_scene.GetBackgroundColor());
    m_textures.InvalidateActiveTexture();
    ForgetDeviceStates();
    m_antialias ? EnableState(RS_MULTISAMPLE) : DisableState(RS_MULTISAMPLE);
    m_textures.ProcessPendingDeletes();
    m_scene.PrepareLabels();
}

// Memory may run out in the middle of a frame.
class CRenderer::TSnapshotScope {
public:
    TSnapshotScope(TSnapshot*& present, TSnapshot& snapshot) : m_present(present) { m_present = &snapshot; }
    // Also runs when an exception leaves the frame, so m_snapshot never keeps pointing at a local
    // of MakeSnapshot that is gone.
    ~TSnapshotScope() { m_present = nullptr; }

private:
    TSnapshot*& m_present;
};

void CRenderer::EndFrame() {
    z48Api::IOpenGLContext* context = GetContext();
    if (!context) {
        Z48_LOG(Error, "No OpenGL Context");
        return;
    }
    Set2DProjection(true);
    if (m_view.backBufferCopy.pending) m_view.backBufferCopy.Draw(*this);
    m_scene.DrawOverlays(m_snapshot != nullptr);
    Set2DProjection(false);
    // Comes after the overlays, so that the picture holds them, and before DoneCurrent gives up
    // the context.
    if (m_snapshot) m_snapshot->result = SaveScreenshot(m_snapshot->file, m_snapshot->rect);
    m_textures.Statistics();
    context->DoneCurrent();
}

z48Api::EApiResult CRenderer::MakeSnapshot(z48PWTextRef file, const recti& rect, bool coverageAtCentre,
                                           int32_t* coverage) {
    // The result starts as a failure, so a frame that EndFrame leaves early for want of a context
    // is reported as one.
    TSnapshot snapshot{file, {}, z48Api::KFailed};
    if (!ClipToScreen(rect, snapshot.rect)) return z48Api::KBadArgument;
    if (!Z48_ASSERT_AS(!file.IsNull(), "pszStr != NULL")) return z48Api::KBadArgument;
    if (!MakeCurrent()) return z48Api::KFailed;
    {
        const TSnapshotScope scope(m_snapshot, snapshot);
        BeginFrame();
        m_scene.DrawScene();
        EndFrame();
    }
    if (coverage) *coverage = m_scene.GetMapCoverage(coverageAtCentre);
    return snapshot.result;
}

bool CRenderer::ClipToScreen(const recti& rect, recti& clipped) const {
    const z48Api::TRect limits = GetDeviceViewport();
    // The corners may come in either order: 300 and 100 become 100 to 300.
    const auto [left, right] = std::minmax(rect.minX, rect.maxX);
    const auto [top, bottom] = std::minmax(rect.minY, rect.maxY);
    // A rectangle that ends at 0 ends at the screen's edge.
    clipped = {std::max(left, 0), std::max(top, 0), right == 0 ? limits.width : std::min(right, limits.width),
               bottom == 0 ? limits.height : std::min(bottom, limits.height)};
    return clipped.minX < clipped.maxX && clipped.minY < clipped.maxY;
}
