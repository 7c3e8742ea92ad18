// The errors that OpenGL keeps until somebody asks.
#pragma once

#include <GLES/gl.h>

constexpr const char* GetErrorName(GLenum error) {
    switch (error) {
        case GL_NO_ERROR:
            return "GL_NO_ERROR";
        case GL_INVALID_ENUM:
            return "GL_INVALID_ENUM";
        case GL_INVALID_VALUE:
            return "GL_INVALID_VALUE";
        case GL_INVALID_OPERATION:
            return "GL_INVALID_OPERATION";
        case GL_STACK_OVERFLOW:
            return "GL_STACK_OVERFLOW";
        case GL_STACK_UNDERFLOW:
            return "GL_STACK_UNDERFLOW";
        case GL_OUT_OF_MEMORY:
            return "GL_OUT_OF_MEMORY";
        default:
            return "Unknown Error";
    }
}

// False when there is no end to them: without a context a driver may answer an error to every call.
inline bool DropErrors() {
    for (int tries = 0; tries < 128; ++tries) {
        if (glGetError() == GL_NO_ERROR) return true;
    }
    return false;
}
