// The one way to draw: map, labels, route, icons and overlays reach the screen through this class.
//
// It keeps what a view is drawn with (colour, pen, font, matrices, viewport), turns shapes, areas, lines and texts into
// polygons and hands those to the graphics device. COpenGLRenderer is the device's half. Each part of this half has a
// source of its own: set-up in Renderer.cpp, the rest in those named after their question.
//
// Everything here belongs to the engine thread and, from BeginFrame to EndFrame, to a current graphics context.
#pragma once

#include <array>
#include <memory>
#include <span>

#include "Engine/Graphics/BackBufferCopy.h"
#include "Engine/Graphics/Hardware/OpenGLBuffer.h"
#include "Engine/Graphics/Hardware/TextureManager.h"
#include "Engine/Graphics/RenderMatrices.h"
#include "Engine/Graphics/RenderScene.h"
#include "Engine/Graphics/RenderStates.h"
#include "Engine/Graphics/RoundedBox.h"
#include "Platform/Api/ApiResult.h"

class CFontManagerHW;
class z48PFontRenderer;
namespace z48Api {
struct TFont;
}

// A 4 by 4 matrix column by column, as the device takes it.
using TDeviceMatrix = std::array<float, 16>;

// What the renderer keeps for each view of the map.
struct TRenderViewState {
    recti screen;
    z48Api::TRect viewport;  // its size does not turn with the screen
    z48Api::TScreenSize surface;
    TRenderAttributes attributes;
    TDeviceMatrix projection = {1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1};
    TDeviceMatrix modelView = projection;
    TDeviceMatrix screenProjection = projection;  // pixels of the screen, y downward
    TBackBufferCopy backBufferCopy;
};

// What the last frame has cost so far.
struct TFrameCounts {
    uint32_t drawCalls = 0;
    uint32_t vertices = 0;
    uint32_t textureBinds = 0;
};

struct TTextHalo {
    int32_t width = 0;  // pixels; 0 for none
    TRgba color = 0;
};

using TTextLines = z48std::vector<z48PWString>;

// A speech balloon on the screen.
struct TInfoBalloon {
    recti box;
    vec2i textOffset;  // of the first line from the box's corner
    TBoxTail tail;
    int32_t lineGap = 0;
    int32_t bandHeight = 0;  // of the title
    bool plain = false;      // light, without band and text
};

class CRenderer : public CRenderStates, public IRenderMatrices, protected ITextureDevice {
public:
    explicit CRenderer(IRenderScene& scene);
    ~CRenderer() override;
    CRenderer(const CRenderer&) = delete;
    CRenderer& operator=(const CRenderer&) = delete;

    // --- Set-up and context (Renderer.cpp)

    // To be called when a drawing surface has been attached, as often as that happens.
    bool InitRenderingAPI();
    bool MakeCurrent();
    // To be called when the context was lost or is about to go: everyone forgets textures and buffers.
    void ResetContext();
    // The next frame adapts to the screen's resolution again and loads the fonts anew.
    void RequestScreenAdjust() { m_adjustScreen = true; }
    // Does so where it is due. What a view shows depends on it, so it comes before the view is brought up to date.
    void FollowScreen();
    void ReleaseFonts();
    // Needs no context. When it fails the next frame tries again.
    void RestoreFonts();
    void RegisterObserver(IOpenGLStatus* observer) { m_textures.AddObserver(observer); }
    void UnregisterObserver(IOpenGLStatus* observer) { m_textures.RemoveObserver(observer); }
    using ITextureDevice::IsExtensionSupported;
    // Also when the device doesn't tell so. Holds until InitRenderingAPI asks it again.
    virtual void SetExtensionSupported(EDeviceExtension extension) = 0;

    // How much larger than on a screen of 140 dots per inch things are drawn, 1 at least. Fonts and images grow in
    // steps of their own.
    float GetScale() const { return m_scale; }
    float GetFontScale() const { return m_fontScale; }
    double GetMetresPerPixel() const { return m_metresPerPixel; }  // on the glass; 0 when not known
    int32_t GetVerticalDpi() const { return m_verticalDpi; }
    float GetPixelsPerMm() const { return m_pixelsPerMm; }
    // Bits of a pixel of the drawing surface, which textures of photographs follow.
    int32_t GetScreenColorDepth() const;
    static constexpr bool IsValidScreenDpi(int32_t horizontal, int32_t vertical) {
        return horizontal >= 86 && horizontal <= 400 && vertical >= 86 && vertical <= 400;
    }

    // --- The frame (RendererFrame.cpp)

    void BeginFrame();
    void EndFrame();
    // Draws a frame and writes a part of it as a JPEG file. The coverage is the scene's answer.
    z48Api::EApiResult MakeSnapshot(z48PWTextRef file, const recti& rect, bool coverageAtCentre = false,
                                    int32_t* coverage = nullptr);
    // Orders the corners and cuts the rectangle to the screen. False when nothing is left.
    bool ClipToScreen(const recti& rect, recti& clipped) const;
    const TFrameCounts& GetFrameCounts() const { return m_counts; }
    void SetAntialiasing(bool on) { m_antialias = on; }  // from the next frame on
    bool IsAntialiasing() const { return m_antialias; }

    // --- The view (RendererView.cpp)

    void SetViewport(int32_t x, int32_t y, const z48Api::TScreenSize& surface, const z48Api::TScreenSize& view);
    // Fresh values for a view of that size.
    void InitViewState(TRenderViewState& state, int32_t x, int32_t y, const z48Api::TScreenSize& surface,
                       const z48Api::TScreenSize& view) const;
    void LoadViewState(const TRenderViewState& state);
    void SaveViewState(TRenderViewState& state) const { state = m_view; }
    const recti& GetScreenRect() const { return m_view.screen; }
    void SetScreenRect(const recti& rect) { m_view.screen = rect; }
    // From (0, 0) to the size of the view or of the whole surface.
    recti GetViewportRect(bool surface = false) const;
    void ResetViewOffset();
    IRenderScene& GetSceneMgr() const { return m_scene; }

    void SetMatrices(const z48PMatrix4<float>& projection, const z48PMatrix4<float>& view) override;
    // Between these, places are pixels of the screen with y growing downward.
    virtual void Set2DProjection(bool on) = 0;
    // In screen space vertices go to the device as they are, otherwise they are places on the map.
    void SetScreenSpace(bool on) { m_screenSpace = on; }
    virtual void LoadIdentity() = 0;
    // The matrix changes in screen space until it is popped.
    virtual void PushMatrix() = 0;
    virtual void PopMatrix() = 0;
    // Makes the device use the view's matrices, if they have changed.
    virtual void ApplyMatrices() = 0;

    vec2i WorldToScreen(const vec2i& place, bool exact = false) const;
    void ProjectPoints(const vec2i* places, vec2i* pixels, int32_t count, bool exact = false) const;
    // The angle of a direction on the screen, counter-clockwise in radians.
    static double DirectionAngle(double x, double y);

    // --- Colour, pen and the device's ways of drawing (OpenGLRenderer.cpp)

    void SetColor(TRgba color) { m_view.attributes.color = color; }
    TRgba GetColor() const { return m_view.attributes.color; }
    void SetPenWidth(int32_t pixels) { m_view.attributes.penWidth = pixels; }
    int32_t GetPenWidth() const { return m_view.attributes.penWidth; }
    // Outlines in place of filled polygons.
    void SetFillMode(bool fill) { m_outline = !fill; }
    void SetBlending(bool on) { on ? EnableState(RS_BLEND) : DisableState(RS_BLEND); }

    virtual void DepthMask(bool on) = 0;
    virtual void ColorMask(bool red, bool green, bool blue, bool alpha) = 0;
    virtual void StencilMask(uint32_t mask) = 0;
    virtual void ClearStencil() = 0;
    virtual void SetStencilFunc(EStencilFunc function, int32_t reference, uint32_t mask) = 0;
    virtual void SetStencilOp(EStencilOp fail, EStencilOp depthFail, EStencilOp pass) = 0;
    virtual void SetShadeModel(bool smooth) = 0;
    virtual void SetAlphaFunc(float reference) = 0;  // only larger alphas pass
    virtual void SetPolygonOffset(float factor, float units) = 0;
    virtual void ResetPolygonOffset() = 0;
    virtual void SetCullFace(ECullFace face) = 0;

    virtual void EnableFog() = 0;
    void DisableFog() { DisableState(RS_FOG); }
    virtual void SetFogParams(float start, float end, TRgba color) = 0;
    virtual void SetMaterial(EMaterialColor which, float r, float g, float b, float a) = 0;
    virtual void SetMaterialShininess(int32_t shininess) = 0;
    virtual void SetAmbientLight(float level) = 0;
    virtual void SetSunLight(const vec3& direction, float ambient, float diffuse, float specular) = 0;
    virtual void SetLightDirection(int32_t light, const vec3& direction) = 0;

    // --- Polygons (OpenGLGeometry.cpp, RendererVertices.cpp)

    // Draws at once or, with `batch`, together with what the present buffer collects. False when the vertices are of
    // the wrong kind for the present space.
    virtual bool DrawPolygon3D(const TRenderPolygon3D& polygon, bool batch) = 0;
    // From device buffers, without a batch.
    virtual bool DrawPolygonVBO(const TRenderPolygonVBO& polygon) = 0;
    // Called by a buffer to draw what it has collected.
    virtual void DrawPolygon(COpenGLBuffer& buffer) = 0;

    // The buffer that collects batched polygons is one of two, so that icons can be collected beside texts.
    COpenGLBuffer& GetBuffer() { return *m_buffer; }
    COpenGLBuffer& GetFirstBuffer() { return m_buffers[0]; }
    COpenGLBuffer& GetSecondBuffer() { return m_buffers[1]; }
    void UseSecondBuffer(bool second) { m_buffer = &m_buffers[second]; }
    // Lets any other buffer collect this polygon.
    bool DrawInBuffer(COpenGLBuffer& buffer, const TRenderPolygon3D& polygon);

    // --- Textures and buffers of the device

    uint32_t CreateTexture(const TTextureParam& param, const void* pixels, ETextureOwner owner,
                           uint32_t compressedSize = 0) {
        return m_textures.LoadTexture(param, pixels, owner, compressedSize);
    }
    uint32_t CreateTextureFromOffscreen(const z48POffscreen& bitmap, ETextureOwner owner,
                                        const TTextureParam& param = {}) {
        return m_textures.LoadTextureFromOffscreen(bitmap, param, owner);
    }
    uint32_t CreateTextureFromFile(z48PWTextRef name, ETextureFile kind, z48POffscreen::PColorDepth depth,
                                   ETextureOwner owner, const TTextureParam& param = {}) {
        return m_textures.LoadTextureFromFile(name, kind, depth, param, owner);
    }
    uint32_t CreateTextureFromStream(z48PStream& stream, ETextureFile kind, z48POffscreen::PColorDepth depth,
                                     ETextureOwner owner, const TTextureParam& param = {}) {
        return m_textures.LoadTextureFromStream(stream, kind, depth, param, owner);
    }
    void UseTexture(uint32_t id) { m_textures.SetActiveTexture(id); }
    // The id becomes kNoDeviceObject. One that is so already is fine.
    void FreeTexture(uint32_t& id);

    uint32_t CreateVertexBuffer(EVBOType type, const void* data, uint32_t size, ETextureOwner owner) {
        return m_textures.LoadVBO(type, data, size, owner);
    }
    void BindVertexBuffer(uint32_t id) { m_textures.SetActiveVertexBuffer(id); }
    void BindIndexBuffer(uint32_t id) { m_textures.SetActiveIndexBuffer(id); }
    void UnbindVertexBuffer() { m_textures.UnbindVertexBuffer(); }
    void UnbindIndexBuffer() { m_textures.UnbindIndexBuffer(); }
    void DeleteVertexBuffer(uint32_t& id);

    // These concern the texture that is in use.
    virtual void SetTextureWrap(bool repeatS, bool repeatT) = 0;
    virtual void SetTextureFilter(ETextureFilter magnified, ETextureFilter minified) = 0;
    // Replaces a part of it. The rows of pixels are packed.
    virtual bool UpdateTexture(const recti& part, TColorFormat format, const void* pixels) = 0;
    // Copies what has been drawn, from (x, y) counted from the lower left corner of the surface.
    virtual void CopyToTexture(int32_t offsetX, int32_t offsetY, int32_t x, int32_t y, int32_t width,
                               int32_t height) = 0;
    // kNoDeviceObject while texturing is off.
    uint32_t GetBoundTexture() { return IsStateEnabled(RS_TEXTURE) ? m_textures.GetActiveTexture() : kNoDeviceObject; }

    // --- Areas and wide lines (RendererAreas.cpp)

    // Draws points as one primitive. An area with `tessellate` is drawn as triangles whose indices its owner keeps; an
    // empty list is filled first.
    bool DrawAreaOGL(std::span<const vec2i> points, TDrawAraType type, bool fineUnits, bool batch,
                     bool tessellate = false, z48std::vector<uint16_t>* indices = nullptr);
    // An area of the map whose triangles are known: three indices into its points for each.
    bool DrawAreaOGL(std::span<const vec2i> points, std::span<const uint16_t> triangles, bool batch);
    bool DrawWorldStrip(std::span<const vec2i> points, bool batch);
    bool Tesselate(std::span<const vec2i> points, z48std::vector<uint16_t>& indices);
    // As wide as the pen.
    bool DrawThickPolyline(std::span<const vec2i> points, bool fineUnits, bool batch);

    // --- Shapes on the screen and pictures (RendererShapes.cpp)

    void SetDrawOffset(int32_t x, int32_t y) { m_drawOffset = {x, y}; }
    void DrawLine(int32_t x, int32_t y);  // from the draw offset
    void DrawRect(const recti& rect);
    bool FillRect(const recti& rect);
    void DrawEllipse(const recti& rect);
    void FillEllipse(const recti& rect);
    void DrawSimplePolygon(const TSimplePolygon& polygon, bool batch);

    // Corners run counter-clockwise from the lower left one. Texture coordinates are two a corner; null for the whole
    // texture. On the map the corners are in 1/32 map units. A batched quad takes texture and states from its batch.
    void DrawTexturedQuad(const z48PVec2<float> (&corners)[4], uint32_t texture, const float* texCoords, bool blend,
                          bool batch);
    void DrawTexturedQuadI(const vec2i (&corners)[4], uint32_t texture, const float* texCoords, bool blend,
                           bool batch = false);
    // source is the part of the texture: left, top, right, bottom.
    void DrawTexture(const recti& rect, uint32_t texture, const std::array<float, 4>& source, bool blend, bool batch);
    void DrawTextureInRect(const recti& rect, uint32_t texture, const std::array<float, 4>& source);
    void DrawTextureRect(const recti& rect, uint32_t texture, bool blend);
    // The upper left part of the texture.
    void DrawTextureScaled(const recti& rect, uint32_t texture, double uMax, double vMax, bool batch);
    // Turned about the centre of the rectangle.
    void DrawRotatedTexture(const recti& rect, uint32_t texture, float sine, float cosine);
    void DrawRotatedTexture(const recti& rect, uint32_t texture, float radians);

    // --- Texts (RendererText.cpp). They stand at the draw offset, aligned as the attributes say.

    void SetFont(const z48Api::TFont& font);
    void SetFontName(z48PWTextRef name);
    // Grows with the screen unless it is exact.
    void SetFontSize(int32_t size, bool exact);
    void SetFontStyle(int32_t style);
    void SetTextAlign(int32_t horizontal, int32_t vertical);  // TRenderAttributes::EAlign
    void SetTextColor(TRgba color) { m_view.attributes.textColor = color; }
    void ApplyFont();
    const TRenderAttributes& GetAttributes() const { return m_view.attributes; }
    z48PFontRenderer* GetFontRenderer() const;  // null before InitRenderingAPI
    CFontManagerHW* GetFontManager() const { return m_fonts.get(); }

    int32_t GetFontAscent() const;
    int32_t GetFontDescent() const;
    int32_t GetTextHeight() const;
    // The width in pixels. fitting becomes the number of characters that fit into maxWidth, advances the width of each.
    int32_t MeasureText(z48PWTextRef text, int32_t maxWidth = 0, int32_t* fitting = nullptr,
                        int32_t* advances = nullptr) const;
    int32_t MeasureTextA(z48PATextRef text) const;

    // The direction is (cosine, sine) of the base line on the screen, y growing downward. `shaped` lets scripts whose
    // letters join or move be set properly.
    void DrawText(z48PATextRef text, const z48PVec2<float>& direction = {1, 0}, const TTextHalo& halo = {});
    void DrawRotatedText(z48PWTextRef text, const z48PVec2<float>& direction, const TTextHalo& halo, bool shaped);
    void DrawTextRotatedW(z48PWTextRef text, const z48PVec2<float>& direction, bool shaped) {
        DrawRotatedText(text, direction, {}, shaped);
    }

    // --- Balloons (RendererBalloons.cpp)

    void DrawInfoBalloon(const TInfoBalloon& balloon, const TTextLines& lines);
    void DrawBalloonText(const recti& box, const vec2i& textOffset, const TTextLines& lines, int32_t lineGap);
    // Points at a place on the screen, with up to two icons and, when it is above 0, a distance in metres.
    void DrawPointBalloon(const vec2i& point, const z48Api::IIcon* first, const z48Api::IIcon* second,
                          int32_t distance);
    // Describes what is at the target and covers none of the rectangles, if it can. Answers its box, which is
    // empty on a screen too low for it.
    recti DrawInfoToolBalloon(const vec2i& target, const z48Api::IIcon* icon, std::span<const recti> avoid,
                              const TTextLines& lines, bool checkScripts);

    // --- The copy of a still view (BackBufferCopy.cpp)

    bool SaveBackBuffer(bool all);
    void EnableBackBufferCopy(bool on);
    TBackBufferCopy& GetBackBufferCopy() { return m_view.backBufferCopy; }
    static vec2i GetPow2TextureSize(const vec2i& size);

protected:
    // What the device has to do in a frame and in the set-up.
    virtual void DetectExtensions() = 0;
    // How the device draws unless it is told otherwise. Nothing else is expected of a new context.
    virtual void SetDefaultEnvironment() = 0;
    // Clears the viewport and forgets what the device is known to do.
    virtual void BeginSurface(const z48Api::TRect& viewport, TRgba background) = 0;
    virtual z48Api::EApiResult SaveScreenshot(z48PWTextRef file, const recti& rect) = 0;
    virtual void HandleHWError(const char* text, int32_t code) = 0;

    z48Api::IOpenGLContext* GetContext() const { return m_scene.GetOpenGLContext(); }
    // The viewport as it lies on the surface, turned with the screen.
    z48Api::TRect GetDeviceViewport() const;

    // Where the polygon's vertices are as the device takes them: three floats each, relative to the camera or in
    // pixels. With `batch` they may go to the present buffer instead, and null comes back. False for a wrong kind.
    bool PrepareVertices(const TRenderPolygon3D& polygon, EPrimitive primitive, bool batch, const float*& vertices);

    IRenderScene& m_scene;
    TRenderViewState m_view;
    CTextureManager m_textures{*this};
    TFrameCounts m_counts;

    bool m_outline = false;
    bool m_screenSpace = false;
    bool m_matricesChanged = false;

private:
    struct TSnapshot {
        z48PWTextRef file;
        recti rect;
        z48Api::EApiResult result;
    };
    class TSnapshotScope;

    int32_t InitializeDefault();
    void AdjustOnScreenResolution();
    void BuildScreenProjection(int32_t width, int32_t height);
    void RotateForOrientation(TDeviceMatrix& matrix) const;
    void WriteVertices(const TRenderPolygon3D& polygon, float* vertices) const;
    float* ReserveVertexScratch(int32_t vertexCount);
    bool DrawPoints(std::span<const vec2i> points, std::span<const uint16_t> triangles, TDrawAraType type,
                    bool fineUnits, bool batch);
    template <class T>
    void DrawQuad(const z48PVec2<T> (&corners)[4], uint32_t texture, const float* texCoords, bool blend, bool batch);

    std::unique_ptr<CFontManagerHW> m_fonts;
    std::array<COpenGLBuffer, 2> m_buffers{COpenGLBuffer(*this), COpenGLBuffer(*this)};
    COpenGLBuffer* m_buffer = &m_buffers[0];
    CMemBuffer m_vertexScratch;
    z48std::vector<vec2i> m_thickLine;
    z48std::vector<vec2i> m_balloonOutline;
    TTextLines m_balloonLines;  // as they fit
    vec2i m_drawOffset;

    bool m_isAdjusted = false;    // to the screen's resolution
    bool m_adjustScreen = false;  // in the next frame
    bool m_antialias = true;
    TSnapshot* m_snapshot = nullptr;  // while one is made

    float m_scale = 1;
    float m_fontScale = 1;
    double m_metresPerPixel = 0;
    int32_t m_verticalDpi = 0;
    float m_pixelsPerMm = 0;
};
