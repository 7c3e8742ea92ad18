/*
 * Encodes names, outlines, cities and pictures by square, and joins them into one file of tables
 * behind a version and a header. Areas and names are turned into bytes as soon as they are added,
 * so the flags in the header must be settled before that. Cities wait as records until Pack,
 * because the name index needs the position of each one in the packed data. A name is known by its
 * offset in m_variants, which AddName returns for areas and cities to carry. Pack works on a copy
 * of the header and fills in where each table landed.
 */
#include "sample/card/WorldMapWriter.h"

#include <algorithm>
#include <cstring>
#include <iterator>
#include <regex>
#include <span>

#include "Platform/Geometry/MapUnits.h"
#include "Platform/Text/DString.h"
#include "Platform/Text/Folding.h"

namespace {

// Copies the value as it lies in memory, so the byte order of the file is that of the machine.
template <class T>
void PutValue(T value, std::string& to) {
    to.append(reinterpret_cast<const char*>(&value), sizeof value);
}

// The value stands above the given low bits, which leave room for the length in the lowest two. That is the number of
// further bytes, or else of all bytes with 0 for four.
void PutNumber(uint32_t value, uint32_t lowBits, uint32_t low, bool countsFurther, std::string& to) {
    // The first byte holds 8 - lowBits bits of the value and each further one 8 more. With two low
    // bits, 63 fits in one byte and 300 takes two. The value must stay below 2^30, or below 2^29
    // with three low bits, as the shift drops what is higher.
    uint32_t bytes = 1;
    while (bytes < 4 && value >> (8 * bytes - lowBits)) ++bytes;
    // For 300 with two low bits this is 300 * 4 + 1 = 1201 when further bytes are counted, and 300
    // * 4 + 2 = 1202 when all are.
    const uint32_t word = value << lowBits | low | (countsFurther ? bytes - 1 : bytes % 4);
    to.append(reinterpret_cast<const char*>(&word), bytes);
}

void PutCompact(uint32_t value, std::string& to) {
    PutNumber(value, 2, 0, true, to);
}
void PutPacked(uint32_t value, std::string& to) {
    PutNumber(value, 2, 0, false, to);
}
// The sign takes the third bit and the size stands above it: 5 becomes 40 and -5 becomes 44. One
// byte reaches up to 31 either way.
void PutStep(int32_t value, std::string& to) {
    PutNumber(static_cast<uint32_t>(std::abs(value)), 3, value < 0 ? 4 : 0, true, to);
}
void PutSteps(const vec2i& step, std::string& to) {
    PutStep(step.x, to);
    PutStep(step.y, to);
}

// The first point counts from the corner of the square, each other one from the point before it.
void PutPoints(std::span<const vec2i> points, const vec2i& corner, std::string& to) {
    for (size_t i = 0; i < points.size(); ++i) {
        if (i == 0) {
            // The distance is written without a sign, so the first point must not lie west or
            // south of the corner. Later steps may go either way.
            PutCompact(static_cast<uint32_t>(points[0].x - corner.x), to);
            PutCompact(static_cast<uint32_t>(points[0].y - corner.y), to);
        } else {
            PutSteps(points[i] - points[i - 1], to);
        }
    }
}

// Three letters of five bits each; the lowest bit tells that more follows.
void PutLetters(const std::string& letters, char first, bool more, std::string& to) {
    // "eng" counted from 'a' is 4, 13 and 6, which gives 8192 + 832 + 12 = 9036.
    const int word = (letters[0] - first) << 11 | (letters[1] - first) << 6 | (letters[2] - first) << 1 | more;
    PutValue(static_cast<uint16_t>(word), to);
}

void PutLanguage(const std::string& tag, std::string& to) {
    std::smatch parts;
    std::regex_match(tag, parts, std::regex("(...)(-(...))?(-(....)-(.))?"));
    const std::string region = parts[3], script = parts[5];
    PutLetters(tag, 'a', tag.size() > 3, to);
    if (tag.size() == 3) return;
    // The script can only follow a region, so a tag such as "srp-Latn-2" gets AAQ in the region's
    // place.
    PutLetters(region.empty() ? "AAQ" : region, 'A', !script.empty(), to);
    if (script.empty()) return;
    // Here the first letter takes the lowest bits, the other way round than in PutLetters. Latn
    // gives 11 | 0 << 5 | 19 << 10 = 19467, and its last letter shares the next byte with the bit
    // for variant 1.
    PutValue(static_cast<uint16_t>((script[0] - 'A') | (script[1] - 'a') << 5 | (script[2] - 'a') << 10), to);
    to += static_cast<char>((script[3] - 'a') << 1 | (parts[6] == "1"));
}

// How many points at the start are corners of the square, each the next one counter-clockwise; first is where it
// begins.
uint32_t CountCorners(const std::vector<vec2i>& points, const vec2i& min, int32_t side, uint32_t& first) {
    const vec2i max = min + vec2i(side, side);
    const vec2i ring[] = {min, {max.x, min.y}, max, {min.x, max.y}};
    // There has to be at least one point. The search gives 4 when the first point is no corner.
    first = static_cast<uint32_t>(std::find(std::begin(ring), std::end(ring), points[0]) - std::begin(ring));
    if (first == std::size(ring)) return 0;
    // The loop stops short of the last point, which repeats the first and must not be counted
    // again. South-east, north-east, p, south-east gives first = 1 and a count of 2.
    uint32_t count = 1;
    while (count < 4 && count + 1 < points.size() && points[count] == ring[(first + count) % 4]) ++count;
    return count;
}

std::u16string StripMarkers(const std::u16string& text) {
    z48PWString stripped(text.c_str());
    StrOps::StripMarkers(stripped);
    return std::u16string(stripped.View());
}

// Writes the sizes in the form that holds them all, and the bits that tell which squares there are.
void PackBlocks(const std::map<uint32_t, std::string>& blocks, TWwmTable& data, TWwmTable& sizes, TWwmTable& presence,
                std::string& to) {
    // The offsets count from the start of the file, because the tables are appended straight to
    // its bytes.
    const auto start = [&to](TWwmTable& table) { table.offset = static_cast<uint32_t>(to.size()); };
    const auto end = [&to](TWwmTable& table) { table.size = static_cast<uint32_t>(to.size()) - table.offset; };
    std::string bits;
    size_t largest = 0;
    start(data);
    for (const auto& [square, block] : blocks) {
        to += block;
        largest = std::max(largest, block.size());
        bits.resize(square / 8 + 1);
        // The map runs in ascending order, so the bits only ever grow. Square 10 sets bit 2 of
        // byte 1, and the bytes end with that of the last square present.
        bits[square / 8] = static_cast<char>(bits[square / 8] | 1 << square % 8);
    }
    end(data);
    data.count = sizes.count = static_cast<uint32_t>(blocks.size());

    // The largest block decides for all: one byte each up to 255, one or two bytes below 0x8000,
    // and packed numbers beyond.
    const uint32_t packing = largest < 0x100 ? 0 : largest < 0x8000 ? 1 : 2;
    start(sizes);
    if (!blocks.empty()) to += static_cast<char>(packing);
    for (const auto& [square, block] : blocks) {
        const auto size = static_cast<uint32_t>(block.size());
        if (packing == 0) to += static_cast<char>(size);
        // The lowest bit tells one byte from two: 100 is stored as the byte 201, and 300 as the
        // 16-bit value 600.
        if (packing == 1 && size < 0x80) to += static_cast<char>(size << 1 | 1);
        if (packing == 1 && size >= 0x80) PutValue(static_cast<uint16_t>(size << 1), to);
        if (packing == 2) PutPacked(size, to);
    }
    end(sizes);

    start(presence);
    to += bits;
    end(presence);
}

}  // namespace

WorldMapWriter::WorldMapWriter() {
    constexpr uint32_t kWidth = kWorldWidth, kSides[] = {kWidth / 8, kWidth / 2, kWidth / 2};
    header.minX = kWorldBox.minX;
    header.minY = kWorldBox.minY;
    header.maxX = kWorldBox.maxX;
    for (uint32_t level = 0; level < kWwmLevels; ++level) {
        const uint32_t perRow = kWidth / kSides[level];
        header.squareSize[level] = kSides[level];
        // The earth is half as high as it is wide: 8 squares in a row make 32 in all, and 2 make
        // 2.
        header.squareCount[level] = perRow * perRow / 2;
    }
}

// ---- Names

uint32_t WorldMapWriter::AddLanguage(const std::string& tag) {
    if (tag.empty()) return 0;
    const auto found = std::find(m_languages.begin(), m_languages.end(), tag);
    // For a new tag the search ends at the end, whose index is the place the tag is about to take.
    // It has to be worked out before push_back, which may invalidate the iterators.
    const auto index = static_cast<uint32_t>(found - m_languages.begin());
    if (found == m_languages.end()) m_languages.push_back(tag);
    // Numbers start at 1, as 0 stands for no language.
    return index + 1;
}

uint32_t WorldMapWriter::AddText(const std::u16string& text) {
    const auto offset = static_cast<uint32_t>(m_texts.size());
    if (header.flags & TWwmHeader::SingleLevel) {
        m_texts.append(z48PAString(text.c_str()).c_str()) += '\0';
    } else {
        // The two extra bytes are the closing zero, so u"Rome" takes 10 bytes.
        m_texts.append(reinterpret_cast<const char*>(text.c_str()), 2 * text.size() + 2);
    }
    return offset;
}

// Writes the number of variants in one byte, then the languages, then the text offsets, the first
// in full and the others as steps. In an empty writer "Rome" and "Roma" lie at 0 and 10, so the
// offsets are written as 0 and +10.
uint32_t WorldMapWriter::AddName(const TName& name) {
    const auto id = static_cast<uint32_t>(m_variants.size());
    m_variants += static_cast<char>(name.size());
    for (const auto& [language, text] : name) PutValue(static_cast<uint16_t>(AddLanguage(language)), m_variants);
    uint32_t last = 0;
    for (const auto& [language, text] : name) {
        const uint32_t offset = AddText(text);
        if (&text == &name[0].second) {
            PutCompact(offset, m_variants);
        } else {
            PutStep(static_cast<int32_t>(offset - last), m_variants);
        }
        last = offset;
        // The index compares texts without markers, while m_texts keeps them. A name without
        // variants gets no entry, and Pack throws for a city that bears it.
        m_namesOf[id].emplace_back(offset, StripMarkers(text));
    }
    return id;
}

// ---- Squares

uint32_t WorldMapWriter::GetSquare(uint32_t level, const vec2i& point) const {
    // Rows count from the south: with 8 squares in a row, column 3 of row 2 is square 19. The
    // point must lie below maxX, where the column would already be the first one of the next row.
    const auto side = static_cast<int32_t>(header.squareSize[level]), perRow = (header.maxX - header.minX) / side;
    const vec2i place = (point - vec2i(header.minX, header.minY)) / side;
    return static_cast<uint32_t>(place.y * perRow + place.x);
}

vec2i WorldMapWriter::GetCorner(uint32_t level, uint32_t square) const {
    const auto side = static_cast<int32_t>(header.squareSize[level]), perRow = (header.maxX - header.minX) / side;
    const auto number = static_cast<int32_t>(square);
    return vec2i(header.minX, header.minY) + vec2i(number % perRow, number / perRow) * side;
}

void WorldMapWriter::AddArea(EKind kind, uint32_t level, uint32_t square, const TArea& area) {
    std::string& block = m_areas[kind][level][square];
    const vec2i corner = GetCorner(level, square);
    const auto count = static_cast<uint32_t>(area.points.size());
    // The closing point is counted too, while an area that fills its square counts as 0.
    header.maxPoints[level] = std::max(header.maxPoints[level], count);
    if (kind == Borders) {
        if (!(header.flags & TWwmHeader::SingleLevel)) block += '\0';
        PutCompact(count, block);
        PutPoints(area.points, corner, block);
        return;
    }
    if (kind == Lands) block += static_cast<char>(area.country);
    PutRing(area, level, corner, block);
    if (kind == WaterNames || !(header.flags & TWwmHeader::HasTriangles)) return;
    // No count goes before the indices, so the caller must give exactly as many as the ring calls
    // for.
    for (const uint32_t index : area.triangles) PutCompact(index, block);
}

// Corners at the start are told by a code instead of coordinates, and the closing point is left
// out. Of the ring A, B, p, q, A with corners A and B, the count says 5 but only p and q are
// written as points.
void WorldMapWriter::PutRing(const TArea& area, uint32_t level, const vec2i& corner, std::string& to) const {
    const size_t count = area.points.size();
    uint32_t first = 0, corners = 0;
    if (count > 0) corners = CountCorners(area.points, corner, static_cast<int32_t>(header.squareSize[level]), first);
    const bool hasCode = corners > 0 || area.label;
    PutCompact(static_cast<uint32_t>(count << 2 | (area.name ? 2 : 0) | (hasCode ? 1 : 0)), to);
    // Counter-clockwise from the south-west they are told as 0, 1, 3 and 2. Four corners need a bit that is not theirs.
    const uint32_t code = corners > 0 ? (first ^ first >> 1) << 2 | corners % 4 | (corners == 4 ? 0x10 : 0) : 0;
    // Two corners from the north-east on, where first is 2, give 3 << 2 | 2 = 14, and a label adds
    // 0x80. A label alone also needs this byte, with no corners in it.
    if (hasCode) to += static_cast<char>(code | (area.label ? 0x80 : 0));
    if (area.label) PutSteps(*area.label, to);
    if (area.name) PutCompact(*area.name, to);

    // The last one repeats the first.
    if (count > 0) PutPoints(std::span(area.points).subspan(corners, count - 1 - corners), corner, to);
}

void WorldMapWriter::AddCity(const TCity& city) {
    m_cities[GetSquare(0, city.position)].push_back(city);
}

// A second picture for the same square replaces the first.
void WorldMapWriter::AddTexture(uint32_t level, uint32_t square, const std::string& image) {
    m_textures[level][square] = image;
}

// ---- The file

std::string WorldMapWriter::Pack() const {
    TWwmHeader packed = header;
    // Room is left for the version and the header, so that offsets taken while appending are
    // already those of the file.
    std::string bytes(sizeof version + sizeof packed, '\0');
    const auto add = [&bytes](const std::string& table, size_t count, TWwmTable& to) {
        to = {static_cast<uint32_t>(bytes.size()), static_cast<uint32_t>(count), static_cast<uint32_t>(table.size())};
        bytes += table;
    };

    // The order must be that of EKind, whose values are the indices here.
    TWwmTables* const tables[] = {&packed.lands, &packed.borders, &packed.waters, &packed.waterNames};
    for (const auto& [kind, levels] : m_areas) {
        for (uint32_t level = 0; level < kWwmLevels; ++level) {
            TWwmTables& to = *tables[kind];
            PackBlocks(levels[level], to.blocks[level], to.sizes[level], to.presence[level], bytes);
        }
    }
    for (uint32_t level = 0; level < kWwmLevels; ++level) {
        TWwmTables& to = packed.textures;
        PackBlocks(m_textures[level], to.blocks[level], to.sizes[level], to.presence[level], bytes);
        to.sizes[level].count = 0;  // readers take that of the blocks
    }

    // The index lists each text with each city that bears it.
    TBlocks cities;
    std::vector<std::pair<std::pair<uint32_t, std::u16string>, uint32_t>> index;
    uint32_t offset = 0;
    for (const auto& [square, list] : m_cities) {
        std::string& block = cities[square];
        for (const TCity& city : list) {
            // The city's place is taken before its bytes are added. It holds in the file because
            // PackBlocks joins the blocks in the same order of squares.
            const auto node = static_cast<uint32_t>(offset + block.size());
            for (const auto& text : m_namesOf.at(city.name)) index.emplace_back(text, node);
            block += static_cast<char>(city.country);
            PutPacked(static_cast<uint32_t>(city.position.x - GetCorner(0, square).x), block);
            PutPacked(static_cast<uint32_t>(city.position.y - GetCorner(0, square).y), block);
            // The lowest bit is 0 for a capital: 2800000 people become 5600000 there and 5600001
            // in any other city.
            PutPacked(city.population << 1 | (city.isCapital ? 0 : 1), block);
            PutCompact(city.name, block);
        }
        offset += static_cast<uint32_t>(block.size());
    }
    PackBlocks(cities, packed.nodes, packed.nodeSizes, packed.nodePresence, bytes);

    // Equal texts stay in the order of squares and cities, so the same input gives the same index.
    std::stable_sort(index.begin(), index.end(), [](const auto& a, const auto& b) {
        return StrOps::CompareMapped(a.first.second, b.first.second) < 0;
    });
    std::string pairs;
    for (const auto& [text, node] : index) {
        PutCompact(text.first, pairs);
        PutCompact(node, pairs);
    }
    add(pairs, index.size(), packed.nameIndex);
    add(m_variants, m_variants.size(), packed.nameVariants);
    add(m_texts, m_texts.size(), packed.texts);

    std::string languages;
    PutValue(static_cast<uint16_t>(m_languages.size()), languages);
    for (const std::string& tag : m_languages) PutLanguage(tag, languages);
    add(languages, m_languages.size(), packed.languages);

    // This comes last, as the header is complete only once all tables have their offsets.
    std::memcpy(bytes.data(), &version, sizeof version);
    std::memcpy(bytes.data() + sizeof version, &packed, sizeof packed);
    return bytes;
}
