// Distances, durations and positions as the user reads them.
#pragma once

#include <cstdint>

#include "Engine/Api/Forward.h"

namespace z48Api {

class IValueFormatter {
public:
    enum class EDegreeStyle : int32_t { Decimal = 0, MinutesAndSeconds = 1, DecimalMinutes = 2 };

    virtual ~IValueFormatter() = default;
    virtual void FormatDistance(IString& text, double metres) = 0;
    virtual void FormatDuration(IString& text, int32_t seconds) = 0;

    // False for a value on or beyond the limits of its kind; the text stays as it was.
    virtual bool FormatLatitude(IString& text, double degrees, EDegreeStyle style) = 0;
    virtual bool FormatLongitude(IString& text, double degrees, EDegreeStyle style) = 0;
    virtual bool FormatDegrees(IString& text, double degrees, EDegreeStyle style) = 0;

    // From "+(44)-(0)20 5555" to a number that can be dialled at home or abroad.
    virtual bool FormatPhoneNumber(IString& text, const IString& number, bool national) = 0;
};

}  // namespace z48Api
