/*
 * Turns the numbers of a message into what is shown for it: the icon of its category, the text for
 * its country, and the lines at its place on the map.
 */
#include "SearchSys/src/Traffic/TrafficMessage.h"

#include <algorithm>
#include <array>

namespace {

struct TCountryText {
    uint8_t country;
    int32_t text;
};
constexpr TCountryText kCountryTexts[] = {
    {14, 711},  {21, 718},  {38, 735},  {53, 751},  {56, 754},  {57, 755},  {72, 769},  {73, 770},
    {82, 777},  {98, 795},  {106, 804}, {125, 824}, {127, 826}, {152, 851}, {162, 861}, {174, 874},
    {194, 897}, {198, 902}, {206, 908}, {207, 909}, {209, 911}, {226, 929}, {227, 930},
};

}  // namespace

int32_t GetTrafficIcon(int32_t category) {
    constexpr int32_t kFirst = 670, kOfRoadBlocks = 675;
    // Category 3 gives 673, while 100 and above give 675.
    return category < TTrafficMessage::kUserRoadBlock ? kFirst + category : kOfRoadBlocks;
}

int32_t TTrafficMessageEx::GetCountryText() const {
    constexpr int32_t kUnknown = 691;
    const auto* const at = std::ranges::find(kCountryTexts, country, &TCountryText::country);
    return at != std::end(kCountryTexts) ? at->text : kUnknown;
}

z48PWString TTrafficMessageEx::GetItemText() const {
    z48PWString result = road;
    if (!road.IsEmpty()) result.AppendChar(u' ');
    result.Append(segment);
    // A default time means that none is known, and its line is left out.
    if (time != z48PTime()) {
        z48PWString date;
        time.FormatStyle(date, z48PTime::EStyle::DateTime);
        result.AppendChar(u'\n').Append(date);
    }
    // The user's text only marks a road block as the user's, so it is not shown here.
    if (!text.IsEmpty() && !(text == kUserText)) result.AppendChar(u'\n').Append(text);
    return result;
}
