#include "SearchSys/src/Location/Steps/Places/PlaceCandidates.h"

#include <algorithm>
#include <tuple>

#include "SearchSys/src/Location/Steps/StepDistance.h"

bool CWantedRanges::LoadAreaRanges(bool marksAtOnce) {
    m_classes.clear();
    m_parts.clear();
    const IReader::TReadMapError error = ReadAreaRanges(m_context, m_context.input.area, m_area);
    if (error != IReader::Success) return error == IReader::NoResult;
    ChooseClasses();
    if (m_classes.empty() || !m_context.input.Has(TSearchInput::SubAreas)) return true;

    CSearchResults& results = m_context.results;
    for (int32_t index = 0; index < results.GetAdminCount(); ++index) {
        const TAdminData& area = results.GetAdmins()[index];
        if (area.mark == TAdminData::kMatch) continue;
        TAreaRanges part;
        if (ReadAreaRanges(m_context, area, part) == IReader::Failure) return false;
        if (marksAtOnce && HasAnyRecord(part)) {
            results.MarkAdmin(index);
            continue;
        }
        for (const ELocationClass of : m_classes) {
            if (part[of].size > 0) m_parts.push_back({part[of], index});
        }
    }
    std::ranges::sort(m_parts, {}, [](const TPart& part) { return part.range.begin; });
    return true;
}

void CWantedRanges::ChooseClasses() {
    using enum ELocationClass;
    const TSearchInput& input = m_context.input;
    if (input.WantsPois()) {
        m_classes = {ImportantPoi, SimplePoi};
    } else if (input.Has(TSearchInput::Postcodes)) {
        m_classes = {Postcode};
    } else {
        m_classes = {m_area[NumberedStreet].size > 0 ? NumberedStreet : LinkedStreet};
    }
    std::erase_if(m_classes, [&](ELocationClass of) { return m_area[of].size == 0; });
}

bool CWantedRanges::HasAnyRecord(const TAreaRanges& part) const {
    using enum ELocationClass;
    const TSearchInput& input = m_context.input;
    if (input.WantsPois()) return !input.poiCategories && part[SimplePoi].listSize > 0;
    if (input.Has(TSearchInput::Postcodes)) return part[Postcode].listSize > 0;
    return part[NumberedStreet].listSize > 0 || part[LinkedStreet].listSize > 0;
}

bool CWantedRanges::Contains(uint32_t offset) const {
    return std::ranges::any_of(m_classes, [&](ELocationClass of) { return m_area[of].Contains(offset); });
}

void CWantedRanges::MarkPartOf(uint32_t offset) {
    const auto behind =
        std::ranges::upper_bound(m_parts, offset, {}, [](const TPart& part) { return part.range.begin; });
    if (behind != m_parts.begin() && behind[-1].range.Contains(offset)) m_context.results.MarkAdmin(behind[-1].index);
}

size_t CStepCandidates::GetEnough() const {
    constexpr size_t kLeast = 400;
    return std::max<size_t>(kLeast, 2 * m_context.input.maxResults);
}

bool CStepCandidates::IsWorthSearching(int32_t file) const {
    return list.size() < GetEnough() || m_wantsWhole ||
           m_context.files.IsNearFile(file, m_context.input.absolutePlace, m_farthest);
}

void CStepCandidates::BeginFile(int32_t file) {
    m_file = static_cast<uint32_t>(file);
    m_farthest = INT32_MAX;
    m_wantsWhole = false;
}

int32_t CStepCandidates::GetDistanceTo(uint32_t cell) {
    if (std::exchange(m_cell, cell) != cell) {
        m_cellDistance = GetUnitsBetween(m_context.input.absolutePlace, m_context.map.GetTileCentre(cell));
    }
    return m_cellDistance;
}

void CStepCandidates::Add(TStepCandidate candidate) {
    candidate.file = m_file;
    const bool isWanted = candidate.distance <= m_farthest || (m_wantsWhole && candidate.begunWords == 0);
    if (isWanted && list.size() <= kMost) list.push_back(candidate);
}

void CStepCandidates::KeepNearest(size_t count, bool byRank, size_t first) {
    const std::span<TStepCandidate> own = std::span(list).subspan(first);
    if (own.empty()) return;
    const auto getOrder = [byRank](const TStepCandidate& candidate) {
        return std::tuple(byRank ? candidate.position : 0, candidate.distance, candidate.file, candidate.offset);
    };
    // Some come first however far they are, or "N Street" would be lost behind all nearer streets with a word that
    // begins so.
    constexpr size_t kMostAhead = 25;
    const size_t ahead = std::min(own.size(), kMostAhead);
    std::ranges::sort(own, {}, [&](const TStepCandidate& of) { return std::pair(of.begunWords, getOrder(of)); });
    std::ranges::sort(own.subspan(ahead), {}, getOrder);
    m_wantsWhole = own[ahead - 1].begunWords > 0;
    size_t kept = std::clamp<size_t>(count, 1, own.size());
    m_farthest = own[kept - 1].distance;
    while (kept < std::min(own.size(), kMost / 2) && own[kept].distance == m_farthest) ++kept;
    list.resize(first + kept);
}
