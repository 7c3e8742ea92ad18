/*
 * Gathers signs and lanes link by link and hands them to the last segment. Read comes first on a
 * link, MoveInto follows when there is a segment to take them, and EndLink makes room for waiting
 * lanes to move up at the next Read. Road numbers are remembered by the index of their segment
 * until CompleteRoadNumbers is given their kind.
 */
#include "SearchSys/src/Routing/Turns/Signposts.h"

#include "Platform/Core/Numbers.h"
#include "SearchSys/src/Routing/Turns/Lanes.h"
#include "SearchSys/src/Routing/Turns/SignTexts.h"

namespace {

constexpr int32_t kSignReach = 11;  // links

}  // namespace

bool CSignposts::IsAmong(const TLinkRef& target, int32_t first, int32_t last) const {
    for (int32_t i = std::max(first, 0); i <= last && i < std::ssize(m_links); ++i) {
        if (m_links[i].link == target) return true;
    }
    return false;
}

// In place of an exit number lanes have the number of links up to their target, or one of two values that say: anywhere
// near, when the link was entered at the angle that stands in place of the road number.
bool CSignposts::AreLanesOfRoute(const TLinkSign& sign, int32_t link, std::optional<double> nearAngle) const {
    constexpr int32_t kByAngle[] = {254, 255};
    constexpr int64_t kAngleTolerance = 5;
    // The number counts the links that lie in between: with 2 at index 20 only the link at index
    // 17 is compared. A negative one matches nothing.
    const int32_t between = sign.exitNumber.ToInt();
    if (!std::ranges::count(kByAngle, between))
        return between >= 0 && IsAmong(sign.target, link - between - 1, link - between - 1);
    // In 64 bits the difference cannot overflow. A turn of 88 accepts lanes for 83 to 93;
    // INT32_MAX fits every turn.
    const int64_t angle = sign.secondText.ToInt();
    const bool fits =
        !nearAngle || angle == INT32_MAX || std::abs(angle - z48Round<int32_t>(*nearAngle)) <= kAngleTolerance;
    return fits && IsAmong(sign.target, link - kSignReach, link - 1);
}

void CSignposts::Read(const TLinkAllData& data, int32_t link, std::optional<double> nearAngle) {
    // Lanes that EndLink has kept stay in front, and those that were waiting are then dropped by
    // the next line.
    if (!m_lanes) m_lanes = m_nextLanes;
    m_nextLanes.reset();
    m_exit = ESignedExit::None;
    bool isFirst = true;
    for (const TLinkSign& sign : data.signs) {
        const bool isTargeted = sign.target.IsValid();
        if (!IsLaneArrangement(sign.text)) {
            if (isTargeted && !IsAmong(sign.target, link + 1, link + kSignReach)) continue;
            // The first sign accepted on a link replaces what earlier links left; further ones on
            // the same link are added to it.
            if (std::exchange(isFirst, false)) ForgetSigns();
            AddSign(sign);
        } else if (!isTargeted || AreLanesOfRoute(sign, link, nearAngle)) {
            std::optional<TLaneInfo> lanes =
                ReadLaneArrangement(sign.text, m_links[link].IsAgainstLink(), data.leftHandTraffic);
            if (!lanes) continue;
            lanes->isTargeted = isTargeted;
            m_nextLanes = lanes;
        }
    }
}

void CSignposts::AddSign(const TLinkSign& sign) {
    // The star gives no number, so it must neither undo one that was found on the same link nor
    // enter the list.
    if (m_rules.supplier == TTurnRules::kSupplier3 && sign.exitNumber == u"*") {
        if (m_exit == ESignedExit::None) m_exit = ESignedExit::Unnumbered;
    } else if (!sign.exitNumber.IsEmpty()) {
        m_exit = ESignedExit::Numbered;
        const z48PWString number = sign.exitNumber;
        if (!std::ranges::count(m_exitNumbers, number)) m_exitNumbers.push_back(number);
    }
    AddSignLine(m_lines, GetExitNumbers(), sign.secondText, sign.text);
    if (!sign.secondText.IsEmpty()) m_roadNumbers.push_back(CHelperFunctions::HashRoadNumber(sign.secondText));
    // An empty line would hide those behind it.
    if (sign.voice.IsEmpty()) return;
    if (!m_voice.IsEmpty()) m_voice.AppendChar(u'\n');
    m_voice.AppendA(sign.voice);
}

z48PWString CSignposts::GetExitNumbers() const {
    z48PWString text;
    for (const z48PWString& number : m_exitNumbers) text.Append(text.IsEmpty() ? u"" : u", ").Append(number);
    return text;
}

void CSignposts::MoveInto(CPathSegmentArray& segments) {
    TPathSegment& segment = segments.back();
    if (m_lanes && segment.lanes.count == 0) segment.lanes = *m_lanes;
    m_lanes.reset();
    if (m_lines.IsEmpty()) return;
    segment.sign = m_lines;
    segment.signVoice = m_voice;
    for (const uint32_t hash : m_roadNumbers) m_segmentsOfNumbers.emplace(hash, segments.size() - 1);
    ForgetSigns();
}

void CSignposts::ForgetSigns() {
    m_lines.Clear();
    m_voice.Clear();
    m_exitNumbers.clear();
    m_roadNumbers.clear();
}

// Just one of the two is cleared: lanes that are kept cost those that wait, otherwise the way is
// free for the waiting ones.
void CSignposts::EndLink(bool keepsLanes) {
    (m_lanes && keepsLanes ? m_nextLanes : m_lanes).reset();
}

bool CSignposts::HasLaneToAvoid() const {
    return m_lanes && std::ranges::any_of(m_lanes->Get(), [](uint16_t lane) { return !(lane & TLaneInfo::kUsable); });
}

void CSignposts::CompleteRoadNumbers(std::span<const CHelperFunctions::TRoadNumber> numbers,
                                     CPathSegmentArray& segments) {
    for (const auto& [hash, kind] : numbers) {
        const auto [first, end] = m_segmentsOfNumbers.equal_range(hash);
        for (auto at = first; at != end; ++at) {
            if (at->second < segments.size()) PatchRoadNumberType(segments[at->second].sign, hash, kind);
        }
        // The first road met with a number settles it for the signs so far, even when its kind is
        // one that PatchRoadNumberType refuses.
        m_segmentsOfNumbers.erase(first, end);
    }
}
