/*
 * Draws with OpenGL ES into a surface in memory and reads the pixels back. Initialize makes the
 * surface and the context from the same configuration and makes them current; Lose destroys both,
 * after which Initialize can start again. Resize replaces the surface alone. Read fetches the
 * whole picture, and GetPixel and SavePng are built on it.
 */
#include "tests/support/Engine/GlSurface.h"

#include <GLES/gl.h>
#include <gtest/gtest.h>
#include <malloc.h>
#include <png.h>

#include <algorithm>
#include <climits>

#include "host/egl/Surfaceless.h"

namespace {

// The software driver takes megabytes for each frame. The C library keeps them for the next one: to get their pages
// from the system anew can take longer than the drawing, which would spoil every measurement.
const bool g_keepsDriverMemory = mallopt(M_MMAP_THRESHOLD, 32 << 20) && mallopt(M_TRIM_THRESHOLD, INT_MAX);

EGLConfig FindConfig(z48Api::IRenderContext::EEncoding encoding) {
    using EEncoding = z48Api::IRenderContext::EEncoding;
    // Asks for 5 bits a colour with Rgb16 and 8 otherwise, and for alpha with Rgba32 alone.
    const EGLConfig config =
        FindSurfacelessConfig(encoding == EEncoding::Rgb16 ? 5 : 8, encoding == EEncoding::Rgba32 ? 8 : 0);
    EXPECT_TRUE(config) << "no such drawing surface";
    return config;
}

}  // namespace

GlSurface::GlSurface(int32_t width, int32_t height, EEncoding encoding)
    : m_width(width), m_height(height), m_encoding(encoding) {}

GlSurface::~GlSurface() {
    Lose();
}

bool GlSurface::Initialize(z48Api::IOpenGLContext* shared) {
    // A second call keeps the context there is and does not make it current.
    if (m_context) return true;
    m_isSharing = shared != nullptr;
    eglBindAPI(EGL_OPENGL_ES_API);
    CreateSurface();
    // The shared context must be a GlSurface, as the cast does not check it. One that is not
    // initialized yet has a null context, which shares nothing.
    m_context = eglCreateContext(GetSurfacelessDisplay(), FindConfig(m_encoding),
                                 shared ? static_cast<GlSurface*>(shared)->m_context : EGL_NO_CONTEXT, nullptr);
    return m_context && MakeCurrent();
}

void GlSurface::CreateSurface() {
    const EGLint size[] = {EGL_WIDTH, m_width, EGL_HEIGHT, m_height, EGL_NONE};
    m_surface = eglCreatePbufferSurface(GetSurfacelessDisplay(), FindConfig(m_encoding), size);
}

void GlSurface::Resize(int32_t width, int32_t height) {
    m_width = width;
    m_height = height;
    // Before Initialize the new size is only noted; CreateSurface uses it later.
    if (!m_context) return;
    // EGL puts off destroying a surface while it is current, so it is let go first. Afterwards
    // nothing is current, and MakeCurrent must come before the next drawing.
    eglMakeCurrent(GetSurfacelessDisplay(), EGL_NO_SURFACE, EGL_NO_SURFACE, EGL_NO_CONTEXT);
    eglDestroySurface(GetSurfacelessDisplay(), m_surface);
    CreateSurface();
}

bool GlSurface::MakeCurrent() {
    return m_context && !refuses && eglMakeCurrent(GetSurfacelessDisplay(), m_surface, m_surface, m_context);
}

// A call that OpenGL refused is a fault of the engine.
bool GlSurface::DoneCurrent() {
    EXPECT_EQ(glGetError(), static_cast<GLenum>(GL_NO_ERROR));
    return eglMakeCurrent(GetSurfacelessDisplay(), EGL_NO_SURFACE, EGL_NO_SURFACE, EGL_NO_CONTEXT);
}

void GlSurface::Lose() {
    if (!m_context) return;
    // Context and surface are let go first, or EGL would keep them alive for as long as they are
    // current.
    eglMakeCurrent(GetSurfacelessDisplay(), EGL_NO_SURFACE, EGL_NO_SURFACE, EGL_NO_CONTEXT);
    eglDestroyContext(GetSurfacelessDisplay(), m_context);
    eglDestroySurface(GetSurfacelessDisplay(), m_surface);
    m_context = m_surface = nullptr;
}

std::vector<uint32_t> GlSurface::Read() const {
    std::vector<uint32_t> pixels(static_cast<size_t>(m_width) * m_height);
    // Reading needs this context to be current. Whatever was current before is put back, so a test
    // can read one map in the middle of work on another.
    const EGLContext previous = eglGetCurrentContext();
    const EGLSurface previousSurface = eglGetCurrentSurface(EGL_DRAW);
    eglMakeCurrent(GetSurfacelessDisplay(), m_surface, m_surface, m_context);
    glReadPixels(0, 0, m_width, m_height, GL_RGBA, GL_UNSIGNED_BYTE, pixels.data());
    eglMakeCurrent(GetSurfacelessDisplay(), previousSurface, previousSurface, previous);
    // OpenGL delivers the bottom row first, so the rows are swapped from the outside in. Of 5
    // rows, 0 and 4 change places, then 1 and 3, and row 2 stays.
    for (int32_t top = 0, bottom = m_height - 1; top < bottom; ++top, --bottom) {
        std::swap_ranges(pixels.begin() + top * m_width, pixels.begin() + (top + 1) * m_width,
                         pixels.begin() + bottom * m_width);
    }
    return pixels;
}

uint32_t GlSurface::GetPixel(int32_t x, int32_t y) const {
    // Each call fetches the whole surface; for many pixels, call Read once and index its result.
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
