#include "native/Search/Kinds/RecentCallbacks.h"

#include "Platform/Core/Numbers.h"
#include "native/Jni/JNIBundle.h"
#include "native/LocalStore/Places/SearchEngineMgr.h"
#include "native/LocalStore/Recent/RecentStore.h"
#include "native/Log.h"
#include "native/Search/SearchReport.h"

using z48Api::TString;

namespace {

int32_t GetDistanceTo(TSearchPosition from, double latitude, double longitude) {
    return z48Saturate<int32_t>(Velmor::EstimateDistancePrecise(from.latitude, from.longitude, latitude, longitude));
}

// 0 when there is no such place.
int32_t GetDistanceToSavedPlace(TSearchPosition from, uint32_t externalId) {
    const LdbDataFile* file = SearchEngineMgr::GetLdbDataFile();
    const std::optional<uint16_t> lid = file ? file->GetTable().GetLid(externalId) : std::nullopt;
    if (!lid) return 0;
    const TLdbPosition place = *file->GetTable().GetGeoPos(*lid);
    return GetDistanceTo(from, place.latitude / TLdbPosition::kUnitsPerDegree,
                         place.longitude / TLdbPosition::kUnitsPerDegree);
}

void SendRecentSavedPlace(SearchReport& report, const _tRecentRecord& record, JNIBundle& bundle) {
    const auto source = record.type == eDataSource::Wendmark ? TCategoryCode::Wendmark : TCategoryCode::TripWaypoint;
    bundle.SetString(TString(u"name"), TString(record.texts[_tRecentRecord::Name].c_str()));
    bundle.SetInt(TString(u"id"), static_cast<int32_t>(record.externalId));
    bundle.SetInt(TString(u"root_category"), TCategoryCode::Make(source, TCategoryCode::kAllGroups));
    bundle.SetInt(TString(u"distance"), GetDistanceToSavedPlace(report.GetReference(), record.externalId));
    bundle.SetInt(TString(u"data_source"), record.category);
    report.SendItem(bundle);
}

void SendRecentPlace(SearchReport& report, const _tRecentRecord& record, JNIBundle& bundle) {
    for (size_t i = 0; i < record.texts.size(); ++i) {
        bundle.SetString(TString(_tRecentRecord::kBundleKeys[i]), TString(record.texts[i].c_str()));
    }
    bundle.SetInt(TString(u"category"), record.category);
    bundle.SetDouble(TString(u"latitude"), record.latitude);
    bundle.SetDouble(TString(u"longitude"), record.longitude);
    bundle.SetInt(TString(u"distance"), GetDistanceTo(report.GetReference(), record.latitude, record.longitude));
    report.SendPlace(bundle);
}

void CallBackOneRecent(SearchReport& report, const _tRecentRecord& record) {
    JNIBundle bundle;
    bundle.SetLong(TString(u"create_time"), int64_t{record.createTime} * 1000);
    bundle.SetInt(TString(u"recent_id"), static_cast<int32_t>(record.id));
    record.IsSavedPlace() ? SendRecentSavedPlace(report, record, bundle) : SendRecentPlace(report, record, bundle);
}

// Java may change the store at each item that it hears of.
std::vector<_tRecentRecord> CopyRecentRecords() {
    std::vector<_tRecentRecord> records;
    for (int32_t i = 0; const _tRecentRecord* record = QueryRecentByIndex(i); ++i) records.push_back(*record);
    return records;
}

}  // namespace

void CallBackRecentBrowserResults(SearchReport& report) {
    const std::vector<_tRecentRecord> records = CopyRecentRecords();
    for (auto record = records.rbegin(); record != records.rend(); ++record) CallBackOneRecent(report, *record);
}

void CallBackRecentLocationResults(SearchReport& report, std::span<const SearchUtils::THit> hits, int32_t maxResult,
                                   const std::function<bool(std::u16string_view name)>& matchRule) {
    BRIDGE_LOG("JNIEngine::CallBackRecentLocationResults()");
    const std::vector<_tRecentRecord> records = CopyRecentRecords();
    report.StartCategoryGroup(static_cast<int32_t>(hits.size()), 0);
    int32_t wanted = maxResult;
    for (auto hit = hits.rbegin(); hit != hits.rend() && wanted > 0; ++hit) {
        if (hit->id >= records.size()) {
            BRIDGE_LOG("    null for id %d", hit->id);
        } else if (matchRule(records[hit->id].texts[_tRecentRecord::Name])) {
            CallBackOneRecent(report, records[hit->id]);
            --wanted;
        }
    }
    report.EndCategoryGroup(0);
}
