// Java's LandmarkInfo, in which the application describes a place that it pins on the map.
#pragma once

#include <array>

#include "native/Jni/JavaObjects.h"
#include "native/Landmarks/IndicatorPins.h"

class LandmarkInfoClass {
public:
    // Looked up once for the life of the library. Null while the application lacks the class or one of its members.
    static const LandmarkInfoClass* Get(JNIEnv* env);

    // None for a negative id, and when a text can't be had. Texts are cut to their longest.
    std::optional<TIndicatorInfo> Read(JNIEnv* env, jobject object) const;

private:
    bool Prepare(JNIEnv* env);

    jclass m_class = nullptr;  // held, so that the ids stay good
    std::array<jfieldID, 5> m_integers{};
    std::array<jfieldID, 3> m_coordinates{};
    std::array<jfieldID, 8> m_texts{};
};
