// Makes the world map of earth.tsv, which tells its own form.
#include <algorithm>
#include <fstream>
#include <iterator>
#include <set>
#include <sstream>

#include "Engine/Graphics/Tessellation.h"
#include "Engine/MapRes/WorldMap/Data/Z48WWmInfo.h"
#include "Platform/Geometry/Clipping2D.h"
#include "Platform/Geometry/MapUnits.h"
#include "Platform/Geometry/Polyline2D.h"
#include "Platform/Text/DString.h"
#include "sample/SampleTables.h"
#include "sample/card/LandPicture.h"
#include "sample/card/RingCutter.h"
#include "sample/card/SampleCard.h"
#include "sample/card/WorldMapWriter.h"

namespace {

constexpr int32_t kStep = 100;  // map units in which the table counts
// The name columns of a row stand in this order, and ReadName pairs each with its language by
// position alone.
constexpr const char* kLanguages[] = {"eng", "deu", "fra", "rus", "ara"};
// How far a line may be off on each level.
constexpr double kTolerances[kWwmLevels] = {0, 5000, 15000};
// A water whose ring is a square of that size bears its name in the middle.
constexpr int32_t kNamePlateSide = 4000;

// Lines, lands and lakes are kept until Pack, since each level needs its own simplified form of
// them, while seas and cities go straight to the writer. Neighbours refer to a shared line by its
// number, so it is simplified once per level and both keep the same points along it.
class CEarth {
public:
    // False for a row that it does not know.
    bool AddRow(const std::string& row);
    std::string Pack();

private:
    struct TArea {
        uint8_t country = 0;
        std::vector<int32_t> lines;  // below 0 when they run backward
        std::optional<uint32_t> name = {};
    };

    uint32_t ReadName(std::istream& columns);
    TRing JoinLines(const std::vector<int32_t>& numbers, const std::vector<TRing>& lines) const;
    void AddAreas(uint32_t level, const std::vector<TRing>& lines);
    void AddArea(WorldMapWriter::EKind kind, uint32_t level, const TArea& area, TRing ring);
    void AddBorders(uint32_t level, const std::vector<TRing>& lines);

    WorldMapWriter m_map;
    std::vector<TRing> m_lines;
    // Grows together with m_lines, so that one number serves both.
    std::vector<std::set<uint8_t>> m_countriesOf;  // of each line
    std::vector<TArea> m_lands;
    std::vector<TArea> m_lakes;
    std::vector<LandPicture> m_pictures;  // of each square on the level at work
};

// Takes one tab-separated column off the stream, so calls must follow the order of the columns.
// Reading stops at the first thing that is not a number, and an empty or missing column gives an
// empty list.
std::vector<int32_t> ReadNumbers(std::istream& columns) {
    std::string column;
    std::getline(columns, column, '\t');
    std::istringstream numbers(column);
    return {std::istream_iterator<int32_t>(numbers), {}};
}

// A column that does not hold exactly one number counts as 0.
int32_t ReadNumber(std::istream& columns) {
    const std::vector<int32_t> numbers = ReadNumbers(columns);
    return numbers.size() == 1 ? numbers[0] : 0;
}

uint32_t CEarth::ReadName(std::istream& columns) {
    WorldMapWriter::TName name;
    std::string text;
    for (const char* language : kLanguages) {
        // A language whose column is empty or missing is left out, so a name can have fewer
        // variants than there are languages.
        if (std::getline(columns, text, '\t') && !text.empty()) {
            name.emplace_back(language, z48PWString(z48PATextRef(text)).View());
        }
    }
    return m_map.AddName(name);
}

bool CEarth::AddRow(const std::string& row) {
    std::istringstream columns(row);
    std::string kind;
    std::getline(columns, kind, '\t');
    if (kind == "line") {
        const std::vector<int32_t> steps = ReadNumbers(columns);
        TRing line;
        // The first pair is a place and each later one a step from the point before it: "3 4 1 -1"
        // gives (300, 400) and (400, 300). An odd number at the end is ignored.
        for (size_t i = 0; i + 1 < steps.size(); i += 2) {
            line.push_back((line.empty() ? vec2i() : line.back()) + vec2i(steps[i], steps[i + 1]) * kStep);
        }
        m_lines.push_back(line);
        m_countriesOf.emplace_back();
    } else if (kind == "land") {
        const auto country = static_cast<uint8_t>(ReadNumber(columns));
        m_lands.push_back({country, ReadNumbers(columns)});
        for (const int32_t line : m_lands.back().lines) {
            // at() throws for a line that has not been read yet, so lines have to stand above the
            // lands that use them. Lakes are not entered here, and thus their shores do not count
            // as borders.
            m_countriesOf.at(static_cast<size_t>(line < 0 ? ~line : line)).insert(country);
        }
    } else if (kind == "lake") {
        std::vector<int32_t> lines = ReadNumbers(columns);
        m_lakes.push_back({0, lines, ReadName(columns)});
    } else if (kind == "sea") {
        const int32_t x = ReadNumber(columns) * kStep, y = ReadNumber(columns) * kStep, side = kNamePlateSide;
        const TRing plate = {{x, y}, {x + side, y}, {x + side, y + side}, {x, y + side}, {x, y}};
        const uint32_t name = ReadName(columns);
        // The plate is not cut into squares. On each level it goes whole to the square that holds
        // its south-west corner.
        for (uint32_t level = 0; level < kWwmLevels; ++level) {
            m_map.AddArea(WorldMapWriter::WaterNames, level, m_map.GetSquare(level, {x, y}),
                          {.points = plate, .name = name});
        }
    } else if (kind == "city") {
        WorldMapWriter::TCity city;
        city.country = static_cast<uint8_t>(ReadNumber(columns));
        city.position.x = ReadNumber(columns) * kStep;
        city.position.y = ReadNumber(columns) * kStep;
        // The table counts people in thousands.
        city.population = static_cast<uint32_t>(ReadNumber(columns)) * 1000;
        city.isCapital = ReadNumber(columns) != 0;
        city.name = ReadName(columns);
        m_map.AddCity(city);
    } else {
        return false;
    }
    return true;
}

// The flags are set before the first land or lake is added, because the writer looks at
// HasTriangles while adding. The seas are in the writer by then, but water names are stored
// without triangles whatever the flag says.
std::string CEarth::Pack() {
    // The pictures are far coarser than the outlines and know no night. They are there for whoever clears the flag.
    m_map.header.flags = TWwmHeader::HasTriangles | TWwmHeader::PlainLands;
    m_map.header.textureSide = LandPicture::kSide;
    for (uint32_t level = 0; level < kWwmLevels; ++level) {
        std::vector<TRing> lines;
        for (const TRing& line : m_lines) {
            z48std::vector<uint32_t> kept;
            if (kTolerances[level] > 0) z48PGeometry2D::SimplifyPolyline(line, kTolerances[level], kept);
            // The reference holds until the next emplace_back, which may move the vector's
            // contents.
            TRing& simplified = lines.emplace_back();
            for (const uint32_t i : kept) simplified.push_back(line[i]);
            // Level 0 has tolerance 0 and skips the simplification, so nothing is kept and the
            // line is taken whole.
            if (kept.empty()) simplified = line;
        }
        // The index in this vector is the number of the square, so it has to be built anew for the
        // grid of each level.
        m_pictures.clear();
        for (uint32_t square = 0; square < m_map.header.squareCount[level]; ++square) {
            m_pictures.emplace_back(m_map.GetCorner(level, square),
                                    static_cast<int32_t>(m_map.header.squareSize[level]));
        }
        AddAreas(level, lines);
        AddBorders(level, lines);
        // AddAreas has to come first, since it paints the lands into these pictures.
        for (uint32_t square = 0; square < m_pictures.size(); ++square) {
            m_map.AddTexture(level, square, m_pictures[square].PackJpeg());
        }
    }
    return m_map.Pack();
}

// Strings the lines together into an open ring, which does not repeat its first point and runs
// counter-clockwise. Each line has to begin where the one before it ended, give or take whole
// turns of the earth.
TRing CEarth::JoinLines(const std::vector<int32_t>& numbers, const std::vector<TRing>& lines) const {
    TRing ring;
    vec2i end;
    for (const int32_t number : numbers) {
        TRing line = lines.at(static_cast<size_t>(std::max(number, ~number)));
        if (number < 0) std::reverse(line.begin(), line.end());
        // It may have been told one turn of the earth away.
        const vec2i shift(ring.empty() ? 0 : (end.x - line[0].x) / kWorldWidth * kWorldWidth, 0);
        // The division drops fractions, so a gap of exactly one kWorldWidth moves the line by one
        // turn and a smaller one not at all.
        for (vec2i& point : line) point += shift;
        end = line.back();
        ring.insert(ring.end(), line.begin(), line.end() - 1);  // the last point is the first one of the next line
    }
    // The writer recognises corners of a square only in counter-clockwise order.
    if (!z48PGeometry2D::IsPolygonCounterClockwise(ring)) std::reverse(ring.begin(), ring.end());
    return ring;
}

void CEarth::AddAreas(uint32_t level, const std::vector<TRing>& lines) {
    for (const TArea& land : m_lands) AddArea(WorldMapWriter::Lands, level, land, JoinLines(land.lines, lines));
    for (const TArea& lake : m_lakes) AddArea(WorldMapWriter::Waters, level, lake, JoinLines(lake.lines, lines));
}

void CEarth::AddArea(WorldMapWriter::EKind kind, uint32_t level, const TArea& area, TRing ring) {
    const vec2i start(m_map.header.minX, m_map.header.minY);
    const auto side = static_cast<int32_t>(m_map.header.squareSize[level]);
    const auto west = std::min_element(ring.begin(), ring.end(), [](auto& a, auto& b) { return a.x < b.x; });
    // A ring from minX - 500 to minX + 500 moves one turn east as a whole and then reaches past
    // maxX. The part beyond is brought back below, once the ring has been cut.
    if (west->x < start.x) std::for_each(ring.begin(), ring.end(), [](vec2i& point) { point.x += kWorldWidth; });

    vec2i label;
    z48PGeometry2D::GetPolygonCentroid<int32_t>(ring, label);
    CutIntoSquares(ring, start, side, [&](vec2i corner, TRing part) {
        WorldMapWriter::TArea record{.country = area.country};
        // Only a square that contains the centroid gets the name. The test needs the corner as it
        // was cut, before it moves back by a turn, because the label was computed in that same
        // frame.
        if (area.name && recti(corner, corner + vec2i(side, side)).Contains(label)) {
            record.name = area.name;
            record.label = label;
        }
        // What lies beyond the 180th meridian belongs to the other end of the earth.
        if (corner.x >= m_map.header.maxX) {
            for (vec2i& point : part) point.x -= kWorldWidth;
            corner.x -= kWorldWidth;
        }
        // Corners of the square are stored as such when they come first.
        const auto isCorner = [&](const vec2i& p) {
            const vec2i d = p - corner;
            return (d.x == 0 || d.x == side) && (d.y == 0 || d.y == side);
        };
        const auto other = std::find_if_not(part.begin(), part.end(), isCorner);
        const auto first = std::find_if(other, part.end(), isCorner);
        // The ring is turned to begin with a run of corners that follows some other point, so that
        // the writer can count the whole run. With corners A and B and other points p and q, the
        // order B, p, q, A becomes A, B, p, q.
        if (first != part.end()) std::rotate(part.begin(), first, part.end());
        // A part made of four corners and nothing else keeps an empty record, which stands for the
        // whole square.
        if (other != part.end() || part.size() < 4) {
            record.points = part;
            record.points.push_back(part.front());
            z48std::vector<uint16_t> triangles;
            CTessellator::CutCorners(part, triangles);
            record.triangles.assign(triangles.begin(), triangles.end());
            // A ring of 5 points has 3 triangles and so 9 indices. If the tessellator gives fewer,
            // zeros fill the rest, and the max keeps the subtraction from wrapping below two
            // points.
            record.triangles.resize(3 * (std::max<size_t>(part.size(), 2) - 2));  // the file has no count for them
        }
        const uint32_t square = m_map.GetSquare(level, corner);
        m_map.AddArea(kind, level, square, record);
        if (kind == WorldMapWriter::Lands) {
            m_pictures[square].Paint(part, CZ48WWmInfo::GetCountry(area.country).colour);
        }
    });
}

void CEarth::AddBorders(uint32_t level, const std::vector<TRing>& lines) {
    const auto side = static_cast<int32_t>(m_map.header.squareSize[level]);
    for (size_t i = 0; i < lines.size(); ++i) {
        // Fewer than two countries means a coast, a lake shore or an unused line.
        if (m_countriesOf[i].size() < 2) continue;
        for (uint32_t square = 0; square < m_map.header.squareCount[level]; ++square) {
            const vec2i corner = m_map.GetCorner(level, square);
            const recti box(corner, corner + vec2i(side, side));
            TRing piece(lines[i].size());
            // Each call goes on from the cursor, which turns negative after the last piece, so a
            // line that leaves the square and returns gives several borders. A piece of fewer than
            // two points is skipped without ending the search.
            for (int32_t cursor = 0; cursor >= 0;) {
                const auto points = z48PGeometry2D::ClipPolylineToRect<int32_t>(lines[i], cursor, piece, box);
                if (points.size() < 2) continue;
                m_map.AddArea(WorldMapWriter::Borders, level, square, {.points = {points.begin(), points.end()}});
            }
        }
    }
}

}  // namespace

bool WriteWorldMap(const std::string& folder) {
    CEarth earth;
    std::ifstream table(GetSampleTablePath("card/earth.tsv"));
    std::string row;
    while (std::getline(table, row)) {
        // A blank row reaches AddRow as an unknown kind and ends the work, before anything has
        // been written.
        if (row[0] != '#' && !earth.AddRow(row)) return false;
    }
    // The loop also ends when the table cannot be opened. That leaves eof unset, so no map is
    // packed from nothing.
    return table.eof() && WriteCardFile(folder + "/Data/Res/WWM.mmd", earth.Pack());
}
