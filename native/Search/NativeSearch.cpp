// The natives of the search.
#include "native/JNIEngine.h"
#include "native/Jni/JNIBundle.h"
#include "native/LogTick.h"
#include "native/NativeTable.h"
#include "native/Search/SearchManager.h"

#define SEARCH_LOG(...) __android_log_print(ANDROID_LOG_INFO, "VelmorEngineCpp, NativeSearch", __VA_ARGS__)

namespace {

using z48Api::TString;

enum ESearchCommandType : int32_t {
    ENearby = 0,
    EPoiInArea = 1,
    ENearbyToo = 2,
    ESubAreas = 4,
    EAreasAtPosition = 5,
    EReverseGeoCode = 7,
    EAddress = 9,
    EMapCoverageAt = 13,
    EFreeText = 14,
};

// Null, with a line in the log, while no engine runs.
SearchManager* FindSearchManager() {
    if (GetEngineStatus() == KEngineRunning && GetEngine()) return &GetEngine()->GetSearchManager();
    SEARCH_LOG("    engine status: %d", GetEngineStatus());
    return nullptr;
}

// Turns Java's bundle into the manager's request. Each command reads only the keys that it needs.
class SearchBundle {
public:
    SearchBundle(jobject bundle, SearchManager& manager) : m_bundle(bundle), m_manager(manager) {}

    int32_t Run() {
        const int32_t type = m_bundle.ContainsKey(TString(u"commandtype")) ? GetInt(u"commandtype") : -1;
        switch (type) {
            case ENearby:
            case ENearbyToo:
                return VelmorNearbySearch();
            case EPoiInArea:
                return VelmorPOISearch();
            case ESubAreas:
                SEARCH_LOG("NativeSearch::VelmorAdminEnum()");
                return m_manager.adminEnum(GetInt(u"adminareaid"), !GetBoolean(u"online"));
            case EAreasAtPosition:
                SEARCH_LOG("NativeSearch::VelmorGetAdmin()");
                return m_manager.GetCurrentAdmin(ReadPosition());
            case EReverseGeoCode:
                SEARCH_LOG("NativeSearch::VelmorReverseGeoCode()");
                return m_manager.ReverseGeoCode(LogLimits(ReadLimitedPosition()));
            case EAddress:
                return GetBoolean(u"enablehsnosearch") ? VelmorHouseNOSearch() : VelmorAddressSearch();
            case EMapCoverageAt:
                return VelmorGetMapCoverage();
            case EFreeText:
                SEARCH_LOG("NativeSearch::VelmorFreetextSearch()");
                return m_manager.FreeTextSearch(ReadKeywordInArea());
            default:
                SEARCH_LOG("NativeSearch::VelmorSearchCmd(), no such command %d", type);
                return SearchCommand::kFailed;
        }
    }

private:
    int32_t VelmorNearbySearch() {
        SEARCH_LOG("NativeSearch::VelmorNearbySearch()");
        const TSearchRequest request = LogLimits(ReadKeywordAndCategories());
        SEARCH_LOG("category size=%d", static_cast<int>(request.categories.size()));
        for (const int32_t code : request.categories) SEARCH_LOG("category id=0x%08X", code);
        return m_manager.NearbySearch(request);
    }

    int32_t VelmorPOISearch() {
        TSearchRequest request = ReadKeywordInArea();
        request.groupingType = GetInt(u"groupingtype");
        request.returnType = GetInt(u"rettype");
        return m_manager.POILocationSearch(request);
    }

    int32_t VelmorAddressSearch() {
        SEARCH_LOG("NativeSearch::VelmorAddressSearch()");
        TSearchRequest request = ReadText(u"keyword");
        request.adminID = GetInt(u"adminareaid");
        request.matchType = GetInt(u"matchlv");
        request.returnLevel = GetInt(u"returnlv");
        return m_manager.LocationAddressSearch(request);
    }

    int32_t VelmorHouseNOSearch() {
        SEARCH_LOG("NativeSearch::VelmorHouseNOSearch()");
        TSearchRequest request = ReadText(u"hsno");
        request.street = GetInt(u"streetid");
        return m_manager.LocationHouseNoSearch(request);
    }

    int32_t VelmorGetMapCoverage() {
        const TSearchPosition position = ReadPosition().position;
        Velmor::CLogTick("NativeSearch::VelmorGetMapCoverage()")
            .LogDEncode("NativeSearch::VelmorGetMapCoverage: (%f, %f)", position.latitude, position.longitude);
        return m_manager.getMapCoverge(position);
    }

    // Each of these reads what the one before it does, and more.
    TSearchRequest ReadPosition() const {
        TSearchRequest request;
        request.position = {m_bundle.GetDouble(TString(u"lat")), m_bundle.GetDouble(TString(u"lon"))};
        request.isOnBoardOnly = !GetBoolean(u"online");
        return request;
    }

    TSearchRequest ReadLimitedPosition() const {
        TSearchRequest request = ReadPosition();
        request.maxCount = GetInt(u"maxcount");
        return request;
    }

    TSearchRequest ReadText(const char16_t* key) const {
        TSearchRequest request = ReadLimitedPosition();
        m_bundle.GetString(TString(key), request.keyword);
        return request;
    }

    TSearchRequest ReadKeywordAndCategories() const {
        TSearchRequest request = ReadText(u"keyword");
        request.categories = m_bundle.GetIntArray(TString(u"categoryarray"));
        return request;
    }

    TSearchRequest ReadKeywordInArea() const {
        TSearchRequest request = ReadKeywordAndCategories();
        request.adminID = GetInt(u"adminareaid");
        return request;
    }

    static TSearchRequest LogLimits(TSearchRequest request) {
        SEARCH_LOG("maxnum=%d", request.maxCount);
        SEARCH_LOG("isOnBoardOnly=%d", request.isOnBoardOnly);
        return request;
    }

    int32_t GetInt(const char16_t* key) const { return m_bundle.GetInt(TString(key)); }
    bool GetBoolean(const char16_t* key) const { return m_bundle.GetBoolean(TString(key)); }

    JNIBundle m_bundle;
    SearchManager& m_manager;
};

jint jni_VelmorSearchCmd(JNIEnv*, jclass, jobject bundle) {
    SEARCH_LOG("NativeSearch::VelmorSearchCmd()");
    SearchManager* manager = FindSearchManager();
    return manager ? SearchBundle(bundle, *manager).Run() : AnswerWithoutEngine();
}

jint jni_VelmorCancelSearch(JNIEnv*, jclass, jint) {
    SEARCH_LOG("NativeSearch::VelmorCancelSearch()");
    SearchManager* manager = FindSearchManager();
    if (!manager) return AnswerWithoutEngine();
    manager->cancel();
    return 0;
}

jint jni_reBuildIndexTable(JNIEnv*, jclass, jint which) {
    SEARCH_LOG("NativeSearch::reBuildIndexTable(%d)", which);
    SearchManager* manager = FindSearchManager();
    return manager ? manager->reBuildIndexTable(which) : AnswerWithoutEngine();
}

}  // namespace

bool registerNatives_NativeSearch(JNIEnv* env) {
    const JNINativeMethod methods[] = {
        NATIVE(VelmorSearchCmd, "(Landroid/os/Bundle;)I"),
        NATIVE(VelmorCancelSearch, "(I)I"),
        NATIVE(reBuildIndexTable, "(I)I"),
    };
    return RegisterOnClass(env, "NativeSearch", methods);
}
