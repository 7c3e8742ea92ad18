// What else goes by the three-letter code of a country.
#pragma once

#include <cstdint>
#include <optional>
#include <string_view>

namespace z48ApiImpl {

// Of a mobile network. Empty when no country has that number.
std::string_view FindCountryOfNetwork(int32_t mobileCountryCode);
// In the icon database. The code must be in capitals.
std::optional<int32_t> FindFlagIcon(std::string_view code);

}  // namespace z48ApiImpl
