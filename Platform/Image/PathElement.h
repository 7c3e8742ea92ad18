// The commands of a vector icon's path, which are those of SVG.
#pragma once

#include "Platform/Image/CVGReader.h"
#include "Platform/Image/CairoMgr.h"

class CPathElement {
public:
    CPathElement(CCVGReader& in, CCairoMgr& out) : m_in(in), m_out(out) {}
    // Up to the end of the path. False for a command that is none, and for damaged ones.
    bool Draw();

private:
    void Run(uint8_t command);
    void RunOnce(uint8_t command, const vec2d& origin);

    CCVGReader& m_in;
    CCairoMgr& m_out;
    // The last control point of the curve before, if there was one: a smooth curve goes on in its direction.
    std::optional<vec2d> m_control;
};
