/*
 * Brings the renderer up on a graphics context, derives its scales from the display's dots per
 * inch, and drops or renews what depends on the device. InitRenderingAPI adjusts the scales first
 * and then runs InitializeDefault, which attaches the fonts. ReleaseFonts clears m_isAdjusted, so
 * the next InitRenderingAPI measures the display again.
 */
#include "Engine/Graphics/Renderer.h"

#include <algorithm>
#include <cmath>

#include "Engine/Api/RenderContext.h"
#include "Engine/Graphics/Hardware/FontManagerOGL.h"
#include "Platform/Core/Exception.h"
#include "Platform/Core/Log.h"
#include "Platform/Core/Numbers.h"

namespace {

constexpr double kMmPerInch = 25.4;
constexpr int32_t kNormalDpi = 140;

// Fonts and images of these sizes, in tenths, are made; the next smaller one is taken.
constexpr int32_t kFontScales[] = {10, 11, 13, 15, 18, 20, 23, 25, 28};
constexpr int32_t kLargestFontScale = 30;

// An exact match also steps down, because lower_bound stops at the first size not below the scale:
// 14 and 15 both give 13. 10 and less give 10, 29 and more give 30.
int32_t GetFontScaleInTenths(int32_t scale) {
    if (scale > kFontScales[std::size(kFontScales) - 1]) return kLargestFontScale;
    const int32_t* next = std::lower_bound(std::begin(kFontScales), std::end(kFontScales), scale);
    return next == std::begin(kFontScales) ? *next : next[-1];
}

// An unknown resolution of 0 gives 0 mm instead of a division by zero.
int32_t ToMm(int32_t pixels, int32_t dpi) {
    return dpi > 0 ? z48Saturate<int32_t>(pixels * kMmPerInch / dpi) : 0;
}

}  // namespace

CRenderer::CRenderer(IRenderScene& scene) : m_scene(scene) {}
CRenderer::~CRenderer() = default;

bool CRenderer::InitRenderingAPI() {
    if (!m_isAdjusted) AdjustOnScreenResolution();
    const int32_t failedStep = InitializeDefault();
    if (failedStep == 0) return true;
    Z48_RAISE(excExternal, 0);
    HandleHWError("InitializeDefault: Failed HW initialization.", failedStep);
    return false;
}

// Answers 0 or the number by which the log names the step that failed.
int32_t CRenderer::InitializeDefault() {
    z48Api::IOpenGLContext* context = GetContext();
    if (!context) return 1;
    if (!context->IsInitialized() && !context->Initialize(nullptr)) return 2;
    if (!context->MakeCurrent()) return 3;
    DetectExtensions();
    SetDefaultEnvironment();
    m_matricesChanged = true;

    // A manager that is still attached keeps its fonts; only a new or a released one has to be
    // attached.
    if (!m_fonts) {
        m_fonts.reset(new CFontManagerHW(*this));
    } else if (!m_fonts->IsReleased()) {
        return 0;
    }
    if (!m_fonts->AttachRenderer()) {
        m_fonts.reset();  // the next attempt begins anew
        return 9;
    }
    return 0;
}

void CRenderer::ReleaseFonts() {
    m_isAdjusted = false;
    if (m_fonts) m_fonts->Release();
}

// After a failure the manager is gone and further calls do nothing, until InitializeDefault makes
// a new one.
void CRenderer::RestoreFonts() {
    if (m_fonts && m_fonts->IsReleased() && !m_fonts->AttachRenderer()) m_fonts.reset();
}

void CRenderer::AdjustOnScreenResolution() {
    // Leaves m_isAdjusted unset, so that a later InitRenderingAPI tries again.
    if (!GetContext()) return;
    m_isAdjusted = true;
    const vec2i dpi = m_scene.GetDisplayDpi();
    const z48Api::TRect& pixels = m_view.viewport;
    const int32_t widthMm = ToMm(pixels.width, dpi.x), heightMm = ToMm(pixels.height, dpi.y);
    const int32_t pixelsPerMm = z48Divide(pixels.height, heightMm);
    // Goes through whole millimetres: 1280 pixels at 254 dpi are 128 mm, so 10 pixels per mm and
    // 0.0001 m per pixel.
    m_metresPerPixel = pixelsPerMm > 0 ? 1 / (1000.0 * pixelsPerMm) : 0;
    m_verticalDpi = dpi.y;
    m_pixelsPerMm = static_cast<float>(dpi.y / kMmPerInch);

    // The coarser direction decides. 280 dpi give 20 tenths: things are drawn at 2.0, but fonts
    // and images at 1.8.
    const int32_t tenths = std::max(z48Round<int32_t>(std::min(dpi.x, dpi.y) * 10.0 / kNormalDpi), 10);
    m_scale = static_cast<float>(tenths) / 10;
    m_fontScale = static_cast<float>(GetFontScaleInTenths(tenths)) / 10;

    Z48_LOG(Info, "Display data :");
    Z48_LOG(Info, "Display H, V size ( mm ): %d, %d", widthMm, heightMm);
    Z48_LOG(Info, "Display H, V res ( pixels ): %d, %d", pixels.width, pixels.height);
    Z48_LOG(Info, "Display H, V DPI : %d, %d", dpi.x, dpi.y);
    Z48_LOG(Info, "H, V scale factor : %f, %f", double{m_scale}, double{m_scale});
    Z48_LOG(Info, "Font & images scale factor : %f", double{m_fontScale});
    // Comes last, when the new scales can already be read.
    m_scene.OnScreenAdjusted(TSymbolMetrics());
}

int32_t CRenderer::GetScreenColorDepth() const {
    using EEncoding = z48Api::IRenderContext::EEncoding;
    const z48Api::IOpenGLContext* context = GetContext();
    if (!context) return 0;
    const EEncoding encoding = context->Encoding();
    // Encodings other than these two count as 32 bits.
    return encoding == EEncoding::Rgb24 ? 24 : encoding == EEncoding::Rgb16 ? 16 : 32;
}

bool CRenderer::MakeCurrent() {
    z48Api::IOpenGLContext* context = GetContext();
    if (!context) {
        Z48_LOG(Error, "No OpenGL Context");
        return false;
    }
    if (context->MakeCurrent()) return true;
    Z48_LOG(Error, "Can't MakeCurrent");
    return false;
}

void CRenderer::ResetContext() {
    const bool isCurrent = MakeCurrent();
    if (!isCurrent) Z48_LOG(Error, "ResetContext failed because MakeCurrent failed! ");
    // A frame that was broken off may have left them collecting.
    for (COpenGLBuffer& buffer : m_buffers) buffer.Discard();
    UseSecondBuffer(false);
    m_textures.NotifyContextReset();
    m_view.backBufferCopy.Release(*this, false);
    m_textures.ReleaseAll();
    // Without a current context the device can't be asked to delete anything, so the waiting
    // deletions are dropped and the set-up is left out.
    if (!isCurrent) {
        m_textures.DiscardPendingDeletes();
        return;
    }
    m_textures.ProcessPendingDeletes();
    SetDefaultEnvironment();
    // Makes the next ApplyMatrices send them again.
    m_matricesChanged = true;
}

void CRenderer::FreeTexture(uint32_t& id) {
    if (id != kNoDeviceObject) m_textures.DeleteTexture(id);
    id = kNoDeviceObject;
}

// The caller's id is overwritten, so a second call does nothing; copies of the id kept elsewhere
// are not.
void CRenderer::DeleteVertexBuffer(uint32_t& id) {
    if (id != kNoDeviceObject) m_textures.DeleteVBO(id);
    id = kNoDeviceObject;
}
