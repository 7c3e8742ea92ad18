// The texts of results that come out of tiles: "Name [areas]", then lines with the address and the categories, each
// behind a carriage return. Whoever shows or matches a result relies on that layout.
#pragma once

#include "SearchSys/src/Common/3DFile.h"

class CResultTexts {
public:
    // The names of categories and of their kinds among the texts of the user interface.
    static constexpr int32_t kFirstCategoryText = 197;
    static constexpr int32_t kFirstSubCategoryText = 73;
    static constexpr int32_t kLastSubCategory = 53;

    explicit CResultTexts(C3DFile& map) : m_map(map), m_reader(*map.GetReader()) {}

    // Each adds to the text, with the names of the tile that MakeGridTileId answers. False when the area can't be read;
    // the text is then as far as it has come.
    bool SetPOIStrings(const TPoiStruct& poi, z48PWStringBase& text, TTileId gridTile);
    bool SetPOIStrings(const TNodeAllData& node, z48PWStringBase& text, TTileId gridTile);
    bool SetLinksStrings(const TPoiStruct& piece, z48PWStringBase& text, TTileId gridTile);
    // Only the area, whatever its name. False also for a link without one.
    bool SetLinksStrings(const TLinkAllData& link, z48PWStringBase& text);
    void AddCategories(uint8_t category, uint8_t subCategory, z48PWStringBase& text) const;

private:
    bool ReadArea(uint32_t position, TTileId gridTile);
    bool AddNameAndArea(const TNodeAllData& node, z48PWStringBase& text, TTileId gridTile);
    void AddAddress(const TNodeAllData& node, bool onOwnLine, z48PWStringBase& text, TTileId gridTile);

    C3DFile& m_map;
    IReader& m_reader;
    // The area that was read last, which is also that of most neighbours. Empty for places outside all areas.
    z48PWString m_area;
    uint32_t m_areaPosition = TTileSection::kNone;
    TTileId m_areaTile;
};
