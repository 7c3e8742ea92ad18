#include "SearchSys/src/Location/ResultPlace.h"

#include "Platform/Core/Log.h"
#include "Platform/Core/Numbers.h"
#include "SearchSys/src/Common/HelperFunctions.h"

namespace {

// From the line of a road to its edge, for a segment that leads that way; both map-relative.
vec2i OffsetPointToSide(const vec2i& way, uint8_t roadClass, uint32_t side) {
    static constexpr uint8_t kEighths[] = {9, 11, 11, 9, 9, 7, 7, 7, 7, 7, 9};  // of a map unit, by class
    const bool isBeside = side == TLocationData::Left || side == TLocationData::Right;
    if (!isBeside || way == vec2i() || roadClass >= std::size(kEighths)) return {};
    const double scale = (side == TLocationData::Left ? 1 : -1) * kEighths[roadClass] / 8.0 / vec2d(way).GetLength();
    return {z48Round<int32_t>(way.y * scale), z48Round<int32_t>(-(way.x * scale))};
}

}  // namespace

bool CResultPlace::ComputeLocationInfo(vec2i& position, const TLocationData& item, bool storedPositions) {
    if (m_input.nScenario & TSearchInput::AddressMode || item.nLinkId == -1) return false;
    const TLinkRef link = item.GetLink();
    if (storedPositions || !m_map.IsTileAvailable(link.tile)) {
        position = item.ptPos;
        return true;
    }
    if (m_map.ReadLinkDraw(link, kRLT_POINTS, m_link) != IReader::Success) {
        Z48_LOG(Error, "GetLinkPointForPrecent(): GetLinkDrawData(%i) failed! ", item.nLinkId);
        return false;
    }
    position = GetPlace(m_link, item);
    return true;
}

vec2i CResultPlace::GetPlace(const TLinkAllData& link, const TLocationData& item) const {
    int32_t segment = 0;
    vec2i place = CHelperFunctions::GetPointFromPercent(m_map.GetDistances(), link.points, item.nPercent, &segment);
    if (link.points.size() > 1) {
        place += OffsetPointToSide(link.points[segment + 1] - link.points[segment], link.nClass, item.nLinkMode);
    }
    return m_map.ToAbsolute(place);
}
