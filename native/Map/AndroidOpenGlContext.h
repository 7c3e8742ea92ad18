// The GL surface as the engine sees it. The surface, its context and the swap of its buffers are Java's.
#pragma once

#include "Engine/Api/RenderContext.h"
#include "native/Jni/JavaObjects.h"

class AndroidOpenGlContext final : public z48Api::IOpenGLContext {
public:
    // The class with the static methods must outlive the context.
    explicit AndroidOpenGlContext(const JavaClass& java) : m_java(java) {}

    void SetSize(int32_t width, int32_t height) { m_viewport = {0, 0, width, height}; }

    EEncoding Encoding() const override { return EEncoding::Rgb16; }
    z48Api::TRect Viewport() const override { return m_viewport; }
    bool Initialize(IOpenGLContext*) override { return m_java.Call<bool>(m_initialize); }
    bool IsInitialized() const override { return m_java.Call<bool>(m_isInitialized); }
    bool IsSharing() const override { return m_java.Call<bool>(m_isSharing); }
    bool MakeCurrent() override { return m_java.Call<bool>(m_makeCurrent); }
    bool DoneCurrent() override { return m_java.Call<bool>(m_doneCurrent); }

private:
    const JavaClass& m_java;
    const jmethodID m_initialize = m_java.FindMethod("EglInitialize", "()Z");
    const jmethodID m_isInitialized = m_java.FindMethod("EglIsInitialize", "()Z");
    const jmethodID m_isSharing = m_java.FindMethod("EglIsSharing", "()Z");
    const jmethodID m_makeCurrent = m_java.FindMethod("EglMakeCurrent", "()Z");
    const jmethodID m_doneCurrent = m_java.FindMethod("EglDoneCurrent", "()Z");
    z48Api::TRect m_viewport;
};
