#include "tests/SearchSys/src/Navigation/BookOfDrives.h"

#include <gtest/gtest.h>

#include <optional>
#include <sstream>

#include "sample/SampleTables.h"
#include "tests/SearchSys/src/Navigation/GuidedDrive.h"
#include "tests/support/map/SketchedRoute.h"

namespace {

constexpr const char* kIndent = "    ";

// A message is put together from parts, each with its own full stop.
std::string GetSentence(std::span<const uint16_t> sounds) {
    static const auto kParts = [] {
        std::map<uint16_t, std::string> parts;
        for (const std::vector<std::string>& row : ReadSampleTable("speech/sounds.tsv"))
            parts[static_cast<uint16_t>(std::stoi(row[0]))] = row.at(1);
        return parts;
    }();
    std::string sentence;
    for (const uint16_t sound : sounds) {
        const std::string& part = kParts.at(sound);
        const bool goesOn = std::islower(static_cast<unsigned char>(part[0]));
        if (goesOn && sentence.ends_with('.')) sentence.pop_back();
        sentence += (sentence.empty() ? "" : " ") + part;
    }
    if (!sentence.empty()) sentence[0] = static_cast<char>(std::toupper(static_cast<unsigned char>(sentence[0])));
    return sentence;
}

// Tells what has changed since the fix before.
class CStoryTeller {
public:
    explicit CStoryTeller(const GuidedDrive& drive) : m_drive(drive) {}

    void OnFix() {
        if (m_drive.recalculations != std::exchange(m_recalculations, m_drive.recalculations))
            Tell("Another route is calculated.");
        const std::string panel = GetPanel();
        if (panel != std::exchange(m_panel, panel) && !panel.empty()) Tell("sees " + panel);
        const auto& played = m_drive.prompt.played;
        for (; m_heard < played.size(); ++m_heard) Tell("hears \"" + GetSentence(played[m_heard]) + '"');
        for (; m_reached < m_drive.reached.size(); ++m_reached) {
            const int32_t left = m_drive.reached[m_reached];
            Tell(left == 0                          ? "Guidance ends at the destination."
                 : left == INavigationEng::kNoRoute ? "Guidance ends without a route."
                                                    : "A stop is reached.");
        }
    }
    const std::string& GetStory() const { return m_story; }

private:
    void Tell(const std::string& line) {
        const TNavInfo& info = m_drive.GetInfo();
        std::string distance = info.hasNoRoute ? "" : std::to_string(info.next.distance) + " m";
        distance.insert(0, std::max<size_t>(7, distance.size()) - distance.size(), ' ');
        m_story += distance + "  " + line + "\n";
    }

    // The next turn and the one after it, with what the panel tells of them.
    std::string GetPanel() const {
        const TNavInfo& info = m_drive.GetInfo();
        if (info.hasNoRoute) return "";
        std::string panel = info.turnText.IsEmpty() ? Name(info.next) : Narrow(info.turnText);
        if (!info.nextRoad.IsEmpty()) panel += ": " + Narrow(info.nextRoad);
        if (!info.signLine.IsEmpty()) panel += " (" + Narrow(info.signLine) + ')';
        if (!info.laneText.IsEmpty()) panel += ", lanes " + Narrow(info.laneText);
        const bool isTold = info.next.kind == EManoeuvre::EnterRoundabout || info.following.kind == EManoeuvre::None;
        return '[' + panel + (isTold ? "" : ", then " + Name(info.following)) + ']';
    }
    std::string Name(const TNavInfo::TTurn& turn) const {
        if (turn.kind == EManoeuvre::EnterRoundabout) return "exit " + std::to_string(turn.exitNumber) + " of a roundabout";
        return Narrow(m_drive.strings.GetText(static_cast<int32_t>(turn.kind)));
    }

    const GuidedDrive& m_drive;
    std::string m_story, m_panel;
    size_t m_heard = 0, m_reached = 0;
    int32_t m_recalculations = 0;
};

// What the driver does, line by line.
class CBookedDrive {
public:
    explicit CBookedDrive(const std::vector<std::string>& does) {
        for (const std::string& line : does) {
            std::istringstream words(line);
            std::string verb;
            words >> verb;
            Do(verb, words);
        }
    }

    std::string GetStory() const { return m_teller ? m_teller->GetStory() : "Nothing happens.\n"; }

private:
    void Do(const std::string& verb, std::istringstream& words) {
        if (verb == "roads") {
            std::string sketch;
            std::getline(words, sketch);
            m_sketch.emplace(sketch);
            m_sketch->route.reset();
        } else if (verb == "to") {
            std::vector<vec2i> places;
            for (const vec2d& place : ReadPlaces(words)) places.push_back(vec2i(place));
            m_drive.emplace(m_sketch ? *m_sketch->files : OpenedMap::GetSampleMap(), places);
            m_teller.emplace(*m_drive);
        } else if (verb == "wait") {
            int32_t seconds = 0;
            for (words >> seconds; seconds > 0; --seconds) Fix(0);
        } else {
            Travel(verb, words);
        }
    }

    void Travel(const std::string& verb, std::istringstream& words) {
        double kmh = 0;
        std::string unit;
        words >> kmh >> unit;
        ASSERT_TRUE(m_drive && unit == "km/h") << verb;
        m_drive->hasSignal = verb != "tunnel";
        if (verb == "walk") m_drive->route.choices.SetTransportMode(z48Api::IRoutePreferences::Walking);
        std::vector<vec2d> line = ReadPlaces(words);
        if (verb == "follow") {
            std::vector<vec2i> places;
            for (const vec2d& place : line) places.push_back(vec2i(place));
            line = m_drive->PlanOnMap(places);
        }
        if (m_place && verb != "follow") line.insert(line.begin(), *m_place);
        m_drive->Follow(line, kmh, [this] { m_teller->OnFix(); });
        m_place = line.back();
    }

    std::vector<vec2d> ReadPlaces(std::istringstream& words) const {
        std::vector<vec2d> places;
        for (std::string word; words >> word;) {
            vec2d metres;
            if (std::sscanf(word.c_str(), "%lf,%lf", &metres.x, &metres.y) != 2) ADD_FAILURE() << word;
            places.emplace_back(m_sketch ? SketchedRoute::GetPlace(metres) : GetTownPlace(metres));
        }
        return places;
    }

    void Fix(double kmh) {
        m_drive->Fix(*m_place, kmh, 0);
        m_teller->OnFix();
    }

    std::optional<SketchedRoute> m_sketch;
    std::optional<GuidedDrive> m_drive;
    std::optional<CStoryTeller> m_teller;
    std::optional<vec2d> m_place;
};

}  // namespace

std::string TellDrive(const std::vector<std::string>& does) {
    return CBookedDrive(does).GetStory();
}

TBookOfDrives ReadBookOfDrives(const std::string& text) {
    TBookOfDrives book;
    std::istringstream lines(text);
    for (std::string line; std::getline(lines, line);) {
        if (line.starts_with("# ")) {
            book.drives.emplace_back().title = line.substr(2);
        } else if (book.drives.empty()) {
            book.preface += line + "\n";
        } else if (line.starts_with(kIndent) && book.drives.back().story.empty()) {
            book.drives.back().does.push_back(line.substr(4));
        } else if (!line.empty()) {
            book.drives.back().story += line + "\n";
        }
    }
    return book;
}

std::string WriteBookOfDrives(const TBookOfDrives& book) {
    std::string text = book.preface;
    for (const TBookedDrive& drive : book.drives) {
        if (!text.ends_with("\n\n")) text += "\n";
        text += "# " + drive.title + "\n\n";
        for (const std::string& line : drive.does) text += kIndent + line + "\n";
        text += "\n" + drive.story;
    }
    return text;
}
