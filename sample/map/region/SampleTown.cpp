/*
 * Reads town.txt line by line into a TownTable. Read remembers the current section, cuts each line
 * into the cells of m_row and calls the Add method of that section, which takes its columns
 * through Get. Districts are looked up by name among those already read, so a district has to
 * stand above the rows that name it. Words, districts and times that cannot be understood end the
 * program through Refuse.
 */
#include "sample/map/region/SampleTown.h"

#include <cstdio>
#include <cstdlib>
#include <fstream>
#include <iostream>
#include <sstream>

#include "sample/SampleTables.h"
#include "sample/map/region/TableWords.h"

namespace {

// Does not return, so callers need no way to pass an error on: Find uses its value right after the
// check.
[[noreturn]] void Refuse(const std::string& what) {
    std::cerr << "town.txt: " << what << std::endl;
    std::abort();
}

// A part that is "-" becomes empty text through ReadText; parts after the third are ignored.
SampleName ToName(const std::string& text, const char* separator = " / ") {
    const std::vector<std::string> parts = SplitAt(text, separator);
    SampleName name{ReadText(parts[0])};
    if (parts.size() > 1) name.french = ReadText(parts[1]);
    if (parts.size() > 2) name.voice = ReadText(parts[2]);
    return name;
}

std::vector<vec2d> ToPoints(const std::string& text) {
    std::vector<vec2d> points;
    std::istringstream from(text);
    vec2d point;
    // Reading stops at the first pair that does not parse: "0,0 100,50" gives two points.
    for (char comma = 0; from >> point.x >> comma >> point.y;) points.push_back(point);
    if (points.empty()) Refuse("no points in " + text);
    return points;
}

template <class Enum, size_t N>
Enum Find(const Word<Enum> (&words)[N], const std::string& text) {
    const std::optional<Enum> value = FindWord(words, text);
    if (!value) Refuse("what is " + text + "?");
    return *value;
}

// "Mo-Fr,7:00-9:00" ends with the minute before nine.
SampleTimes ToTimes(const std::string& text) {
    static constexpr Word<uint32_t> kDays[] = {{"Su", 0}, {"Mo", 1}, {"Tu", 2}, {"We", 3},
                                               {"Th", 4}, {"Fr", 5}, {"Sa", 6}};
    const std::vector<std::string> parts = SplitAt(text, ","), days = SplitAt(parts.front(), "-");
    int32_t from[2], to[2];
    if (std::sscanf(parts.back().c_str(), "%d:%d-%d:%d", from, from + 1, to, to + 1) != 4) Refuse("when is " + text);
    // Minutes since midnight, and one bit for each day with Su as bit 0. Mo-Fr,7:00-9:00 gives
    // 420, 539 and 64 - 2 = 62, which is bits 1 to 5. A single day is both front and back: Mo
    // gives 4 - 2 = 2. The first day must not come after the last in the order of kDays.
    return {static_cast<uint16_t>(from[0] * 60 + from[1]), static_cast<uint16_t>(to[0] * 60 + to[1] - 1),
            static_cast<uint8_t>((2u << Find(kDays, days.back())) - (1u << Find(kDays, days.front())))};
}

using Houses = TownStreet::Traits::EHouses;
constexpr Word<Houses> kHouses[] = {{"none", Houses::None}, {"left", Houses::LeftSide}, {"mixed", Houses::Mixed}};

class Reader {
public:
    TownTable Read(std::istream& from, bool withSurroundings) {
        std::string section;
        for (std::string line; std::getline(from, line);) {
            if (line.empty() || line[0] == '#') continue;
            // The marker leaves the section as it is, so rows right after it still belong to the
            // one above. Without surroundings, nothing below it is read.
            if (line == "[surroundings]") {
                if (!withSurroundings) break;
                continue;
            }
            if (line[0] == '[') {
                section = line;
                continue;
            }
            m_row.clear();
            // Two or more spaces part the cells, so a single one may stand within a name. Wider
            // gaps leave empty cells, which are dropped, or a leading space, which is cut. An
            // empty column must therefore be written as "-", or those after it would move left.
            for (std::string& cell : SplitAt(line, "  ")) {
                cell.erase(0, cell.find_first_not_of(' '));
                if (!cell.empty()) m_row.push_back(cell);
            }
            if (section == "[districts]") AddDistrict();
            if (section == "[streets]") AddStreet();
            if (section == "[forbidden turns]") AddTurn();
            if (section == "[areas]") AddArea();
            if (section == "[places]") AddPlace();
        }
        // A member is not moved by a plain return. The reader is left without its table, so it
        // serves for one reading.
        return std::move(m_table);
    }

private:
    // Columns missing at the end of a row read as "-", so they may be left out.
    std::string Get(size_t column) const { return column < m_row.size() ? m_row[column] : "-"; }

    int32_t FindDistrict(const std::string& name) const {
        for (size_t i = 0; i < m_table.districts.size(); ++i) {
            if (m_table.districts[i].name.german == ReadText(name)) return static_cast<int32_t>(i);
        }
        return name == "-" ? -1 : (Refuse("no district " + name), -1);
    }

    void AddDistrict() {
        // The district in column 2 is looked up before this one is added. The centres form a list
        // of their own with the same indices, by which TownBuilder joins the two again.
        m_table.districts.push_back(
            {ToName(Get(1)), Find(kLevelWords, Get(0)), FindDistrict(Get(2)), ReadText(Get(3)), {}});
        m_table.districtCentres.push_back(ToPoints(Get(4))[0]);
    }

    void AddStreet() {
        TownStreet street{ToName(Get(2)), Find(kClassWords, Get(0)), FindDistrict(Get(1)), ToPoints(Get(4))};
        std::istringstream traits(Get(3));
        // Blanks part the traits, so none may hold one; that is why a destination is split at "/"
        // without spaces.
        for (std::string trait; traits >> trait;) SetTrait(street.traits, trait);
        m_table.streets.push_back(std::move(street));
    }

    static void SetTrait(TownStreet::Traits& traits, const std::string& trait) {
        const std::vector<std::string> parts = SplitAt(trait, "=");
        const std::string& word = parts[0];
        // For a trait without "=" this is the word itself, which the plain switches such as
        // "curved" do not look at.
        const std::string& value = parts.back();
        if (word == "number")
            traits.number = ReadText(value);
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
            traits.exitNumber = ReadText(value);
        else if (word == "to")
            traits.destination = ToName(value, "/");
        else if (word == "houses")
            traits.houses = Find(kHouses, value);
        else if (word == "numbers-fall")
            traits.numbersFall = true;
        else if (word == "toll")
            traits.toll = true;
        else if (word == "residents")
            traits.throughTraffic = false;
        else if (word == "lanes")
            traits.lanes = static_cast<uint8_t>(std::stoi(value));
        else if (word == "closed")
            traits.conditions.push_back({SampleCondition::Closed, ToTimes(value)});
        else if (word == "one-way-at")
            traits.conditions.push_back({SampleCondition::ForwardOnly, ToTimes(value)});
        else if (word != "-")
            Refuse("what is " + trait + "?");
    }

    void AddTurn() {
        m_table.forbiddenTurns.push_back({ReadText(Get(0)), ReadText(Get(1))});
        if (Get(2) != "-") m_table.forbiddenTurns.back().times = ToTimes(Get(2));
    }

    void AddArea() {
        TownArea area{Find(kAreaWords, Get(0)), ToName(Get(1)), ToPoints(Get(3))};
        area.curved = Get(2).find("curved") != std::string::npos;
        area.wild = Get(2).find("wild") != std::string::npos;
        if (const size_t width = Get(2).find("width="); width != std::string::npos) {
            // 6 is the length of "width=". std::stod stops where the number ends, so other traits
            // may follow it.
            area.width = std::stod(Get(2).substr(width + 6));
        }
        m_table.areas.push_back(std::move(area));
    }

    void AddPlace() {
        m_table.places.push_back({Find(kPointWords, Get(0)), static_cast<uint8_t>(std::stoi(Get(1))), ToName(Get(2)),
                                  FindDistrict(Get(3)), ToPoints(Get(4))[0], ReadText(Get(5)), ReadText(Get(6)),
                                  ReadText(Get(7))});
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
