// Collects the named links and the nodes of the tiles around a point, in squares that grow.
#pragma once

#include "SearchSys/src/Common/3DFileWalks.h"
#include "SearchSys/src/Location/SearchContext.h"

struct TPointQuery {
    enum class EMode : uint8_t {
        Listing,      // streets, points of interest or postcodes, until there are enough
        CurrentArea,  // the streets within reach, and the nearest node of any kind
        Completion,   // the same with the nearest postcode
    };

    EMode mode = EMode::Listing;
    vec2i place;        // absolute
    int32_t reach = 0;  // not of a listing

    bool IsListing() const { return mode == EMode::Listing; }
};

struct TPointCandidate {
    uint8_t kind = LocationKind::kLink;
    uint8_t category = 0;
    uint8_t subCategory = 0;
    int32_t distance = INT32_MAX;  // map units
    vec2i foot{};                  // its nearest point, absolute
    // Positions in the tile that keeps the names.
    TTileId gridTile{};
    uint32_t name = TTileSection::kNone;
    uint32_t area = TTileSection::kNone;
    uint32_t address = TTileSection::kNone;  // of a node
    // Of a street with houses, other than in a listing.
    TLinkRef link{};
    uint32_t segment = 0;

    bool IsStreet() const { return kind == LocationKind::kLink; }
};

class CPointCandidates {
public:
    CPointCandidates(CSearchContext& context, const TPointQuery& query)
        : m_context(context), m_query(query), m_rings(context.map) {}

    // False, with a message, when the map can't be read.
    [[nodiscard]] bool Collect();
    // The nearest first.
    const z48std::vector<TPointCandidate>& GetList() const { return m_list; }
    const std::optional<TPointCandidate>& GetNearestNode() const { return m_nearestNode; }

private:
    bool SearchSquare(int64_t reach);
    bool SearchStreets(TTileId tile);
    void TakeStreet(TLinkAllData& link, TTileId gridTile);
    bool SearchNodes(TTileId tile);
    bool IsListed(const TNodeAllData& node) const;
    void Add(const TPointCandidate& candidate);
    bool HasEnough();
    void CompactPointCandidates();

    CSearchContext& m_context;
    const TPointQuery m_query;
    C3DFile::CTileRings m_rings;
    z48std::vector<TTileId> m_tiles;  // that the square has added, the nearest first
    size_t m_tile = 0;                // among them
    z48std::vector<TPointCandidate> m_list;
    std::optional<TPointCandidate> m_nearestNode;
    bool m_wantsStreets = true;
    bool m_isFull = false;
};

// The place on a link that is nearest to an absolute one, and how far that is in map units.
struct TLinkFoot {
    vec2i place{};
    int32_t distance = INT32_MAX;
    uint32_t segment = 0;
};
TLinkFoot FindFootOnLink(const C3DFile& map, std::span<const vec2i> points, const vec2i& place);
