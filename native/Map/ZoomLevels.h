// Java counts 16 zoom levels, from the closest view to the widest. The map service counts detail levels, of which the
// larger is the closer.
#pragma once

#include <array>
#include <cstdint>
#include <optional>

inline constexpr int32_t kZoomLevelCount = 16;
inline constexpr int32_t kSameDetailLevel = -1;

struct TZoomLevels {
    std::array<int32_t, kZoomLevelCount> detailLevels;

    constexpr std::optional<int32_t> ToDetailLevel(int32_t zoomLevel) const {
        if (zoomLevel < 0 || zoomLevel >= kZoomLevelCount) return std::nullopt;
        return detailLevels[zoomLevel];
    }

    // The closest that is no closer than the detail level; none beyond the widest.
    constexpr std::optional<int32_t> ToZoomLevel(int32_t detailLevel) const {
        for (int32_t level = 0; level < kZoomLevelCount; ++level) {
            if (detailLevels[level] <= detailLevel) return level;
        }
        return std::nullopt;
    }
};

inline constexpr TZoomLevels ZoomLevelArray2D = {{93, 92, 89, 87, 83, 80, 78, 74, 71, 67, 62, 59, 53, 47, 34, 24}};
inline constexpr TZoomLevels ZoomLevelArray3D = {{96, 95, 92, 88, 84, 82, 80, 77, 74, 71, 66, 64, 58, 53, 41, 31}};

constexpr const TZoomLevels& GetZoomLevels(bool is3D) {
    return is3D ? ZoomLevelArray3D : ZoomLevelArray2D;
}
