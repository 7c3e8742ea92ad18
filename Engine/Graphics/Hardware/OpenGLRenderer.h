// The renderer's device: OpenGL ES 1.1 with its fixed functions. Nobody else calls the library.
#pragma once

#include "Engine/Graphics/Renderer.h"

// Fills in the steps that CRenderer leaves to a device. What is known of the context's colour and
// pen is kept here, so that equal values are not sent again; code that changes either of them in
// another way has to mark it unknown. The methods count on the OpenGL context being current.
class COpenGLRenderer final : public CRenderer {
public:
    using CRenderer::CRenderer;

    bool IsExtensionSupported(EDeviceExtension extension) const override;
    void SetExtensionSupported(EDeviceExtension extension) override;

    // Calls come in pairs: on pushes the projection and the model-view matrix, off pops both and
    // brings back what was there.
    void Set2DProjection(bool on) override;
    void LoadIdentity() override;
    void PushMatrix() override;
    void PopMatrix() override;
    void ApplyMatrices() override;
    void SetPerspective(float verticalAngle, float aspect, float near, float far) override;
    void LoadModelViewIdentity() override;
    void Scale(const vec3& factors) override;
    void Translate(const vec3& eye) override;
    void Rotate(const z48PQuaternion<float>& rotation) override;

    void DepthMask(bool on) override;
    void ColorMask(bool red, bool green, bool blue, bool alpha) override;
    void StencilMask(uint32_t mask) override;
    void ClearStencil() override;
    void SetStencilFunc(EStencilFunc function, int32_t reference, uint32_t mask) override;
    void SetStencilOp(EStencilOp fail, EStencilOp depthFail, EStencilOp pass) override;
    void SetShadeModel(bool smooth) override;
    void SetAlphaFunc(float reference) override;
    void SetPolygonOffset(float factor, float units) override;
    void ResetPolygonOffset() override;
    void SetCullFace(ECullFace face) override;
    void EnableFog() override;
    void SetFogParams(float start, float end, TRgba color) override;
    void SetMaterial(EMaterialColor which, float r, float g, float b, float a) override;
    void SetMaterialShininess(int32_t shininess) override;
    void SetAmbientLight(float level) override;
    void SetSunLight(const vec3& direction, float ambient, float diffuse, float specular) override;
    void SetLightDirection(int32_t light, const vec3& direction) override;

    bool DrawPolygon3D(const TRenderPolygon3D& polygon, bool batch) override;
    bool DrawPolygonVBO(const TRenderPolygonVBO& polygon) override;
    void DrawPolygon(COpenGLBuffer& buffer) override;

    // This and the next three work on the texture that is bound, so SetActiveTexture or
    // LoadTexture has to come first.
    void SetTextureWrap(bool repeatS, bool repeatT) override;
    void SetTextureFilter(ETextureFilter magnified, ETextureFilter minified) override;
    bool UpdateTexture(const recti& part, TColorFormat format, const void* pixels) override;
    void CopyToTexture(int32_t offsetX, int32_t offsetY, int32_t x, int32_t y, int32_t width, int32_t height) override;

private:
    void DetectExtensions() override;
    void SetDefaultEnvironment() override;
    void BeginSurface(const z48Api::TRect& viewport, TRgba background) override;
    z48Api::EApiResult SaveScreenshot(z48PWTextRef file, const recti& rect) override;
    void HandleHWError(const char* text, int32_t code) override;
    void SwitchDeviceState(ERenderState state, bool on) override;

    uint32_t LoadTexture(const TTextureParam& param, const void* pixels, uint32_t compressedSize) override;
    void SetActiveTexture(uint32_t name) override;
    void DeleteTexture(uint32_t name) override;
    uint32_t CreateVBO(EVBOType type, const void* data, uint32_t size) override;
    void BindVBO(EVBOType type, uint32_t name) override;
    void ReleaseVBO(uint32_t name) override;

    EPrimitive ChoosePrimitive(uint32_t flags) const;
    // Gives the device colour and pen, which it keeps, and counts the call that follows.
    void PrepareDraw(EPrimitive primitive, TRgba color, int32_t vertexCount);
    // The result is the buffer's own array, shaded in place; null when memory runs out.
    TRgba* ShadeColors(COpenGLBuffer& buffer) const;
    bool UseSource(const TVertexSource& source);
    // The rows of rect count from above, and so do those of the finished picture.
    z48Api::EApiResult ReadPixels(const recti& rect, z48POffscreen& picture) const;

    // What the device was last told, unless something else has changed it since.
    template <class T>
    struct TKnown {
        // Means nothing while isKnown is false; the next Update then answers true even for an
        // equal value.
        T value{};
        bool isKnown = false;
        // True when the caller has to tell the device. The new value is stored at once, so that
        // call must follow: 5, 5, 7 gives true, false, true.
        bool Update(T newValue) {
            if (isKnown && value == newValue) return false;
            value = newValue;
            return isKnown = true;
        }
    };
    // Marked unknown after each draw with vertex colours and at each BeginSurface.
    TKnown<TRgba> m_deviceColor;
    TKnown<int32_t> m_devicePenWidth;

    // The result of the last LoadTexture that reached the device; only a change from false to true
    // is logged.
    bool m_refusesTextures = false;  // as the log has been told
    uint32_t m_extensions = 0;       // a bit for each EDeviceExtension
    uint32_t m_spaces = 0;           // whether each pushed matrix was one of screen space, the last in the lowest bit
};
