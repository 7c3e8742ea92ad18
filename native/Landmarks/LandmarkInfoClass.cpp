/*
 * Copies a Java object into a TIndicatorInfo with the help of three tables, each of which pairs
 * Java field names with members of one type. Prepare looks up the class and turns the names into
 * field ids, stored at the same index as their table row. Read then walks ids and tables together,
 * so their order must agree. Get hands out the one shared instance, and only after Prepare has
 * succeeded, so Read can rely on the ids.
 */
#include "native/Landmarks/LandmarkInfoClass.h"

#include "native/Log.h"
#include "native/LogTick.h"

namespace {

constexpr char kInfoClass[] = "com/kvo/velmor/engine/LandmarkInfo";

// T decides which JNI getter and which signature go with the field.
template <class T>
struct TInfoField {
    const char* name;
    T TIndicatorInfo::*member;
};

constexpr TInfoField<int32_t> kInfoIntegers[] = {
    {"mLandmarkID", &TIndicatorInfo::id},     {"mLandmarkCategory", &TIndicatorInfo::category},
    {"mLandmarkType", &TIndicatorInfo::type}, {"mLandmarkRating", &TIndicatorInfo::rating},
    {"mNumber", &TIndicatorInfo::number},
};
constexpr TInfoField<double> kInfoCoordinates[] = {
    {"mLatitude", &TIndicatorInfo::latitude},
    {"mLongitude", &TIndicatorInfo::longitude},
    {"mAltitude", &TIndicatorInfo::altitude},
};
constexpr TInfoField<std::u16string> kInfoTexts[] = {
    {"mLandmarkName", &TIndicatorInfo::name},
    {"mLandmarkDescription", &TIndicatorInfo::description},
    {"mLandmarkTelephone", &TIndicatorInfo::telephone},
    {"mLandmarkAddress", &TIndicatorInfo::address},
    {"mLandmarkURL", &TIndicatorInfo::url},
    {"mLandmarkPromotion", &TIndicatorInfo::promotion},
    {"mLandmarkCoupon", &TIndicatorInfo::coupon},
    {"mLandmarkIconPath", &TIndicatorInfo::iconPath},
};

// N is deduced from both the table and the id array, so a new row without a larger array in the
// header doesn't compile.
template <class T, size_t N>
bool FindInfoFields(JNIEnv* env, jclass type, const TInfoField<T> (&fields)[N], const char* signature,
                    std::array<jfieldID, N>& ids) {
    for (size_t i = 0; i < N; ++i) {
        ids[i] = env->GetFieldID(type, fields[i].name, signature);
        // A missing field leaves a Java exception pending, which must be cleared before further
        // JNI calls.
        if (ClearJavaException(env)) return false;
    }
    return true;
}

bool CopyLandmarkInfoString(JNIEnv* env, jobject object, jfieldID field, std::u16string& text) {
    const LocalRef<jstring> string(env, env->GetObjectField(object, field));
    // A null string counts as success and leaves the text empty; only a string that can't be read
    // is a failure.
    if (!string) {
        BRIDGE_LOG("NL_CopyLandmarkInfoString() GetObjectField() is NULL!");
        return true;
    }
    z48Api::TString whole;
    if (!ReadJavaString(env, string.Get(), whole)) {
        BRIDGE_LOG("NL_CopyLandmarkInfoString() GetStringChars() fail!");
        return false;
    }
    // Counted in UTF-16 units: of 300 the first 256 stay. For the icon's path that full length
    // later marks it as cut.
    text = std::u16string_view(whole.GetData()).substr(0, TIndicatorInfo::kLongestText);
    BRIDGE_LOG("NL_CopyLandmarkInfoString() : (%p)(%s)", static_cast<void*>(object), z48Api::ToUtf8(text).c_str());
    return true;
}

}  // namespace

const LandmarkInfoClass* LandmarkInfoClass::Get(JNIEnv* env) {
    static LandmarkInfoClass type;
    // A failed Prepare leaves m_class null, so the next call tries the lookup again.
    return type.m_class || type.Prepare(env) ? &type : nullptr;
}

bool LandmarkInfoClass::Prepare(JNIEnv* env) {
    const Velmor::CLogTick log("NativeLandmark::NL_PrepareID", Velmor::CLogTick::Timed);
    const LocalRef<jclass> type = FindJavaClass(env, kInfoClass);
    if (!type) BRIDGE_LOG("jenv->FindClass %s failed", kInfoClass);
    // Stops at the first thing missing. The constructor is only checked for; its id isn't kept.
    const bool isWhole = type && FindJavaMethod(env, type.Get(), "<init>", "()V") &&
                         FindInfoFields(env, type.Get(), kInfoIntegers, "I", m_integers) &&
                         FindInfoFields(env, type.Get(), kInfoCoordinates, "D", m_coordinates) &&
                         FindInfoFields(env, type.Get(), kInfoTexts, "Ljava/lang/String;", m_texts);
    if (!isWhole) {
        BRIDGE_LOG("%s jenv->GetMethodID/GetFieldID failed", kInfoClass);
        return false;
    }
    // Set last, because Get takes a class here as the sign that the ids are complete. The local
    // reference ends with this method, so a global one is needed.
    m_class = MakeGlobal(env, type.Get()).Detach();
    BRIDGE_LOG("NL_PrepareID() success");
    return m_class;
}

std::optional<TIndicatorInfo> LandmarkInfoClass::Read(JNIEnv* env, jobject object) const {
    TIndicatorInfo info;
    // Integers come first because the id is among them, and a negative one saves reading the rest.
    for (size_t i = 0; i < m_integers.size(); ++i)
        info.*kInfoIntegers[i].member = env->GetIntField(object, m_integers[i]);
    BRIDGE_LOG("< addIndicatorPin() ID=(%d)", info.id);
    if (info.id < 0) {
        BRIDGE_LOG("< addIndicatorPin() ID(%d) < 0", info.id);
        return std::nullopt;
    }
    for (size_t i = 0; i < m_coordinates.size(); ++i) {
        info.*kInfoCoordinates[i].member = env->GetDoubleField(object, m_coordinates[i]);
    }
    BRIDGE_LOG("< addIndicatorPin() Coordiantes=(%f, %f, %f)", info.latitude, info.longitude, info.altitude);
    BRIDGE_LOG("< addIndicatorPin() Category=(%d)", info.category);
    BRIDGE_LOG("< addIndicatorPin() Type=(%d)", info.type);
    BRIDGE_LOG("< addIndicatorPin() Rating=(%d)", info.rating);
    BRIDGE_LOG("< addIndicatorPin() Number=(%d)", info.number);
    BRIDGE_LOG("< addIndicatorPin() String fields...");
    for (size_t i = 0; i < m_texts.size(); ++i) {
        // One unreadable text discards the whole place, so a half-filled one never gets out.
        if (CopyLandmarkInfoString(env, object, m_texts[i], info.*kInfoTexts[i].member)) continue;
        BRIDGE_LOG("< addIndicatorPin() string member error");
        return std::nullopt;
    }
    return info;
}
