#include "Platform/Image/ScanRasterizer.h"

#include <array>
#include <cmath>

namespace {

// A pixel is cut by four lines, and along each of them has sixteen places.
constexpr int32_t kLines = 4;
constexpr int32_t kPlaces = 16;

// A cell, from the highest bit: 15 bits for the row and 12 for the column, both counted from the corner of the clip
// box, 4 for the place in the pixel, and 1 that is set where the edge runs down.
constexpr int32_t kColumnShift = 5;
constexpr int32_t kRowShift = 17;

constexpr uint32_t MakeCell(int32_t row, int32_t place, bool down) {
    return uint32_t(row) << kRowShift | uint32_t(place) << 1 | uint32_t(down);
}
constexpr uint32_t GetPixel(uint32_t cell) {
    return cell >> kColumnShift;
}
constexpr int32_t GetRow(uint32_t cell) {
    return int32_t(cell >> kRowShift);
}
constexpr int32_t GetColumn(uint32_t cell) {
    return int32_t(cell >> kColumnShift & 0xFFF);
}

// The first line at or below a height, in pixels. The lines run through the middle of the quarters of a row.
int32_t GetLineFrom(double y) {
    return z48Saturate<int32_t>(std::ceil(y * kLines - 0.5));
}

}  // namespace

bool z48PScanRasterizer::Init() {
    return z48PWorkBuffer::GetSize(z48PWorkBuffer::Whole) >= GetRequiredWorkBuffSize();
}

bool z48PScanRasterizer::Begin(const recti& pixels) {
    if (pixels.minX > pixels.maxX || pixels.minY > pixels.maxY) return false;
    m_buffer.emplace(z48PWorkBuffer::Whole);
    if (!*m_buffer) {
        m_buffer.reset();
        return false;
    }
    const std::span<uint8_t> bytes = m_buffer->Bytes();
    const size_t capacity = std::min(kMaxCells, bytes.size() / (2 * sizeof(uint32_t)));
    m_cells = {reinterpret_cast<uint32_t*>(bytes.data()), capacity};
    m_scratch = {m_cells.data() + capacity, capacity};
    m_count = 0;
    m_clip = pixels;
    m_clip.maxX = std::min(pixels.maxX, pixels.minX + kMaxColumns - 1);
    m_clip.maxY = std::min(pixels.maxY, pixels.minY + kMaxRows - 1);
    return true;
}

void z48PScanRasterizer::End() {
    m_cells = m_scratch = {};
    m_count = 0;
    m_buffer.reset();
}

bool z48PScanRasterizer::AddOutline(std::span<const vec2d> corners) {
    // What is broken, or farther away than any coordinate, is not drawn.
    constexpr double kFar = 1e12;
    for (const vec2d& corner : corners) {
        if (!(std::abs(corner.x) < kFar && std::abs(corner.y) < kFar)) return true;
    }
    const vec2d origin(m_clip.GetMin());
    for (size_t i = 0; i < corners.size(); ++i) {
        if (!AddEdge(corners[i] - origin, corners[(i + 1) % corners.size()] - origin)) return false;
    }
    return true;
}

bool z48PScanRasterizer::AddEdge(const vec2d& from, const vec2d& to) {
    const bool down = to.y > from.y;
    const vec2d &top = down ? from : to, &bottom = down ? to : from;
    const int32_t first = std::max(GetLineFrom(top.y), 0);
    const int32_t last = std::min(GetLineFrom(bottom.y), (m_clip.GetHeight() + 1) * kLines);
    if (first >= last) return true;
    if (m_cells.size() - m_count < size_t(last - first)) return false;

    // What lies left of the box still covers its pixels; what lies right of it ends behind the last one.
    const double right = (m_clip.GetWidth() + 1) * kPlaces;
    const double slope = (bottom.x - top.x) / (bottom.y - top.y);
    const double step = slope * kPlaces / kLines;
    double place = (top.x + ((first + 0.5) / kLines - top.y) * slope) * kPlaces;
    for (int32_t line = first; line < last; ++line, place += step)
        m_cells[m_count++] = MakeCell(line / kLines, int32_t(std::clamp(place, 0.0, right)), down);
    return true;
}

// Byte by byte from the lowest; each pass keeps the order of the one before. After four the cells are back in place.
void z48PScanRasterizer::SortCells() {
    for (int shift = 0; shift < 32; shift += 8) {
        const std::span<const uint32_t> cells = m_cells.first(m_count);
        std::array<uint32_t, 257> starts{};
        for (const uint32_t cell : cells) ++starts[(cell >> shift & 0xFF) + 1];
        for (size_t i = 1; i < starts.size(); ++i) starts[i] += starts[i - 1];
        for (const uint32_t cell : cells) m_scratch[starts[cell >> shift & 0xFF]++] = cell;
        std::swap(m_cells, m_scratch);
    }
}

void z48PScanRasterizer::Flush(z48PSpanSink& sink) {
    constexpr int32_t kFull = z48PSpanSink::kFullCoverage;
    SortCells();
    const auto fill = [&](int32_t column, int32_t row, int32_t length, int32_t cover) {
        const int32_t alpha = std::min(std::abs(cover), kFull);
        // A pixel behind the last column gets here only to be cancelled.
        if (alpha > 0 && length > 0 && column <= m_clip.GetWidth())
            sink.FillSpan(m_clip.minX + column, m_clip.minY + row, length, alpha);
    };

    int32_t winding = 0;  // of the lines that run through to the next pixel
    for (size_t i = 0; i < m_count;) {
        const uint32_t pixel = GetPixel(m_cells[i]);
        const int32_t row = GetRow(m_cells[i]), column = GetColumn(m_cells[i]);

        // Each line that is entered in this pixel covers it from there to its right side.
        int32_t cover = winding * (kFull / kLines);
        int32_t places = 0;
        for (; i < m_count && GetPixel(m_cells[i]) == pixel; ++i) {
            const int32_t direction = m_cells[i] & 1 ? 1 : -1;
            winding += direction;
            places += direction * (kPlaces - 1 - int32_t(m_cells[i] >> 1 & (kPlaces - 1)));
        }
        cover += places * kFull / (kLines * (kPlaces - 1));
        fill(column, row, 1, cover);

        if (i < m_count && GetRow(m_cells[i]) == row) {
            fill(column + 1, row, GetColumn(m_cells[i]) - column - 1, winding * (kFull / kLines));
        } else {
            winding = 0;
        }
    }
    m_count = 0;
}
