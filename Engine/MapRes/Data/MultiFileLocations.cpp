/*
 * Builds the list of location files from the tables and headers in the map's region files, then
 * turns kinds of search data into byte ranges of the selected one. Load empties the list and the
 * selection, reads region by region and inserts the fitting files by distance. Select must follow
 * before FindPart or GetStringIdBase can answer for a file. A region is read completely before its
 * files are listed, so a damaged one adds none.
 */
#include "Engine/MapRes/Data/MultiFileLocations.h"

#include <algorithm>

#include "Engine/MapRes/WorldMap/Data/Z48WwmReader.h"

namespace {

// Group and tile, six section begins, seven further numbers and four edges of the box: 2 + 6 + 7 +
// 4. It has to agree with the reads in ReadFile.
constexpr size_t kHeaderWords = 19;

// GetSections answers by reference, so the empty answer must outlive the call.
const TLocationFile kNoFile;

}  // namespace

const char* CMultiFileLocations::GetCountryCode(int32_t country) {
    // The range is checked before the cast, which would turn 300 into country 44.
    return country >= 0 && country <= UINT8_MAX ? CZ48WwmReader::GetCountryIso3(static_cast<uint8_t>(country)) : "";
}

int32_t CMultiFileLocations::FindCountry(z48PATextRef code) {
    return CZ48WwmReader::FindCountryByIso3(code);
}

bool CMultiFileLocations::Load(int32_t country, const vec2i* position) {
    Clear();
    const int32_t here = position ? m_regions.GetRegionAt(*position) : -1;
    z48std::vector<TLocationFile> files;
    for (const TLocationRegion& region : m_regions.GetRegions()) {
        files.clear();
        if (!ReadRegion(region, files)) return false;
        for (TLocationFile& file : files) {
            // A file whose country list cannot be read is left out here; it does not make the load
            // fail.
            if (country != kAnyCountry && !HasCountry(file, country)) continue;
            // Without a position all distances stay -1, and Add then appends the files in stored
            // order.
            if (position) file.distance = file.box.GetCenter().GetDistanceFast(*position);
            Add(file, static_cast<int32_t>(region.region) == here);
        }
    }
    return true;
}

void CMultiFileLocations::Clear() {
    m_files.clear();
    m_selected = -1;
}

bool CMultiFileLocations::Read(uint32_t region, int64_t offset, std::span<uint8_t> to) {
    // A short read counts as a failure, and so do the answers for data that have not arrived or
    // are unknown.
    return m_map.ReadRegionData(region, offset, to, TMapDataTypes::Region) == static_cast<int64_t>(to.size());
}

bool CMultiFileLocations::ReadRegion(const TLocationRegion& region, z48std::vector<TLocationFile>& files) {
    // With the bounds in this order, none of the differences taken from them below is negative.
    const bool isSound = region.tableBegin >= 0 && region.tableBegin <= region.rangesBegin &&
                         region.rangesBegin <= region.rangesEnd && region.rangesEnd <= region.fileSize;
    constexpr size_t kOffset = sizeof(uint32_t);
    uint8_t countBytes[kOffset];
    if (!isSound || !Read(region.region, region.tableBegin, countBytes)) return false;
    const size_t count = z48LoadUnaligned<uint32_t>(countBytes);
    // Checked before memory is taken, so that a damaged count cannot ask for a huge table: with
    // 400 bytes up to the ranges, 101 files are refused.
    if (count > static_cast<uint64_t>(region.rangesBegin - region.tableBegin) / kOffset) return false;
    z48std::vector<uint8_t> table;
    if (!z48std::TryResize(table, count * kOffset)) return false;
    if (!Read(region.region, region.tableBegin + kOffset, table)) return false;

    for (size_t i = 0; i < count; ++i) {
        const auto getOffset = [&](size_t of) {
            // A file ends where the next one begins, the last one where the ranges begin.
            return of < count ? int64_t{z48LoadUnaligned<uint32_t>(&table[of * kOffset])} : region.rangesBegin;
        };
        const int64_t begin = getOffset(i), end = getOffset(i + 1);
        if (begin == end) continue;  // empty
        TLocationFile& file = files.emplace_back();
        file.region = region.region;
        // The first four bytes are skipped, and all places inside the file count from behind them.
        // Offsets 5000 and 5600 give begin 5004 and size 596. Offsets that fall give a negative
        // size, which ReadFile refuses.
        file.begin = begin + int64_t{kOffset};
        file.size = end - file.begin;
        file.rangesBegin = region.rangesBegin;
        if (end > region.fileSize || !ReadFile(file)) return false;
    }
    // The ranges of a file end where those of the next begin.
    auto end = static_cast<uint32_t>(region.rangesEnd - region.rangesBegin);
    // Only the begins are stored, so the sizes are found from the back. With 900 bytes of ranges
    // and begins 0, 300 and 700 they are 200, 400 and 300. A begin behind the following one means
    // damage.
    for (auto file = files.rbegin(); file != files.rend(); ++file) {
        if (file->ranges.begin > end) return false;
        file->ranges.size = end - file->ranges.begin;
        end = file->ranges.begin;
    }
    return true;
}

bool CMultiFileLocations::ReadFile(TLocationFile& file) {
    uint8_t bytes[sizeof(uint16_t) + kHeaderWords * sizeof(uint32_t)];
    if (file.size < static_cast<int64_t>(sizeof bytes) || !Read(file.region, file.begin, bytes)) return false;
    z48PByteCursor from(bytes);
    // The header tells its own length without these two bytes. A longer one is accepted and its
    // additional fields are ignored.
    if (from.Read<uint16_t>() < kHeaderWords * sizeof(uint32_t)) return false;
    file.group = from.Read<uint32_t>();
    file.tile = TTileId::FromWord(from.Read<uint32_t>());
    for (TLocationFile::TSection& section : file.sections) section.begin = from.Read<uint32_t>();
    for (uint32_t* begin : {&file.behindPlaces, &file.postcodes, &file.streets, &file.addresses, &file.pois,
                            &file.simplePois, &file.ranges.begin}) {
        *begin = from.Read<uint32_t>();
    }
    // The edges are stored as left, one y, right, other y; IsNearFile needs each minimum not above
    // its maximum for its clamps.
    for (int32_t* edge : {&file.box.minX, &file.box.maxY, &file.box.maxX, &file.box.minY}) *edge = from.Read<int32_t>();
    file.box.Normalize();

    int64_t end = file.size;
    // Sections have no stored sizes either: the last reaches to the end of the file, each other
    // one to the begin of its successor. Begins that fall from one section to the next are
    // refused.
    for (size_t i = file.sections.size(); i-- > 0;) {
        TLocationFile::TSection& section = file.sections[i];
        if (section.begin > end) return false;
        section.size = static_cast<uint32_t>(end - section.begin);
        end = section.begin;
    }
    return true;
}

bool CMultiFileLocations::HasCountry(const TLocationFile& file, int32_t country) {
    constexpr uint32_t kMostCountries = 60;
    uint8_t countries[kMostCountries];
    const TLocationFile::TSection& section = file.sections[TLocationFile::Filter];
    // The section has one byte for each country. One too large for the buffer is not read, and the
    // file then counts as not holding the country.
    if (section.size > kMostCountries || country < 0 || country > UINT8_MAX) return false;
    const std::span<uint8_t> listed(countries, section.size);
    return Read(file.region, file.begin + section.begin, listed) &&
           std::ranges::find(listed, static_cast<uint8_t>(country)) != listed.end();
}

// By distance; of files that lie equally far, those of the region around the position come first.
void CMultiFileLocations::Add(const TLocationFile& file, bool isHere) {
    // The lower bound puts a file before those of equal distance, the upper bound behind them.
    const auto at = isHere ? std::ranges::lower_bound(m_files, file.distance, {}, &TLocationFile::distance)
                           : std::ranges::upper_bound(m_files, file.distance, {}, &TLocationFile::distance);
    m_files.insert(at, file);
}

bool CMultiFileLocations::HasRangedFiles() {
    // Streets fill the locations from streets up to addresses, so equal values mean that there are
    // none.
    return std::ranges::any_of(m_files, [](const TLocationFile& file) { return file.streets < file.addresses; });
}

bool CMultiFileLocations::Select(int32_t index) {
    // A negative index becomes a huge number by the cast and is refused as well.
    if (static_cast<size_t>(index) >= m_files.size()) return false;
    m_selected = index;
    return true;
}

const TLocationFile& CMultiFileLocations::GetSections(int32_t index) {
    if (index == -1) index = m_selected;
    // With nothing selected the index is still -1 here and leads to the empty file. The reference
    // to a listed file holds until the next Load or Clear.
    return static_cast<size_t>(index) < m_files.size() ? m_files[index] : kNoFile;
}

uint32_t CMultiFileLocations::GetStringIdBase() {
    if (m_selected < 0) return 0;
    const CMapBaseValues::TKind& strings = m_map.GetMapBaseValues().GetKind(TMapDataTypes::Strings);
    // Each file gets 16777216 numbers of its own behind those of the map's strings. If the two
    // values of that kind add up to 1000, file 2 begins at 33555432. The sum is made in 64 bits to
    // notice when it no longer fits, as from file 256 on; the answer is then 0.
    const uint64_t base =
        uint64_t{strings.first} + strings.second + (uint64_t{static_cast<uint32_t>(m_selected)} << 24);
    return base <= UINT32_MAX ? static_cast<uint32_t>(base) : 0;
}

uint32_t CMultiFileLocations::GetMemoryEstimate() {
    constexpr uint32_t kLink = 20, kShapePoint = 10, kSign = 16;
    const CMapBaseValues& map = m_map.GetMapBaseValues();
    // With at most 30 shape points and 2 signs this gives 20 + 300 + 32 = 352.
    return kLink + map.maxShapePoints * kShapePoint + map.maxSigns * kSign;
}

bool CMultiFileLocations::IsInsideLocationsArea(const recti& rect) {
    z48std::vector<vec2i> corners;
    for (int32_t i = 0; i < 4; ++i) corners.push_back(rect.GetCorner(i));
    for (const TLocationFile& file : m_files) {
        const recti tile = m_regions.GetTileRect(file.tile);
        // Each corner may lie in the tile of a different file, so those already covered are
        // dropped and the rest go on to the next. Only corners are tested, not the area between
        // them.
        std::erase_if(corners, [&](const vec2i& corner) { return tile.Contains(corner); });
        if (corners.empty()) return true;
    }
    return false;
}

bool CMultiFileLocations::IsNearFile(int32_t index, const vec2i& point, int32_t distance) {
    if (static_cast<size_t>(index) >= m_files.size()) return false;
    const recti& box = m_files[index].box;
    // The point of the box closest to the given one: for x from 100 to 200 and y from 0 to 50,
    // (230, 20) gives (200, 20). A point inside stays itself and is near even for distance 0,
    // which the strict comparison alone would deny.
    const vec2i nearest(std::clamp(point.x, box.minX, box.maxX), std::clamp(point.y, box.minY, box.maxY));
    return nearest == point || nearest.GetDistance(point) < distance;
}

bool CMultiFileLocations::FindPart(TMapDataTypes kind, TRegionPart& part) {
    static constexpr std::pair<TMapDataTypes, TLocationFile::ESection> kSections[] = {
        {TMapDataTypes::Locations, TLocationFile::Locations},     {TMapDataTypes::LocationIndex, TLocationFile::Index},
        {TMapDataTypes::LocationWords, TLocationFile::Words},     {TMapDataTypes::LocationLists, TLocationFile::Lists},
        {TMapDataTypes::LocationStrings, TLocationFile::Strings},
    };
    if (m_selected < 0) return false;
    const TLocationFile& file = m_files[m_selected];
    if (kind == TMapDataTypes::LocationRanges) {
        // Positions among the ranges count from the first one of the region, not of this file, so
        // the size includes all before its share. A share of 400 bytes beginning at 300 gives 700.
        part = {file.region, file.rangesBegin, int64_t{file.ranges.begin} + file.ranges.size, 0};
        return true;
    }
    const auto at = std::ranges::find(kSections, kind, &std::pair<TMapDataTypes, TLocationFile::ESection>::first);
    // The filter section is not offered here; HasCountry reads it directly.
    if (at == std::end(kSections)) return false;
    const TLocationFile::TSection& section = file.sections[at->second];
    // Strings are asked for by text numbers that already include the base, so their first byte has
    // that position; the other sections begin at 0.
    const uint32_t position = kind == TMapDataTypes::LocationStrings ? GetStringIdBase() : 0;
    part = {file.region, file.begin + section.begin, section.size, position};
    return true;
}
