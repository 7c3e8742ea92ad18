// How the map has moved under the user's fingers of late. Distances are pixels.
#pragma once

#include <optional>

#include "Platform/Core/Z48Std.h"
#include "Platform/Geometry/Vector2.h"

class CDragHistory {
public:
    void Clear() { m_movements.clear(); }
    static int32_t GetLength(const vec2i& from, const vec2i& to);
    void Record(const vec2i& offset) { Record(GetLength({}, offset)); }
    void Record(int32_t distance);
    // A second, over the last half of one.
    int32_t GetSpeed() const;

    void SetLastStep(const vec2i& offset);
    // The step with which the map glides on: none when the finger has rested since.
    std::optional<vec2i> TakeLastStep();

private:
    struct TMovement {
        int64_t time;  // of the steady clock
        int32_t distance;
    };
    z48std::vector<TMovement>::const_iterator FindRecent() const;

    z48std::vector<TMovement> m_movements;  // oldest first
    vec2i m_lastStep;
    int64_t m_lastStepTime = 0;
};
