/*
 * Builds the engine's paths below two storage roots, turns the clock into local calendar fields,
 * and calls two Java methods of the application. Init has to run before the Java calls, since it
 * fills the statics that they read. The path functions use the root that was set last, and an
 * empty one before that. The time functions share GetLocalShift, so SetITimeFromMs adds again what
 * GetCurrentTime took off.
 */
#include "native/Util.h"

#include "Platform/Time/Clock.h"
#include "Platform/Time/Time.h"
#include "native/Jni/JavaObjects.h"
#include "native/Jni/TString.h"
#include "native/Log.h"

namespace Util {
namespace {

constexpr size_t kMaxRoot = 127;
constexpr size_t kMaxPath = 255;

std::string g_root;
std::string g_root2nd;

// Kept for the life of the process.
JNIEnv* g_env = nullptr;
jclass s_UtilClazz = nullptr;
jmethodID g_lockWifiPower = nullptr;
jmethodID g_isConnectionAvailable = nullptr;

// By how many milliseconds local time is ahead of UTC now.
int64_t GetLocalShift() {
    return int64_t{GetTimeZoneOffsetMinutes()} * 60'000;
}

bool SetRoot(std::string& root, const char16_t* text) {
    root = z48Api::ToUtf8(z48Api::TString(text));
    if (root.size() <= kMaxRoot) return true;
    // In UTF-8 the bytes 10xxxxxx continue a character. If one of two bytes lies at 126 and 127,
    // the size falls to 126 and the character goes as a whole.
    const auto isInsideCharacter = [&](size_t position) { return (root[position] & 0xC0) == 0x80; };
    size_t size = kMaxRoot;
    while (isInsideCharacter(size)) --size;
    root.resize(size);
    return false;
}

const char* GetFolder(TStoragePathType type) {
    switch (type) {
        case TStoragePathType::Engine:
            return "/";
        case TStoragePathType::ColorSchemes:
            return "/Data/ColorSchemes/";
        case TStoragePathType::Icons:
            return "/Data/kvo/";
        case TStoragePathType::Maps:
            return "/Data/Mapss/";
        case TStoragePathType::Resources:
            return "/Data/Res/";
        default:
            return "/Data/";
    }
}

std::string MakePath(const std::string& root, TStoragePathType type, const char* fileName) {
    std::string path = root + "/.data/navigator";
    if (!fileName) return type == TStoragePathType::Engine ? path : std::string();
    // With a root of 127 bytes, 16 for the engine's folder and 19 for that of the colour schemes,
    // 93 remain for the file name before its end is cut off.
    return path.append(GetFolder(type)).append(fileName).substr(0, kMaxPath);
}

}  // namespace

bool Init(JNIEnv* env) {
    // In JNI an environment belongs to one thread, so the two services have to be called on the
    // thread of the last Init.
    g_env = env;
    // Made global once, as a local reference would end with the native call that found it.
    if (!s_UtilClazz) s_UtilClazz = MakeGlobal(env, FindJavaClass(env, "com/kvo/velmor/engine/Util").Get()).Detach();
    if (!BRIDGE_ASSERT(s_UtilClazz, "s_UtilClazz")) return false;
    const JavaClass util(env, s_UtilClazz);
    g_lockWifiPower = util.FindMethod("lockWifiPower", "(Z)V");
    g_isConnectionAvailable = util.FindMethod("isConnectionAvailable", "()Z");
    return true;
}

bool IsConnectionAvailable() {
    return JavaClass(g_env, s_UtilClazz).Call<bool>(g_isConnectionAvailable);
}

void LockWifiPower(bool isLocked) {
    const LogBracket bracket("LockWifiPower");
    JavaClass(g_env, s_UtilClazz).Call(g_lockWifiPower, isLocked);
}

bool SetStorageRoot(const char16_t* root) {
    return SetRoot(g_root, root);
}

bool SetStorageRoot2nd(const char16_t* root) {
    return SetRoot(g_root2nd, root);
}

const std::string& GetStorageRoot() {
    return g_root;
}

std::string GetStoragePath(TStoragePathType type, const char* fileName) {
    return MakePath(g_root, type, fileName);
}

std::string GetStoragePath2nd(TStoragePathType type, const char* fileName) {
    return MakePath(g_root2nd, type, fileName);
}

const char16_t* GetFileNameFromPath(const char16_t* path) {
    if (!path) return nullptr;
    // The result points into the path, so it lives as long as that does: "/a/b.txt" gives
    // "/b.txt".
    const size_t slash = std::u16string_view(path).rfind(u'/');
    return slash == std::u16string_view::npos ? path : path + slash;
}

int64_t GetCurrentTime(bool isUniversal) {
    const int64_t now = z48PClock::Wall() / 1000;
    if (!isUniversal) return now;
    // Two hours ahead of UTC this is 7,200,000 less than now.
    return now - GetLocalShift();
}

}  // namespace Util

void SetITimeFromMs(z48Api::ITime& time, int64_t milliseconds) {
    // Shifted before it is split, so that the offset carries into the hour, the day and the year.
    const z48PTime local((milliseconds + Util::GetLocalShift()) * z48PTime::kPerMillisecond);
    const z48PSystemTime fields = local.GetSystemTime();
    time.SetYear(fields.year);
    time.SetMonth(fields.month);
    time.SetDay(fields.day);
    time.SetHour(fields.hour);
    time.SetMinute(fields.minute);
    time.SetSecond(fields.second);
    time.SetMillisecond(fields.millisecond);
}
