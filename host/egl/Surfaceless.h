// OpenGL ES 1 without a screen: Mesa draws into memory.
#pragma once

#include <EGL/egl.h>

// It stays open until the process ends.
EGLDisplay GetSurfacelessDisplay();
// For buffers with exactly these bits, with depth and stencil; null when there is none.
EGLConfig FindSurfacelessConfig(EGLint redBits, EGLint alphaBits);
