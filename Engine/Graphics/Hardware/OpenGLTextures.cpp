// How do pictures get to OpenGL and back?
#define GL_GLEXT_PROTOTYPES
#include <GLES/gl.h>
#include <GLES/glext.h>

#include <cstdlib>
#include <utility>

#include "Engine/Api/RenderContext.h"
#include "Engine/Graphics/Hardware/OpenGLErrors.h"
#include "Engine/Graphics/Hardware/OpenGLRenderer.h"
#include "Platform/Core/Log.h"
#include "Platform/Core/ScopeExit.h"
#include "Platform/Core/System.h"

namespace {

// One row says how a format of the engine is passed to OpenGL. For plain pixels internal and
// channels are equal, as OpenGL ES 1.1 demands.
struct TPixelFormat {
    TColorFormat format;
    GLenum internal;  // of the texture
    GLenum channels;  // of pixels in memory; 0 for compressed ones, which go as they are
    GLenum type;
};

constexpr TPixelFormat kFormats[] = {
    {TColorFormat::Alpha8, GL_ALPHA, GL_ALPHA, GL_UNSIGNED_BYTE},
    {TColorFormat::Alpha16, GL_ALPHA, GL_ALPHA, GL_UNSIGNED_SHORT},
    {TColorFormat::Rgb565, GL_RGB, GL_RGB, GL_UNSIGNED_SHORT_5_6_5},
    {TColorFormat::Rgb, GL_RGB, GL_RGB, GL_UNSIGNED_BYTE},
    {TColorFormat::Rgba4444, GL_RGBA, GL_RGBA, GL_UNSIGNED_SHORT_4_4_4_4},
    {TColorFormat::Rgba5551, GL_RGBA, GL_RGBA, GL_UNSIGNED_SHORT_5_5_5_1},
    {TColorFormat::Rgba, GL_RGBA, GL_RGBA, GL_UNSIGNED_BYTE},
    {TColorFormat::Etc1, GL_ETC1_RGB8_OES, 0, 0},
    {TColorFormat::Palette8Rgb565, GL_PALETTE8_R5_G6_B5_OES, 0, 0},
    {TColorFormat::Palette8Rgb, GL_PALETTE8_RGB8_OES, 0, 0},
    {TColorFormat::Palette8Rgba4444, GL_PALETTE8_RGBA4_OES, 0, 0},
    {TColorFormat::Palette8Rgba5551, GL_PALETTE8_RGB5_A1_OES, 0, 0},
    {TColorFormat::Palette8Rgba, GL_PALETTE8_RGBA8_OES, 0, 0},
    {TColorFormat::Pvrtc2Rgb, GL_COMPRESSED_RGB_PVRTC_2BPPV1_IMG, 0, 0},
    {TColorFormat::Pvrtc4Rgb, GL_COMPRESSED_RGB_PVRTC_4BPPV1_IMG, 0, 0},
    {TColorFormat::Pvrtc2Rgba, GL_COMPRESSED_RGBA_PVRTC_2BPPV1_IMG, 0, 0},
    {TColorFormat::Pvrtc4Rgba, GL_COMPRESSED_RGBA_PVRTC_4BPPV1_IMG, 0, 0},
};

// Null for a format that the table lacks. The pointer leads into the table and stays good.
const TPixelFormat* FindFormat(TColorFormat format) {
    for (const TPixelFormat& entry : kFormats) {
        if (entry.format == format) return &entry;
    }
    return nullptr;
}

GLenum FilterOf(ETextureFilter filter) {
    // Anything but Nearest is linear. Filters with mipmaps are left out, since LoadTexture fills
    // only level 0.
    return filter == ETextureFilter::Nearest ? GL_NEAREST : GL_LINEAR;
}

// While the answer lives, pixels come from the buffer that the context has for that.
[[nodiscard]] auto SwitchToReadBuffer(z48Api::IOpenGLContext* context) {
    using EBuffer = z48Api::IOpenGLContext::EBuffer;
    // A null context from here on makes both the switch and the way back do nothing. It has to be
    // settled before the lambda copies the pointer.
    if (context && !context->HasBuffer(EBuffer::Draw)) context = nullptr;
    if (context) context->SelectBuffer(EBuffer::Read);
    // Switches back when the caller's variable dies, on every return; without a variable that
    // would be at once.
    return z48PScopeExit([context] {
        if (context) context->SelectBuffer(EBuffer::Draw);
    });
}

}  // namespace

uint32_t COpenGLRenderer::LoadTexture(const TTextureParam& param, const void* pixels, uint32_t compressedSize) {
    const TPixelFormat* format = FindFormat(param.format);
    const bool compressed = compressedSize != 0;
    // The size has to fit the format. Rgba with size 0 goes on; Rgba with a size or Etc1 without
    // one is refused before the device is asked.
    if (!format || compressed == (format->channels != 0)) return kNoDeviceObject;

    GLuint name = 0;
    DropErrors();
    glGenTextures(1, &name);
    // A texture that loads stays bound afterwards. The two settings below go to whatever is bound,
    // so they have to follow this.
    glBindTexture(GL_TEXTURE_2D, name);
    // OpenGL's own filter for reduced pictures wants mipmaps; with level 0 alone the texture would
    // be incomplete.
    SetTextureFilter(param.magFilter, param.minFilter);
    SetTextureWrap(param.repeatS, param.repeatT);
    if (compressed) {
        glCompressedTexImage2D(GL_TEXTURE_2D, 0, format->internal, param.width, param.height, 0, compressedSize,
                               pixels);
    } else {
        glTexImage2D(GL_TEXTURE_2D, 0, static_cast<GLint>(format->internal), param.width, param.height, 0,
                     format->channels, format->type, pixels);
    }
    // One question is enough: OpenGL keeps an error until asked, and DropErrors has removed the
    // older ones.
    const GLenum error = glGetError();
    const bool isRefused = name == 0 || error != GL_NO_ERROR;
    // Frames ask again for what they lack.
    if (!std::exchange(m_refusesTextures, isRefused) && isRefused) {
        // Reached on the first refusal after a success: refused, refused, loaded, refused writes
        // two lines, for the first and the last.
        Z48_LOG(Error, "The device refuses a texture of %d x %d with error %x", param.width, param.height, error);
    }
    if (!isRefused) return name;
    glDeleteTextures(1, &name);
    return kNoDeviceObject;
}

void COpenGLRenderer::SetActiveTexture(uint32_t name) {
    glBindTexture(GL_TEXTURE_2D, name);
    ++m_counts.textureBinds;
}

void COpenGLRenderer::DeleteTexture(uint32_t name) {
    glDeleteTextures(1, &name);
}

void COpenGLRenderer::SetTextureWrap(bool repeatS, bool repeatT) {
    // Constants go through the fixed-point call as they are, without the scaling by 65536 that
    // numbers need.
    glTexParameterx(GL_TEXTURE_2D, GL_TEXTURE_WRAP_S, repeatS ? GL_REPEAT : GL_CLAMP_TO_EDGE);
    glTexParameterx(GL_TEXTURE_2D, GL_TEXTURE_WRAP_T, repeatT ? GL_REPEAT : GL_CLAMP_TO_EDGE);
}

void COpenGLRenderer::SetTextureFilter(ETextureFilter magnified, ETextureFilter minified) {
    glTexParameterx(GL_TEXTURE_2D, GL_TEXTURE_MAG_FILTER, static_cast<GLfixed>(FilterOf(magnified)));
    glTexParameterx(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, static_cast<GLfixed>(FilterOf(minified)));
}

bool COpenGLRenderer::UpdateTexture(const recti& part, TColorFormat colorFormat, const void* pixels) {
    const TPixelFormat* format = FindFormat(colorFormat);
    // Compressed pictures cannot be replaced in part here.
    if (!format || format->channels == 0) return false;
    // Rows have to lie close together in the pixels, as SetDefaultEnvironment has set the
    // alignment to 1.
    glTexSubImage2D(GL_TEXTURE_2D, 0, part.minX, part.minY, part.GetWidth(), part.GetHeight(), format->channels,
                    format->type, pixels);
    return true;
}

void COpenGLRenderer::CopyToTexture(int32_t offsetX, int32_t offsetY, int32_t x, int32_t y, int32_t width,
                                    int32_t height) {
    const auto scope = SwitchToReadBuffer(GetContext());
    glCopyTexSubImage2D(GL_TEXTURE_2D, 0, offsetX, offsetY, x, y, width, height);
}

// OpenGL counts rows from below. Whatever the surface holds, every driver gives this format, and need not give another.
z48Api::EApiResult COpenGLRenderer::ReadPixels(const recti& rect, z48POffscreen& picture) const {
    if (!picture.Create(rect.GetWidth(), rect.GetHeight(), z48POffscreen::clrDepthRGBA, z48POffscreen::clrTypeRGB, 1)) {
        return z48Api::KOutOfMemory;
    }
    const z48Api::TRect viewport = GetDeviceViewport();
    const auto scope = SwitchToReadBuffer(GetContext());
    DropErrors();
    // With a viewport at y 0 and a height of 480, a rect from row 10 to 110 starts at 480 - 110 =
    // 370 from below.
    glReadPixels(viewport.x + rect.minX, viewport.y + viewport.height - rect.maxY, rect.GetWidth(), rect.GetHeight(),
                 GL_RGBA, GL_UNSIGNED_BYTE, picture.GetBits());
    if (glGetError() != GL_NO_ERROR) return z48Api::KFailed;
    // The first row read is the lowest, so the picture is turned over before it is handed on.
    return picture.FlipVertical() ? z48Api::KNoError : z48Api::KOutOfMemory;
}

z48Api::EApiResult COpenGLRenderer::SaveScreenshot(z48PWTextRef file, const recti& rect) {
    constexpr int32_t kQuality = 80;
    z48POffscreen picture;
    // Only a failure ends here, as KNoError counts as false.
    if (const z48Api::EApiResult code = ReadPixels(rect, picture)) return code;
    if (picture.SaveJPEG(file, kQuality)) return z48Api::KNoError;
    z48PSystem& system = *z48Platform::GetSystem();
    // Read before the flag is cleared, because it decides between the two errors.
    const bool isFull = system.IsStorageFull();
    system.SetStorageFull(false);  // the caller is told
    return isFull ? z48Api::KStorageFull : z48Api::KIoError;
}
