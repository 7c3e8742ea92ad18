// What route calculation, positioning and the search have in common: places along lines, texts of distances and times,
// and names as the map keeps them.
#pragma once

#include <algorithm>
#include <cstdint>
#include <optional>
#include <span>
#include <string_view>

#include "Platform/Geometry/Vector2.h"
#include "Platform/Text/LanguageCode.h"
#include "Platform/Text/StringBaseW.h"
#include "SearchSys/src/Common/MapRecords.h"

class C3DFile;
class CWGS84Utils;
class IUIString;

// Places that are shown beside a road, such as houses, keep 20 metres away from it and from its corners. On a line too
// short for that they lie in the middle. The sides are those of someone who goes along the line.
struct TPlacement {
    enum class ESide : uint8_t { Left, Right };

    bool keepsMargin = false;
    std::optional<ESide> side{};  // with the margin; otherwise the place stays on the line
};

class CHelperFunctions {
public:
    static constexpr double kYardsPerMetre = 1.0936;
    static constexpr double kMilesPerMetre = 0.0006214;

    // Places along lines.

    // In metres.
    static int32_t GetLineLength(const CWGS84Utils& distances, std::span<const vec2i> points);

    // The place behind that part of a line's length, which is map-relative. Receives the segment on which it lies.
    static vec2i GetPointFromPercent(const CWGS84Utils& distances, std::span<const vec2i> points, double percent,
                                     int32_t* segment = nullptr, const TPlacement& how = {});

    // Distances and times.

    // "850 m", "1.50 km", "2789 ft" or "1.24 mi", with the decimal separator of the language.
    static void FormatDistance(z48PWStringBase& text, uint32_t metres, bool imperial, const IUIString& strings);
    // The unit that a voice tells with a distance; the numbers choose its sound.
    enum class EUnit : uint8_t { Yard = 1, Yards, Mile, Miles, Metre, Metres, Kilometre, Kilometres };
    // As guidance tells it, rounded the more the farther it is: "50 m", "1.4 km", "3 km". Empty for no distance worth
    // telling, and without unit when there are no texts.
    static EUnit FormatDistanceToTurn(z48PWStringBase& text, uint32_t metres, bool imperial, const IUIString* strings);
    // "2 h 5 min" without the seconds or "5 min 30 s". Empty for no time at all.
    static void FormatDuration(z48PWStringBase& text, uint32_t seconds, const IUIString& strings);
    // "-1.50 W  48.50 N", of an absolute place.
    static void FormatPositionText(z48PWStringBase& text, const vec2i& place);

    // Names.

    // The name of a link is a list of items behind commas. A road number begins with its kind, a digit:
    // "1A9,Seestrasse" becomes "A9, Seestrasse". Answers how many numbers there are, -1 when there is no name.
    struct TRoadNumber {
        uint32_t hash = 0;
        uint8_t kind = 0;
    };
    static uint32_t HashRoadNumber(z48PWTextRef number);
    // Where the name comes from. Some countries show road numbers in words of their own, or not at all.
    struct TNamedLink {
        C3DFile& map;
        TLinkRef link;
        uint8_t roadClass = 0;
        uint16_t traits = 0;     // TRoadTraits
        z48PWTextRef country{};  // three letters; empty: that of the map
    };
    // Receives as many road numbers as there is room for. A link that can't be read leaves the name as it is.
    static int32_t _ProcessLinkName(z48PWStringBase& name, const TNamedLink* source = nullptr,
                                    std::span<TRoadNumber> numbers = {});
    // As "Rua 25 de Abril" has 25, and "Calle 12a" 12. Not so "5th Avenue", whose first word is searched for as a word.
    // The numbers of the road itself don't count.
    static bool HasNumberInName(z48PWTextRef linkName, std::u16string_view number);
    // Cuts a name that is too long for waypoints and ends it with "...".
    static void TruncateName(z48PWStringBase& name);
    // Takes away a mark ('}' or '>') and what stands before it.
    static void StripNamePrefix(z48PWStringBase& text);
    // Takes away the items before the first one that does not begin with such a digit, and then a leading '0'.
    static void NormalizeHouseNumber(z48PWStringBase& text);
    // Brings the one of several names (behind semicolons, before a "[") to the front that begins with the key.
    static void MoveNameToFront(z48PWStringBase& names, z48PWTextRef key);
    // Splits a list, trims its items and joins those that are not empty: "[a;  ;b]" becomes "a, b".
    static void ReformatList(z48PWStringBase& list, char16_t separator, char16_t newSeparator, bool dropBrackets);

    // The text without such characters around it.
    static constexpr std::u16string_view kBlanks = u" \r\n\t\u200E\u200F";
    static std::u16string_view Trimmed(std::u16string_view text, std::u16string_view dropped = kBlanks) {
        text.remove_prefix(std::min(text.find_first_not_of(dropped), text.size()));
        return text.substr(0, text.find_last_not_of(dropped) + 1);
    }

    // Of a text that holds nothing else; otherwise 0. Of more than eight digits the last ones count.
    static uint32_t HexToUInt(z48PWTextRef text);
    // The icon for a kind of search result; the default for kinds that have icons of their own.
    static int32_t MapCategoryCode(int32_t kind, int32_t defaultCode);
};
