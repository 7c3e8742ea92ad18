// The native that keeps the list of recent searches. It needs no running engine.
#include <algorithm>

#include "native/Jni/JNIBundle.h"
#include "native/Jni/TString.h"
#include "native/LocalStore/Recent/RecentStore.h"
#include "native/NativeTable.h"

using z48Api::TString;

namespace {

std::u16string GetRecentText(const JNIBundle& bundle, _tRecentRecord::EText text) {
    TString value;
    bundle.GetString(TString(_tRecentRecord::kBundleKeys[text]), value);
    return value.GetData();
}

long AddRecentPlace(const JNIBundle& bundle, decltype(AddRecentPOI) add) {
    _tRecentRecord::_tNameFields texts;
    for (size_t i = 0; i < texts.size(); ++i) texts[i] = GetRecentText(bundle, static_cast<_tRecentRecord::EText>(i));
    return add(std::move(texts), bundle.GetInt(TString(u"category")), bundle.GetDouble(TString(u"latitude")),
               bundle.GetDouble(TString(u"longitude")));
}

long AddRecentSavedPlace(const JNIBundle& bundle, eDataSource type) {
    return RecentAddItem(GetRecentText(bundle, _tRecentRecord::Name), GetRecentText(bundle, _tRecentRecord::IconPath),
                         bundle.GetInt(TString(u"id")), bundle.GetInt(TString(u"data_source")), type);
}

void DeleteRecentSavedPlace(const JNIBundle& bundle, eDataSource type) {
    RecentDeleteItem(bundle.GetInt(TString(u"id")), bundle.GetInt(TString(u"data_source")), type);
}

void DeleteRecentById(const JNIBundle& bundle) {
    const std::vector<int32_t> ids = bundle.GetIntArray(TString(u"id"));
    RecentDeleteMultipleByID(std::vector<uint32_t>(ids.begin(), ids.end()));
}

struct TRecentCommand {
    jint number;
    const char* name;
    void (*run)(const JNIBundle&);
};

// clang-format off
constexpr TRecentCommand kRecentCommands[] = {
    {101, "AddPOI", [](const JNIBundle& bundle) {
        BRIDGE_LOG("_AddPOI u32UniqID=(%ld)", AddRecentPlace(bundle, AddRecentPOI));
    }},
    {102, "AddAddress", [](const JNIBundle& bundle) {
        BRIDGE_LOG("_AddAddress u32UniqID=(%ld)", AddRecentPlace(bundle, AddRecentAddress));
    }},
    {103, "AddWendmark", [](const JNIBundle& bundle) {
        BRIDGE_LOG("_AddWendmark, u32UniqID=(%ld)", AddRecentSavedPlace(bundle, eDataSource::Wendmark));
    }},
    {104, "AddTripWaypoint", [](const JNIBundle& bundle) {
        BRIDGE_LOG("_AddTripWaypoint, u32UniqID=(%ld)", AddRecentSavedPlace(bundle, eDataSource::TripWaypoint));
    }},
    {105, "DeleteWendmark", [](const JNIBundle& bundle) {
        DeleteRecentSavedPlace(bundle, eDataSource::Wendmark);
    }},
    {106, "DeleteTripWaypoint", [](const JNIBundle& bundle) {
        DeleteRecentSavedPlace(bundle, eDataSource::TripWaypoint);
    }},
    {107, "DeleteAll", [](const JNIBundle&) { RecentClearAll(); }},
    {108, "DeleteRecentById", DeleteRecentById},
};
// clang-format on

jint jni_VelmorRecentCmd(JNIEnv*, jclass, jint number, jobject bundle) {
    const LogBracket native("VelmorRecentCmd");
    if (IsEngineElsewhere()) return -1;
    const TRecentCommand* command = std::ranges::find(kRecentCommands, number, &TRecentCommand::number);
    if (command == std::end(kRecentCommands)) {
        BRIDGE_LOG("Incorrect cmdId:%d", number);
        return -1;
    }
    const LogBracket bracket(command->name);
    command->run(JNIBundle(bundle));
    return 0;
}

}  // namespace

bool RegisterNatives_NativeRecent(JNIEnv* env) {
    const JNINativeMethod methods[] = {
        NATIVE(VelmorRecentCmd, "(ILandroid/os/Bundle;)I"),
    };
    return RegisterLogged(env, __func__, methods);
}
