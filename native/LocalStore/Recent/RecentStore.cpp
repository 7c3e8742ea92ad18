#include "native/LocalStore/Recent/RecentStore.h"

#include "native/Util.h"

namespace {

std::optional<CSearchRecent> g_recent;

CSearchRecent& MakeRecent() {
    if (g_recent && g_recent->IsElsewhere()) g_recent.reset();
    if (!g_recent) g_recent.emplace(Util::GetStoragePath(Util::TStoragePathType::Engine, "recentdb.bin"));
    return *g_recent;
}

// A file that was out of reach is tried again.
CSearchRecent& LoadRecent() {
    CSearchRecent& store = MakeRecent();
    if (!store.IsLoaded()) store.Init();
    return store;
}

}  // namespace

uint32_t AddRecentAddress(_tRecentRecord::_tNameFields texts, int32_t category, double latitude, double longitude) {
    return LoadRecent().AddAddress(std::move(texts), category, latitude, longitude);
}

uint32_t AddRecentPOI(_tRecentRecord::_tNameFields texts, int32_t category, double latitude, double longitude) {
    return LoadRecent().AddPOI(std::move(texts), category, latitude, longitude);
}

uint32_t RecentAddItem(std::u16string name, std::u16string iconPath, uint32_t externalId, int32_t dataSource,
                       eDataSource type) {
    return LoadRecent().AddWendmark(std::move(name), std::move(iconPath), externalId, dataSource, type);
}

void RecentDeleteItem(uint32_t externalId, int32_t dataSource, eDataSource type) {
    LoadRecent().DeleteWendmark(externalId, dataSource, type);
}

void RecentDeleteMultipleByID(std::span<const uint32_t> ids) {
    LoadRecent().DeleteMultipleByID(ids);
}

bool RecentModifyItem(int32_t index, eDataSource type) {
    return LoadRecent().ModifyRecentWendmark(index, type);
}

void RecentClearAll() {
    MakeRecent().ClearRecent();
}

const _tRecentRecord* QueryRecentByIndex(int32_t index) {
    return LoadRecent().QueryByRecentIndex(index);
}

const _tRecentRecord* QueryRecentByID(uint32_t id) {
    return LoadRecent().QueryByRecentID(id);
}

void RecentSaveWaiting() {
    if (g_recent) MakeRecent().SaveWaiting();
}

void RecentUnInit() {
    g_recent.reset();
}

void RecentDumpAll() {
    MakeRecent().Init();
    g_recent->DumpAll();
    RecentUnInit();
}

void SignalHandler(int signal) {
    RECENT_LOG("CSearchRecent::SignalHandler %d", signal);
    RecentUnInit();
}
