/*
 * Answers the calls of IReader as a map without contents, so that callers need no special case for
 * a missing reader. Searches fail, counts are zero and texts are empty, each in the form that its
 * callers can tell from a real answer. One object serves the whole program, and nothing in it
 * changes once it has been made.
 */
#include "SearchSys/src/Common/ClosedMap.h"

#include "SearchSys/src/Common/Huffman.h"

namespace {

class CClosedMap final : public IReader {
public:
    // Without levels, a loop over them ends before it asks for a tile.
    CClosedMap() { m_values.levelCount = 0; }

    // Succeeds, unlike the other calls that return bool: there is nothing to attach, and so
    // nothing that could fail.
    bool AttachThread(uint32_t, uint32_t, bool) override { return true; }

    uint32_t GetMapId() const override { return UINT32_MAX; }
    const CMapBaseValues& GetMapBaseValues() const override { return m_values; }
    int32_t GetDataSupplier() const override { return 0; }
    int32_t GetDataVersion() const override { return 0; }
    bool IsPositionInMap(const vec2i&) override { return false; }
    // The result is a reference, so an object has to exist. Road and name codes share one that is
    // never loaded.
    const CHuffman& GetRoadCodes() const override { return m_codes; }
    const CHuffman& GetNameCodes() const override { return m_codes; }

    TTileId GetTileIdAt(const vec2i&, uint32_t) override { return {}; }
    bool IsTileAvailable(TTileId) override { return false; }
    bool IsTileAvailableAt(const vec2i&, uint32_t) override { return false; }
    TSearchSysTileData GetSearchSysTileData(TTileId) override { return {}; }
    void ClearVisibleTiles() override {}
    bool CollectVisibleTiles(const recti&, const TCollect&) override { return false; }
    std::span<const TTileId> GetVisibleTiles() override { return {}; }
    // Failure rather than NotThere, which C3DFile::ReadLinkRouteData passes over as a tile that is
    // merely absent. The span is left as the caller made it.
    TReadMapError ReadMapData(std::span<uint8_t>&, uint32_t, TMapDataTypes, TTileId) override { return Failure; }

    bool GetUFHeaderRec(TTileId, TUFHeaderRec&) override { return false; }
    bool GetNextUFHeaderRec(TUFHeaderRec&) override { return false; }
    bool GetPreviousUFHeaderRec(TUFHeaderRec&) override { return false; }
    // This depends on the scheme alone, not on map data, so the real answer can be given.
    CMapDB::TConLinks GetConLinks(uint8_t scheme) const override { return CMapDB::GetConLinks(scheme); }

    z48PWTextRef ReadString(uint32_t, TTileId) override { return u""; }
    TNameVariant ReadStringWithVoice(uint32_t, TTileId) override { return {0, u"", {}}; }
    z48PWTextRef ReadStringMatching(z48PWTextRef, int32_t, bool&, int32_t*, uint32_t, TTileId) override { return u""; }
    z48PWTextRef FindNameVariant(z48PWTextRef, int32_t*, uint32_t, TTileId) override { return {}; }

    uint8_t GetAdminAreaCtry(uint32_t, TTileId) override { return 0; }
    bool GetAdminAreaNames(uint32_t, TTileId, TAdminNames&, z48PWTextRef, int32_t) override { return false; }
    bool GetAdminAreaName(uint32_t, TTileId, const TAdminTextForm&, z48PWStringBase&, TAdminTextSource*) override {
        return false;
    }
    bool GetAdminTreeOff(uint32_t, TTileId, TAdminTreePlace&) override { return false; }
    void GetWaypointAddressText(const CBaseWaypoint&, z48PWStringBase&) override {}

    int32_t GetRegionCount() override { return 0; }
    bool ReadRegionCountry(int32_t, TAdminData&, bool, z48PWStringBase*) override { return false; }
    // Not 0, which could be taken for the index of a region.
    int32_t GetRegionOfAdmin(const TAdminData&) override { return -1; }
    bool ReadAdminRecord(uint8_t, uint32_t, TAdminData&, uint32_t&, bool, z48PWStringBase*) override { return false; }
    bool GetAdminPath(uint8_t, uint32_t, z48PWStringBase&, int32_t) override { return false; }
    int32_t GetLsdGroupIndex(int32_t, uint8_t, uint32_t&) override { return -1; }
    bool SelectCountry(int32_t) override { return false; }
    uint32_t GetTrafficPlacesSize() override { return 0; }
    CInstalledMapsList* GetInstalledMapsList() override { return nullptr; }
    IMapLocationFiles* GetLocationFiles() override { return nullptr; }

private:
    CMapBaseValues m_values;
    CHuffman m_codes;
};

}  // namespace

// Made at the first call, which the language keeps safe between threads, and alive until the
// program ends. Callers must not delete it.
IReader& GetClosedMap() {
    static CClosedMap map;
    return map;
}
