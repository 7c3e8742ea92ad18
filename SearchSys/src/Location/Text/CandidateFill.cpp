/*
 * Collects the locations that the typed tokens lead to in a hash table and counts how many tokens
 * each one meets. A sweep reads the index lists token by token: the first token with hits inserts
 * candidates, later ones only mark those already there. After each sweep PlansAnotherSweep decides
 * whether to go on, with a smaller ring if the table was full, with the areas after the base
 * names, or without the limits that a category brought. The flags it sets steer the next sweep,
 * and m_number, m_token and m_inserts tell the lower methods which token is being read.
 */
#include "SearchSys/src/Location/Text/CandidateFill.h"

#include <algorithm>

#include "Platform/Core/Log.h"
#include "Platform/Core/Numbers.h"

namespace {

// How far a sweep reaches and whether it stops after the base names. whenFull is the index in
// kRings of the ring to try next if the table overflows.
struct TRing {
    uint32_t radius;  // map units
    bool readsOnlyBaseNames;
    uint8_t whenFull;
};
constexpr uint32_t kNoRadius = UINT32_MAX;
constexpr uint8_t kEverything = 0, kBaseNamesFirst = 1, kSmallestRing = 2, kWidestRing = 7;
// The constants above are indexes into this table, so its order matters. From the first ring the
// way down is 0, 7, 6, 5, 4, 3, 2: all words at shrinking distances, then base names alone,
// starting wide again. Ring 2 leads to itself and ends the search.
constexpr TRing kRings[] = {
    {kNoRadius, false, kWidestRing},
    {kNoRadius, true, 4},
    {10000, true, kSmallestRing},
    {100000, true, 2},
    {1000000, true, 3},
    {10000, false, 4},
    {100000, false, 5},
    {1000000, false, 6},
};

// Of the tiles of a level.
uint32_t GetTileDiagonal(const IReader& reader, uint32_t level) {
    // 1.41 stands for the square root of 2.
    return z48Round<uint32_t>(1.41 * reader.GetMapBaseValues().GetTileSize(level));
}

}  // namespace

CCandidateFill::CCandidateFill(CSearchContext& context, TTextSearch& search, const CTokenHits& hits,
                               const CCountryRanges& countries, CLocationHashTable& table)
    : m_context(context),
      m_search(search),
      m_hits(hits),
      m_countries(countries),
      m_table(table),
      m_filter(context.input.GetPoiFilter()),
      m_hitTokens(search.CountHitTokens()),
      m_isNearestFirst(context.input.order == TSearchInput::kNearestFirst) {
    for (const TLocationSearchToken& token : search.tokens.list) {
        m_hasCategoryToken |= token.hits != 0 && token.flags & TLocationSearchToken::IsCategory;
    }
}

bool CCandidateFill::FillUpHashTableCoreSL() {
    m_search.mostMatched = 0;
    if (!ReadOldMapPois()) return false;
    m_ring = GetFirstRing();
    do {
        // The sweep for areas adds to what the base names have found; every other sweep starts
        // from an empty table.
        if (!m_readsAreas) m_table.Reset();
        if (!Sweep()) return false;
    } while (PlansAnotherSweep());
    return true;
}

// On older maps the POI categories 0 and 6 can't be told apart by the index item alone. The list
// of the first category is loaded only when that matters: on the mixed map, or when the filter
// leaves out one of the two.
bool CCandidateFill::ReadOldMapPois() {
    constexpr uint32_t kMixedMap = 36133;
    if (m_context.reader.GetDataVersion() >= TTextSearch::kFirstNewMap) return true;
    m_isMixedMap = m_context.reader.GetMapId() == kMixedMap;
    if (!m_isMixedMap && m_filter.Wants(0) && m_filter.Wants(6)) return true;
    return CLocationIndex(m_context).FillOffsetList("z48pt000", true, m_poisOfFirstCategory.emplace());
}

bool CCandidateFill::IsOneWord() const {
    return m_hitTokens == 1 || (m_hitTokens == 2 && m_search.tokens.hasNumber);
}

// A search by distance needs no ring of its own, since Sweep limits the radius by maxDistance. A
// single word is looked for in base names first, which keeps the table small.
uint8_t CCandidateFill::GetFirstRing() const {
    if (m_isNearestFirst) return kEverything;
    if (IsOneWord()) return kBaseNamesFirst;
    return !m_table.IsCapped() || m_hasCategoryToken ? kEverything : kWidestRing;
}

bool CCandidateFill::PlansAnotherSweep() {
    constexpr uint32_t kEnoughOwnMatches = 500, kFewBest = 9;
    const bool hasReadAreas = std::exchange(m_readsAreas, false);
    if (m_isFull) {
        // In the smallest ring there is nothing left to narrow, so the search ends with the full
        // table as it is.
        if (!Z48_LOG_UNLESS(m_ring != kSmallestRing, "Locations search: Hash table is full!")) return false;
        m_ring = kRings[m_ring].whenFull;
        return true;
    }
    // If the base names gave at most 500 own matches in the last token read, one more sweep reads
    // the areas into the same table. hasReadAreas keeps it from running twice.
    if (m_ring == kBaseNamesFirst) return m_readsAreas = !hasReadAreas && m_ownMatches <= kEnoughOwnMatches;
    // The points of a category have made the ring so small that little is left: the word may mean something else.
    if (!m_usesCategories || !m_hasCategoryToken || m_hasSaved || m_ring == kEverything || m_bestReached > kFewBest) {
        return false;
    }
    // With 1 to 9 best candidates these are saved, and the next sweep keeps the categories but
    // inserts no addresses. With none, the category lists are left out instead. Either way one of
    // the tests above is met next time, so this happens once.
    m_hasSaved = m_usesCategories = m_bestReached != 0;
    m_ring = !m_hasSaved && IsOneWord() ? kBaseNamesFirst : kEverything;
    for (const TLocMainIndex& candidate : m_table.GetEntries()) {
        if (m_hasSaved && candidate.matched >= m_search.mostMatched) m_search.Save(candidate);
    }
    return true;
}

bool CCandidateFill::Sweep() {
    m_isFull = false;
    m_radius = kRings[m_ring].radius;
    if (m_isNearestFirst) {
        const uint32_t cell = GetTileDiagonal(m_context.reader, m_context.reader.GetMapBaseValues().levelCount);
        // Distances are measured to the centre of a cell, so a cell's diagonal is added to keep
        // places near its edge.
        m_radius = std::min(m_radius, z48Saturate<uint32_t>(int64_t{m_context.input.maxDistance} + cell));
    }
    const z48std::vector<TLocationSearchToken>& tokens = m_search.tokens.list;
    // The list must not be empty, as its size divides here. Three tokens give steps of 3, or 1
    // where the rules apply, since 10 / 3 / 5 is 0.
    const auto step = std::max(10 / static_cast<int32_t>(tokens.size()) / (m_search.cj.areRulesApplied ? 5 : 1), 1);
    m_inserts = true;
    for (m_number = 0; m_number < tokens.size() && !m_isFull; ++m_number) {
        m_token = &tokens[m_number];
        if (m_token->hits == 0) continue;
        if (!ReadToken()) return false;
        // Reached only after a token with hits, so tokens without any never use up the inserting
        // turn.
        m_inserts = false;
        m_context.progress.ReportProgress(8 + (m_number + 1) * step);
    }
    return true;
}

bool CCandidateFill::ReadToken() {
    // Both counters are of one token; after a sweep PlansAnotherSweep sees those of the last token
    // read.
    m_bestReached = m_ownMatches = 0;
    for (const CTokenHits::TList& list : m_hits.GetLists(*m_token)) {
        if (m_isFull) break;
        if ((list.isOfCategory && (m_readsAreas || !m_usesCategories)) || !IsFileInReach(list.file)) continue;
        // The file must be selected first: ReadList takes the sections of the current one.
        if (!m_context.SelectFile(list.file) || !ReadList(list)) return false;
    }
    return true;
}

bool CCandidateFill::IsFileInReach(int32_t file) const {
    if (!m_isNearestFirst) return true;
    const IReader& reader = m_context.reader;
    const TLocationFile& sections = m_context.files.GetSections(file);
    // Widened by the diagonals of a smallest tile and of the file's own tile, in 64 bits so that
    // kNoRadius doesn't wrap.
    return sections.distance <= int64_t{m_radius} + GetTileDiagonal(reader, reader.GetMapBaseValues().levelCount) +
                                    GetTileDiagonal(reader, sections.tile.GetLevel());
}

bool CCandidateFill::ReadList(const CTokenHits::TList& list) {
    const TLocationFile& file = m_context.files.GetSections();
    const bool endsWithBaseNames = kRings[m_ring].readsOnlyBaseNames && !m_readsAreas && !list.isOfCategory;
    THit hit{.key = {static_cast<uint32_t>(list.file), 0},
             .isCategoryOnly = list.isOfCategory,
             .hasCategories = list.hasCategories && m_usesCategories && !m_readsAreas};
    COffsetList items(m_context, list.entry);
    while (!m_isFull && items.Next()) {
        const TOffsetItem& item = items.Get();
        // Relies on base names coming first in a list; the rest is skipped unread.
        if (endsWithBaseNames && !item.isBaseName) break;
        hit.key.offset = item.offset;
        // Most of what a later token leads to is no candidate.
        TLocMainIndex* const candidate = m_inserts ? nullptr : m_table.Find(hit.key);
        if (!m_inserts && !candidate) continue;
        // Classify has to come first, as it fills in the kind that the other two tests read.
        if (!Classify(item, file, hit) || !IsWanted(hit) || !IsInRing(hit, item.cell)) continue;
        if (candidate) {
            Mark(hit, *candidate);
        } else {
            Insert(hit, item.cell);
        }
    }
    // Stopping because the table is full is no failure; m_isFull tells the sweep.
    return !items.HasFailed();
}

// False for a location that this token doesn't count for.
bool CCandidateFill::Classify(const TOffsetItem& item, const TLocationFile& file, THit& hit) const {
    using enum ELocationClass;
    hit.isBaseName = item.isBaseName;
    hit.wordPosition = item.wordPosition;
    switch (item.locationClass) {
        case Area:
            hit.kind = item.GetAreaKind();
            break;
        case Other:
            hit.kind = item.isBaseName ? LocationKind::kLastTown : LocationKind::kLink;
            break;
        case Postcode:
            hit.kind = LocationKind::kPostcode;
            break;
        case NumberedStreet:
            hit.kind = LocationKind::kNumberedStreet;
            break;
        case LinkedStreet:
            if (file.streets < file.addresses) return false;  // the file has them in both forms
            hit.kind = LocationKind::kLinkedStreet;
            break;
        case ImportantPoi:
        case SimplePoi:
            return ClassifyPoi(item, hit);
    }
    // Joined tokens count for POIs alone, and those have returned above.
    return !(m_token->flags & TLocationSearchToken::IsJoined);
}

bool CCandidateFill::ClassifyPoi(const TOffsetItem& item, THit& hit) const {
    uint8_t category = item.GetPoiCategory();
    if (m_poisOfFirstCategory && (category == 0 || category == 6)) {
        // Binary search needs the list in ascending order of keys.
        category = std::binary_search(m_poisOfFirstCategory->begin(), m_poisOfFirstCategory->end(), hit.key) ? 0 : 6;
    }
    const bool isImportant = m_isMixedMap ? category == 0 : item.locationClass == ELocationClass::ImportantPoi;
    hit.kind = isImportant ? LocationKind::kImportantPoi : LocationKind::kSimplePoi;
    return m_filter.Wants(category);
}

bool CCandidateFill::IsWanted(const THit& hit) const {
    // The sweep before has already counted base names, and counting them again would raise matched
    // twice for one token.
    if (m_readsAreas && hit.isBaseName && (m_inserts || hit.kind != LocationKind::kPostcode)) return false;
    const TSearchInput& input = m_context.input;
    const bool isOfWantedKind =
        LocationKind::IsPoi(hit.kind) ? input.WantsPois() : input.WantsAddresses() && !m_hasSaved;
    // Unwanted kinds are kept out when inserting. Later tokens can only reach what is in the
    // table, so for them the kind is not tested again.
    return (isOfWantedKind || !m_inserts) && m_countries.IsWanted(hit.key);
}

bool CCandidateFill::IsInRing(const THit& hit, uint32_t cell) {
    // Areas up to postcodes and important POIs are kept at any distance, unless the nearest are
    // wanted first.
    const bool countsEverywhere = hit.kind <= LocationKind::kPostcode || hit.kind == LocationKind::kImportantPoi;
    return m_radius == kNoRadius || (countsEverywhere && !m_isNearestFirst) || GetDistance(cell) <= m_radius;
}

uint32_t CCandidateFill::GetDistance(uint32_t cell) {
    const vec2i& reference = m_context.input.absolutePlace;
    // Neighbouring items often share a cell, so the last distance is kept. Without a reference
    // point it stays unchanged.
    if (std::exchange(m_cell, cell) != cell && IsPlaceSet(reference)) {
        m_cellDistance = z48Round<uint32_t>(vec2d(m_context.map.GetTileCentre(cell)).GetDistance(vec2d(reference)));
    }
    return m_cellDistance;
}

uint8_t CCandidateFill::GetEarlierPosition(uint8_t a, uint8_t b) const {
    if (a == TOffsetItem::kNoPosition || b == TOffsetItem::kNoPosition) return std::min(a, b);
    // Of positions 2 and 5 this gives 2, or 5 when the tokens run backwards.
    return m_search.areTokensReversed ? std::max(a, b) : std::min(a, b);
}

void CCandidateFill::Insert(const THit& hit, uint32_t cell) {
    m_isFull = m_table.IsFull();
    if (m_isFull) return;
    TLocMainIndex& candidate = m_table.Insert(hit.key);
    // Count raises matched to at least 1, so 0 marks an entry that has just been made.
    const bool isNew = candidate.matched == 0;
    if (hit.wordPosition != TOffsetItem::kNoPosition) {
        const bool isOwn = !isNew && candidate.lastToken == m_number;
        candidate.wordPosition =
            isOwn ? GetEarlierPosition(candidate.wordPosition, hit.wordPosition) : hit.wordPosition;
    }
    if (!isNew) {
        if (hit.isBaseName) candidate.kind = std::min(candidate.kind, hit.kind);
        if (candidate.lastToken == m_number) CountAsOwn(hit, candidate);
        return;
    }
    candidate.kind = hit.kind;
    candidate.distance = GetDistance(cell);
    // The sweep for areas must keep the best count reached before, or a new candidate with one
    // token would pass for the best.
    if (!m_readsAreas) m_search.mostMatched = 1;
    Count(hit, candidate);
}

// Where the index tells positions in names, the tokens must be met in their order.
void CCandidateFill::Mark(const THit& hit, TLocMainIndex& candidate) {
    if (hit.isBaseName) candidate.kind = std::min(candidate.kind, hit.kind);
    const bool isOwn = candidate.lastToken == m_number;
    const uint8_t before = candidate.wordPosition, now = hit.wordPosition;
    if (now != TOffsetItem::kNoPosition) {
        candidate.wordPosition = isOwn ? GetEarlierPosition(before, now) : now;
        // Compares with the position from before the update above: 1 then 3 is in order, 3 then 1
        // is not and doesn't count. A second hit of the same token doesn't count either once a
        // position is known.
        const bool isInOrder = m_search.areTokensReversed ? before > now : before < now;
        if (!isInOrder || (isOwn && before != TOffsetItem::kNoPosition)) return;
    }
    // A token normally counts once for each candidate; RepeatsBeginning lifts that, but matched
    // never passes the number of tokens with hits.
    const bool counts = !isOwn || m_token->flags & TLocationSearchToken::RepeatsBeginning;
    if (counts && candidate.matched < m_hitTokens) {
        Count(hit, candidate);
    } else if (isOwn) {
        CountAsOwn(hit, candidate);
    }
}

void CCandidateFill::Count(const THit& hit, TLocMainIndex& candidate) {
    ++candidate.matched;
    // Cleared for the new token, or CountAsOwn would take its hit for one already counted.
    candidate.hasLastTokenAsOwn = false;
    CountAsOwn(hit, candidate);
    if (m_token->flags & TLocationSearchToken::IsCountry) candidate.hasCountry = true;
    if (m_token->flags & TLocationSearchToken::IsNumber) ++candidate.numberHits;
    candidate.lastToken = m_number;
    if (candidate.matched >= m_search.mostMatched) {
        // Not reset when the best count rises, so it holds how many reached the best of their
        // moment.
        ++m_bestReached;
        m_search.mostMatched = candidate.matched;
    }
}

// A token may begin a word of a location's areas and, further on in the index, one of its name.
void CCandidateFill::CountAsOwn(const THit& hit, TLocMainIndex& candidate) {
    if (candidate.hasLastTokenAsOwn || (!hit.isBaseName && !hit.isCategoryOnly)) return;
    candidate.hasLastTokenAsOwn = true;
    // A base name found in a list with categories in use is booked as a category hit.
    ++(hit.isBaseName && !hit.hasCategories ? candidate.baseNameHits : candidate.categoryHits);
    ++m_ownMatches;
}
