/*
 * Finds which stretches of the selected location file belong to an area. The country's first row
 * plus the area's offset gives an index into a table of starts, and the table leads to a packed
 * record. Decoding that record fills one range for each class it names, and the other classes keep
 * an empty range.
 */
#include "SearchSys/src/Location/Index/AreaRanges.h"

#include <algorithm>

#include "Platform/IO/CompactInt.h"

namespace {

// A bit for each class that is there, then four numbers for each of these.
constexpr uint32_t kLongestRanges = 1 + kLocationClasses * 4 * sizeof(uint32_t);

z48PByteCursor ReadRangeBytes(IReader& reader, uint64_t position, std::span<uint8_t> to) {
    // Callers add up positions in 64 bits, and the reader takes 32. A position beyond that gives
    // an empty cursor, so that the next read from it fails and Ok reports it.
    if (position > UINT32_MAX) return {};
    reader.ReadMapData(to, static_cast<uint32_t>(position), TMapDataTypes::LocationRanges, {});
    return z48PByteCursor(to);
}

bool DecodeRanges(z48PByteCursor from, TAreaRanges& found) {
    const uint8_t present = from.Read<uint8_t>();
    // The default begin is UINT32_MAX, which would spoil the sums below, so they start at 0.
    TLsdRange last{.begin = 0};
    for (size_t i = 0; i < kLocationClasses; ++i) {
        if (!(present >> i & 1)) continue;
        // Both begins are stored as differences from the class before that is present, the sizes
        // as they are. 10, 5, 2, 1 and then 20, 3, 4, 1 give begins of 10 and 30, and list begins
        // of 2 and 6.
        last.begin += DecodeCompactInt(from);
        last.size = DecodeCompactInt(from);
        last.listBegin += DecodeCompactInt(from);
        last.listSize = DecodeCompactInt(from);
        found.ranges[i] = last;
    }
    return from.Ok();
}

// A table tells where behind it the record of each area begins.
bool ReadRangeRecord(IReader& reader, uint64_t table, uint64_t index, uint32_t count, TAreaRanges& found) {
    uint8_t bytes[kLongestRanges];
    // Two neighbouring starts are read because their difference is the size. With a table at 1000,
    // a count of 3 and starts 0, 9 and 20, index 1 has 11 bytes at 1000 + 12 + 9 = 1021.
    z48PByteCursor starts = ReadRangeBytes(reader, table + index * sizeof(uint32_t), {bytes, 2 * sizeof(uint32_t)});
    const uint32_t begin = starts.Read<uint32_t>();
    // The last record has no start behind it, so as much is read as the longest one can take.
    const uint32_t size = index + 1 == count ? kLongestRanges : starts.Read<uint32_t>() - begin;
    if (!starts.Ok() || index >= count) return false;
    const uint64_t position = table + uint64_t{count} * sizeof(uint32_t) + begin;
    // A size of 0 is an area without locations and counts as success. The limit also keeps the
    // read within the buffer if starts descend and the difference wraps.
    return size == 0 || DecodeRanges(ReadRangeBytes(reader, position, {bytes, std::min(size, kLongestRanges)}), found);
}

}  // namespace

bool TAreaRanges::Contains(uint32_t offset) const {
    return std::ranges::any_of(ranges, [offset](const TLsdRange& range) { return range.Contains(offset); });
}

IReader::TReadMapError ReadAreaRanges(CSearchContext& context, const TAdminData& area, TAreaRanges& found) {
    found = {};
    const TLocationFile& file = context.files.GetSections();
    uint32_t count = 0;
    const int32_t first =
        context.reader.GetLsdGroupIndex(static_cast<int32_t>(file.group), area.GetCountryRow(), count);
    // A country without a row is an ordinary outcome, so the search's error stays unset and the
    // ranges stay empty.
    if (first < 0) return IReader::NoResult;
    const uint64_t index = static_cast<uint64_t>(first) + area.parentOffset;
    if (ReadRangeRecord(context.reader, file.ranges.begin, index, count, found)) return IReader::Success;
    context.Fail(TAlgErrors::SearchFailed);
    return IReader::Failure;
}
