// The natives of the host's class EglSurface: on a phone, Java has EGL by itself.
#include <GLES/gl.h>
#include <jni.h>

#include <cstdint>
#include <vector>

#include "host/egl/Surfaceless.h"

#define EGL_SURFACE_NATIVE(result, name) extern "C" JNIEXPORT result JNICALL Java_com_kvo_velmor_host_EglSurface_##name

namespace {

EGLConfig GetConfig() {
    return FindSurfacelessConfig(8, 0);
}

void* ToHandle(jlong number) {
    return reinterpret_cast<void*>(number);
}

}  // namespace

EGL_SURFACE_NATIVE(jlong, createContext)(JNIEnv*, jclass) {
    eglBindAPI(EGL_OPENGL_ES_API);
    return reinterpret_cast<jlong>(eglCreateContext(GetSurfacelessDisplay(), GetConfig(), EGL_NO_CONTEXT, nullptr));
}

EGL_SURFACE_NATIVE(jlong, createSurface)(JNIEnv*, jclass, jint width, jint height) {
    const EGLint size[] = {EGL_WIDTH, width, EGL_HEIGHT, height, EGL_NONE};
    return reinterpret_cast<jlong>(eglCreatePbufferSurface(GetSurfacelessDisplay(), GetConfig(), size));
}

EGL_SURFACE_NATIVE(void, destroy)(JNIEnv*, jclass, jlong context, jlong surface) {
    const EGLDisplay display = GetSurfacelessDisplay();
    eglMakeCurrent(display, EGL_NO_SURFACE, EGL_NO_SURFACE, EGL_NO_CONTEXT);
    if (context) eglDestroyContext(display, ToHandle(context));
    if (surface) eglDestroySurface(display, ToHandle(surface));
}

EGL_SURFACE_NATIVE(jboolean, makeCurrent)(JNIEnv*, jclass, jlong context, jlong surface) {
    return eglMakeCurrent(GetSurfacelessDisplay(), ToHandle(surface), ToHandle(surface), ToHandle(context)) == EGL_TRUE;
}

EGL_SURFACE_NATIVE(jboolean, isCurrent)(JNIEnv*, jclass, jlong context) {
    return eglGetCurrentContext() == ToHandle(context);
}

EGL_SURFACE_NATIVE(jboolean, hasError)(JNIEnv*, jclass) {
    return glGetError() != GL_NO_ERROR;
}

EGL_SURFACE_NATIVE(void, readPixels)(JNIEnv* env, jclass, jint width, jint height, jintArray pixels) {
    std::vector<jint> colours(static_cast<size_t>(width) * static_cast<size_t>(height));
    glReadPixels(0, 0, width, height, GL_RGBA, GL_UNSIGNED_BYTE, colours.data());
    for (jint& colour : colours) colour = (colour & 0xFF) << 16 | (colour & 0xFF00) | (colour >> 16 & 0xFF);
    // GL counts its rows from the bottom.
    for (jint y = 0; y < height && !env->ExceptionCheck(); ++y) {
        env->SetIntArrayRegion(pixels, y * width, width, &colours[static_cast<size_t>((height - 1 - y) * width)]);
    }
}
