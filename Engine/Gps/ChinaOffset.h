// Maps of China are drawn on a grid that lies some hundred metres beside WGS 84, by an amount that changes from place
// to place.
#pragma once

#include <cstdint>
#include <optional>

#include "Engine/ApiImpl/Values/AdvancedLocation.h"

class CChinaOffset {
public:
    // Puts a place of WGS 84 on the grid. Places outside China and high in the air stay as they are.
    void Apply(Z48::TAdvancedLocation& location);

private:
    // In 1/1024 of an arc second.
    struct TGridPoint {
        uint32_t x = 0, y = 0;
        bool operator==(const TGridPoint&) const = default;
    };
    struct TShift {
        TGridPoint from, to;
    };

    std::optional<TGridPoint> Shift(const TGridPoint& place, int32_t height, uint32_t timeOfWeek);
    double TakeNoise();

    double m_noise = 0;            // from 0 to 1
    std::optional<TShift> m_last;  // a standing vehicle doesn't tremble
};
