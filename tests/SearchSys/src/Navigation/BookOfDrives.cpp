/*
 * Reads a text into drives, plays the lines of each through a GuidedDrive, and puts the text
 * together again. TellDrive hands one line after the other to CBookedDrive, which moves the
 * vehicle; after each fix CStoryTeller compares the drive with what it was at the fix before, and
 * what differs becomes a line of the story. The roads have to come before the line with the stops,
 * since that one builds the map, the drive and the teller, which the lines after it need. Blank
 * lines behind a title are dropped in reading and put in again in writing.
 */
#include "tests/SearchSys/src/Navigation/BookOfDrives.h"

#include <gtest/gtest.h>

#include <iomanip>
#include <map>
#include <optional>
#include <sstream>

#include "sample/SampleTables.h"
#include "tests/SearchSys/src/Navigation/GuidedDrive.h"
#include "tests/support/map/SketchedRoute.h"

namespace {

constexpr std::string_view kIndent = "    ";

// Those of a story may begin with as much space, but then a distance follows, or more space.
bool TellsWhatHeDoes(const std::string& line) {
    // A distance of 5 m is set as "    5 m", so the fifth character is a digit; without a distance
    // it is one more space. Only a verb has a letter there.
    return line.starts_with(kIndent) && line.size() > kIndent.size() && std::isalpha(line[kIndent.size()]);
}

// A message is put together from parts, each with its own full stop.
std::string GetSentence(std::span<const uint16_t> sounds) {
    // The table is read once, at the first call. A row without a second column throws.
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
        // A part in lower case carries the sentence on, so "Turn right." and "then left." become
        // "Turn right then left."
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
        // The exchange keeps the new count while the old one is compared, so a change is told
        // once, however many calculations lie between two fixes.
        if (m_drive.recalculations != std::exchange(m_recalculations, m_drive.recalculations))
            Tell("Another route is calculated.");
        const bool isOnMap = !m_drive.core->IsPositionUnknown();
        if (isOnMap != std::exchange(m_isOnMap, isOnMap))
            Tell(isOnMap ? "is on the map again" : "vanishes from the map");
        const std::string panel = GetPanel();
        // An empty panel isn't kept. The same panel after a gap is therefore not told again.
        if (!panel.empty() && panel != std::exchange(m_panel, panel)) Tell("sees [" + panel + ']');
        const auto& played = m_drive.prompt.played;
        // Prompts and stops are read from where the last fix left off, so several between two
        // fixes are told in their order.
        for (; m_heard < played.size(); ++m_heard) Tell("hears \"" + GetSentence(played[m_heard]) + '"');
        for (; m_reached < m_drive.reached.size(); ++m_reached) {
            const int32_t left = m_drive.reached[m_reached];
            Tell(left == 0                          ? "Guidance ends at the destination."
                 : left == INavigationEng::kNoRoute ? "Guidance ends without a route."
                                                    : "A stop is reached.");
        }
    }
    std::string GetStory() const {
        std::ostringstream story;
        for (const TEvent& event : m_events) {
            story << std::setw(7) << event.distance << "  " << event.words;
            if (event.count > 1) story << " (" << event.count << " times)";
            story << '\n';
        }
        return story.str();
    }

private:
    struct TEvent {
        std::string distance;  // to the next turn, where the first of them happens
        std::string words;
        int32_t count = 1;
    };

    void Tell(const std::string& words) {
        // Only the last event is compared: the same words in a row are counted there, with the
        // distance of the first, but after other words they make a new line.
        if (!m_events.empty() && m_events.back().words == words) {
            ++m_events.back().count;
            return;
        }
        const TNavInfo& info = m_drive.GetInfo();
        m_events.push_back({info.hasNoRoute ? "" : std::to_string(info.next.distance) + " m", words});
    }

    // The next turn and the one after it, with what the panel tells of them. Empty where it shows none.
    std::string GetPanel() const {
        const TNavInfo& info = m_drive.GetInfo();
        if (info.hasNoRoute || info.next.kind == EManoeuvre::None) return "";
        std::string panel = info.turnText.IsEmpty() ? Name(info.next) : Narrow(info.turnText);
        if (!info.nextRoad.IsEmpty()) panel += ": " + Narrow(info.nextRoad);
        if (!info.signLine.IsEmpty()) panel += " (" + Narrow(info.signLine) + ')';
        if (!info.laneText.IsEmpty()) panel += ", lanes " + Narrow(info.laneText);
        // At a roundabout the exit number tells the way out already, so the turn that follows is
        // left out.
        const bool isTold = info.next.kind == EManoeuvre::EnterRoundabout || info.following.kind == EManoeuvre::None;
        return panel + (isTold ? "" : ", then " + Name(info.following));
    }
    std::string Name(const TNavInfo::TTurn& turn) const {
        if (turn.kind == EManoeuvre::EnterRoundabout)
            return "exit " + std::to_string(turn.exitNumber) + " of a roundabout";
        return Narrow(m_drive.strings.GetText(static_cast<int32_t>(turn.kind)));
    }

    const GuidedDrive& m_drive;
    std::vector<TEvent> m_events;
    std::string m_panel;
    bool m_isOnMap = true;
    size_t m_heard = 0, m_reached = 0;
    int32_t m_recalculations = 0;
};

// What the driver does, line by line.
class CBookedDrive {
public:
    void Do(const std::string& line) {
        std::istringstream words(line);
        std::string verb;
        words >> verb;
        if (verb == "roads") {
            std::string roads;
            std::getline(words, roads);
            // Several lines make one sketch, joined by the semicolon that parts its roads.
            m_roads += (m_roads.empty() ? "" : ";") + roads;
        } else if (verb == "to") {
            SetOut(ReadPlaces(words));
        } else if (!m_drive) {
            ADD_FAILURE() << "There is no \"to\" before: " << line;
        } else if (verb == "wait") {
            int32_t seconds = 0;
            words >> seconds;
            if (!m_place) ADD_FAILURE() << "Nobody is anywhere yet: " << line;
            // Without a place the loop doesn't begin, so only the failure above is left of the
            // line.
            for (; m_place && seconds > 0; --seconds) {
                m_drive->Fix(*m_place, 0, 0);
                m_teller->OnFix();
            }
        } else if (verb == "drive" || verb == "follow" || verb == "walk" || verb == "tunnel") {
            Travel(verb, words);
        } else {
            ADD_FAILURE() << "Nobody can do that: " << line;
        }
    }

    std::string GetStory() const { return m_teller ? m_teller->GetStory() : ""; }

private:
    void SetOut(const std::vector<vec2d>& places) {
        if (m_drive) {
            ADD_FAILURE() << "He has set out already";
            return;
        }
        if (!m_roads.empty()) m_sketch.emplace(m_roads);
        m_drive.emplace(m_sketch ? *m_sketch->files : OpenedMap::GetSampleMap(), ToMap(places));
        m_teller.emplace(*m_drive);
    }

    void Travel(const std::string& verb, std::istringstream& words) {
        double kmh = 0;
        std::string unit;
        words >> kmh >> unit;
        std::vector<vec2d> line = ReadPlaces(words);
        if (m_place) line.insert(line.begin(), *m_place);
        // The places are then only stops, and the engine finds the roads between them.
        if (verb == "follow") line = m_drive->PlanOnMap(ToMap(line));
        // A failure leaves the method here, before the vehicle or its place has changed.
        ASSERT_TRUE(kmh > 0 && unit == "km/h" && !line.empty()) << "No speed, or no way there: " << words.str();
        // Set anew with each line of travel, so a tunnel ends with the next one. A wait in between
        // is still without a signal.
        m_drive->hasSignal = verb != "tunnel";
        // No later line takes this back: who has walked once is on foot until the drive ends.
        if (verb == "walk") m_drive->route.choices.SetTransportMode(z48Api::IRoutePreferences::Walking);
        m_drive->Follow(line, kmh, [this] { m_teller->OnFix(); });
        m_place = line.back();
    }

    std::vector<vec2d> ReadPlaces(std::istringstream& words) const {
        std::vector<vec2d> places;
        for (std::string word; words >> word;) {
            vec2d metres;
            if (std::sscanf(word.c_str(), "%lf,%lf", &metres.x, &metres.y) != 2) ADD_FAILURE() << "No place: " << word;
            // Without a sketch the metres are those of the sample town.
            places.emplace_back(m_roads.empty() ? GetTownPlace(metres) : SketchedRoute::GetPlace(metres));
        }
        return places;
    }
    static std::vector<vec2i> ToMap(const std::vector<vec2d>& places) {
        std::vector<vec2i> onMap;
        for (const vec2d& place : places) onMap.emplace_back(place);
        return onMap;
    }

    std::string m_roads;
    // These three stand in the order in which they are built. The teller refers to the drive,
    // which is made from the files of the sketch, and destruction goes the other way round.
    std::optional<SketchedRoute> m_sketch;
    std::optional<GuidedDrive> m_drive;
    std::optional<CStoryTeller> m_teller;
    std::optional<vec2d> m_place;  // where he is
};

}  // namespace

std::string TellDrive(const std::vector<std::string>& does) {
    CBookedDrive drive;
    for (const std::string& line : does) drive.Do(line);
    return drive.GetStory();
}

TBookOfDrives ReadBookOfDrives(const std::string& text) {
    TBookOfDrives book;
    std::istringstream lines(text);
    for (std::string line; std::getline(lines, line);) {
        if (line.starts_with("# ")) {
            book.drives.emplace_back().title = line.substr(2);
        } else if (book.drives.empty()) {
            book.preface += line + "\n";
        } else if (TellsWhatHeDoes(line)) {
            book.drives.back().does.push_back(line.substr(kIndent.size()));
        } else if (!line.empty()) {
            // Blank lines are left out, so a story ends with a single line break, to which the
            // writer adds the blank line before the next title.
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
        for (const std::string& line : drive.does) text.append(kIndent).append(line + "\n");
        text += "\n" + drive.story;
    }
    return text;
}
