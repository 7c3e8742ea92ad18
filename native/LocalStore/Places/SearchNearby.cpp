#include "native/LocalStore/Places/SearchNearby.h"

#include <algorithm>
#include <cstdio>
#include <cstdlib>

#include "Platform/Core/ScopeExit.h"
#include "native/LocalStore/Places/SearchEngineMgr.h"
#include "native/Log.h"

CSearchNearby::CSearchNearby(CLdbNearbyIndex* index, ELdbType type) : m_index(index), m_type(type) {
    BRIDGE_LOG("CSearchNearby::CSearchNearby()");
}

CSearchNearby::~CSearchNearby() {
    BRIDGE_LOG("CSearchNearby::~CSearchNearby()");
}

void CSearchNearby::SetTag(uint32_t tag, bool isOn) {
    if (tag >= 32) return;
    m_tags = isOn ? m_tags | 1u << tag : m_tags & ~(1u << tag);
}

ELdbResult CSearchNearby::Search(TLdbPosition southWest, TLdbPosition northEast, TResults& results) const {
    const auto [south, west] = southWest;
    const auto [north, east] = northEast;
    BRIDGE_LOG("CSearchNearby::Search(%d, %d, %d, %d, retArray)", south, west, north, east);
    const auto half = [](int64_t value) { return static_cast<int32_t>(value >> 1); };
    return NearbySearch({half(int64_t{south} + north), half(int64_t{west} + east)},
                        {half(int64_t{north} - south), half(int64_t{east} - west)}, results);
}

ELdbResult CSearchNearby::Search(TLdbPosition center, uint32_t radius, TResults& results) const {
    BRIDGE_LOG("CSearchNearby::Search(%d, %d, %u, retArray)", center.latitude, center.longitude, radius);
    if (!m_index) {
        BRIDGE_LOG("CSearchNearby::Search(%d, %d, %u, retArray), no index file loaded", center.latitude,
                   center.longitude, radius);
        return ELdbResult::Invalid;
    }
    if (radius == 0) return NearbySearch(center, {}, results);
    // A metre is less than a unit, and no reach would mean everywhere.
    const TLdbPosition reach = {std::max(Velmor::MeterToLatitude(radius), 1),
                                std::max(Velmor::MeterToLongitude(radius, center.latitude), 1)};
    return NearbySearch(center, reach, results);
}

ELdbResult CSearchNearby::NearbySearch(TLdbPosition center, TLdbPosition reach, TResults& results) const {
    char call[96];
    std::snprintf(call, sizeof call, "CSearchNearby::NearbySearch(%d, %d, %d, %d, retArray)", center.latitude,
                  center.longitude, reach.latitude, reach.longitude);
    BRIDGE_LOG("%s", call);
    BRIDGE_LOG("    maxCount = %d", m_maxCount);
    BRIDGE_LOG("    tags = 0x%08x", m_tags);
    const LdbDataFile* file = SearchEngineMgr::GetLdbDataFile();
    if (!file) BRIDGE_LOG("%s, no ldb loaded", call);
    if (!file || !m_index) return ELdbResult::Invalid;

    TResults found = Collect(file->GetTable(), center, reach);
    BRIDGE_LOG("%s, Original %zu results found", call, found.size());
    if (m_isSorted) std::ranges::sort(found, {}, &SNearbySearchResult::distance);
    if (m_maxCount > 0) found.resize(std::min<size_t>(found.size(), m_maxCount));
    for (const auto [lid, squared] : found) results.push_back({lid, Velmor::SquaredDistanceToMeters(squared)});
    BRIDGE_LOG("%s, Final %zu result found", call, results.size());
    BRIDGE_LOG("%s, end", call);
    return ELdbResult::Ok;
}

// By longitude, with squared distances.
CSearchNearby::TResults CSearchNearby::Collect(const LdbDataTable& places, TLdbPosition center,
                                               TLdbPosition reach) const {
    const CLdbNearbyIndex::_IndexTable records = m_index->LockIndexTable();
    const z48PScopeExit unlock([this] { m_index->UnLockIndexTable(); });
    const int64_t width = reach == TLdbPosition() ? UINT32_MAX : int64_t{reach.longitude};
    const auto getEastward = [&](const auto& record) { return int64_t{record.position.longitude} - center.longitude; };

    TResults found;
    for (auto record = std::ranges::lower_bound(records, -width, {}, getEastward);
         record != records.end() && getEastward(*record) <= width; ++record) {
        const int64_t northward = int64_t{record->position.latitude} - center.latitude;
        if (reach.latitude != 0 && std::abs(northward) >= reach.latitude) continue;
        if (m_type == ELdbType::Wendmark && !(places.GetCategories(record->lid).value_or(0) & m_tags)) continue;
        found.push_back({record->lid, Velmor::n32Getdistance2(record->position, center)});
    }
    return found;
}
