#include "Engine/MapRes/MapDB.h"

#include "Platform/Log.h"
#include "Platform/Unbuilt.h"

CMapDB::CMapDB(IMapDBOwner& owner, std::unique_ptr<CMapBaseValues> baseValues)
    : m_owner(owner), m_pMBV(std::move(baseValues)) {}

CMapDB::~CMapDB() = default;

bool CMapDB::Init_Offbrd(uint32_t, CInitMapData&) {
    Z48_UNBUILT(true);
}

bool CMapDB::AttachCaches(CCachedFileStream*, CCachedFileStream*, TTilesDiskCache*) {
    Z48_UNBUILT(true);
}

void CMapDB::Release() {
    Z48_UNBUILT();
}

int32_t CMapDB::ReadMapData_Offbrd(TTileId, uint32_t, std::span<uint8_t>, TMapDataTypes) {
    Z48_UNBUILT(kNotArrived);
}

std::span<const uint8_t> CMapDB::ReadSection(TTileId, const TTileSection&) {
    Z48_UNBUILT({});
}

bool CMapDB::IsTileCached(TTileId) {
    Z48_UNBUILT(false);
}

bool CMapDB::AddTileData_Offbrd(const TZoneLayout::TPlace&, TTileId, std::span<const uint8_t>, bool, bool) {
    Z48_UNBUILT(false);
}

z48PWTextRef CMapDB::ReadString_Offbrd(uint32_t, TTileId, EMarkedPart, int32_t) {
    Z48_UNBUILT(u"");
}

TNameVariant CMapDB::ReadStringWithVoice(uint32_t, TTileId, int32_t) {
    Z48_UNBUILT({});
}

std::span<const TNameVariant> CMapDB::ReadStringVariants(uint32_t, TTileId) {
    Z48_UNBUILT({});
}

uint8_t CMapDB::GetAdminAreaCtry(uint32_t, TTileId) {
    Z48_UNBUILT(0);
}

bool CMapDB::GetAdminAreaNames(uint32_t, TTileId, TAdminNames&, z48PWTextRef, int32_t) {
    Z48_UNBUILT(false);
}

CMapDB::TConLinks CMapDB::GetConLinks(uint8_t scheme) {
    static constexpr TConLinks kSchemes[] = {{2, 2}, {2, 1}, {1, 2}, {1, 1}, {2, 3}, {3, 2}, {2, 0}, {0, 2}};
    if (scheme < std::size(kSchemes)) return kSchemes[scheme];
    Z48_LOG(Error, "Connection scheme is not valid %d", scheme);
    return {};
}
