/*
 * Picks the decimal separator by comparing the packed language code with a fixed list: "deu" gives
 * a comma, an unlisted code a point.
 */
#include "Platform/LanguageCode.h"

#include <algorithm>
#include <iterator>

char TLanguageCode::GetDecimalSeparator() const {
    static constexpr int32_t kWithComma[] = {Pack("spa"), Pack("fra"), Pack("ita"), Pack("nld"), Pack("swe"),
                                             Pack("ell"), Pack("pol"), Pack("por"), Pack("tur"), Pack("deu")};
    return std::find(std::begin(kWithComma), std::end(kWithComma), language) != std::end(kWithComma) ? ',' : '.';
}
