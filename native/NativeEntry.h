// How natives begin. Whatever has the argument "function" is called by the native itself, and takes its name for the
// log.
#pragma once

#include <string_view>

#include "native/JNIEngine.h"
#include "native/Log.h"
#include "native/Map/MapRenderManager.h"
#include "native/Native.h"

inline const char* GetJavaName(const char* function) {
    return function + std::string_view("jni_").size();
}

// The usual first line of a native. Null without an engine.
inline JNIEngine* EnterEngine(const char* function = __builtin_FUNCTION()) {
    BRIDGE_LOG("#####%s() is called", GetJavaName(function));
    return GetEngine();
}

// Null without an engine.
inline MapRenderManager* FindView() {
    return GetEngine() ? &GetEngine()->GetMapRenderManager() : nullptr;
}

// Null without a surface, too.
inline MapRenderManager* FindAttachedView(const char* function = __builtin_FUNCTION()) {
    MapRenderManager* view = FindView();
    if (!view || view->IsAttachedSurface()) return view;
    BRIDGE_LOG("%s() no rendering surface", GetJavaName(function));
    return nullptr;
}

// The same two, after the usual first line.
inline MapRenderManager* EnterView(const char* function = __builtin_FUNCTION()) {
    EnterEngine(function);
    return FindView();
}

inline MapRenderManager* EnterAttached(const char* function = __builtin_FUNCTION()) {
    EnterEngine(function);
    return FindAttachedView(function);
}
