// A drawing surface without a screen: the machine's own OpenGL ES 1.1 draws into memory, and tests look at the pixels.
#pragma once

#include <cstdint>
#include <functional>
#include <string>
#include <vector>

#include "Engine/Api/RenderContext.h"

class GlSurface : public z48Api::IOpenGLContext {
public:
    explicit GlSurface(int32_t width = 320, int32_t height = 240, EEncoding encoding = EEncoding::Rgba32);
    ~GlSurface() override;
    GlSurface(const GlSurface&) = delete;
    GlSurface& operator=(const GlSurface&) = delete;

    EEncoding Encoding() const override { return m_encoding; }
    z48Api::TRect Viewport() const override { return {0, 0, m_width, m_height}; }
    bool Initialize(z48Api::IOpenGLContext* shared) override;
    bool IsInitialized() const override { return m_context != nullptr; }
    bool IsSharing() const override { return m_isSharing; }
    bool MakeCurrent() override;
    bool DoneCurrent() override;
    bool HasBuffer(EBuffer buffer) const override { return selectBuffer && buffer == EBuffer::Draw; }
    bool SelectBuffer(EBuffer buffer) override { return selectBuffer(buffer), true; }

    // The phone takes the context away, with every texture and buffer. Initialize makes another one.
    void Lose();
    // The context stays, the pixels go.
    void Resize(int32_t width, int32_t height);

    // What has been drawn: rows from top to bottom, red in the lowest byte.
    std::vector<uint32_t> Read() const;
    uint32_t GetPixel(int32_t x, int32_t y) const;
    // To be looked at.
    void SavePng(const std::string& path) const;

    bool refuses = false;                       // to be made current
    std::function<void(EBuffer)> selectBuffer;  // only of a context that reads from another buffer

private:
    void CreateSurface();

    int32_t m_width;
    int32_t m_height;
    const EEncoding m_encoding;
    void* m_surface = nullptr;
    void* m_context = nullptr;
    bool m_isSharing = false;
};
