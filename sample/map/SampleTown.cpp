/*
 * Reads the town table, a text file with sections, into a TownTable. Reader goes line by line: a
 * line in brackets sets the section, any other is split into cells, from which the Add method of
 * that section builds an entry. Districts are referred to by name and turned into their index at
 * once, so a district must stand above the lines that name it. Unknown words, unknown districts
 * and missing points end the program through Refuse instead of giving a partial table.
 */
#include "sample/map/SampleTown.h"

#include <algorithm>
#include <cstdlib>
#include <fstream>
#include <iostream>
#include <sstream>

#include "Platform/Text/StrOps.h"
#include "sample/SampleTables.h"

namespace {

// Empty parts are kept, and a text without the separator comes back as a single part. There is
// thus at least one part, which lets callers use parts[0] and parts.back() unasked.
std::vector<std::string> Split(const std::string& text, const std::string& separator) {
    std::vector<std::string> parts;
    size_t begin = 0;
    for (size_t end; (end = text.find(separator, begin)) != text.npos; begin = end + separator.size()) {
        parts.push_back(text.substr(begin, end - begin));
    }
    parts.push_back(text.substr(begin));
    return parts;
}

// Being noreturn, it lets callers go on without a value to return or a check of their own.
[[noreturn]] void Refuse(const std::string& what) {
    std::cerr << "town.txt: " << what << std::endl;
    std::abort();
}

std::u16string ToText(const std::string& text) {
    // A dash marks a cell that is left empty, since the cells themselves can't be blank.
    if (text == "-") return {};
    // UTF-16 never needs more units than UTF-8 has bytes, so this is enough room; the result is
    // then cut to the length that was converted.
    std::u16string wide(text.size(), 0);
    const auto size = static_cast<uint32_t>(text.size());
    wide.resize(z48Utf8ToUtf16(text.data(), size, wide.data(), size));
    return wide;
}

// The parts are the German name, the French one and the spoken one. Those left out stay empty.
SampleName ToName(const std::string& text, const char* separator = " / ") {
    const std::vector<std::string> parts = Split(text, separator);
    SampleName name{ToText(parts[0])};
    if (parts.size() > 1) name.french = ToText(parts[1]);
    if (parts.size() > 2) name.voice = ToText(parts[2]);
    return name;
}

std::vector<vec2d> ToPoints(const std::string& text) {
    std::vector<vec2d> points;
    std::istringstream from(text);
    vec2d point;
    // Points are pairs like "3,4 10,2", which gives two points. Reading ends at the first thing
    // that isn't a number.
    for (char comma = 0; from >> point.x >> comma >> point.y;) points.push_back(point);
    // As the result is never empty, callers that want a single place can take the first point.
    if (points.empty()) Refuse("no points in " + text);
    return points;
}

template <class Enum>
struct Word {
    const char* word;
    Enum value;
};

// The array is taken by reference so that its length is known to the compiler; a word can be added
// to a table without changing a count. The words must match exactly, capitals included.
template <class Enum, size_t N>
Enum Find(const Word<Enum> (&words)[N], const std::string& text) {
    const auto at = std::find_if(words, words + N, [&](const Word<Enum>& word) { return text == word.word; });
    if (at == words + N) Refuse("what is " + text + "?");
    return at->value;
}

constexpr Word<SampleDistrict::ELevel> kLevels[] = {{"Canton", SampleDistrict::Canton},
                                                    {"District", SampleDistrict::District},
                                                    {"Municipality", SampleDistrict::Municipality},
                                                    {"Village", SampleDistrict::Village},
                                                    {"Quarter", SampleDistrict::Quarter}};

constexpr Word<SampleLink::EClass> kRoadClassWords[] = {{"Motorway", SampleLink::Motorway},
                                                        {"MainRoad", SampleLink::MainRoad},
                                                        {"LinkRoad", SampleLink::LinkRoad},
                                                        {"ImportantRoad", SampleLink::ImportantRoad},
                                                        {"LocalRoad", SampleLink::LocalRoad},
                                                        {"Street", SampleLink::Street},
                                                        {"UnpavedRoad", SampleLink::UnpavedRoad},
                                                        {"Path", SampleLink::Path},
                                                        {"PedestrianArea", SampleLink::PedestrianArea},
                                                        {"Ferry", SampleLink::Ferry},
                                                        {"CarTrain", SampleLink::CarTrain}};

constexpr Word<SampleArea::EType> kAreas[] = {
    {"Island", SampleArea::Island}, {"BuiltUp", SampleArea::BuiltUp},   {"Industry", SampleArea::Industry},
    {"Green", SampleArea::Green},   {"Building", SampleArea::Building}, {"Campus", SampleArea::Campus},
    {"Water", SampleArea::Water},   {"Stream", SampleArea::Stream},     {"Railway", SampleArea::Railway}};

constexpr Word<SamplePoint::EType> kPlaces[] = {{"Town", SamplePoint::Town},
                                                {"Village", SamplePoint::Village},
                                                {"Hamlet", SamplePoint::Hamlet},
                                                {"Important", SamplePoint::Important},
                                                {"Simple", SamplePoint::Simple}};

using Houses = TownStreet::Traits::EHouses;
constexpr Word<Houses> kHouses[] = {{"none", Houses::None}, {"left", Houses::LeftSide}, {"mixed", Houses::Mixed}};

// Keeps the cells of the current line in m_row, where the Add methods fetch them by column. Read
// moves the table out at its end, so a reader serves for one file only.
class Reader {
public:
    TownTable Read(std::istream& from, bool withSurroundings) {
        std::string section;
        for (std::string line; std::getline(from, line);) {
            if (line.empty() || line[0] == '#') continue;
            // Everything below this line is optional. It doesn't change the section, so rows right
            // after it would still belong to the one before; without the surroundings, reading
            // ends here.
            if (line == "[surroundings]") {
                if (!withSurroundings) break;
                continue;
            }
            if (line[0] == '[') {
                section = line;
                continue;
            }
            m_row.clear();
            // Two or more spaces part the cells, so a single space may stand inside a name.
            // "Street   Old Town" splits into "Street" and " Old Town", whose leading space is
            // then erased. Longer gaps give empty parts, which are dropped, so a cell in the
            // middle can't be left blank but needs a dash.
            for (std::string& cell : Split(line, "  ")) {
                cell.erase(0, cell.find_first_not_of(' '));
                if (!cell.empty()) m_row.push_back(cell);
            }
            if (section == "[districts]") AddDistrict();
            if (section == "[streets]") AddStreet();
            // Both links are kept as names here and not looked up among the streets.
            if (section == "[forbidden turns]") m_table.forbiddenTurns.push_back({ToText(Get(0)), ToText(Get(1))});
            if (section == "[areas]") AddArea();
            if (section == "[places]") AddPlace();
        }
        return std::move(m_table);
    }

private:
    // Cells missing at the end of a line count as dashes, so trailing columns can be omitted.
    // Where points or a word from a table are needed, the dash is refused later on.
    std::string Get(size_t column) const { return column < m_row.size() ? m_row[column] : "-"; }

    // A dash stands for no district and gives -1. Only the districts read so far are searched, and
    // the first with the German name wins.
    int32_t FindDistrict(const std::string& name) const {
        for (size_t i = 0; i < m_table.districts.size(); ++i) {
            if (m_table.districts[i].name.german == ToText(name)) return static_cast<int32_t>(i);
        }
        // Refuse has no value, so the comma supplies the -1 that gives both branches the same
        // type.
        return name == "-" ? -1 : (Refuse("no district " + name), -1);
    }

    // The columns are level, name, the other district it refers to, a text and the centre. That
    // other district is looked up before this one is added, so it must come earlier in the table.
    void AddDistrict() {
        m_table.districts.push_back({ToName(Get(1)), Find(kLevels, Get(0)), FindDistrict(Get(2)), ToText(Get(3)), {}});
        // The centres run parallel to the districts: the same index belongs to the same district,
        // so both must grow together.
        m_table.districtCentres.push_back(ToPoints(Get(4))[0]);
    }

    // The columns are class, district, name, traits and points. The traits are parted by spaces,
    // so none of them can contain one.
    void AddStreet() {
        TownStreet street{ToName(Get(2)), Find(kRoadClassWords, Get(0)), FindDistrict(Get(1)), ToPoints(Get(4))};
        std::istringstream traits(Get(3));
        for (std::string trait; traits >> trait;) SetTrait(street.traits, trait);
        m_table.streets.push_back(std::move(street));
    }

    static void SetTrait(TownStreet::Traits& traits, const std::string& trait) {
        const std::vector<std::string> parts = Split(trait, "=");
        const std::string& word = parts[0];
        // For "speed=50" this is "50". A trait without a value has just one part, so this is the
        // word itself, and the branches for such words don't read it.
        const std::string& value = parts.back();
        if (word == "number")
            traits.number = ToText(value);
        else if (word == "speed")
            traits.speedLimit = static_cast<uint8_t>(std::stoi(value));
        else if (word == "one-way")
            traits.way = SampleLink::Forward;
        else if (word == "backward")
            traits.way = SampleLink::Backward;
        else if (word == "curved")
            traits.curved = true;
        else if (word == "bridge")
            traits.bridge = true;
        else if (word == "tunnel")
            traits.tunnel = true;
        else if (word == "slip-road")
            traits.slipRoad = true;
        else if (word == "carriageways")
            traits.carriageways = std::stod(value);
        else if (word == "roundabout")
            traits.roundabout = std::stod(value);
        else if (word == "exit")
            traits.exitNumber = ToText(value);
        else if (word == "to")
            traits.destination = ToName(value, "/");
        else if (word == "houses")
            traits.houses = Find(kHouses, value);
        else if (word == "numbers-fall")
            traits.numbersFall = true;
        else if (word != "-")
            Refuse("what is " + trait + "?");
    }

    void AddArea() {
        TownArea area{Find(kAreas, Get(0)), ToName(Get(1)), ToPoints(Get(3))};
        // The traits of an area are found anywhere within the cell, in any order.
        area.curved = Get(2).find("curved") != std::string::npos;
        area.wild = Get(2).find("wild") != std::string::npos;
        if (const size_t width = Get(2).find("width="); width != std::string::npos) {
            // The 6 skips "width=". The number ends at the first character that can't belong to
            // it, so in "width=12.5 curved" the rest does no harm.
            area.width = std::stod(Get(2).substr(width + 6));
        }
        m_table.areas.push_back(std::move(area));
    }

    // The columns are kind, a number, name, district, place and three texts. The number has to be
    // there, as std::stoi throws on a dash; the texts may be left out.
    void AddPlace() {
        m_table.places.push_back({Find(kPlaces, Get(0)), static_cast<uint8_t>(std::stoi(Get(1))), ToName(Get(2)),
                                  FindDistrict(Get(3)), ToPoints(Get(4))[0], ToText(Get(5)), ToText(Get(6)),
                                  ToText(Get(7))});
    }

    TownTable m_table;
    std::vector<std::string> m_row;
};

}  // namespace

TownTable ReadTownTable(bool withSurroundings) {
    std::ifstream file(GetSampleTablePath("map/town.txt"));
    if (!file) Refuse("not found");
    return Reader().Read(file, withSurroundings);
}
