// A map whose data are the bytes of a fuzz target: those of its one tile, of its composed links and of its location
// file.
#pragma once

#include <string>

#include "Engine/MapRes/Data/MapLocationFiles.h"
#include "Engine/QTMap/Data/Reader.h"

// Answers with fixed values whatever the engine asks about the map, so that it always gets as far
// as the data, and hands out the input where the data are read. It is its own set of location
// files too, reached through GetLocationFiles() because that base is private.
class FuzzMapReader : public IReader, private IMapLocationFiles {
public:
    static constexpr TTileId kTile{1, 1, 6};
    static constexpr TTileId kComposedTile{0, 0, 4};

    explicit FuzzMapReader(std::span<const uint8_t> data) : m_data(data) {
        z48PByteCursor info(data);
        // These two bytes are not taken out of the input: m_data still begins with them, so they
        // are read again as map data.
        m_info = info.Read<uint16_t>() & 0x1FFF;  // connections of up to 64 bytes
        const std::string values = WriteBaseValues(), codes = WriteCodes();
        z48PByteCursor from(values.data(), values.size());
        // Both tables are built below from fixed bytes and do not depend on the input. If one is
        // refused, the target itself no longer fits the format, hence the abort.
        if (!m_values.Read(from)) std::abort();
        from = z48PByteCursor(codes.data(), codes.size());
        if (!m_codes.Load(from)) std::abort();
        m_file.sections[TLocationFile::Index].size = 64;
    }

    bool AttachThread(uint32_t, uint32_t, bool) override { return true; }
    const char* GetCountryCode(int32_t) override { return "CHE"; }
    int32_t FindCountry(z48PATextRef) override { return -1; }
    uint32_t GetMapId() const override { return 1; }
    const CMapBaseValues& GetMapBaseValues() const override { return m_values; }
    int32_t GetDataSupplier() const override { return 2; }
    int32_t GetDataVersion() const override { return 770; }
    bool IsPositionInMap(const vec2i&) override { return true; }
    const CHuffman& GetRoadCodes() const override { return m_codes; }
    const CHuffman& GetNameCodes() const override { return m_codes; }
    TTileId GetTileIdAt(const vec2i&, uint32_t) override { return kTile; }
    // No tile is ever denied, so callers go on to read its data.
    bool IsTileAvailable(TTileId) override { return true; }
    bool IsTileAvailableAt(const vec2i&, uint32_t) override { return true; }
    TSearchSysTileData GetSearchSysTileData(TTileId tile) override {
        TSearchSysTileData data;
        data.valid = data.finestLevel = true;
        data.rect = {1024, 1024, 2048, 2048};
        data.header.id = tile;
        data.header.roadInfo = m_info;
        // The four sections are the same range, the whole input, so the same bytes are read as
        // roads, nodes, strings and administrative data.
        const TTileSection section{0, 0, static_cast<uint32_t>(m_data.size())};
        data.header.roads = data.header.nodes = data.header.strings = data.header.administrative = section;
        return data;
    }
    void ClearVisibleTiles() override {}
    bool CollectVisibleTiles(const recti&, const TCollect&) override { return true; }
    // The span points at a static constant, so it stays valid after the call.
    std::span<const TTileId> GetVisibleTiles() override { return {&kTile, 1}; }

    TReadMapError ReadMapData(std::span<uint8_t>& to, uint32_t position, TMapDataTypes, TTileId) override {
        // The position is first cut to the size of the data, so the subtraction cannot wrap. With
        // 100 bytes, position 90 and room for 32, 10 bytes are copied; position 200 leaves 0 and
        // the answer is NotThere.
        const size_t size = std::min(m_data.size() - std::min<size_t>(position, m_data.size()), to.size());
        if (size == 0) return NotThere;
        std::copy_n(m_data.begin() + position, size, to.begin());
        // The caller's span shrinks to what was copied. A short read is still a Success, so
        // callers must go by the new size.
        to = to.first(size);
        return Success;
    }

    bool GetUFHeaderRec(TTileId, TUFHeaderRec& header) override {
        header = {kComposedTile, 0, 0, m_info & 0xFF};
        // Counts this header and those to come: GetNextUFHeaderRec() says yes at 2 and at 1 and no
        // at 0, so a walk meets three headers. Without this call first it says no at once.
        m_parts = 3;
        return true;
    }
    // Leaves the caller's header as it was, so each part of the walk has the values given by
    // GetUFHeaderRec().
    bool GetNextUFHeaderRec(TUFHeaderRec&) override { return --m_parts > 0; }
    bool GetPreviousUFHeaderRec(TUFHeaderRec&) override { return true; }
    CMapDB::TConLinks GetConLinks(uint8_t scheme) const override { return CMapDB::GetConLinks(scheme); }

    z48PWTextRef ReadString(uint32_t position, TTileId) override {
        // Odd positions give a text with a number to fill in, even ones a name with something
        // before a comma. Both are literals, so the reference stays valid.
        return position % 2 ? u"%d bis" : u"1A9,Seestrasse";
    }
    TNameVariant ReadStringWithVoice(uint32_t position, TTileId tile) override {
        return {0, ReadString(position, tile), {}};
    }
    // Neither the flag nor the number behind the pointer is set; the caller keeps its own values.
    z48PWTextRef ReadStringMatching(z48PWTextRef, int32_t, bool&, int32_t*, uint32_t position, TTileId tile) override {
        return ReadString(position, tile);
    }
    z48PWTextRef FindNameVariant(z48PWTextRef, int32_t*, uint32_t position, TTileId tile) override {
        return ReadString(position, tile);
    }
    bool GetAdminAreaNames(uint32_t position, TTileId, TAdminNames& names, z48PWTextRef, int32_t) override {
        names.names[2].Assign(u"Wallern");
        // Fails at 0, 8, 16 and so on, so callers meet both answers. The name has been filled in
        // even then.
        return position % 8 != 0;
    }
    uint8_t GetAdminAreaCtry(uint32_t, TTileId) override { return 207; }
    bool GetAdminAreaName(uint32_t position, TTileId, const TAdminTextForm&, z48PWStringBase& text,
                          TAdminTextSource*) override {
        text.Assign(u"[Wallern]");
        return position % 8 != 0;
    }
    bool GetAdminTreeOff(uint32_t, TTileId, TAdminTreePlace&) override { return true; }
    void GetWaypointAddressText(const CBaseWaypoint&, z48PWStringBase&) override {}
    // There are no regions, and the lookups of countries and administrative records that follow
    // all fail.
    int32_t GetRegionCount() override { return 0; }
    int32_t GetRegionOfAdmin(const TAdminData&) override { return -1; }
    bool ReadRegionCountry(int32_t, TAdminData&, bool, z48PWStringBase*) override { return false; }
    bool ReadAdminRecord(uint8_t, uint32_t, TAdminData&, uint32_t&, bool, z48PWStringBase*) override { return false; }
    bool GetAdminPath(uint8_t, uint32_t, z48PWStringBase&, int32_t) override { return false; }
    int32_t GetLsdGroupIndex(int32_t, uint8_t, uint32_t&) override { return -1; }
    bool SelectCountry(int32_t) override { return false; }
    // As large as the input, so that all of it can be read as traffic places.
    uint32_t GetTrafficPlacesSize() override { return static_cast<uint32_t>(m_data.size()); }
    CInstalledMapsList* GetInstalledMapsList() override { return nullptr; }
    IMapLocationFiles* GetLocationFiles() override { return this; }

private:
    bool Load(int32_t, const vec2i*) override { return true; }
    void Clear() override {}
    bool HasRegions() override { return true; }
    bool HasRangedFiles() override { return true; }
    bool IsInsideLocationsArea(const recti&) override { return true; }
    bool IsNearFile(int32_t, const vec2i&, int32_t) override { return true; }
    int32_t GetCount() override { return 1; }
    // Takes any index, though GetCount() says one. A loop over the files has to stop at the count,
    // as Select() will not end it.
    bool Select(int32_t) override { return true; }
    const TLocationFile& GetSections(int32_t) override { return m_file; }
    uint32_t GetStringIdBase() override { return 0; }
    uint32_t GetMapValue1() override { return 0; }
    uint32_t GetMapValue2() override { return 0; }
    uint32_t GetMemoryEstimate() override { return 0; }

    // The type sets the width, so callers name it. Copying bytes allows offsets that are not
    // aligned, such as 185; the offset is not checked, so the value has to fit in the string.
    template <class T>
    static void Put(std::string& to, size_t offset, T value) {
        std::memcpy(to.data() + offset, &value, sizeof value);
    }

    // A map of one tile on level 0, seven levels deep.
    static std::string WriteBaseValues() {
        constexpr size_t kHead = 184, kKind = 14, kTail = 158;
        // 356 bytes, all zero, so only the fields that differ from zero are put in below.
        std::string to(kHead + kKind + kTail, 0);
        Put<int64_t>(to, 8, 700000000000);        // 7 degrees north
        Put<int64_t>(to, 24, 11132000000000000);  // metres of a degree
        Put<int64_t>(to, 32, 100000000000);       // one
        Put<uint8_t>(to, 182, 1);
        // The one entry of 14 bytes runs from 184 to 197: its last field starts at 194 and takes
        // four bytes, up to where kRest begins.
        Put<uint8_t>(to, kHead, static_cast<uint8_t>(TMapDataTypes::ComposedLinks));
        Put<uint32_t>(to, kHead + 1, UINT32_MAX);
        Put<uint8_t>(to, kHead + 9, 4);
        Put<uint32_t>(to, kHead + 10, 2);
        constexpr size_t kRest = kHead + kKind;
        Put<uint32_t>(to, kRest + 8, 65536);
        Put<uint32_t>(to, kRest + 12, 65536);
        Put<uint8_t>(to, kRest + 16, 30);
        Put<uint32_t>(to, kRest + 71, 100);
        Put<uint16_t>(to, kRest + 103, 512);
        Put<uint32_t>(to, kRest + 111, 512);
        Put<uint16_t>(to, kRest + 115, 32);
        Put<uint32_t>(to, kRest + 117, 1000);
        Put<uint32_t>(to, kRest + 137, 65536);
        Put<uint32_t>(to, kRest + 141, 65536);
        Put<uint8_t>(to, kRest + 147, 6);
        Put<uint16_t>(to, kRest + 152, 1);
        char check = 0;
        // The exclusive or of all bytes is appended as the last one, so that over the finished 357
        // bytes it comes to zero. It has to follow the last Put, or the check no longer fits.
        for (const char byte : to) check = static_cast<char>(check ^ byte);
        return to + check;
    }

    // All symbols have seven bits: small ones and some large ones.
    static std::string WriteCodes() {
        constexpr uint32_t kSymbols = 128;
        // Room for two numbers that are filled in at the end, when the size is known: 8 + 128 * 4
        // = 520 bytes.
        std::string to(8, 0);
        for (uint32_t i = 0; i < kSymbols; ++i) {
            // The largest symbol is 127 * 509 = 64643, which still fits in the two bytes written
            // for it.
            const uint32_t symbol = i < 96 ? i : i * 509;
            // Low byte, high byte, length and code: for i = 100 the symbol is 50900, written as D4
            // C6 07 64. All 128 codes of seven bits are taken, so any seven bits of the input
            // stand for a symbol.
            for (const uint32_t byte : {symbol & 0xFF, symbol >> 8 & 0xFF, 7u, i}) to += static_cast<char>(byte);
        }
        Put<uint32_t>(to, 0, static_cast<uint32_t>(to.size()));
        // A binary tree with 128 leaves has 255 nodes.
        Put<uint32_t>(to, 4, 2 * kSymbols - 1);
        return to;
    }

    // Not a copy: the input has to outlive the reader.
    const std::span<const uint8_t> m_data;
    uint32_t m_info = 0;
    int32_t m_parts = 0;
    CMapBaseValues m_values;
    CHuffman m_codes;
    TLocationFile m_file;
};
