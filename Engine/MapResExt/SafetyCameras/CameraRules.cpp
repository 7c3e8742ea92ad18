#include "Engine/MapResExt/SafetyCameras/CameraRules.h"

#include <algorithm>
#include <optional>

#include "Platform/Core/Numbers.h"
#include "Platform/Geometry/LocalProjection.h"

namespace {

constexpr int32_t kCircle = 360;

bool IsInSector(int32_t direction, int32_t bearing) {
    constexpr int32_t kHalfSector = 45;
    return (bearing - direction + kHalfSector + 2 * kCircle) % kCircle < 2 * kHalfSector;
}

// The first number of the text.
std::optional<int32_t> FindNumber(std::u16string_view text) {
    constexpr int32_t kMostSpeed = 1000;
    const auto isDigit = [](char16_t unit) { return unit >= u'0' && unit <= u'9'; };
    auto digit = std::ranges::find_if(text, isDigit);
    if (digit == text.end()) return std::nullopt;
    int32_t number = 0;
    for (; digit != text.end() && isDigit(*digit) && number < kMostSpeed; ++digit) number = number * 10 + *digit - u'0';
    return number;
}

}  // namespace

bool IsWatched(const TCameraView& view, const vec2i& camera, const vec2i& vehicle) {
    if (view.direction == 0) return true;
    const auto degrees = static_cast<int32_t>(GetDirectionAngle(vehicle, camera, true));
    const int32_t bearing = degrees < 0 ? degrees + kCircle : degrees;
    return IsInSector(view.direction, bearing) ||
           (view.isTwoWay && IsInSector((view.direction + kCircle / 2) % kCircle, bearing));
}

z48PWString AddSpeedConversion(const z48PWString& name, const TSpeedWords& words, bool isCameraInMiles,
                               bool isDriverInMiles) {
    constexpr float kMilesPerKm = 0.6214f, kKmPerMile = 1.6093f;
    const std::u16string_view text = name.View(), kmh = words.kmh.View(), mph = words.mph.View();
    const size_t word = text.find(kmh);
    const bool isInKm = !isCameraInMiles && !isDriverInMiles;
    if (isInKm || word == text.npos || word == 0 || text[word - 1] != u' ') return name;

    const std::u16string_view before = text.substr(0, word);
    z48PWString result(before);
    result.Append(isCameraInMiles ? mph : kmh);
    const std::optional<int32_t> speed = FindNumber(before.substr(0, word - 1));
    if (speed && isCameraInMiles != isDriverInMiles) {
        const float other = static_cast<float>(*speed) * (isCameraInMiles ? kKmPerMile : kMilesPerKm);
        z48PWString converted;
        converted.Format(u" ( %d ", z48Round<int32_t>(other));
        result.Append(converted.View());
        result.Append(isCameraInMiles ? kmh : mph);
        result.Append(u" )");
    }
    // What follows the speed of a camera in miles is about kilometres.
    if (!isCameraInMiles) result.Append(text.substr(word + kmh.size()));
    return result;
}
