/*
 * Makes the index lists for raised ground plans: a strip for walls and roof, and lines for the
 * edges. BuildStrip runs CStripWriter twice, first to count and then to write. Both runs must take
 * the same decisions, so the writer tracks its last two indices even when it has no place to write
 * to.
 */
#include "Engine/Graphics/BuildingGeometry.h"

#include <array>

namespace {

class CStripWriter {
public:
    // Without a place to write to it only counts.
    explicit CStripWriter(uint16_t* strip) : m_strip(strip) {}

    // With 4 points the walls are 1, 1 0 3 2 5 4 7 6, 1 0: 2 * 4 + 3 indices, the number that
    // GetWallIndexCount gives.
    size_t Write(size_t points, std::span<const uint16_t> roof) {
        Add(1);
        for (size_t i = 0; i < points; ++i) Add(2 * i + 1, 2 * i);
        Add(1, 0);
        if (roof.size() >= 3) {
            Add(0, 0, roof[0], roof[0], roof[1], roof[2]);
            for (size_t i = 3; i + 2 < roof.size(); i += 3) AddTriangle({roof[i], roof[i + 1], roof[i + 2]});
        } else {
            Add(1);
            // Zigzags across the roof: 1 7 3 5 for 4 points.
            for (size_t j = 0; j < points; ++j) Add(j % 2 == 0 ? j + 1 : 2 * points - j);
        }
        Add(m_last);
        if (m_length % 2 != 0) Add(m_last);
        return m_length;
    }

private:
    template <class... Index>
    void Add(Index... index) {
        (AddOne(static_cast<uint16_t>(index)), ...);
    }
    void AddOne(uint16_t index) {
        if (m_strip) m_strip[m_length] = index;
        ++m_length;
        m_beforeLast = m_last;
        m_last = index;
    }

    // Every other triangle of a strip is turned round; this one keeps its way round wherever it comes to stand.
    void AddTriangle(std::array<uint16_t, 3> t) {
        const bool isOdd = m_length % 2 != 0;
        if (isOdd) std::swap(t[0], t[1]);
        for (size_t i = 0; i < 3; ++i) {
            // The strip ends with an edge of the triangle, so the third corner is enough: at an
            // even length, 5 7 and the triangle 7 9 5 add just 9.
            if (m_beforeLast == t[i] && m_last == t[(i + 1) % 3]) return Add(t[(i + 2) % 3]);
        }
        if (m_last == t[0]) return Add(m_last, t[1], t[2]);
        if (isOdd && m_last == t[2]) return Add(m_last, t[0], t[1]);
        if (m_last == t[1]) return Add(m_last, t[2], t[0]);
        // Repeated indices make triangles without area, which lead over to the new one. It begins
        // two places on, so isOdd still holds for it.
        Add(m_last, t[0], t[0], t[1], t[2]);
    }

    uint16_t* m_strip;
    size_t m_length = 0;
    uint16_t m_beforeLast = 0;
    uint16_t m_last = 0;
};

}  // namespace

z48std::vector<uint16_t> BuildStrip(size_t pointCount, std::span<const uint16_t> roof) {
    z48std::vector<uint16_t> strip(CStripWriter(nullptr).Write(pointCount, roof));
    CStripWriter(strip.data()).Write(pointCount, roof);
    return strip;
}

void BuildOutline(size_t pointCount, z48std::vector<uint16_t>& lines) {
    lines.clear();
    for (size_t i = 0; i < pointCount; ++i) {
        // The last point joins the first: of 4, point 3 gives 6 7 7 1.
        const size_t next = (i + 1) % pointCount;
        for (const size_t vertex : {2 * i, 2 * i + 1, 2 * i + 1, 2 * next + 1}) {
            lines.push_back(static_cast<uint16_t>(vertex));
        }
    }
}
