/*
 * Lists the points of interest around the reference point, going outwards until enough are found.
 * Search sets the rectangle, opens the tiles in it and draws points from CNearestPois; IsListed
 * checks the record cheaply, Take reads its text and adds it, and HasEnough decides when to stop.
 * Depending on the edition, HasEnough also narrows the rest of the search to important points.
 */
#include "SearchSys/src/Location/Nearby/AroundPointSearch.h"

#include "Platform/Core/Exception.h"
#include "Platform/Core/Log.h"

void CAroundPointSearch::SearchPOIAroundPoint() {
    CSearchResults& results = m_context.results;
    // Invalid input is left without a log entry, and the results are not cleared for it.
    if (!Search() && !m_context.IsInvalidInput()) {
        results.Clear();
        Z48_LOG(Error, "SearchPOIAroundPoint(): try-catch: Location searching failed!");
    }
    m_context.progress.ReportProgress(100);
    if (results.GetItemCount() >= CSearchContext::kTooMany) m_context.status.nHint = TAlgErrors::TooManyFound;
    m_context.SetHint(results.GetItemCount() > 0);
    m_context.status.nResultState = 0;
}

bool CAroundPointSearch::Search() {
    const CSearchProgress& progress = m_context.progress;
    m_context.GetSearchRect(m_rect);
    progress.ReportProgress(10);
    if (m_rect.IsDegenerate()) {
        Z48_LOG(Error, "SearchPOIAroundPoint(): GetVisibleTiles(Rect(%i,%i,%i,%i)) failed!", m_rect.minX, m_rect.minY,
                m_rect.maxX, m_rect.maxY);
        Z48_RAISE(excExternal, 0);
        return false;
    }
    CNearestTiles tiles(m_context, m_rect, "SearchPOIAroundPoint");
    // No tile at all makes the search invalid, while a failure in reading keeps the error that it
    // has set.
    if (!tiles.Peek()) return !tiles.HasFailed() && m_context.Fail(TAlgErrors::InvalidSearch);
    progress.ReportProgress(40);

    TPoiFilter filter = m_context.input.GetPoiFilter();
    filter.firstType = LocationKind::kImportantPoi;
    CNearestPois pois(m_context, tiles, filter, !m_context.edition.keepsRoomForImportantPois);
    // Points come by rising distance, so the first one beyond the limit ends the search.
    while (pois.Next() && pois.Get().distance <= CSearchContext::kMaxPoiDistance) {
        if (!IsListed(pois.Get().record)) continue;
        const int32_t before = m_context.results.GetItemCount();
        if (!Take(pois.Get())) return false;
        // A point whose text lacks the words adds nothing, so HasEnough is asked only when the
        // list has grown.
        if (m_context.results.GetItemCount() > before && HasEnough(pois)) break;
        progress.ReportProgress(40 + tiles.GetProgress(50));
    }
    m_context.results.Sort(CSearchResults::EOrder::Nearest);
    return !pois.HasFailed();
}

bool CAroundPointSearch::IsListed(const TPoiStruct& poi) const {
    // A tile can reach past the rectangle, so the position is tested as well.
    return m_wanted.Wants(poi.category) && poi.category != TLocationData::kStreetCategory &&
           m_rect.Contains(poi.position);
}

// When it has the words.
bool CAroundPointSearch::Take(const CNearestPois::TPoi& poi) {
    m_text.Clear();
    m_texts.SetPOIStrings(poi.record, m_text, poi.gridTile);
    // A point without the words is skipped and not a failure, hence true.
    if (!m_words.IsEmpty() && !m_words.MatchPoiText(m_text, poi.record)) return true;
    TLocationData item = MakeTileResult(m_context.map, poi.record);
    item.SetName(m_text);
    item.distance = poi.distance;
    item.mark = TLocationData::Ordinary;
    return m_context.AddItem(item);
}

// The last tenth of the list may be kept for important points, such as an airport, which then make it up to four times
// as long.
bool CAroundPointSearch::HasEnough(CNearestPois& pois) {
    const int32_t wanted = m_context.input.maxResults, found = m_context.results.GetItemCount();
    if (!m_context.edition.keepsRoomForImportantPois) return found >= wanted;
    // This matters when a single result is wanted: one near point is enough, whereas one that
    // isn't near leads to the search for up to 4.
    if (!m_takesOnlyImportant && pois.Get().isNear && found >= wanted) return true;
    // For 20 wanted, the slack is 2: from 18 results on only important points are taken, until
    // there are 80. For 4 wanted it would round to 0, so it is at least 1.
    const int32_t slack = std::max((wanted + 5) / 10, 1);
    // Once set it stays set, as the simple points are left out for good.
    m_takesOnlyImportant = m_takesOnlyImportant || !pois.Get().isNear || found >= wanted - slack;
    if (m_takesOnlyImportant) pois.LeaveOutSimplePois();
    return m_takesOnlyImportant && found >= 4 * wanted;
}
