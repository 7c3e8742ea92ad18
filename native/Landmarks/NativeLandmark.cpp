// The natives that put the application's pins and places on the map. Java calls green pins temporary landmarks.
#include "Engine/Api/MapService.h"
#include "native/ApiValues.h"
#include "native/JNIEngine.h"
#include "native/Landmarks/LandmarkInfoClass.h"
#include "native/Landmarks/LandmarkManager.h"
#include "native/NativeTable.h"

using namespace z48Api;

namespace {

// Logs the call. Null while no engine runs.
LandmarkManager* EnterLandmarks(const char* native) {
    BRIDGE_LOG("%s() is called", native);
    // The pointer is fetched anew in each call, and no native keeps it beyond its own return, so a
    // later call meets whatever engine runs then, or none.
    return GetEngine() ? &GetEngine()->GetLandmarkManager() : nullptr;
}

// Undefined where the map shows no ground. No store takes such a place.
CApiPtr<ICoordinates> GetPlaceAtPixel(jint x, jint y) {
    auto place = ProduceValue<ICoordinates>();
    // A result other than zero is an error. Reset() then clears what may have been written, so the
    // caller gets an undefined place and not half a position.
    if (GetEngine()->GetMapService().ScreenToCoordinates(*place, {x, y})) place->Reset();
    return place;
}

// --- Green pins

jint jni_VelmorAddTemporaryLandmark(JNIEnv*, jclass, jint x, jint y) {
    LandmarkManager* landmarks = EnterLandmarks("#####VelmorAddTemporaryLandmark");
    if (!landmarks) return -1;
    // A pixel without ground isn't sorted out here: its undefined coordinates go on to
    // addGreenPin(), and the answer of that goes to Java as it is.
    const CApiPtr<ICoordinates> place = GetPlaceAtPixel(x, y);
    return landmarks->GetGreenPins().addGreenPin(place->GetLatitude(), place->GetLongitude());
}

jint jni_VelmorAddTemporaryLandmarkCoord(JNIEnv*, jclass, jdouble latitude, jdouble longitude, jdouble) {
    LandmarkManager* landmarks = EnterLandmarks("#####VelmorAddTemporaryLandmarkCoord");
    return landmarks ? landmarks->GetGreenPins().addGreenPin(latitude, longitude) : -1;
}

// Without an engine the answer is 0, and not -1 as from the natives that add a pin.
jint jni_VelmorRemoveTemporaryLandmark(JNIEnv*, jclass, jint landmarkId) {
    LandmarkManager* landmarks = EnterLandmarks("#####VelmorRemoveTemporaryLandmark");
    return landmarks ? landmarks->GetGreenPins().removeGreenPin(landmarkId) : 0;
}

jboolean jni_VelmorRemoveAllTemporaryLandmark(JNIEnv*, jclass) {
    LandmarkManager* landmarks = EnterLandmarks("#####VelmorRemoveAllTemporaryLandmark");
    return landmarks && landmarks->GetGreenPins().removeAllGreenPin();
}

// The texts replace the address of a pin that is there already, found by the id that Java gives.
jboolean jni_VelmorUpdateTemporaryLandmarkAddress(JNIEnv* env, jclass, jint landmarkId, jstring country, jstring state,
                                                  jstring county, jstring city, jstring street, jstring number,
                                                  jstring countryCode) {
    LandmarkManager* landmarks = EnterLandmarks("VelmorUpdateTemporaryLandmarkAddress");
    // TAddress is filled by position, so the order of the arguments is all that tells a county
    // from a city. A swap of two would still compile, since all are strings. The braces also make
    // sure that the texts are read from left to right.
    const auto read = [env](auto... texts) { return GreenPins::TAddress{ReadJavaString(env, texts)...}; };
    // The && stops before read() when no engine runs, so no string is converted in vain.
    return landmarks && landmarks->GetGreenPins().updateGreenPinAddress(
                            landmarkId, read(country, state, county, city, street, number, countryCode));
}

// --- Indicator pins

jint jni_VelmorAddIndicatorLandmark(JNIEnv* env, jclass, jint x, jint y, jstring iconPath) {
    LandmarkManager* landmarks = EnterLandmarks("#####VelmorAddIndicatorLandmark");
    if (!landmarks) return -1;
    const CApiPtr<ICoordinates> place = GetPlaceAtPixel(x, y);
    return landmarks->GetIndicatorPins().addIndicatorPin(place->GetLatitude(), place->GetLongitude(),
                                                         ReadJavaString(env, iconPath));
}

// As with the green pin, the number after the longitude is dropped. The path comes behind it, and
// the parameter has to stay for the signature to fit.
jint jni_VelmorAddIndicatorLandmarkCoord(JNIEnv* env, jclass, jdouble latitude, jdouble longitude, jdouble,
                                         jstring iconPath) {
    LandmarkManager* landmarks = EnterLandmarks("#####VelmorAddIndicatorLandmarkCoord");
    if (!landmarks) return -1;
    return landmarks->GetIndicatorPins().addIndicatorPin(latitude, longitude, ReadJavaString(env, iconPath));
}

// Answers how many wait. Those before a faulty one stay in the queue.
jint jni_VelmorAddIndicatorLandmarksCoord(JNIEnv* env, jclass, jobjectArray places) {
    LandmarkManager* landmarks = EnterLandmarks("#####VelmorAddIndicatorLandmarksCoord");
    // One null stands for three cases: no engine, no array, or a Java class that can't be had. The
    // class is asked for only when the first two are there.
    const LandmarkInfoClass* type = landmarks && places ? LandmarkInfoClass::Get(env) : nullptr;
    if (!type) {
        // A null first pointer in the log means that no engine runs. When both are there, the
        // array or the class was at fault.
        BRIDGE_LOG("VelmorAddIndicatorLandmarksCoord() error, (%p) (%p)", static_cast<void*>(GetEngine()),
                   static_cast<void*>(env));
        return 0;
    }
    const jsize count = env->GetArrayLength(places);
    // An empty array is logged and no more. The loop doesn't run, and Java gets the -1 that
    // waiting starts with.
    if (count < 1) BRIDGE_LOG("nLandmarkInfoArrayCount(%d) <= 0", count);
    // Holds the answer for the place that was queued last, so after three good places it is that
    // of the third call.
    jint waiting = -1;
    for (jsize i = 0; i < count; ++i) {
        // The reference is held for one turn only. JNI promises room for few local references, and
        // a long array would pile them up.
        const LocalRef<jobject> place = TakeLocal(env, env->GetObjectArrayElement(places, i));
        if (!place) {
            BRIDGE_LOG("GetObjectArrayElement() fail");
            // A null element ends the loop without making the call a failure. After two good
            // places and a null, Java gets the answer for the second; with the null in front, it
            // gets -1.
            break;
        }
        std::optional<TIndicatorInfo> info = type->Read(env, place.Get());
        // An element that can't be read gives -1 even after good ones. After two good places and
        // such a one, Java sees -1 while two are in the queue.
        if (!info) return -1;
        waiting = landmarks->GetIndicatorPins().addIndicatorPinOffline(std::move(*info));
        BRIDGE_LOG("< addIndicatorPin() return (%d)", waiting);
    }
    return waiting;
}

jboolean jni_VelmorRemoveIndicatorLandmark(JNIEnv*, jclass) {
    LandmarkManager* landmarks = EnterLandmarks("#####VelmorRemoveIndicatorLandmark");
    return landmarks && landmarks->GetIndicatorPins().removeIndicatorPin();
}

jboolean jni_VelmorRemoveIndicatorLandmarkbyID(JNIEnv*, jclass, jint externalId) {
    LandmarkManager* landmarks = EnterLandmarks("VelmorRemoveIndicatorLandmarkbyID");
    return landmarks && landmarks->GetIndicatorPins().removeIndicatorPinbyID(externalId);
}

// --- Wendmark places come and go through the indexer's natives, and no store has contacts.

jboolean jni_VelmorAddWendmarkLandmark(JNIEnv*, jclass, jdouble, jdouble, jdouble, jint) {
    // Adds nothing. True means only that an engine runs.
    return EnterLandmarks("#####VelmorAddWendmarkLandmark") != nullptr;
}

// The id is that of the landmark in its store, and not the wendmark id by which the table is
// searched when changes are applied.
jboolean jni_VelmorRemoveWendmarkLandmark(JNIEnv*, jclass, jint landmarkId) {
    LandmarkManager* landmarks = EnterLandmarks("#####VelmorRemoveWendmarkLandmark");
    return landmarks && landmarks->GetWendmarks().removeWendmark(landmarkId);
}

// Removes nothing and only leaves its line in the log.
void jni_VelmorRemoveAllWenmdrakLandmark(JNIEnv*, jclass) {
    EnterLandmarks("#####VelmorRemoveAllWenmdrakLandmark");
}

// The answer is false with and without an engine, as it is for the removal below.
jboolean jni_VelmorAddContactCLandmark(JNIEnv*, jclass, jdouble, jdouble, jdouble, jint) {
    EnterLandmarks("#####VelmorAddContactCLandmark");
    return false;
}

jboolean jni_VelmorRemoveContactLandmark(JNIEnv*, jclass, jint) {
    EnterLandmarks("#####VelmorRemoveContactLandmark");
    return false;
}

void jni_VelmorRemoveAllContactLandmark(JNIEnv*, jclass) {
    EnterLandmarks("#####VelmorRemoveAllContactLandmark");
}

}  // namespace

// Has to run before Java calls any of these methods, as they are bound by this table.
bool RegisterNatives_Nativelandmark(JNIEnv* env) {
    const JNINativeMethod methods[] = {
        NATIVE(VelmorAddTemporaryLandmark, "(II)I"),
        NATIVE(VelmorAddTemporaryLandmarkCoord, "(DDD)I"),
        NATIVE(VelmorRemoveTemporaryLandmark, "(I)I"),
        NATIVE(VelmorRemoveAllTemporaryLandmark, "()Z"),
        NATIVE(VelmorUpdateTemporaryLandmarkAddress,
               "(ILjava/lang/String;Ljava/lang/String;Ljava/lang/String;Ljava/lang/String;Ljava/lang/String;Ljava/lang/"
               "String;Ljava/lang/String;)Z"),
        NATIVE(VelmorAddIndicatorLandmark, "(IILjava/lang/String;)I"),
        NATIVE(VelmorAddIndicatorLandmarkCoord, "(DDDLjava/lang/String;)I"),
        NATIVE(VelmorAddIndicatorLandmarksCoord, "([Lcom/kvo/velmor/engine/LandmarkInfo;)I"),
        NATIVE(VelmorRemoveIndicatorLandmark, "()Z"),
        NATIVE(VelmorRemoveIndicatorLandmarkbyID, "(I)Z"),
        NATIVE(VelmorAddWendmarkLandmark, "(DDDI)Z"),
        NATIVE(VelmorRemoveWendmarkLandmark, "(I)Z"),
        NATIVE(VelmorRemoveAllWenmdrakLandmark, "()V"),
        NATIVE(VelmorAddContactCLandmark, "(DDDI)Z"),
        NATIVE(VelmorRemoveContactLandmark, "(I)Z"),
        NATIVE(VelmorRemoveAllContactLandmark, "()V"),
    };
    return RegisterLogged(env, __func__, methods);
}
