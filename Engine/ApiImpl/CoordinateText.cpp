#include "Engine/ApiImpl/CoordinateText.h"

#include <cmath>

#include "Platform/Text/StringImpl.h"

using namespace z48Api;

namespace z48ApiImpl {

namespace {

struct TNotation {
    const char16_t* decimal;
    const char16_t* seconds;
    const char16_t* minutes;
};
constexpr TNotation kPlace = {u"%.6f\u00B0", u"%d\u00B0%02d'%02d.%02d\" ", u"%d\u00B0 %.3f' "};
constexpr TNotation kAngle = {u"%.6f", u"%d:%02d:%02d.%02d", u"%d:%.3f"};

// All fields are cut, not rounded, so that none reaches 60; only the printed minutes of the last style may.
void Format(z48PWString& text, double degrees, EDegreeStyle style, const TNotation& notation) {
    const double size = std::abs(degrees);
    const auto whole = static_cast<int32_t>(size);
    const double minutes = (size - whole) * 60;
    const auto wholeMinutes = static_cast<int32_t>(minutes);
    const double seconds = (minutes - wholeMinutes) * 60;
    const auto wholeSeconds = static_cast<int32_t>(seconds);
    switch (style) {
        case EDegreeStyle::Decimal:
            text.Format(notation.decimal, degrees);
            break;
        case EDegreeStyle::MinutesAndSeconds:
            text.Format(notation.seconds, whole, wholeMinutes, wholeSeconds,
                        static_cast<int32_t>((seconds - wholeSeconds) * 100));
            break;
        case EDegreeStyle::DecimalMinutes:
            text.Format(notation.minutes, whole, minutes);
            break;
    }
}

bool IsInside(double degrees, double limit) {
    return std::abs(degrees) < limit;
}

// The hemisphere stands for the sign, except in the decimal style.
bool FormatPlace(IString& text, double degrees, EDegreeStyle style, char16_t hemisphere) {
    CStringImpl result;
    Format(result.Text(), degrees, style, kPlace);
    if (style != EDegreeStyle::Decimal && !result.Text().IsEmpty()) result.Text().AppendChar(hemisphere);
    return text.Assign(result) == KNoError;
}

}  // namespace

bool FormatLatitude(IString& text, double degrees, EDegreeStyle style) {
    return IsInside(degrees, 90) && FormatPlace(text, degrees, style, degrees < 0 ? u'S' : u'N');
}

bool FormatLongitude(IString& text, double degrees, EDegreeStyle style) {
    return IsInside(degrees, 180) && FormatPlace(text, degrees, style, degrees < 0 ? u'W' : u'E');
}

bool FormatDegrees(IString& text, double degrees, EDegreeStyle style) {
    if (!IsInside(degrees, 180)) return false;
    CStringImpl result;
    Format(result.Text(), degrees, style, kAngle);
    return text.Assign(result) == KNoError;
}

}  // namespace z48ApiImpl
