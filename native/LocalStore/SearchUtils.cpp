/*
 * Matches keywords against two process-wide indexes, one over the names of recent searches and one
 * over those of saved places. ssInit builds whichever index is missing, pulling each name through
 * a callback by its number, and a search only reads what was built. Because entries are numbered
 * by list index or lid, a hit's id leads straight back to its record, and saved places also get a
 * distance from the reference point. After a change of names the order is ssInvalidate, then
 * ssInit.
 */
#include "native/LocalStore/SearchUtils.h"

#include <algorithm>

#include "native/LocalStore/KeywordIndex.h"
#include "native/LocalStore/Places/SearchEngineMgr.h"
#include "native/LocalStore/Recent/RecentStore.h"
#include "native/Log.h"

namespace SearchUtils {
namespace {

// The base letters of a run of characters. Ligatures and letters without one have the nearest: a for ash, d for eth, t
// for thorn, s for the sharp and the long s, e for schwa, y for yogh.
struct TLetterRun {
    char16_t first;
    std::string_view letters;
};

// Must stay sorted by first and free of overlaps, since u16Normalize looks only at the last run
// that begins at or before a character. Gaps are deliberate: the run at 0x00C0 has 23 letters and
// ends at 0x00D6, so the multiplication sign at 0x00D7 stays as it is.
constexpr TLetterRun kLetterRuns[] = {
    {0x0041, "abcdefghijklmnopqrstuvwxyz"},
    {0x0061, "abcdefghijklmnopqrstuvwxyz"},
    {0x00C0, "aaaaaaaceeeeiiiidnooooo"},
    {0x00D8, "ouuuuytsaaaaaaaceeeeiiiidnooooo"},
    {0x00F8, "ouuuuytyaaaaaaccccccccddddeeeeeeeeeegggggggghhhhiiiiiiiiii"},
    {0x0134, "jjkk"},
    {0x0139, "llllll"},
    {0x0140, "lllnnnnnn"},
    {0x014C, "oooooo"},
    {0x0154, "rrrrrrssssssssttttttuuuuuuuuuuuuwwyyyzzzzzzsbbbb"},
    {0x0187, "cc"},
    {0x018A, "ddd"},
    {0x018E, "ee"},
    {0x0191, "ffg"},
    {0x0197, "ikkl"},
    {0x019D, "nnooo"},
    {0x01A4, "pp"},
    {0x01AB, "ttttuu"},
    {0x01B2, "vyyzz"},
    {0x01CD, "aaiioouuuuuuuuuueaaaaaaggggkkoooo"},
    {0x01F0, "j"},
    {0x01F4, "gg"},
    {0x01F8, "nnaaaaooaaaaeeeeiiiioooorrrruuuussttyyhhnd"},
    {0x0224, "zzaaeeooooooooyylnt"},
    {0x0253, "b"},
    {0x0255, "cdd"},
    {0x0259, "ee"},
    {0x0260, "g"},
    {0x0266, "h"},
    {0x0268, "i"},
    {0x026B, "lll"},
    {0x0271, "mnn"},
    {0x027C, "rr"},
    {0x0282, "s"},
    {0x0288, "t"},
    {0x028B, "v"},
    {0x0290, "zz"},
    {0x029D, "j"},
    {0x02A0, "q"},
    {0x1E00, "aabbbbbbccddddddddddeeeeeeeeeeffgghhhhhhhhhhiiiikkkkkkllllllllmmmmmmnnnnnnnnoooooooopppprrrrrrrr"},
    {0x1E60, "ssssssssssttttttttuuuuuuuuuuvvvvwwwwwwwwwwxxxxyyzzzzzzhtwya"},
    {0x1EA0, "aaaaaaaaaaaaaaaaaaaaaaaaeeeeeeeeeeeeeeeeiiiioooooooooooooooooooooooouuuuuuuuuuuuuuyyyyyyyy"},
};

constexpr uint32_t kMinWendmarkEntries = 3000;

KeywordIndex sg_Recent;
KeywordIndex sg_Wendmark;

KeywordIndex& GetIndex(ESource source) {
    return source == ESource::Recent ? sg_Recent : sg_Wendmark;
}

// Without a data file the index is still built, with 3000 empty names. A lid without a name also
// gives an empty text rather than being skipped, which keeps entry numbers equal to lids.
void ssInitWendmark() {
    if (sg_Wendmark.IsBuilt()) return;
    const LdbDataFile* file = SearchEngineMgr::GetLdbDataFile();
    if (!file) BRIDGE_LOG("SearchManager::VelmorIndexerInsert(), Error: failed to get LdbDataFile.");
    const auto ssWMGetName = [file](uint16_t lid) { return file ? file->GetTable().GetName(lid).value_or(u"") : u""; };
    sg_Wendmark.ssIndexer(std::max(kMinWendmarkEntries, file ? file->GetTable().GetCapacity() : 0), ssWMGetName);
}

// The index asks for all 100 places of the list, so those past its end give an empty name. The
// view points into the record and is good only until the list changes.
std::u16string_view ssREGetName(uint16_t index) {
    const _tRecentRecord* record = QueryRecentByIndex(index);
    return record ? record->texts[_tRecentRecord::Name] : std::u16string_view();
}

void ssInitRecent() {
    if (!sg_Recent.IsBuilt()) sg_Recent.ssIndexer(CSearchRecent::kCapacity, ssREGetName);
}

// Hits keep kNoDistance when there is no data file or their lid has no position.
void MeasureDistances(std::span<THit> hits, TLdbPosition reference) {
    const LdbDataFile* file = SearchEngineMgr::GetLdbDataFile();
    if (!file) return;
    for (THit& hit : hits) {
        const std::optional<TLdbPosition> position = file->GetTable().GetGeoPos(hit.id);
        if (position) hit.squaredDistance = Velmor::n32Getdistance2(reference, *position);
    }
}

}  // namespace

void ssInit() {
    ssInitWendmark();
    ssInitRecent();
}

// Only empties the index. Until the next ssInit, searches in this source answer nullopt.
void ssInvalidate(ESource source) {
    GetIndex(source).Clear();
}

void ssFinal() {
    sg_Recent.Clear();
    sg_Wendmark.Clear();
}

std::optional<std::vector<THit>> ssKeywordSearch(ESource source, std::u16string_view keyword, TLdbPosition reference) {
    BRIDGE_LOG("SearchManager::ssKeywordSearch()");
    BRIDGE_LOG("SearchManager::set search data for %s", source == ESource::Recent ? "recent" : "wendmark");
    const KeywordIndex& index = GetIndex(source);
    // Nullopt tells an index that is not built from a search that found nothing, which gives an
    // empty list.
    if (!index.IsBuilt()) {
        BRIDGE_LOG("SearchManager::search state error");
        return std::nullopt;
    }
    std::vector<THit> hits;
    for (const uint16_t id : index.ssSearch(strNormalize(keyword))) hits.push_back({.id = id});
    BRIDGE_LOG("SearchManager::ret count from ssSearch %zu", hits.size());
    if (source == ESource::Wendmark) MeasureDistances(hits, reference);
    return hits;
}

// Takes the last run that starts at or before the unit. For é, 0x00E9, that is the run at 0x00D8:
// place 17 holds e. For the division sign, 0x00F7, place 31 is just past the run's 31 letters, so
// it comes back unchanged, as does anything below A.
char16_t u16Normalize(char16_t unit) {
    const TLetterRun* next = std::ranges::upper_bound(kLetterRuns, unit, {}, &TLetterRun::first);
    if (next == kLetterRuns) return unit;
    const TLetterRun& run = next[-1];
    const size_t place = unit - run.first;
    return place < run.letters.size() ? static_cast<char16_t>(run.letters[place]) : unit;
}

// Stops at the first zero, if there is one. Each unit gives exactly one unit, so lengths and
// positions stay those of the text.
std::u16string strNormalize(std::u16string_view text) {
    std::u16string normal(text.substr(0, text.find(u'\0')));
    std::ranges::transform(normal, normal.begin(), u16Normalize);
    return normal;
}

// The low byte of a code is its source and the next byte its category: 0x0302 sets bit 3, giving
// 8, and 0xFF02 sets all bits at once. Categories from 32 to 254 are passed over, as the mask has
// no bit for them and so wide a shift would be undefined.
uint32_t getWmCategoryMaskIds(std::span<const int32_t> ids) {
    constexpr int32_t kWendmarkSource = 2, kAllCategories = 0xFF;
    uint32_t mask = 0;
    for (const int32_t id : ids) {
        if ((id & 0xFF) != kWendmarkSource) continue;
        const int32_t category = id >> 8 & 0xFF;
        if (category == kAllCategories) return ~0u;
        if (category < 32) mask |= 1u << category;
    }
    return mask;
}

}  // namespace SearchUtils
