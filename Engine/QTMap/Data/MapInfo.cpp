/*
 * Decodes the descriptive record of a map from a cursor into public fields. Load and
 * LoadFromStream fetch the bytes and pass them to LoadFromBuffer, which checks the format number
 * and then calls the private readers in the order that this format prescribes. FillOffboardInfo
 * decodes the server's form on its own. The readers share one cursor and check little themselves:
 * a read beyond the end shows in its state, which is tested at the end, so fields may be partly
 * filled after a failure. Nothing in the record is labelled, so a field that isn't wanted must
 * still be read to reach the next.
 */
#include "Engine/QTMap/Data/MapInfo.h"

#include <algorithm>

#include "Platform/Core/Log.h"
#include "Platform/IO/CompactInt.h"
#include "Platform/IO/FileStream.h"

namespace {

// No map is known to have a larger one. Where an installed map has, it is read all the same, but no text of it beyond
// this length: a string that can't hold it would keep the engine from starting.
constexpr uint32_t kLargestRecord = 153600;

// What this map says of its copyright does not hold.
constexpr uint32_t kMapWithTerms = 14140;

constexpr uint32_t kVersion8 = 2040008;
constexpr uint32_t kVersion9 = 2040009;  // with the outlines in front

// UTF-8 up to a zero byte.
void ReadText(z48PByteCursor& from, z48PWString& text) {
    const auto* begin = reinterpret_cast<const char*>(from.Current());
    const size_t length = std::find(begin, begin + from.Remaining(), '\0') - begin;
    // Without a zero byte the length is all that remains, so skipping one more fails and the text
    // stays as it was.
    if (!from.Skip(length + 1)) return;
    text.AssignA({begin, std::min<size_t>(length, kLargestRecord)});
}

// UTF-16 up to a zero unit.
void ReadWideText(z48PByteCursor& from, z48PWString& text) {
    text.Clear();
    while (const char16_t unit = from.Read<char16_t>()) {
        // Units beyond the limit are dropped but still read, so that the cursor ends behind the
        // text.
        if (text.GetLength() < int32_t{kLargestRecord}) text.AppendChar(unit);
    }
}

// A list ends with an empty text. Records count the texts in a byte: no more are kept.
template <class Char>
void ReadList(z48PByteCursor& from, void (*read)(z48PByteCursor&, z48PWString&), z48std::vector<z48PWString>& texts) {
    // A copy of the cursor looks ahead for the empty text, and the real one moves by whole texts
    // until the copy has found it. Texts after the 255th are read into a spare string, since the
    // cursor has to pass them too.
    z48PWString unkept;
    z48PByteCursor next = from;
    while (next.Read<Char>() != 0) {
        read(from, texts.size() < UINT8_MAX ? texts.emplace_back() : unkept);
        next = from;
    }
    from = next;
}

// Behind their number.
template <class Length>
void ReadBytes(z48PByteCursor& from, z48std::vector<uint8_t>& bytes) {
    const std::span<const uint8_t> read = from.ReadBytes(from.Read<Length>());
    bytes.assign(read.begin(), read.end());
}

recti MakeRect(const std::array<int32_t, 4>& edges) {
    // The two corners may come in either order: 10, 5, 3, 8 gives 3, 5, 10, 8.
    return {std::min(edges[0], edges[2]), std::min(edges[1], edges[3]), std::max(edges[0], edges[2]),
            std::max(edges[1], edges[3])};
}

// The map server counts the units of its texts.
void ReadCountedText(z48PByteCursor& from, z48PWString& text) {
    const std::span<const uint8_t> bytes = from.ReadBytes(from.Read<uint16_t>() * sizeof(char16_t));
    text.Clear();
    for (z48PByteCursor units(bytes); !units.AtEnd();) {
        const auto unit = static_cast<char16_t>(units.Read<uint16_t>());
        // The counted bytes were taken from the outer cursor already, so stopping at a zero
        // doesn't disturb what follows.
        if (unit == 0) break;
        text.AppendChar(unit);
    }
}

}  // namespace

bool CZ48MapInfo::LoadFromStream(z48PStream& stream, bool full) {
    uint32_t size = 0;
    z48std::vector<uint8_t> bytes;
    // The size is checked before memory is asked for, as it comes straight from the stream.
    if (!stream.Read(size) || size > kLargestRecord || !z48std::TryResize(bytes, size)) return false;
    return stream.Read(bytes.data(), size) == size && LoadFromBuffer(z48PByteCursor(bytes), full) == EResult::Success;
}

CZ48MapInfo::EResult CZ48MapInfo::Load(z48PWTextRef path) {
    constexpr int64_t kMark = 244, kRecord = 16452;
    constexpr int16_t kNotToBeRead = 140;
    *this = {};
    z48PBinFile file(path, z48PBinFile::ReadOnly);
    if (!file.IsOpen()) return EResult::NotOpened;
    int16_t mark = 0;
    // A file too short to hold the mark isn't refused here; it goes on and fails with its record.
    if (file.Seek(kMark, z48PStream::Begin) && file.Read(mark) && mark == kNotToBeRead) return EResult::Refused;
    z48std::vector<uint8_t> bytes(kLargestRecord);
    // The buffer shrinks to what was really read, so that the cursor ends with the file and not in
    // zeros.
    bytes.resize(file.Seek(kRecord, z48PStream::Begin) ? file.Read(bytes.data(), kLargestRecord) : 0);
    const EResult result = LoadFromBuffer(z48PByteCursor(bytes), false);
    if (result != EResult::Success) Z48_LOG(Error, " while reading %s", z48PAString(path).c_str());
    return result;
}

CZ48MapInfo::EResult CZ48MapInfo::LoadFromBuffer(z48PByteCursor from, bool full) {
    *this = {};
    const uint32_t format = from.Read<uint32_t>();
    if (format != kVersion8 && format != kVersion9) {
        Z48_LOG(Error, "MET version %d not supported", static_cast<int32_t>(format));
        return EResult::WrongVersion;
    }
    ReadText(from, name);
    // The older format has name, general part, countries, further part, outlines; the newer has
    // name, countries, outlines, and then the other two. Thus without full the newer one is read
    // no further than its outlines, and mapId and edition stay empty.
    const bool polygonsFirst = format == kVersion9;
    if (!polygonsFirst) ReadGeneral(from);
    ReadCountries(from);
    if (!polygonsFirst) ReadMore(from);
    if (!ReadPolygons(from)) {
        Z48_LOG(Error, "Map polygons loading failed");
        return EResult::PolygonsFailed;
    }
    if (full) {
        if (polygonsFirst) {
            ReadGeneral(from);
            ReadMore(from);
        }
        ReadDetailedSquares(from);
    }
    return from.Ok() ? EResult::Success : EResult::Damaged;
}

bool CZ48MapInfo::HasCountry(uint8_t country) const {
    constexpr uint8_t kSerbia = 188, kFormerSerbia = 189;
    // The binary search relies on the countries being sorted, which both forms do right after
    // reading them.
    const auto has = [&](uint8_t row) { return std::binary_search(countries.begin(), countries.end(), row); };
    return has(country) || (country == kFormerSerbia && has(kSerbia));
}

void CZ48MapInfo::GetVersionText(z48PWStringBase& text) const {
    text.Format(u"%s.%d.%d.%d", edition.IsEmpty() ? u"?" : edition.c_str(), version.first, version.second,
                version.third);
}

void CZ48MapInfo::ReadGeneral(z48PByteCursor& from) {
    ReadText(from, secondName);
    mapId = from.Read<uint32_t>();
    ReadText(from, edition);
    // The second number is stored before the first, and the first takes a single byte.
    version.second = from.Read<uint16_t>();
    version.first = from.Read<uint8_t>();
    version.third = from.Read<uint16_t>();
    for (size_t i = 0; i < 4; ++i) ReadText(from, otherTexts[i]);
    otherValues[0] = from.Read<uint32_t>();
    kind = from.Read<uint8_t>();
    for (size_t i = 1; i < 4; ++i) otherValues[i] = from.Read<uint32_t>();
    ReadText(from, otherTexts[4]);
}

void CZ48MapInfo::ReadCountries(z48PByteCursor& from) {
    ReadBytes<uint16_t>(from, countries);
    std::sort(countries.begin(), countries.end());
    ReadBytes<uint16_t>(from, secondCountries);
}

void CZ48MapInfo::ReadMore(z48PByteCursor& from) {
    ReadBytes<uint8_t>(from, otherBytes[0]);
    ReadBytes<uint8_t>(from, bits);
    ReadText(from, copyright);
    // Needs mapId, so ReadGeneral has to run before this in either format. The map's own text is
    // read nevertheless, to get past it.
    if (mapId == kMapWithTerms) copyright.Assign(u"The terms that were delivered with this map apply.");
    ReadText(from, otherTexts[5]);
    from.Skip(1);  // how long the lists are
    ReadList<char>(from, ReadText, otherLists[0]);
    ReadList<char16_t>(from, ReadWideText, otherLists[1]);
    ReadList<char16_t>(from, ReadWideText, otherLists[2]);
    std::array<int32_t, 4> edges;
    for (int32_t& edge : edges) edge = CMapPolygons::ReadSigned(from);
    rect = MakeRect(edges);
    Z48_ASSERT_AS(DecodeCompactInt(from) == 0, "nTempVal == 0");
    ReadBytes<uint32_t>(from, otherBytes[1]);
    ReadBytes<uint32_t>(from, otherBytes[2]);
}

bool CZ48MapInfo::ReadPolygons(z48PByteCursor& from) {
    const uint32_t count = DecodeCompactInt(from);
    // The count is narrowed to a byte for LoadPolygons; without the check, 256 would become 0 and
    // the outlines would be taken for what follows them.
    return from.Ok() && count <= UINT8_MAX && polygons.LoadPolygons(from, static_cast<uint8_t>(count));
}

void CZ48MapInfo::ReadDetailedSquares(z48PByteCursor& from) {
    if (from.Read<uint32_t>() == 1) {
        const uint32_t levels = from.Read<uint32_t>();
        // A level takes at least the four bytes of its count. Checking that so many can still
        // follow keeps a damaged number from asking for huge memory; Fail makes LoadFromBuffer
        // report the record as damaged.
        if (!from.Fits(levels, sizeof(uint32_t))) return from.Fail();
        detailedSquares.resize(levels);
        for (z48std::vector<uint16_t>& squares : detailedSquares) {
            const uint32_t count = from.Read<uint32_t>();
            if (!from.Fits(count, sizeof(uint32_t))) return from.Fail();
            squares.resize(count);
            // Stored in 32 bits, kept in 16.
            for (uint16_t& square : squares) square = static_cast<uint16_t>(from.Read<uint32_t>());
        }
    }
    otherValues[4] = from.Read<uint32_t>();
    otherValues[5] = from.Read<uint32_t>();
}

bool CZ48MapInfo::FillOffboardInfo(z48PByteCursor from) {
    *this = {};
    ReadCountedText(from, edition);
    version.second = from.Read<uint16_t>();
    version.first = from.Read<uint8_t>();
    version.third = from.Read<uint16_t>();
    ReadCountedText(from, name);
    ReadCountedText(from, secondName);
    otherValues[0] = from.Read<uint32_t>();
    kind = from.Read<uint8_t>();
    ReadCountedText(from, copyright);
    // The first of these texts isn't in this form and stays empty, as does the last; mapId stays
    // 0.
    for (size_t i = 1; i < 5; ++i) ReadCountedText(from, otherTexts[i]);
    ReadBytes<uint16_t>(from, countries);
    std::sort(countries.begin(), countries.end());
    std::array<int32_t, 4> edges;
    for (int32_t& edge : edges) edge = from.Read<int32_t>();
    rect = MakeRect(edges);

    const bool hasSquares = from.Read<uint32_t>() == 1;
    z48std::vector<uint16_t> counts(from.Read<uint8_t>());
    for (uint16_t& count : counts) count = from.Read<uint16_t>();
    for (const uint16_t count : counts) {
        // The squares are taken from the cursor even when they are to be ignored, so that the
        // final check covers the whole message.
        z48PByteCursor squares(from.ReadBytes(count * sizeof(uint16_t)));
        if (!hasSquares) continue;
        detailedSquares.emplace_back();
        while (!squares.AtEnd()) detailedSquares.back().push_back(squares.Read<uint16_t>());
    }
    return from.Ok();
}
