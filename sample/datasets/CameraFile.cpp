/*
 * Builds a camera dataset in memory and returns its bytes, or an empty string when the database
 * cannot be written. Each camera becomes an item in a table, with its place counted from the
 * corner of the common area and its text given as an offset into one shared string table. The
 * table is flushed through a database into a memory stream, and a header and the counts per kind
 * go before it. Versions above 6 use a more compact form for the coverage and the counts.
 */
#include "sample/datasets/CameraFile.h"

#include <map>

#include "Platform/IO/MemStream.h"
#include "Platform/Text/LanguageCode.h"
#include "sample/Bytes.h"
#include "sample/datasets/DataTableWriter.h"
#include "sample/datasets/StringTable.h"

namespace {

constexpr uint8_t kCameraLevels = 4;

// Where the text of each camera begins, -1 for none.
struct TTexts {
    std::string table;
    std::vector<int32_t> offsets;
};

template <class Symbol>
TTexts PackTexts(const std::vector<SampleCamera>& cameras) {
    std::vector<std::basic_string<Symbol>> texts;
    // Cameras without text are entered as well, so that the offsets keep the same index as the
    // cameras.
    for (const SampleCamera& camera : cameras) texts.emplace_back(camera.text.begin(), camera.text.end());
    const StringTable<Symbol> table(texts);
    TTexts packed{table.bytes, {}};
    for (size_t i = 0; i < cameras.size(); ++i) {
        packed.offsets.push_back(cameras[i].text.empty() ? -1 : static_cast<int32_t>(table.bitOffsets[i]));
    }
    return packed;
}

std::string WriteCoverage(const CameraFile& file) {
    const bool isCompact = file.version > 6;
    ByteWriter outlines;
    for (const std::vector<vec2i>& outline : file.coverage) {
        const auto count = static_cast<uint32_t>(outline.size());
        isCompact ? outlines.WriteCompact16(count) : outlines.Write<uint32_t>(count);
        vec2i last;
        for (const vec2i& point : outline) {
            // The exchange hands back the previous point while storing this one. The points (10,
            // 20) and (13, 18) become 10, 20, 3 and -2 in the compact form, while the older one
            // writes them as they are.
            const vec2i step = point - std::exchange(last, point);
            isCompact ? outlines.WriteCompactSigned(step.x).WriteCompactSigned(step.y) : outlines.Write<vec2i>(point);
        }
    }
    ByteWriter to;
    to.Write<uint32_t>(static_cast<uint32_t>(file.coverage.size()));
    if (isCompact) to.Write<uint32_t>(static_cast<uint32_t>(outlines.bytes.size()));
    return to.WriteBytes(outlines.bytes).bytes;
}

std::string WriteFileHeader(const CameraFile& file) {
    constexpr size_t kSize = 196;
    ByteWriter header;
    header.Write<uint32_t>(file.id).Write<uint16_t>(0).Write<uint16_t>(file.version).Write<uint32_t>(file.edition);
    // The header has a fixed size: zeros fill up a short name, and a long one is cut off.
    header.WriteText(file.name).bytes.resize(kSize);
    return header.bytes;
}

// How many cameras there are of each kind.
std::string WriteKinds(const CameraFile& file) {
    std::map<uint32_t, uint32_t> kinds;
    for (const SampleCamera& camera : file.cameras) ++kinds[camera.kind];
    ByteWriter entries;
    entries.Write<uint32_t>(static_cast<uint32_t>(kinds.size()));
    for (const auto& [kind, count] : kinds) {
        entries.Write<uint32_t>(kind);
        if (file.version <= 6) entries.Write<uint32_t>(0);
        entries.Write<uint32_t>(count);
    }
    if (file.version > 6) return entries.bytes;
    constexpr uint32_t kWordsBefore = 3;
    // The size counts its own word and the two after it. Two kinds take 4 + 2 * 12 = 28 bytes, so
    // 40 is written.
    const auto size = static_cast<uint32_t>(kWordsBefore * sizeof(uint32_t) + entries.bytes.size());
    return ByteWriter().Write<uint32_t>(size).Write<uint32_t>(1).Write<uint32_t>(0).WriteBytes(entries.bytes).bytes;
}

}  // namespace

std::string CameraFile::Make() const {
    recti area(0, 0, 0, 0);
    std::vector<vec2i> places;
    for (const SampleCamera& camera : cameras) places.push_back(camera.place);
    area.SetFromPoints(places);
    // Without the margin, a single camera or a row of them would span an area without width or
    // height.
    area.Inflate(1, 1);

    const TTexts texts = hasWideTexts ? PackTexts<char16_t>(cameras) : PackTexts<char>(cameras);
    DataTableWriter table(area, kCameraLevels);
    for (size_t i = 0; i < cameras.size(); ++i) {
        const SampleCamera& camera = cameras[i];
        const vec2i offset = camera.place - area.GetMin();
        // The direction has the lowest nine bits and must stay below 512. A two-way camera at 90
        // gives 90 + 512 = 602.
        const uint32_t flags = camera.direction | camera.isTwoWay << 9 | camera.isInMiles << 10;
        ByteWriter item;
        item.WriteCompact(static_cast<uint32_t>(offset.x)).WriteCompact(static_cast<uint32_t>(offset.y));
        item.WriteCompactSigned(texts.offsets[i]).WriteCompact16(flags).WriteCompact(camera.kind);
        table.Add({camera.place, camera.place}, item.bytes);
        table.lists[camera.kind].push_back(static_cast<uint32_t>(i));
    }
    table.texts = texts.table;
    table.textKind = hasWideTexts ? 0 : 1;
    ByteWriter header;
    header.WriteBytes(WriteCoverage(*this)).Write<uint8_t>(static_cast<uint8_t>(languages.size()));
    for (const std::string& language : languages) header.Write<TLanguageCode>(TLanguageCode::FromString(language));
    table.ownerHeader = header.bytes;

    z48PDbDatabase database;
    auto stream = std::make_unique<z48PBinMem>();
    // The database takes over the stream below, so a reference is kept to read the bytes, which
    // has to happen while the database still lives.
    z48PBinMem& bytes = *stream;
    if (!database.Attach(std::move(stream), 0, false) || !table.Write(database, u"DatasetData") || !database.Flush()) {
        return {};
    }
    return WriteFileHeader(*this) + WriteKinds(*this) +
           std::string(reinterpret_cast<const char*>(bytes.GetData()), static_cast<size_t>(bytes.GetSize()));
}
