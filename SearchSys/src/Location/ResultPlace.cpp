#include "SearchSys/src/Location/ResultPlace.h"

#include "Platform/Core/Log.h"
#include "Platform/Core/Numbers.h"
#include "SearchSys/src/Common/HelperFunctions.h"

namespace {

// From a place on a segment of a road to that road's edge; all map-relative. The edge is about one unit away, so the
// place is taken back onto the line, off which rounding has moved it.
vec2i OffsetPointToSide(const vec2i& place, std::span<const vec2i, 2> segment, uint8_t roadClass, uint32_t side) {
    static constexpr uint8_t kEighths[] = {9, 11, 11, 9, 9, 7, 7, 7, 7, 7, 9};  // of a map unit, by class
    const bool isBeside = side == TLocationData::Left || side == TLocationData::Right;
    if (!isBeside || segment[0] == segment[1] || roadClass >= std::size(kEighths)) return place;
    const vec2d way(segment[1] - segment[0]);
    const vec2d left = vec2d(way.y, -way.x) / way.GetLength();
    const double wanted = (side == TLocationData::Left ? 1 : -1) * kEighths[roadClass] / 8.0;
    const vec2d step = left * (wanted - left.Dot(vec2d(place - segment[0])));
    return place + vec2i(z48Round<int32_t>(step.x), z48Round<int32_t>(step.y));
}

}  // namespace

bool CResultPlace::ComputeLocationInfo(vec2i& position, const TLocationData& item, bool storedPositions) {
    if (m_input.scenario & TSearchInput::AddressMode || item.linkOrArea == -1) return false;
    const TLinkRef link = item.GetLink();
    if (storedPositions || !m_map.IsTileAvailable(link.tile)) {
        position = item.position;
        return true;
    }
    if (m_map.ReadLinkDraw(link, kRLT_POINTS, m_link) != IReader::Success) {
        Z48_LOG(Error, "GetLinkPointForPrecent(): GetLinkDrawData(%i) failed! ", item.linkOrArea);
        return false;
    }
    position = GetPlace(m_link, item);
    return true;
}

vec2i CResultPlace::GetPlace(const TLinkAllData& link, const TLocationData& item) const {
    int32_t segment = 0;
    vec2i place = CHelperFunctions::GetPointFromPercent(m_map.GetDistances(), link.points, item.percent, &segment);
    if (link.points.size() > 1) {
        place = OffsetPointToSide(place, std::span(link.points).subspan(segment).first<2>(), link.roadClass, item.side);
    }
    return m_map.ToAbsolute(place);
}
