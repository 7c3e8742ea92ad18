/*
 * Reads command bytes one after another and passes their points on to the output, whose current
 * point is the origin for relative commands.
 */
#include "Platform/Image/PathElement.h"

using namespace z48Cvg;

bool CPathElement::Draw() {
    for (;;) {
        const uint8_t command = m_in.Read<uint8_t>();
        if (!m_in.Ok()) return false;
        if (command < MoveTo || command > EndPath) return m_in.RefuseOperation(command);
        if (command == EndPath) return true;
        Run(command);
    }
}

void CPathElement::Run(uint8_t command) {
    if (command == ClosePath) {
        m_control.reset();
        m_out.ClosePath();
        return;
    }
    // An even code is relative; the odd one just below it is its absolute form.
    const bool isRelative = command % 2 == 0;
    const uint8_t absolute = command - isRelative;
    // MoveTo has no count in the data. The origin is fetched anew for each repeat, since the one
    // before moved it.
    for (int32_t count = absolute == MoveTo ? 1 : m_in.ReadCount(); count > 0 && m_in.Ok(); --count) {
        RunOnce(absolute, isRelative ? m_out.GetPoint() : vec2d());
    }
}

void CPathElement::RunOnce(uint8_t command, const vec2d& origin) {
    const vec2d at = m_out.GetPoint();
    if (command == CurveTo || command == SmoothCurveTo) {
        // A smooth curve mirrors the last control point: (8, 6) seen from (10, 10) gives (12, 14).
        const vec2d first = command == CurveTo ? origin + m_in.ReadPoint() : m_control ? at * 2.0 - *m_control : at;
        m_control = origin + m_in.ReadPoint();
        m_out.CurveTo(first, *m_control, origin + m_in.ReadPoint());
        return;
    }
    m_control.reset();
    switch (command) {
        case MoveTo:
            return m_out.MoveTo(origin + m_in.ReadPoint());
        case LineTo:
            return m_out.LineTo(origin + m_in.ReadPoint());
        case HorizontalTo:
            // The height comes from at, because origin is zero for absolute commands.
            return m_out.LineTo({origin.x + m_in.ReadNumber(), at.y});
        case VerticalTo:
            return m_out.LineTo({at.x, origin.y + m_in.ReadNumber()});
    }
}
