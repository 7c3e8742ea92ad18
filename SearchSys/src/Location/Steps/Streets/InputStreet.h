// The street that an earlier step has found, and its links.
//
// A result has room for two numbers. The address step tells in one the record of a link of the street, and in the other
// how far the street's own position is from the middle of that link's tile, roughly. They come back as the offset and
// the country of the request's area, and the position as its reference point.
#pragma once

#include "SearchSys/src/Common/3DFileWalks.h"
#include "SearchSys/src/Location/SearchContext.h"

uint32_t PackTileOffset(const CMapBaseValues& map, const vec2i& offset);

struct TInputStreet {
    z48PWString name;  // as its link has it, with road numbers
    z48PWString areas;
    uint32_t area = TAdminArea::kNone;  // in the tree
};
// False, with a message, when there is no such link.
[[nodiscard]] bool GetInputStreetName(CSearchContext& context, TInputStreet& street);

// The named links of the tiles within so many metres to each side of the reference point.
//
//     while (links.Next()) use(links.Get());
//     if (links.HasFailed()) return false;
//
// No other link may be read on the way.
class CLinksAround {
public:
    CLinksAround(CSearchContext& context, const char* search, uint16_t flags, int32_t metres);

    bool Next();
    // Behind the last link: goes on with the tiles that a larger square adds.
    void Widen(int32_t metres);
    // The map can't be read, or the search has been cancelled.
    bool HasFailed() const { return m_hasFailed; }

    const TLinkAllData& Get() { return m_links.Get(); }
    const TLocAddressRecord& GetAddress() { return m_links.GetAddress(); }
    TTileId GetNameTile() const { return m_links.GetNameTile(); }
    // Links of one street mostly follow each other: what is known of the name of the one before still holds.
    bool HasNewName() const { return m_hasNewName; }

private:
    bool OpenNextTile();

    CSearchContext& m_context;
    C3DFile::CTileRings m_square;
    C3DFile::CLinkWalk m_links;
    size_t m_nextTile = 0;
    uint32_t m_name = TTileSection::kNone;
    bool m_hasNewName = true;
    bool m_hasFailed = false;
};
