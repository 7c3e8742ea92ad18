/*
 * Reads the word index of the selected file and decodes the lists of locations behind its words.
 * Find gives a range of entry numbers, ReadLocIndexEntry turns a number into the place and size of
 * a list, and COffsetList steps through that list in a window of bytes. FillOffsetList joins these
 * steps for all files. A list is read from whichever file is selected, so the selection must not
 * change while one is in use.
 */
#include "SearchSys/src/Location/Index/LocationIndex.h"

#include <algorithm>

#include "Platform/Core/Log.h"
#include "Platform/Core/Numbers.h"
#include "Platform/IO/CompactInt.h"
#include "Platform/Text/Folding.h"

bool CLocationIndex::Find(z48PWTextRef word, bool exact, TLocIndexRange& range) {
    return m_context.map.SearchLocIndexTable(word, range, exact, false) || m_context.Fail(TAlgErrors::SearchFailed);
}

bool CLocationIndex::ReadLocIndexEntry(int32_t number, TLocIndexEntry& entry) {
    if (!ReadWholeEntry(number, entry)) return false;
    // A list of size 0 ends at the first Next without a failure, so callers need no special case
    // for such words.
    if (m_context.input.type == TSearchInput::Step && !m_isForSteps) entry.nSize = 0;
    return true;
}

// An entry is its word and its list. It ends where the next one begins.
bool CLocationIndex::ReadWholeEntry(int32_t number, TLocIndexEntry& entry) {
    IReader& reader = m_context.reader;
    // Room for the start of this entry and of the next. Behind the last entry there is no further
    // number, and the end of the section takes its place.
    uint8_t bytes[2 * sizeof(uint32_t)];
    std::span<uint8_t> table(bytes);
    reader.ReadMapData(table, static_cast<uint32_t>(number) * sizeof(uint32_t), TMapDataTypes::LocationIndex, {});
    z48PByteCursor starts(table);
    const uint32_t size = m_context.files.GetSections().sections[TLocationFile::Words].size;
    const uint32_t begin = starts.Read<uint32_t>();
    const uint32_t end = starts.Fits(sizeof(uint32_t)) ? starts.Read<uint32_t>() : size;
    if (!starts.Ok() || begin >= end || end > size) return m_context.Fail(TAlgErrors::SearchFailed);

    // Only the head of the entry is read, as COffsetList fetches the list itself. The limit by the
    // entry's length keeps the bytes of the next word out.
    m_coded.resize(std::min<size_t>(reader.GetMapBaseValues().indexWordSize + 2, end - begin));
    std::span<uint8_t> coded(m_coded);
    reader.ReadMapData(coded, begin, TMapDataTypes::LocationWords, {});
    z48PByteCursor from(coded);
    if (!reader.GetNameCodes().DecodeText(from, m_word)) return m_context.Fail(TAlgErrors::SearchFailed);
    entry.nWordLength = z48Saturate<uint8_t>(m_word.GetLength());
    // The list begins where the coded word ends. With begin 100, end 140 and a coded word of 6
    // bytes, nOffset is 106 and nSize 34.
    entry.nOffset = begin + static_cast<uint32_t>(from.Position());
    entry.nSize = end - entry.nOffset;
    // The first item always begins a block, so that its bit for this is free to tell something else.
    m_isForSteps = DecodeCompactInt(from) & 1 || !from.Ok();
    return true;
}

bool CLocationIndex::FillOffsetList(z48PATextRef word, bool exact, z48std::vector<TLocationKey>& keys) try {
    keys.clear();
    z48PAString form(word);
    StrOps::NormalizeA(form, false);
    form.Trim();
    // A word that is empty after trimming gives no keys and counts as success.
    for (int32_t file = 0; file < m_context.files.GetCount() && !form.IsEmpty(); ++file) {
        TLocIndexRange range;
        if (!m_context.SelectFile(file) || !Find(z48PWString(z48PATextRef(form)), exact, range)) return false;
        // The range includes its last number.
        for (int32_t number = range.first; number <= range.last; ++number) {
            TLocIndexEntry entry;
            if (!ReadLocIndexEntry(number, entry)) return false;
            COffsetList list(m_context, entry);
            while (list.Next()) keys.push_back({static_cast<uint32_t>(file), list.Get().offset});
            if (list.HasFailed()) return false;
        }
    }
    // Lists are ordered by blocks and not by offsets, and several words may be found, so the keys
    // need sorting by file and offset. A location that is listed under two of the words stays in
    // twice.
    std::ranges::sort(keys);
    return true;
} catch (const std::bad_alloc&) {
    Z48_LOG(Error, "Out of memory in FillOffsetList. Revise the concept of needed memory!");
    return m_context.Fail(TAlgErrors::NoMemoryForSearch);
}

// Nothing is read yet. The empty window makes the first Next call Refill.
COffsetList::COffsetList(CSearchContext& context, const TLocIndexEntry& entry)
    : m_context(context), m_file(context.files.GetSections()), m_position(entry.nOffset), m_unread(entry.nSize) {}

bool COffsetList::Fail() {
    m_hasFailed = true;
    // With nothing left to read, further calls of Next find the end and answer false.
    m_unread = 0;
    m_from = {};
    return m_context.Fail(TAlgErrors::SearchFailed);
}

bool COffsetList::Refill() {
    // Bytes that are left in the window are read again with those behind them, so that no item is
    // split. Of a list of 5000 bytes with 4090 used, the position moves on by 4090, and the next
    // window holds the 6 old bytes and the 904 unread ones.
    m_position += static_cast<uint32_t>(m_from.Position());
    const size_t left = m_unread + m_from.Remaining(), size = std::min(left, m_window.size());
    std::span<uint8_t> window(m_window.data(), size);
    m_context.reader.ReadMapData(window, m_position, TMapDataTypes::LocationWords, {});
    m_from = z48PByteCursor(window);
    m_unread = static_cast<uint32_t>(left - size);
    return window.size() == size && m_context.GoesOn();
}

ELocationClass COffsetList::GetClass(uint32_t offset) const {
    using enum ELocationClass;
    if (offset < m_file.behindPlaces) return Area;
    if (offset < m_file.postcodes) return Other;
    // The limits rise from behindPlaces to simplePois. If pois is 900 and simplePois 1200, offset
    // 1000 is an ImportantPoi and 1200 a SimplePoi.
    if (offset >= m_file.pois) return offset < m_file.simplePois ? ImportantPoi : SimplePoi;
    if (offset < m_file.streets) return Postcode;
    return offset < m_file.addresses ? NumberedStreet : LinkedStreet;
}

// Within a run of blocks of the same sort, cells count on from the one before.
void COffsetList::ReadBlock() {
    const uint32_t block = DecodeCompactInt(m_from);
    const bool isBaseName = block & 1;
    // The lowest bit tells the sort and the rest the cell. After a base name block of cell 5, the
    // number 7 means a base name block 3 cells on, which is cell 8; as the first block it would
    // mean cell 3. The old isBaseName is needed here, so it is replaced only afterwards.
    m_item.cell = (!m_isFirst && isBaseName == m_item.isBaseName ? m_item.cell : 0) + (block >> 1);
    m_item.isBaseName = isBaseName || m_hasOnlyBaseNames;
    m_item.offset = 0;
    m_isFirst = false;
}

bool COffsetList::Next() {
    constexpr size_t kLongestItem = 10;
    // An item is up to two compact numbers and two single bytes. Refilling early keeps it whole
    // within the window.
    if (m_from.Remaining() < kLongestItem && m_unread > 0 && !Refill()) return Fail();
    if (m_from.AtEnd()) return false;

    const uint32_t step = DecodeCompactInt(m_from);
    // The first item needs the test of its own because its lowest bit has another meaning. Later,
    // step 21 begins a block at offset 10, while step 20 goes 10 further in the same one.
    if (m_isFirst || step & 1) ReadBlock();
    m_item.offset += step >> 1;
    const ELocationClass found = m_item.locationClass = GetClass(m_item.offset);
    const bool isPoi = found >= ELocationClass::ImportantPoi;
    // Only these classes have the byte in the list. Reading it for others would shift all that
    // follows.
    const bool hasTrait = isPoi || found == ELocationClass::Area || found == ELocationClass::NumberedStreet;
    m_item.trait = hasTrait ? m_from.Read<uint8_t>() : 0;
    m_item.wordPosition = TOffsetItem::kNoPosition;
    if (isPoi && m_item.trait & 1) {
        const uint8_t position = m_from.Read<uint8_t>();
        // A stored 255 would read as no position at all, so it becomes 0.
        m_item.wordPosition = position == TOffsetItem::kNoPosition ? 0 : position;
    }
    return m_from.Ok() || Fail();
}
