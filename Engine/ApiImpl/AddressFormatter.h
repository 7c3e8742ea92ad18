// Writes an address as it is written in its country, line by line.
#pragma once

#include <span>

#include "Engine/Api/Forward.h"
#include "Platform/Core/Z48Std.h"
#include "Platform/Text/DString.h"

class CWorldData;

namespace z48ApiImpl {

class CAddressFormatter {
public:
    // The address must outlive the formatter. When it has no country code, the world tells in which country the place
    // lies. Addresses of no known country are written as in the United Kingdom.
    CAddressFormatter(const z48Api::IAddressInfo& address, const z48Api::ICoordinates& place, CWorldData* world);
    CAddressFormatter(const z48Api::IAddressInfo& address, std::string_view addressTemplate)
        : m_address(address), m_template(addressTemplate) {}

    // Uses only these fields of the address. A line of which nothing is left stays as an empty one.
    void Format(std::span<const int32_t> fields);
    void FormatAll();
    int32_t GetLineCount() const { return static_cast<int32_t>(m_lines.size()); }
    const z48PWString& GetLine(int32_t index) const { return m_lines[static_cast<size_t>(index)]; }

    // What guidance shows of an address.
    static std::span<const int32_t> GetAddressFieldList(bool withoutCountry);

private:
    void FormatLine(std::string_view section, uint32_t fields);

    const z48Api::IAddressInfo& m_address;
    std::string_view m_template;
    z48std::vector<z48PWString> m_lines;
};

}  // namespace z48ApiImpl
