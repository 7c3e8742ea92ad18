// The natives that tell the names and codes of countries.
#include "Engine/Api/CountryInfoService.h"
#include "Platform/Api/Coordinates.h"
#include "native/JNIEngine.h"
#include "native/LogTick.h"
#include "native/NativeTable.h"

namespace NativeMapDetails {
namespace {

using Velmor::CLogTick;
using z48Api::ICountryInfoService;
using z48Api::TString;

// The class of Java's strings, kept as long as the process runs. Null when it can't be found.
jclass PrepareID(JNIEnv* env) {
    constexpr char kName[] = "java/lang/String";
    static jclass stringClass = nullptr;
    if (!stringClass) stringClass = MakeGlobal(env, FindJavaClass(env, kName).Get()).Detach();
    if (!stringClass) CLogTick("NativeMapDetails::PrepareID").LogE("jenv->FindClass %s failed", kName);
    return stringClass;
}

ICountryInfoService* FindCountryInfo(JNIEnv* env, const CLogTick& log) {
    if (!PrepareID(env)) return nullptr;
    if (!GetEngine()) {
        log.LogE("pEngine is null");
        return nullptr;
    }
    ICountryInfoService* countries = GetEngine()->GetServicesManager().GetCountryInfo();
    if (!countries) log.LogE("GetMapDetails is null");
    return countries;
}

// Empty for what is no country.
TString GetNameOfElement(JNIEnv* env, jobjectArray codes, jsize index, ICountryInfoService& countries,
                         const CLogTick& log) {
    const LocalRef<jstring> element(env, env->GetObjectArrayElement(codes, index));
    TString code, name;
    if (!element) {
        log.LogW("GetObjectArrayElement %d is null", index);
    } else if (!ReadJavaString(env, element.Get(), code)) {
        log.LogW("GetStringChars is null");
    }
    if (code.GetLength() == 0) return {};
    const z48Api::EApiResult result = countries.GetCountryName(name, code);
    if (result == z48Api::KNoError) return name;
    log.LogW("IMapDetails::GetCountryName nResult = %d", result);
    return {};
}

jobjectArray native_GetCountryNameByCountryCode(JNIEnv* env, jclass, jobjectArray codes) {
    const CLogTick log("NativeMapDetails::native_GetCountryNameByCountryCode");
    ICountryInfoService* countries = FindCountryInfo(env, log);
    if (!countries || !codes) return nullptr;
    const jsize count = env->GetArrayLength(codes);
    LocalRef<jobjectArray> names = TakeLocal(env, env->NewObjectArray(count, PrepareID(env), nullptr));
    if (!names) {
        log.LogE("NewObjectArray failed");
        return nullptr;
    }
    for (jsize i = 0; i < count; ++i) {
        const LocalRef<jstring> name = NewJavaString(env, GetNameOfElement(env, codes, i, *countries, log));
        if (!name) {
            log.LogW("NewString in for loop failed");
            return nullptr;
        }
        env->SetObjectArrayElement(names.Get(), i, name.Get());
    }
    return names.Detach();
}

using TQuestion = z48Api::EApiResult (ICountryInfoService::*)(z48Api::IString&, const z48Api::ICoordinates&);

jstring AskAt(JNIEnv* env, const CLogTick& log, TQuestion question, double latitude, double longitude) {
    ICountryInfoService* countries = FindCountryInfo(env, log);
    if (!countries) return nullptr;
    const z48Api::TypeImplementation<z48Api::ICoordinates> position;
    if (!position) {
        log.LogE("Produce ICoordinates is null");
        return nullptr;
    }
    position->Set(latitude, longitude, 0);
    TString text;
    (countries->*question)(text, *position);
    LocalRef<jstring> answer = NewJavaString(env, text);
    if (!answer) log.LogW("NewString failed");
    return answer.Detach();
}

jstring native_GetCountryNameByCoordinates(JNIEnv* env, jclass, jdouble latitude, jdouble longitude) {
    const CLogTick log("NativeMapDetails::native_GetCountryNameByCoordinatese");
    return AskAt(env, log, &ICountryInfoService::GetCountryNameAt, latitude, longitude);
}

jstring native_GetCountryCodeByCoordinates(JNIEnv* env, jclass, jdouble latitude, jdouble longitude) {
    const CLogTick log("NativeMapDetails::native_GetCountryCodeByCountryCode");
    return AskAt(env, log, &ICountryInfoService::GetCountryCodeAt, latitude, longitude);
}

}  // namespace
}  // namespace NativeMapDetails

bool RegisterNatives_NativeMapDetails(JNIEnv* env) {
    const JNINativeMethod methods[] = {
        NATIVE_AS("VelmorMapDetailsGetCountryNameByCountryCode", "([Ljava/lang/String;)[Ljava/lang/String;",
                  NativeMapDetails::native_GetCountryNameByCountryCode),
        NATIVE_AS("VelmorMapDetailsGetCountryNameByCoordinates", "(DD)Ljava/lang/String;",
                  NativeMapDetails::native_GetCountryNameByCoordinates),
        NATIVE_AS("VelmorMapDetailsGetCountryCodeByCoordinates", "(DD)Ljava/lang/String;",
                  NativeMapDetails::native_GetCountryCodeByCoordinates),
    };
    return RegisterInScope(env, "RegisterNatives_NatvieMapDetails", methods);
}
