/*
 * Matches the search words against the texts of points, and then of streets, read straight from
 * the tiles. Search checks the request, runs SearchPoints, and goes on to SearchStreets only when
 * addresses are wanted and results are still lacking. Both passes build the text of a record in
 * m_text, let m_words judge it and pass the item to Add, which names it from m_text. So m_text
 * must belong to the record in hand from the match until Add. Returning false ends the whole
 * search, while a record that doesn't fit is just skipped.
 */
#include "SearchSys/src/Location/Nearby/ProximitySearch.h"

#include <algorithm>

#include "Platform/Core/Log.h"
#include "SearchSys/src/Common/HelperFunctions.h"
#include "SearchSys/src/Location/ResultPlace.h"

namespace {

constexpr char kProximitySearch[] = "SearchLocationsProximity";

// The line runs over the ends and the middles of pieces. False when this one touches neither of its ends.
bool JoinPiece(z48std::vector<vec2i>& line, const TPoiStruct& piece) {
    // With the line A, m, B, a piece from C to A with the middle n gives C, n, A, m, B. Each piece
    // adds an end and a middle, so ends stay at even indexes and middles at odd ones. MergeLinks
    // relies on that.
    if (piece.first == line.front() || piece.last == line.front()) {
        line.insert(line.begin(), {piece.first == line.front() ? piece.last : piece.first, piece.position});
    } else if (piece.first == line.back() || piece.last == line.back()) {
        line.insert(line.end(), {piece.position, piece.first == line.back() ? piece.last : piece.first});
    } else {
        return false;
    }
    return true;
}

}  // namespace

void MergeLinks(const CWGS84Utils& distances, z48std::vector<TPoiStruct>& pieces) {
    const auto isMerged = [](const TPoiStruct& piece) { return piece.record == TLinkRef::kNone; };
    // Pieces of one name must stand together, since the inner loop stops at the first other name.
    // The record as second key makes the outcome independent of the order in which they were read.
    std::ranges::sort(pieces, {}, [](const TPoiStruct& piece) { return std::pair(piece.names[0], piece.record); });
    z48std::vector<vec2i> line;
    for (auto piece = pieces.begin(); piece != pieces.end(); ++piece) {
        if (isMerged(*piece)) continue;
        line = {piece->first, piece->position, piece->last};
        for (auto other = piece + 1; other != pieces.end() && other->names[0] == piece->names[0]; ++other) {
            if (isMerged(*other) || !JoinPiece(line, *other)) continue;
            // A joined piece is only marked here, because both loops still hold iterators into the
            // vector. The marked ones are erased at the end.
            other->record = TLinkRef::kNone;
            // The house must outlive the piece that brought it. If several joined pieces have one,
            // the last joined wins.
            if (other->houseNumberKey != TLinkRef::kNone) piece->houseNumberKey = other->houseNumberKey;
        }
        // Three points mean that nothing was joined, and the piece keeps its own position.
        if (line.size() == 3) continue;
        int32_t segment = 0;
        CHelperFunctions::GetPointFromPercent(distances, line, 50, &segment);
        // Setting the lowest bit picks the piece's middle at one end of the segment. In a line of
        // seven points, segments 2 and 3 both give index 3, the middle of the second piece. The
        // index stays inside the line, as its last segment is odd already.
        piece->position = line[segment | 1];
    }
    std::erase_if(pieces, isMerged);
}

void CProximitySearch::SearchLocationsProximity() {
    TSearchStatus& status = m_context.status;
    CSearchResults& results = m_context.results;
    if (!m_context.input.WantsAddresses() && !m_context.input.WantsPois()) {
        status.nHint = TAlgErrors::NoneFound;
        return;
    }
    // A failed or cancelled search loses the results it had so far. Invalid input and missing
    // tiles are outcomes of their own and skip the clearing and the log entry.
    if (!Search() && !m_context.IsInvalidInput() && status.nError != TAlgErrors::TileMissing) {
        results.Clear();
        Z48_LOG(Error, "SearchLocationsProximity(): try-catch: Location searching failed!");
    }
    status.nResultState = results.GetItemCount() > 0 ? 0 : -1;
    m_context.progress.ReportProgress(100);
    m_context.SetHint(results.GetItemCount() > 0);
}

bool CProximitySearch::Search() {
    if (m_words.IsEmpty()) {
        Z48_LOG(Error, "SearchLocationsProximity(): Search input is invalid!");
        return m_context.Fail(TAlgErrors::InvalidSearch);
    }
    m_context.progress.ReportProgress(2);
    recti rect;
    if (!m_context.GetSearchRect(rect) || rect.IsDegenerate()) {
        Z48_LOG(Error, "SearchLocationsProximity(): Search rectangle is outside map's boundaries!");
        return m_context.Fail(TAlgErrors::InvalidSearch);
    }
    if (!SearchPoints(rect) || (m_context.input.WantsAddresses() && !HasEnough() && !SearchStreets(rect))) return false;
    if (HasEnough() && m_context.input.maxResults >= CSearchContext::kTooMany)
        m_context.status.nHint = TAlgErrors::TooManyFound;
    // Streets are added after the points, so the list is in order of distance only after this
    // sort.
    m_context.results.Sort(CSearchResults::EOrder::Nearest);
    return true;
}

bool CProximitySearch::HasEnough() const {
    // A limit of zero or less counts as one, so the search still runs until it has a first result.
    return m_context.results.GetItemCount() >= std::max<int32_t>(m_context.input.maxResults, 1);
}

bool CProximitySearch::IsListed(const TPoiStruct& point) const {
    if (!LocationKind::IsPoi(point.type))
        return m_context.input.WantsAddresses() && point.type <= LocationKind::kPostcode;
    return m_context.input.WantsPois() && point.category != TLocationData::kStreetCategory;
}

bool CProximitySearch::SearchPoints(const recti& rect) {
    CNearestTiles tiles(m_context, rect, kProximitySearch);
    // Peek takes nothing away, so the loop below still gets this tile. No tile at all is reported
    // as missing, but a failure keeps the error it already has.
    if (!tiles.Peek()) return !tiles.HasFailed() && m_context.Fail(TAlgErrors::TileMissing);
    m_context.progress.ReportProgress(10);
    CNearestPois points(m_context, tiles, m_context.input.GetPoiFilter(), false);
    // The limit is asked first, so that no further tile is read for a point that isn't needed.
    while (!HasEnough() && points.Next()) {
        const TPoiStruct& point = points.Get().record;
        if (!IsListed(point)) continue;
        // Points move the progress from 20 to at most 60, and streets go on from there to 100.
        m_context.progress.ReportProgress(20 + tiles.GetProgress(40));
        m_text.Clear();
        m_texts.SetPOIStrings(point, m_text, points.Get().gridTile);
        if (!m_words.MatchPoiText(m_text, point)) continue;
        TLocationData item = MakeTileResult(m_context.map, point);
        if (!Add(item)) return false;
    }
    return !points.HasFailed();
}

bool CProximitySearch::SearchStreets(recti rect) {
    const vec2i& centre = m_context.input.place;
    // The copy of the rectangle is cut down to the surroundings of the reference point. If nothing
    // is left, there are no streets to look at, which is a success and keeps the points already
    // found.
    if (IsPlaceSet(centre) && !rect.Intersect({centre, CNearestTiles::kNear, CNearestTiles::kNear})) return true;
    CNearestTiles tiles(m_context, rect, kProximitySearch);
    for (const CNearestTiles::TTile* tile; !HasEnough() && (tile = tiles.Peek()); tiles.Pop()) {
        // Without a reference point the rectangle isn't cut, and isNear alone keeps far tiles from
        // being read. The tile is popped only after the body, since the pointer leads into the
        // queue.
        if (!m_context.GoesOn() || (tile->isNear && !SearchStreetsOf(tile->id))) return false;
        m_context.progress.ReportProgress(60 + tiles.GetProgress(40));
    }
    return !tiles.HasFailed();
}

bool CProximitySearch::SearchStreetsOf(TTileId tile) {
    C3DFile& map = m_context.map;
    m_pieces.clear();
    if (!map.GetTileLinks(tile, m_words.Get(), CNearestTiles::kMostRecords, m_pieces)) {
        Z48_LOG(Error, "SearchLocationsProximity(): GetTileLinks(%i) failed", tile.GetWord());
        return m_context.Fail(TAlgErrors::SearchFailed);
    }
    // Only pieces of this one tile are joined, so a street that runs through several tiles can
    // give a result in each.
    MergeLinks(map.GetDistances(), m_pieces);
    for (const TPoiStruct& piece : m_pieces) {
        m_text.Clear();
        m_texts.SetLinksStrings(piece, m_text, map.MakeGridTileId(tile));
        if (!m_words.MatchPoiText(m_text, piece)) continue;
        TLocationData item = MakeTileResult(map, piece);
        bool isFound = true;
        // PlaceHouse returns false only when reading fails. That the link lacks the number is told
        // by isFound, and then the street is left out.
        if (piece.houseNumberKey != TLinkRef::kNone && !PlaceHouse({piece.houseNumberKey, tile}, item, isFound)) {
            return m_context.Fail(TAlgErrors::SearchFailed);
        }
        if (isFound && !Add(item)) return false;
        if (HasEnough()) break;
    }
    return true;
}

// Its number goes in front of the text.
bool CProximitySearch::PlaceHouse(const TLinkRef& link, TLocationData& item, bool& hasHouse) {
    C3DFile& map = m_context.map;
    TLocAddressRecord address;
    if (map.FillAddressRecord(link, address, m_words.Get()) != IReader::Success) return false;
    hasHouse = address.linkRecord != TLinkRef::kNone;
    if (!hasHouse) return true;
    if (map.GetLinkDrawData(link, m_link, false) != IReader::Success) {
        Z48_LOG(Error, "SearchLocationsProximity(): GetLinkDrawData(%i) failed! ", link.record);
        return false;
    }
    // GetPlace is given the item, so its link, side and percentage are filled in first.
    item.SetLink(link);
    item.side = address.side;
    item.percent = address.positionPercent;
    item.position = CResultPlace(map, m_context.input).GetPlace(m_link, item);
    // For the number 12 the text becomes "<12> " followed by the street's text.
    m_text = z48PWString(u"<") + address.number + u"> " + m_text;
    return true;
}

bool CProximitySearch::Add(TLocationData& item) {
    item.SetName(m_text);
    // The distance is taken from the final position, which PlaceHouse may have moved from the
    // street's middle to the house.
    item.distance = m_context.GetDistanceM(item.position);
    item.mark = TLocationData::Ordinary;
    return m_context.AddItem(item);
}
