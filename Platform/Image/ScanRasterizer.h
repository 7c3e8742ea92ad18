// Turns closed outlines into horizontal spans with smooth edges.
//
// An outline is cut at four lines a pixel row, and each cut is kept as one cell: where the edge crosses the line, to a
// sixteenth of a pixel, and whether it runs down or up. Sorted by row and column, the cells tell how much of each pixel
// is covered. Outlines that run round the same way may overlap; where they run round opposite ways they cancel.
//
// The cells lie in the work buffer of the calling thread, from Begin to End. There is one rasteriser, and it belongs to
// the engine thread.
#pragma once

#include <cstdint>
#include <optional>
#include <span>

#include "Platform/Core/Platform.h"
#include "Platform/Geometry/Envelope.h"

// Who draws the spans.
class z48PSpanSink {
public:
    static constexpr int32_t kFullCoverage = 256;

    virtual ~z48PSpanSink() = default;
    // Covers length pixels from x on by alpha parts of kFullCoverage. Neither is 0.
    virtual void FillSpan(int32_t x, int32_t y, int32_t length, int32_t alpha) = 0;
};

class z48PScanRasterizer : public z48PHeapObject {
public:
    static constexpr size_t GetRequiredWorkBuffSize() { return 2 * kMaxCells * sizeof(uint32_t); }

    // False when the thread's work buffer is smaller than that.
    bool Init();

    // The box holds the pixels that may be drawn, both corners included; of a larger one, only the first 4095 columns
    // and 32768 rows. False when it is empty or the work buffer is lent.
    bool Begin(const recti& pixels);
    void End();

    // The cells of a closed outline; pixel (x, y) is the square from there to (x + 1, y + 1). False when there is no
    // room for all of them: then go back to a count at which all outlines were complete, flush, and add again.
    bool AddOutline(std::span<const vec2d> corners);
    size_t GetCellCount() const { return m_count; }
    void GoBackTo(size_t count) { m_count = count; }

    // Draws what was added, and forgets it.
    void Flush(z48PSpanSink& sink);

private:
    static constexpr size_t kMaxCells = 65536;
    static constexpr int32_t kMaxColumns = 4095;
    static constexpr int32_t kMaxRows = 32768;

    bool AddEdge(const vec2d& from, const vec2d& to);
    void SortCells();

    std::optional<z48PWorkBuffer> m_buffer;
    std::span<uint32_t> m_cells;
    std::span<uint32_t> m_scratch;
    size_t m_count = 0;
    recti m_clip;
};
