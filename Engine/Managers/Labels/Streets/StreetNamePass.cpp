#include "Engine/Managers/Labels/Streets/StreetNamePass.h"

#include <algorithm>
#include <tuple>

#include "Engine/Camera/MapController.h"
#include "Engine/Managers/Labels/Fitting/LineNames.h"
#include "Engine/MapRes/Link.h"

namespace {

// Below this zoom level links are short, and one whose middle is near its street's name is not worth joining.
constexpr int32_t kFirstLevelOfAllLinks = 102;
constexpr int32_t kRoomAroundName = 10;  // pixels

// Whether its first hyphen joins two words. An article is none of its own: "Triq l-Ifran", "Al-Nahda Street".
bool IsDoubleName(const z48PWString& name) {
    constexpr size_t kLongestArticle = 3;
    const std::u16string_view text = name.View();
    const size_t hyphen = text.find(u'-');
    if (hyphen == text.npos || hyphen + 1 == text.size() || text[hyphen + 1] == u' ') return false;
    return hyphen - (text.substr(0, hyphen).find_last_of(u' ') + 1) > kLongestArticle;
}

}  // namespace

void CStreetNamePass::AddRoadToClass(CRoadLabel& label) {
    if (label.link->GetNumPoints() == 0) return;
    m_filed.push_back({&label, GetKindInfo(label.kind).layer, static_cast<uint32_t>(m_filed.size())});
}

void CStreetNamePass::DrawStreetNames(CLabelFrame& frame) {
    if (frame.isPinched || m_filed.empty()) return;
    m_fitter.MarkArrows(frame);
    FormGroups();
    // Each name takes room and keeps its like away, so the groups that find more become fewer.
    while (!m_groups.empty()) {
        size_t named = 0;
        for (const TGroup& group : m_groups) {
            if (DrawGroup(frame, group)) m_groups[named++] = group;
        }
        m_groups.resize(named);
    }
}

void CStreetNamePass::FormGroups() {
    const auto getStreet = [](const TFiled& filed) { return std::pair(filed.roadClass, filed.label->road); };
    std::sort(m_filed.begin(), m_filed.end(), [&](const TFiled& a, const TFiled& b) {
        if (getStreet(a) != getStreet(b)) return getStreet(a) < getStreet(b);
        if (LinkExtentLess(*a.label, *b.label)) return true;
        return !LinkExtentLess(*b.label, *a.label) && a.label->key < b.label->key;
    });
    m_groups.clear();
    for (auto first = m_filed.begin(); first != m_filed.end();) {
        const auto end = std::find_if(first, m_filed.end(),
                                      [&](const TFiled& filed) { return getStreet(filed) != getStreet(*first); });
        const std::span<const TFiled> labels(first, end);
        m_groups.push_back({labels, std::ranges::min_element(labels, {}, &TFiled::order)->order});
        first = end;
    }
    std::ranges::sort(m_groups, {},
                      [](const TGroup& group) { return std::pair(group.labels[0].roadClass, group.order); });
}

bool CStreetNamePass::DrawGroup(CLabelFrame& frame, const TGroup& group) {
    const CRoadLabel& first = *group.labels[0].label;
    if (frame.GetCurrentKind() != first.kind) frame.SetCurrentKind(first.kind);
    PrepareName(first);

    const uint32_t hash = HashText(m_name);
    m_unnamed.clear();
    for (const TFiled& filed : group.labels) {
        if (frame.zoomLevel >= kFirstLevelOfAllLinks || !IsStreetNameRepeated(frame, *filed.label, hash)) {
            m_unnamed.push_back(filed.label);
        }
    }
    if (m_unnamed.empty()) return false;

    const int32_t leastLength = BeginFitting(frame) + kRoomAroundName;
    const auto place = [&](std::span<vec2i> run) { return m_fitter.PlaceOnPolyline(run, leastLength); };
    m_chain.Begin(m_unnamed);
    for (auto line = m_chain.ChainRoadLinks(); !line.empty(); line = m_chain.ChainRoadLinks()) {
        if (!m_clipper.ForEachRun(m_clipper.ProjectLine(frame.controller, line), frame.screen, place)) continue;
        for (CRoadLabel* const label : m_chain.GetChained()) {
            if (!label->WasDrawn()) frame.AssignDrawOrder(EPlacement::Placed, *label);
        }
        return true;
    }
    return false;
}

void CStreetNamePass::PrepareName(const CRoadLabel& label) {
    m_name = label.text;
    DoubleBlanks(m_name);
    if (label.kind == ELabelKind::Ferry || IsDoubleName(m_name)) SpaceHyphens(m_name);
}

bool CStreetNamePass::IsStreetNameRepeated(const CLabelFrame& frame, const CRoadLabel& label, uint32_t hash) const {
    const std::span<const vec2i> points = label.link->GetPoints();
    const vec2i middle = frame.controller.GetCamera().WorldToScreen(points[(points.size() - 1) / 2]);
    return frame.GetNames(ENameStore::Streets).FindHash(hash, middle, CLabelNameStore::EReach::Group);
}

// Answers the width of the name's narrowest form.
int32_t CStreetNamePass::BeginFitting(CLabelFrame& frame) {
    std::span<const z48PWString> variants;
    if (frame.GetCurrentKind() != ELabelKind::Ferry) variants = m_variants.Get(m_name, {frame.countryStyle});
    m_fitter.Begin(frame, m_name, variants);
    int32_t narrowest = m_fitter.GetNameWidth();
    for (const z48PWString& variant : variants) narrowest = std::min(narrowest, MeasureName(frame.renderer, variant));
    return narrowest;
}
