// The font of maps and user interface, and the ranges of characters that it is used for.
#include <fstream>
#include <iterator>

#include "sample/card/SampleCard.h"

namespace {

// First and behind the last character.
constexpr uint16_t kRanges[][2] = {
    {0x0020, 0x007F},  // ASCII
    {0x00A0, 0x0250},  // Latin with accents
    {0x0370, 0x0400},  // Greek
    {0x0400, 0x0530},  // Cyrillic
    {0x0591, 0x05F5},  // Hebrew
    {0x0600, 0x0700},  // Arabic
    {0x2010, 0x2040},  // dashes, quotation marks
    {0x20A0, 0x20C0},  // currencies
    {0xFB50, 0xFF00},  // Arabic as it is joined
};

}  // namespace

bool WriteFonts(const std::string& folder) {
    return WriteFont(folder, kSampleFont);
}

bool WriteFont(const std::string& folder, const char* fontFile) {
    std::ifstream font(fontFile, std::ios::binary);
    if (!font) return false;
    const uint16_t head[] = {4, static_cast<uint16_t>(std::size(kRanges))};  // version, count
    std::string ranges = "CHFF";
    ranges.append(reinterpret_cast<const char*>(head), sizeof head);
    ranges.append(reinterpret_cast<const char*>(kRanges), sizeof kRanges);
    return WriteCardFile(folder + "/Data/Res/Fonts.chf", ranges) &&
           WriteCardFile(folder + "/Data/Res/Font.sys", {std::istreambuf_iterator<char>(font), {}});
}
