// Takes polylines from the standard input, one a line as "tolerance x y x y ...", and writes them back with fewer
// points.
#include <iostream>
#include <sstream>
#include <string>

#include "Platform/Geometry/Polyline2D.h"

int main() {
    for (std::string line; std::getline(std::cin, line);) {
        std::istringstream numbers(line);
        double tolerance = 0;
        numbers >> tolerance;
        z48std::vector<vec2i> points;
        for (vec2i p; numbers >> p.x >> p.y;) points.push_back(p);
        z48std::vector<uint32_t> kept;
        z48PGeometry2D::SimplifyPolyline(points, tolerance, kept);
        for (const uint32_t i : kept) std::cout << points[i].x << ' ' << points[i].y << ' ';
        std::cout << '\n';
    }
}
