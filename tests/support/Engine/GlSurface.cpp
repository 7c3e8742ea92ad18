#include "tests/support/Engine/GlSurface.h"

#include <EGL/egl.h>
#include <EGL/eglext.h>
#include <GLES/gl.h>
#include <gtest/gtest.h>
#include <png.h>

#include <algorithm>
#include <cstdlib>

namespace {

// It stays open until the process ends.
EGLDisplay GetDisplay() {
    static const EGLDisplay display = [] {
        setenv("MESA_SHADER_CACHE_DISABLE", "true", 1);
        const auto getDisplay =
            reinterpret_cast<PFNEGLGETPLATFORMDISPLAYEXTPROC>(eglGetProcAddress("eglGetPlatformDisplayEXT"));
        const EGLDisplay opened = getDisplay(EGL_PLATFORM_SURFACELESS_MESA, EGL_DEFAULT_DISPLAY, nullptr);
        EXPECT_TRUE(eglInitialize(opened, nullptr, nullptr));
        return opened;
    }();
    return display;
}

// With exactly these bits: EGL itself prefers the largest.
EGLConfig FindConfig(z48Api::IRenderContext::EEncoding encoding) {
    using EEncoding = z48Api::IRenderContext::EEncoding;
    const EGLint red = encoding == EEncoding::Rgb16 ? 5 : 8, alpha = encoding == EEncoding::Rgba32 ? 8 : 0;
    const EGLint wanted[] = {EGL_SURFACE_TYPE,
                             EGL_PBUFFER_BIT,  //
                             EGL_RENDERABLE_TYPE,
                             EGL_OPENGL_ES_BIT,  //
                             EGL_DEPTH_SIZE,
                             24,  //
                             EGL_STENCIL_SIZE,
                             8,  //
                             EGL_SAMPLES,
                             0,  //
                             EGL_NONE};
    EGLConfig configs[64];
    EGLint count = 0;
    eglChooseConfig(GetDisplay(), wanted, configs, std::size(configs), &count);
    const auto get = [](EGLConfig config, EGLint attribute) {
        EGLint value = 0;
        eglGetConfigAttrib(GetDisplay(), config, attribute, &value);
        return value;
    };
    const auto found = std::find_if(configs, configs + count, [&](EGLConfig config) {
        return get(config, EGL_RED_SIZE) == red && get(config, EGL_ALPHA_SIZE) == alpha;
    });
    EXPECT_NE(found, configs + count) << "no such drawing surface";
    return found != configs + count ? *found : nullptr;
}

}  // namespace

GlSurface::GlSurface(int32_t width, int32_t height, EEncoding encoding)
    : m_width(width), m_height(height), m_encoding(encoding) {}

GlSurface::~GlSurface() {
    Lose();
}

bool GlSurface::Initialize(z48Api::IOpenGLContext* shared) {
    if (m_context) return true;
    m_isSharing = shared != nullptr;
    eglBindAPI(EGL_OPENGL_ES_API);
    CreateSurface();
    m_context = eglCreateContext(GetDisplay(), FindConfig(m_encoding),
                                 shared ? static_cast<GlSurface*>(shared)->m_context : EGL_NO_CONTEXT, nullptr);
    return m_context && MakeCurrent();
}

void GlSurface::CreateSurface() {
    const EGLint size[] = {EGL_WIDTH, m_width, EGL_HEIGHT, m_height, EGL_NONE};
    m_surface = eglCreatePbufferSurface(GetDisplay(), FindConfig(m_encoding), size);
}

void GlSurface::Resize(int32_t width, int32_t height) {
    m_width = width;
    m_height = height;
    if (!m_context) return;
    eglMakeCurrent(GetDisplay(), EGL_NO_SURFACE, EGL_NO_SURFACE, EGL_NO_CONTEXT);
    eglDestroySurface(GetDisplay(), m_surface);
    CreateSurface();
}

bool GlSurface::MakeCurrent() {
    return m_context && !refuses && eglMakeCurrent(GetDisplay(), m_surface, m_surface, m_context);
}

// A call that OpenGL refused is a fault of the engine.
bool GlSurface::DoneCurrent() {
    EXPECT_EQ(glGetError(), static_cast<GLenum>(GL_NO_ERROR));
    return eglMakeCurrent(GetDisplay(), EGL_NO_SURFACE, EGL_NO_SURFACE, EGL_NO_CONTEXT);
}

void GlSurface::Lose() {
    if (!m_context) return;
    eglMakeCurrent(GetDisplay(), EGL_NO_SURFACE, EGL_NO_SURFACE, EGL_NO_CONTEXT);
    eglDestroyContext(GetDisplay(), m_context);
    eglDestroySurface(GetDisplay(), m_surface);
    m_context = m_surface = nullptr;
}

std::vector<uint32_t> GlSurface::Read() const {
    std::vector<uint32_t> pixels(static_cast<size_t>(m_width) * m_height);
    const EGLContext previous = eglGetCurrentContext();
    const EGLSurface previousSurface = eglGetCurrentSurface(EGL_DRAW);
    eglMakeCurrent(GetDisplay(), m_surface, m_surface, m_context);
    glReadPixels(0, 0, m_width, m_height, GL_RGBA, GL_UNSIGNED_BYTE, pixels.data());
    eglMakeCurrent(GetDisplay(), previousSurface, previousSurface, previous);
    for (int32_t top = 0, bottom = m_height - 1; top < bottom; ++top, --bottom) {
        std::swap_ranges(pixels.begin() + top * m_width, pixels.begin() + (top + 1) * m_width,
                         pixels.begin() + bottom * m_width);
    }
    return pixels;
}

uint32_t GlSurface::GetPixel(int32_t x, int32_t y) const {
    return Read().at(static_cast<size_t>(y) * m_width + x);
}

void GlSurface::SavePng(const std::string& path) const {
    png_image image{};
    image.version = PNG_IMAGE_VERSION;
    image.width = static_cast<png_uint_32>(m_width);
    image.height = static_cast<png_uint_32>(m_height);
    image.format = PNG_FORMAT_RGBA;
    // A screen shows no alpha, and blending leaves any.
    std::vector<uint32_t> pixels = Read();
    for (uint32_t& pixel : pixels) pixel |= 0xFF000000;
    EXPECT_TRUE(png_image_write_to_file(&image, path.c_str(), 0, pixels.data(), 0, nullptr));
}
