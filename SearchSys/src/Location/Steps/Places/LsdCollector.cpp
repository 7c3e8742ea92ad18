#include "SearchSys/src/Location/Steps/Places/LsdCollector.h"

#include <algorithm>

#include "Platform/IO/CompactInt.h"

namespace {

// A numbered street is listed once for each of its names.
constexpr size_t kEnoughNumberedStreets = 4000;
// A step, a count, and as many cells.
constexpr size_t kLongestListRecord = 5 + 256 * sizeof(uint32_t);

}  // namespace

bool CLsdCollector::CollectLsdCandidates() {
    const std::span<const ELocationClass> classes = m_ranges.GetClasses();
    if (!std::ranges::all_of(classes, [this](ELocationClass of) { return CollectList(of); })) return false;
    const bool areNumbered = classes.back() == ELocationClass::NumberedStreet;
    m_found.KeepNearest(areNumbered ? kEnoughNumberedStreets : m_found.GetEnough(), false);
    return true;
}

bool CLsdCollector::CollectList(ELocationClass of) {
    const TLsdRange& range = m_ranges[of];
    const TPoiFilter filter = m_context.input.GetPoiFilter();
    const size_t kept = std::max(kEnoughNumberedStreets, m_found.GetEnough());
    size_t thinsAt = 2 * kept;
    m_position = range.listBegin;
    m_unread = range.listSize;
    m_from = {};
    TStepCandidate record{.distance = INT32_MAX, .offset = range.begin};
    for (bool isFirst = true;; isFirst = false) {
        if (m_from.Remaining() < kLongestListRecord && m_unread > 0 && !Refill()) return false;
        if (m_from.AtEnd()) return true;
        const uint32_t step = DecodeCompactInt(m_from);
        const bool tellsCell = step & 1;
        record.offset += isFirst ? 0 : step >> 1;
        if (!range.Contains(record.offset)) return true;
        // Where no cell is told it is that of the record before; a numbered street has one all the same, or several.
        if (of == ELocationClass::NumberedStreet && tellsCell) {
            record.distance = ReadNearestCell();
        } else if (of == ELocationClass::NumberedStreet || tellsCell) {
            record.distance = m_found.GetDistanceTo(DecodeCompactInt(m_from));
        }
        const bool isWanted = of < ELocationClass::ImportantPoi || filter.Wants(m_from.Read<uint8_t>());
        if (!m_from.Ok()) return m_context.Fail(TAlgErrors::SearchFailed);
        if (!isWanted) continue;
        m_ranges.MarkPartOf(record.offset);
        if (m_found.list.size() > thinsAt) {
            m_found.KeepNearest(kept, false);
            thinsAt = std::min(kept + m_found.list.size(), CStepCandidates::kMost);
        }
        m_found.Add(record);
    }
}

// The lists may end before the range says so.
bool CLsdCollector::Refill() {
    m_position += static_cast<uint32_t>(m_from.Position());
    const size_t left = m_unread + m_from.Remaining(), size = std::min(left, m_window.size());
    std::span<uint8_t> window(m_window.data(), size);
    const IReader::TReadMapError error =
        m_context.reader.ReadMapData(window, m_position, TMapDataTypes::LocationLists, {});
    if (error == IReader::Failure) return m_context.Fail(TAlgErrors::SearchFailed);
    m_from = error == IReader::Success ? z48PByteCursor(window) : z48PByteCursor();
    m_unread = m_from.Remaining() == size ? static_cast<uint32_t>(left - size) : 0;
    return m_context.GoesOn();
}

int32_t CLsdCollector::ReadNearestCell() {
    const auto count = static_cast<uint8_t>(m_from.Read<uint8_t>() + 1);
    int32_t nearest = INT32_MAX;
    for (uint32_t i = 0, cell = 0; i < count; ++i) {
        cell += DecodeCompactInt(m_from);
        nearest = std::min(nearest, m_found.GetDistanceTo(cell));
    }
    return nearest;
}
