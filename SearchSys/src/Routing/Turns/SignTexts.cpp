/*
 * Packs the signs of a manoeuvre into one text and takes them apart again. AddSignLine writes a
 * line while the kind of its road number is still open, PatchRoadNumberType later overwrites that
 * digit in place, and GetSegmentTexts reads the text into sorted sets. Writer and readers rely on
 * the same order of fields and on an empty line ending the text.
 */
#include "SearchSys/src/Routing/Turns/SignTexts.h"

#include <algorithm>
#include <string_view>

#include "SearchSys/src/Common/HelperFunctions.h"

namespace {

constexpr uint8_t kUnknownRoadKind = 9;

// Takes it off the text, with the separator behind it.
std::u16string_view TakeSignPart(std::u16string_view& text, char16_t separator) {
    // Without a separator find gives npos, so the part is all that is left and the text ends up
    // empty: "12\tA7" gives "12", then "A7", then empty parts.
    const std::u16string_view part = text.substr(0, text.find(separator));
    text.remove_prefix(std::min(part.size() + 1, text.size()));
    return part;
}

struct TSignLine {
    // The fields cut their parts off the same line in turn. Members are initialised in the order
    // of their declaration, so that has to stay the order of the fields in the text.
    explicit TSignLine(std::u16string_view line)
        : exits(TakeSignPart(line, u'\t')),
          roadNumber(TakeSignPart(line, u'\t')),
          destination(TakeSignPart(line, u'\t')),
          roadKind(TakeSignPart(line, u'\t')) {}

    std::u16string_view exits;
    std::u16string_view roadNumber;
    std::u16string_view destination;
    std::u16string_view roadKind;
};

// An empty line ends the text.
template <class Visitor>
void ForEachSignLine(std::u16string_view text, Visitor visit) {
    for (auto line = TakeSignPart(text, u'\n'); !line.empty(); line = TakeSignPart(text, u'\n')) visit(line);
}

template <class Items, class TextOf>
void AppendSignList(z48PWString& line, z48PWTextRef before, const Items& items, TextOf textOf, z48PWTextRef after) {
    if (items.empty()) return;
    line.Append(before);
    for (const auto& item : items) line.Append(textOf(item)).Append(u", ");
    line.TrimRightCharSet(u", ");
    line.Append(after);
}

}  // namespace

z48PWString TSignTexts::ToLine() const {
    const auto itself = [](const z48PWString& text) -> z48PWTextRef { return text; };
    const auto number = [](const auto& item) -> z48PWTextRef { return item.first; };
    z48PWString line;
    AppendSignList(line, u"(", exits, itself, u")");
    AppendSignList(line, u" [", roadNumbers, number, u"]");
    AppendSignList(line, u" ", destinations, itself, u"");
    return line;
}

TSignTexts GetSegmentTexts(z48PWTextRef signVoice, z48PWTextRef sign) {
    TSignTexts texts;
    ForEachSignLine(signVoice.View(), [&](std::u16string_view line) { texts.voices.emplace(z48PWTextRef(line)); });
    ForEachSignLine(sign.View(), [&](std::u16string_view text) {
        const TSignLine line(text);
        // Each line repeats the exit numbers of those before it.
        for (std::u16string_view exits = line.exits; !exits.empty();) {
            std::u16string_view exit = TakeSignPart(exits, u',');
            // Exit numbers are joined by a comma and a space: "12, 13" splits into "12" and " 13".
            if (exit.starts_with(u' ')) exit.remove_prefix(1);
            if (!exit.empty()) texts.exits.emplace(z48PWTextRef(exit));
        }
        if (!line.destination.empty()) texts.destinations.emplace(z48PWTextRef(line.destination));
        if (line.roadNumber.empty() || line.roadKind.empty()) return;
        const auto kind = static_cast<uint8_t>(z48PWString(z48PWTextRef(line.roadKind)).ToInt());
        // A kind that is still 9 keeps the number out of the result until PatchRoadNumberType has
        // filled it in.
        if (kind < kUnknownRoadKind) texts.roadNumbers.emplace(z48PWTextRef(line.roadNumber), kind);
    });
    return texts;
}

void AddSignLine(z48PWString& sign, z48PWTextRef exits, z48PWTextRef roadNumber, z48PWTextRef destination) {
    if (!sign.IsEmpty()) sign.AppendChar(u'\n');
    // Each field gets its tab even when it is empty, so the kind lands in fourth place. A sign
    // without texts becomes three tabs and not an empty line.
    for (const z48PWTextRef field : {exits, roadNumber, destination}) sign.Append(field).AppendChar(u'\t');
    if (!roadNumber.IsEmpty()) sign.AppendChar(u'0' + kUnknownRoadKind);
}

void PatchRoadNumberType(z48PWString& sign, uint32_t roadNumberHash, uint8_t kind) {
    if (kind == 0 || kind >= kUnknownRoadKind) return;
    ForEachSignLine(sign.View(), [&](std::u16string_view text) {
        const TSignLine line(text);
        // A kind that was filled in before stays.
        if (line.roadNumber.empty() || !line.roadKind.starts_with(u'0' + kUnknownRoadKind)) return;
        if (CHelperFunctions::HashRoadNumber(line.roadNumber) != roadNumberHash) return;
        sign.Units()[static_cast<size_t>(line.roadKind.data() - sign.c_str())] = u'0' + kind;
    });
}
