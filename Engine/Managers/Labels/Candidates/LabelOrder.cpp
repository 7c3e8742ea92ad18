/*
 * Compares two labels through a chain of rules, of which the first that gives a verdict decides,
 * and sorts the candidates by it. LabelPrecedes starts with the rank where the mode lets it count,
 * goes on to important cities, the priority of kinds and the rules within a kind, and ends with
 * the key. SortLabels has its own heap sort, because the mixed rules of Driving can contradict
 * each other, which std::sort does not allow.
 */
#include "Engine/Managers/Labels/Candidates/LabelOrder.h"

#include <algorithm>
#include <compare>

#include "Engine/MapRes/NodData.h"

namespace {

// Each rule answers `less` when a comes first, and `equal` when it leaves the question to the next one.
using TVerdict = std::strong_ordering;

// The sides are swapped, so the higher rank comes first: for ranks 5 and 3 it compares 3 with 5,
// which is `less`, and a precedes.
TVerdict ByRank(const CLabel& a, const CLabel& b) {
    return b.rank <=> a.rank;
}

bool IsRoadName(ELabelKind kind) {
    return IsRoadClassKind(kind) || kind == ELabelKind::Ferry;
}

// Kinds for which rank outweighs priority in the Ranked mode. Sand lies within the range from Park
// to DryWater and has to be taken out by name.
bool IsRanked(ELabelKind kind) {
    using enum ELabelKind;
    return IsRoadName(kind) || IsPoiKind(kind) || IsKindIn(kind, EuropeanNumber, HouseNumber) || IsWaterKind(kind) ||
           (IsKindIn(kind, Park, DryWater) && kind != Sand) || IsKindIn(kind, Industry, OtherIndustry);
}

// A road number precedes any symbol. A road's name does so only if it was drawn and the symbol was
// not, so a new name does not push out a symbol.
bool ComesBeforeSymbol(const CLabel& road, const CLabel& symbol) {
    if (!IsPoiKind(symbol.kind)) return false;
    return IsRoadNumberKind(road.kind) || (IsRoadName(road.kind) && road.WasDrawn() && !symbol.WasDrawn());
}

TVerdict ByRankWhileDriving(const CLabel& a, const CLabel& b) {
    for (const auto isOfFamily : {IsRoadName, IsRoadNumberKind, IsPoiKind}) {
        if (isOfFamily(a.kind) && isOfFamily(b.kind)) return ByRank(a, b);
    }
    // Of two booleans false is the smaller, so a comes first when only the second call is true.
    // This can form a circle: if the priorities put symbol before name and name before number, the
    // number still goes before the symbol here.
    return ComesBeforeSymbol(b, a) <=> ComesBeforeSymbol(a, b);
}

bool IsImportantCity(const CLabel& label) {
    return IsCityKind(label.kind) && static_cast<const CNodeLabel&>(label).isImportant;
}

// From the top of the screen down, in bands of two rows so that a rounding seldom changes it.
TVerdict ByRow(const vec2i& a, const vec2i& b) {
    // Rows 10 and 11 share band 5 and count as equal, while 12 begins band 6. The shift rounds
    // down, so -2 and -1 share a band as well.
    return a.y >> 1 <=> b.y >> 1;
}

TVerdict ComparePois(const CNodeLabel& a, const CNodeLabel& b) {
    // Whatever is no article has class 0 and comes first. Articles follow by subcategory, from
    // class 1 on.
    const auto getClass = [](const CNodeLabel& poi) {
        const bool isArticle = poi.kind == ELabelKind::ImportantPoi && poi.node->category == CNodData::Article;
        return isArticle ? 1 + poi.node->subCategory : 0;
    };
    const TVerdict verdict = getClass(a) <=> getClass(b);
    return verdict != 0 ? verdict : ByRow(a.pixel, b.pixel);
}

TVerdict CompareLandmarks(const CExtensionLabel& a, const CExtensionLabel& b) {
    constexpr int32_t kDefaultPin = 105;
    // The default pin takes the largest order and so goes last among those that agree in the two
    // flags before it.
    const auto getOrder = [](const TOwnedPoi& poi) { return poi.icon.GetId() == kDefaultPin ? UINT32_MAX : poi.order; };
    return std::tuple(!a.WasDrawn(), !a.poi.leadsGroup, getOrder(a.poi)) <=>
           std::tuple(!b.WasDrawn(), !b.poi.leadsGroup, getOrder(b.poi));
}

int32_t GetImportance(const CLabel& label) {
    if (label.kind == ELabelKind::Waypoint) return static_cast<const CWaypointLabel&>(label).sortNumber;
    return IsWorldKind(label.kind) ? static_cast<const CWorldLabel&>(label).importance : 0;
}

// Of the same priority. Kinds have rules of their own, which give no order when they are mixed.
TVerdict CompareEquals(const CLabel& a, const CLabel& b) {
    // Only reached with different kinds when their priorities are the same. The order of the
    // enumeration then decides.
    if (a.kind != b.kind) return a.kind <=> b.kind;
    if (IsPoiKind(a.kind)) return ComparePois(static_cast<const CNodeLabel&>(a), static_cast<const CNodeLabel&>(b));
    if (IsLandmarkKind(a.kind)) {
        const auto &first = static_cast<const CExtensionLabel&>(a), &second = static_cast<const CExtensionLabel&>(b);
        if (const TVerdict verdict = CompareLandmarks(first, second); verdict != 0) return verdict;
        // Landmarks end here even if they share a band, and the key settles it. The other landmark
        // kinds go on to rank and place.
        if (a.kind == ELabelKind::Landmark) return ByRow(first.pixel, second.pixel);
    }
    if (a.rank != b.rank) return ByRank(a, b);
    const auto getPlace = [](const CLabel& label) { return label.position.value_or(vec2i(INT32_MAX, INT32_MAX)); };
    // Importance is swapped so that the greater one comes first, while x and y ascend. A label
    // without a position goes last among equally important ones.
    return std::tuple(GetImportance(b), getPlace(a).x, getPlace(a).y) <=>
           std::tuple(GetImportance(a), getPlace(b).x, getPlace(b).y);
}

}  // namespace

bool TLabelOrder::LabelPrecedes(const CLabel& a, const CLabel& b) const {
    // The smaller number comes first, so with landmarksFirst the other landmark kinds at -4
    // precede Landmark at -3.
    const auto getPriority = [this](ELabelKind kind) -> int32_t {
        if (landmarksFirst && IsLandmarkKind(kind)) return kind == ELabelKind::Landmark ? -3 : -4;
        return GetKindInfo(kind).priority;
    };
    const auto isAboveCities = [this](ELabelKind kind) {
        return kind == ELabelKind::Waypoint || kind == ELabelKind::Country || (landmarksFirst && IsLandmarkKind(kind));
    };

    TVerdict verdict = TVerdict::equal;
    if (ranking == ERanking::Driving) verdict = ByRankWhileDriving(a, b);
    // Both have to be ranked. Against a city or a country, for example, rank says nothing and the
    // priority decides.
    if (ranking == ERanking::Ranked && IsRanked(a.kind) && IsRanked(b.kind)) verdict = ByRank(a, b);
    if (verdict != 0) return verdict < 0;

    const bool isFirstImportant = IsImportantCity(a);
    // Exactly one of them is an important city here. It goes ahead of everything except waypoints,
    // countries and, with landmarksFirst, landmarks. Two important cities are compared by the
    // rules below.
    if (isFirstImportant != IsImportantCity(b))
        return isFirstImportant ? !isAboveCities(b.kind) : isAboveCities(a.kind);

    if (a.kind != b.kind) verdict = getPriority(a.kind) <=> getPriority(b.kind);
    if (verdict == 0) verdict = CompareEquals(a, b);
    // The same view gives the same order, wherever its candidates lie in memory and whenever they were found.
    return verdict != 0 ? verdict < 0 : a.key < b.key;
}

void TLabelOrder::SortLabels(CLabelCandidates::TList& labels) const {
    const auto precedes = [this](const auto& a, const auto& b) { return LabelPrecedes(*a, *b); };
    // Also returns for an empty list or a single label, so that size() - 1 below cannot wrap
    // around.
    if (std::is_sorted(labels.begin(), labels.end(), precedes)) return;

    // The index only grows and stays below `end`, so contradictory answers can spoil the order but
    // not leave the list or loop forever.
    const auto siftDown = [&](size_t node, size_t end) {
        for (size_t child; (child = 2 * node + 1) < end; node = child) {
            if (child + 1 < end && precedes(labels[child], labels[child + 1])) ++child;
            if (!precedes(labels[node], labels[child])) return;
            labels[node].swap(labels[child]);
        }
    };
    // Starts at the last label that has a child: of five, these are 1 and then 0.
    for (size_t node = labels.size() / 2; node-- > 0;) siftDown(node, labels.size());
    for (size_t end = labels.size() - 1; end > 0; --end) {
        // The front of the heap is the label that comes last. It takes its final place, and the
        // heap shrinks by one.
        labels.front().swap(labels[end]);
        siftDown(0, end);
    }
}
