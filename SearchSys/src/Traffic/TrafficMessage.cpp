#include "SearchSys/src/Traffic/TrafficMessage.h"

int32_t GetTrafficIcon(int32_t category) {
    constexpr int32_t kFirst = 670, kOfRoadBlocks = 675;
    return category < TTrafficMessage::kUserRoadBlock ? kFirst + category : kOfRoadBlocks;
}

z48PWString TTrafficMessageEx::GetItemText() const {
    z48PWString result = road;
    if (!road.IsEmpty()) result.AppendChar(u' ');
    result.Append(segment);
    if (time != z48PTime()) {
        z48PWString date;
        time.FormatStyle(date, z48PTime::EStyle::DateTime);
        result.AppendChar(u'\n').Append(date);
    }
    if (!text.IsEmpty() && !(text == kUserText)) result.AppendChar(u'\n').Append(text);
    return result;
}
