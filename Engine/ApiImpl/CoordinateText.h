// Latitudes, longitudes and angles as the user reads them; see IValueFormatter.
#pragma once

#include "Engine/Api/ValueFormatter.h"

namespace z48ApiImpl {

using EDegreeStyle = z48Api::IValueFormatter::EDegreeStyle;

// 52°15'00.00" N
bool FormatLatitude(z48Api::IString& text, double degrees, EDegreeStyle style);
bool FormatLongitude(z48Api::IString& text, double degrees, EDegreeStyle style);
// 52:15:00.00, without a sign unless the style is decimal
bool FormatDegrees(z48Api::IString& text, double degrees, EDegreeStyle style);

}  // namespace z48ApiImpl
