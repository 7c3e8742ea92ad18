// What the engine draws into. The host owns these surfaces and the engine uses them on its thread.
#pragma once

#include <cstdint>

#include "Engine/Api/Types.h"

namespace z48Api {

class IRenderContext {
public:
    // Bits of a pixel.
    enum class EEncoding : int32_t { Rgb24 = 0, Rgb16 = 1, Rgba32 = 2 };

    virtual ~IRenderContext() = default;
    virtual EEncoding Encoding() const = 0;
    virtual TRect Viewport() const = 0;
};

class IOpenGLContext : public IRenderContext {
public:
    // Shares its textures with the other context, unless that is null.
    virtual bool Initialize(IOpenGLContext* shared) = 0;
    virtual bool IsInitialized() const = 0;
    virtual bool IsSharing() const = 0;
    virtual bool MakeCurrent() = 0;
    virtual bool DoneCurrent() = 0;

    // Some contexts draw into one buffer and read pixels from another. Such a one is switched while pixels are copied.
    enum class EBuffer : int32_t { Read = 0, Draw = 1 };
    virtual bool HasBuffer(EBuffer) const { return false; }
    virtual bool SelectBuffer(EBuffer) { return false; }
};

class IBitmap : public IRenderContext {
public:
    // The pixels, rows from top to bottom, to be used until End; null when there are none.
    virtual uint8_t* Begin() = 0;
    virtual void End() = 0;
    virtual TScreenSize Size() const = 0;
    // Each row takes a multiple of that many bytes.
    virtual int32_t GetAlignment() const = 0;
};

}  // namespace z48Api
