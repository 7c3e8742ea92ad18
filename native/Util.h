// Where the storage is, what time it is, and two services of the phone.
#pragma once

#include <jni.h>

#include <cstdint>
#include <string>

#include "Platform/Api/Time.h"

namespace Util {

// At each start of the engine. False when the application lacks the class; the two services do nothing then.
bool Init(JNIEnv* env);
bool IsConnectionAvailable();
void LockWifiPower(bool isLocked);

// False when the root had to be cut to 127 bytes of UTF-8.
bool SetStorageRoot(const char16_t* root);
bool SetStorageRoot2nd(const char16_t* root);
const std::string& GetStorageRoot();

// The engine's folder below a root, its folder "Data" and those in there. Unknown numbers stand for Data.
enum class TStoragePathType : int32_t { Engine = 0, Data = 1, ColorSchemes = 2, Icons = 3, Maps = 4, Resources = 5 };

// At most 255 bytes. Only the engine's folder can be had without a file name; the others are empty then.
std::string GetStoragePath(TStoragePathType type, const char* fileName = nullptr);
std::string GetStoragePath2nd(TStoragePathType type, const char* fileName = nullptr);
// From the last slash on, with it; the whole path when it has none.
const char16_t* GetFileNameFromPath(const char16_t* path);

// Milliseconds since 1970. The "universal" ones are shifted so that read as local time they show the time of UTC.
int64_t GetCurrentTime(bool isUniversal);
inline int64_t GetLocalTime() {
    return GetCurrentTime(false);
}
inline int64_t GetUniversalTime() {
    return GetCurrentTime(true);
}

}  // namespace Util

// Gives the time the calendar fields that the moment has in local time, with the offset from UTC that holds now.
void SetITimeFromMs(z48Api::ITime& time, int64_t milliseconds);
