#include "Platform/Db/db_gnode.h"

#include <algorithm>

#include "Platform/Core/Numbers.h"

namespace {

struct TSpan {
    int32_t from;
    int32_t to;
};

TSpan GetThird(int32_t low, int32_t high, uint32_t number, bool overlap) {
    const int64_t size = (int64_t{std::max(low, high)} - std::min(low, high)) / 3;
    const auto margin = overlap ? static_cast<int64_t>(0.05f * static_cast<float>(size)) : 0;
    const int64_t from = low + number * size;
    return {z48Saturate<int32_t>(number ? from - margin : from),
            z48Saturate<int32_t>(std::min<int64_t>(from + size + margin, high))};
}

}  // namespace

z48PEnvelopei z48PDbGetCell(const z48PEnvelopei& area, uint32_t index, bool overlap) {
    const TSpan x = GetThird(area.minX, area.maxX, index % 3, overlap);
    const TSpan y = GetThird(area.minY, area.maxY, index / 3, overlap);
    return {x.from, y.from, x.to, y.to};
}
