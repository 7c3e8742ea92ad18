/*
 * Turns the chosen candidates into results, one after the other in the order of the index. Read
 * lets ReadRecord fill the shared record and text, then PlaceOnLink or PlaceAtHouse may replace
 * the position and put a house number in front of the text, and only then is the name set and the
 * item added. A step can leave a candidate out, which lets the reading go on, or fail, which ends
 * it. At the end the items for the top slots are taken out of the list.
 */
#include "SearchSys/src/Location/Text/LocationReading.h"

#include "Platform/Core/Log.h"
#include "SearchSys/src/Location/Text/StreetHouseNumber.h"

CLocationReading::CLocationReading(CSearchContext& context, const TTextSearch& search, CImportantLocations& important)
    : m_context(context),
      m_search(search),
      m_important(important),
      m_marksNames(context.edition.listsNamedPoisFirst && context.input.WantsPois() && !context.input.WantsAddresses()),
      m_texts(context.map),
      m_place(context.map, context.input) {}

bool CLocationReading::ReadLocationsSL(std::span<const TLocSortIndex> index) {
    constexpr int32_t kMostResults = 6000;
    for (size_t i = 0; i < index.size() && m_context.results.GetItemCount() < kMostResults; ++i) {
        if (!Read(index[i]) || !m_context.GoesOn()) return false;
        // Multiplies before dividing, as whole numbers are used: after 100 of 200 entries it
        // reports 50 + 30 * 100 / 200 = 65.
        m_context.progress.ReportProgress(static_cast<int32_t>(50 + 30 * (i + 1) / index.size()));
    }
    m_context.results.SetStoredPositions(false);
    m_important.TakeSlotItems();
    return true;
}

bool CLocationReading::Read(const TLocSortIndex& entry) {
    const TLocMainIndex& candidate = entry.candidate;
    EOutcome outcome = ReadRecord(candidate.key);
    TLocationData item{
        .position = m_record.position, .kind = m_record.type, .category = m_record.category, .percent = 50};
    if (outcome == EOutcome::Ready && entry.address.IsValid()) outcome = PlaceOnLink(entry.address, item);
    if (outcome == EOutcome::Ready && item.kind == LocationKind::kNumberedStreet) outcome = PlaceAtHouse(item);
    // True for a candidate that is left out, so that the loop in ReadLocationsSL goes on with the
    // next one.
    if (outcome != EOutcome::Ready) return outcome == EOutcome::LeftOut || m_context.Fail(TAlgErrors::SearchFailed);

    item.SetName(m_text);
    item.mark = m_marksNames && candidate.baseNameHits > 0 ? TLocationData::Important : TLocationData::Ordinary;
    item.distance = m_context.GetDistanceM(item.position);
    if (!m_context.AddItem(item)) return false;
    // AddLocation looks at the last item of the list, so it has to follow AddItem directly. In the
    // cases excluded here the slots stay empty and TakeSlotItems removes nothing.
    if (m_context.input.order != TSearchInput::kNearestFirst && !m_marksNames) {
        m_important.AddLocation(candidate.baseNameHits + candidate.categoryHits);
    }
    return true;
}

CLocationReading::EOutcome CLocationReading::ReadRecord(const TLocationKey& key) {
    // The offset counts within one file, so that file has to be selected before the record is
    // read.
    if (!m_context.SelectFile(static_cast<int32_t>(key.file))) return EOutcome::Failed;
    const TSearchInput& input = m_context.input;
    const TLocationQuery query{m_search.firstToken, (input.scenario & TSearchInput::AddressMode) != 0};
    bool matches = false;
    const IReader::TReadMapError error = m_context.map.ReadLocationData(key.offset, query, m_record, matches);
    // Only an outright Failure ends the search; any other error costs just this candidate.
    if (error != IReader::Success) return error == IReader::Failure ? EOutcome::Failed : EOutcome::LeftOut;
    if (m_context.patterns.IsFullPostcodeRecord(input, m_record.type, m_record.text)) return EOutcome::LeftOut;
    m_text = z48PWTextRef(m_record.text);
    if (!LocationKind::IsPoi(m_record.type)) return EOutcome::Ready;
    if (!input.GetPoiFilter().Wants(m_record.category)) return EOutcome::LeftOut;
    m_texts.AddCategories(m_record.category, m_record.subCategory, m_text);
    return EOutcome::Ready;
}

CLocationReading::EOutcome CLocationReading::PlaceOnLink(const TLinkRef& link, TLocationData& item) {
    TLocAddressRecord address;
    if (m_context.map.FillAddressRecord(link, address, m_search.tokens.list) != IReader::Success)
        return EOutcome::Failed;
    if (address.linkRecord == TLinkRef::kNone) return EOutcome::LeftOut;
    m_text = z48PWString(u"<") + address.number + u"> " + m_text;
    // Link, percentage and side have to be in the item before ComputeLocationInfo gets it; the
    // percentage replaces the 50 that Read has put there.
    item.SetLink(link);
    item.percent = address.positionPercent;
    item.side = address.side;
    if (m_place.ComputeLocationInfo(item.position, item, false)) return EOutcome::Ready;
    Z48_LOG(Error, "CLocationEngine::ReadLocationsSL - error when computing location info");
    return EOutcome::Failed;
}

CLocationReading::EOutcome CLocationReading::PlaceAtHouse(TLocationData& item) {
    THouseOfStreet house;
    // A numbered street without a matching house is dropped, not shown at the position of the
    // street.
    if (!FindStreetHouseNumber(m_context.reader, m_record, m_search.tokens.list, m_search.cj.hasAddressNumber, house)) {
        return EOutcome::LeftOut;
    }
    item.position = house.position;
    m_text = house.prefix + m_text;
    return EOutcome::Ready;
}
