#include "sample/datasets/CameraFile.h"

#include <map>

#include "Platform/IO/CompactInt.h"
#include "Platform/IO/MemStream.h"
#include "Platform/Text/LanguageCode.h"
#include "sample/datasets/DataTableWriter.h"
#include "sample/datasets/StringTable.h"

namespace {

constexpr uint8_t kCameraLevels = 4;

template <class T>
std::string Plain(T value) {
    return {reinterpret_cast<const char*>(&value), sizeof value};
}

std::string Take(const uint8_t* bytes, int32_t size) {
    if (size < 0) std::abort();
    return {reinterpret_cast<const char*>(bytes), static_cast<size_t>(size)};
}
std::string Compact(uint32_t value) {
    uint8_t bytes[4];
    return Take(bytes, z48PEncodeCompactInt32(bytes, value));
}
std::string CompactSigned(int32_t value) {
    uint8_t bytes[4];
    return Take(bytes, z48PEncodeCompactInt32Signed(bytes, value));
}
std::string Compact16(uint32_t value) {
    uint8_t bytes[4];
    return Take(bytes, z48PEncodeCompactInt16(bytes, value));
}

// Where the text of each camera begins, -1 for none.
struct TTexts {
    std::string table;
    std::vector<int32_t> offsets;
};

template <class Symbol>
TTexts PackTexts(const std::vector<SampleCamera>& cameras) {
    std::vector<std::basic_string<Symbol>> texts;
    for (const SampleCamera& camera : cameras) texts.emplace_back(camera.text.begin(), camera.text.end());
    const StringTable<Symbol> table(texts);
    TTexts packed{table.bytes, {}};
    for (size_t i = 0; i < cameras.size(); ++i) {
        packed.offsets.push_back(cameras[i].text.empty() ? -1 : static_cast<int32_t>(table.bitOffsets[i]));
    }
    return packed;
}

std::string WriteCoverage(const CameraFile& file) {
    std::string outlines;
    for (const std::vector<vec2i>& outline : file.coverage) {
        const auto count = static_cast<uint32_t>(outline.size());
        outlines += file.version > 6 ? Compact16(count) : Plain(count);
        vec2i last;
        for (const vec2i& point : outline) {
            const vec2i step = point - std::exchange(last, point);
            outlines += file.version > 6 ? CompactSigned(step.x) + CompactSigned(step.y) : Plain(point);
        }
    }
    const std::string count = Plain(static_cast<uint32_t>(file.coverage.size()));
    return file.version > 6 ? count + Plain(static_cast<uint32_t>(outlines.size())) + outlines : count + outlines;
}

std::string WriteFileHeader(const CameraFile& file) {
    constexpr size_t kSize = 196;
    std::string header = Plain(file.id) + Plain(uint16_t{0}) + Plain(file.version) + Plain(file.edition);
    for (const char16_t unit : file.name) header += Plain(unit);
    header.resize(kSize);
    return header;
}

// How many cameras there are of each kind.
std::string WriteKinds(const CameraFile& file) {
    std::map<uint32_t, uint32_t> kinds;
    for (const SampleCamera& camera : file.cameras) ++kinds[camera.kind];
    std::string entries = Plain(static_cast<uint32_t>(kinds.size()));
    for (const auto& [kind, count] : kinds) {
        entries += Plain(kind) + (file.version > 6 ? std::string() : Plain(uint32_t{0})) + Plain(count);
    }
    if (file.version > 6) return entries;
    const std::string unused = Plain(uint32_t{1}) + Plain(uint32_t{0});
    return Plain(static_cast<uint32_t>(sizeof(uint32_t) + unused.size() + entries.size())) + unused + entries;
}

}  // namespace

std::string CameraFile::Make() const {
    recti area(0, 0, 0, 0);
    std::vector<vec2i> places;
    for (const SampleCamera& camera : cameras) places.push_back(camera.place);
    area.SetFromPoints(places);
    area.Inflate(1, 1);

    const TTexts texts = hasWideTexts ? PackTexts<char16_t>(cameras) : PackTexts<char>(cameras);
    DataTableWriter table(area, kCameraLevels);
    for (size_t i = 0; i < cameras.size(); ++i) {
        const SampleCamera& camera = cameras[i];
        const vec2i offset = camera.place - area.GetMin();
        const uint32_t flags = camera.direction | camera.isTwoWay << 9 | camera.isInMiles << 10;
        table.Add({camera.place, camera.place},
                  Compact(static_cast<uint32_t>(offset.x)) + Compact(static_cast<uint32_t>(offset.y)) +
                      CompactSigned(texts.offsets[i]) + Compact16(flags) + Compact(camera.kind));
        table.lists[camera.kind].push_back(static_cast<uint32_t>(i));
    }
    table.texts = texts.table;
    table.textKind = hasWideTexts ? 0 : 1;
    table.ownerHeader = WriteCoverage(*this) + static_cast<char>(languages.size());
    for (const std::string& language : languages) table.ownerHeader += Plain(TLanguageCode::FromString(language));

    z48PDbDatabase database;
    auto stream = std::make_unique<z48PBinMem>();
    z48PBinMem& bytes = *stream;
    if (!database.Attach(std::move(stream), 0, false) || !table.Write(database, u"DatasetData") || !database.Flush()) {
        return {};
    }
    return WriteFileHeader(*this) + WriteKinds(*this) +
           std::string(reinterpret_cast<const char*>(bytes.GetData()), static_cast<size_t>(bytes.GetSize()));
}
