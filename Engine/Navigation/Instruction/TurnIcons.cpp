/*
 * Maps a manoeuvre to its icon number, and an icon number back to a set and an index within it.
 * Both directions rest on the turn icons lying in one unbroken row.
 */
#include "Engine/Navigation/Instruction/TurnIcons.h"

namespace {

constexpr int32_t kFirstTurnIcon = 562;

}  // namespace

int32_t GetTurnIconId(EManoeuvre kind, int32_t sameTurns) {
    using enum EManoeuvre;
    constexpr int32_t kVariants = 3;
    const auto hasVariants = [](EManoeuvre of) {
        return (of >= TurnRight && of <= SharpLeft) || of == ExitRight || of == ExitLeft;
    };
    if (kind == Start) return TurnIcon::kStart;
    if (kind == Arrival) return TurnIcon::kDestination;
    if (kind < Unset || kind > KeepRight) return -1;

    // The icons follow each other as the kinds do.
    int32_t id = kFirstTurnIcon;
    // Each kind before this one takes up three numbers if it has variants, otherwise one, so the
    // order of EManoeuvre must match that of the icons.
    for (auto before = static_cast<int32_t>(Unset); before < static_cast<int32_t>(kind); ++before) {
        id += hasVariants(static_cast<EManoeuvre>(before)) ? kVariants : 1;
    }
    // A count outside 0 to 2 falls back to the kind's first icon.
    return hasVariants(kind) && sameTurns >= 0 && sameTurns < kVariants ? id + sameTurns : id;
}

void CSpecialIconRef::SetFromIconId(int32_t iconId, int32_t value) {
    struct TSet {
        EKind kind;
        int32_t first;
        int32_t count;
    };
    constexpr TSet kSets[] = {{EKind::Traffic, TurnIcon::kFirstTraffic, 27},
                              {EKind::WaypointFlag, TurnIcon::kStart, 3},
                              {EKind::Turn, kFirstTurnIcon, 44}};
    *this = {};
    // The value is kept even if no set matches; kind and index are then None and -1. Icon 672
    // becomes Traffic with index 2.
    m_value = value;
    for (const TSet& set : kSets) {
        if (iconId < set.first || iconId >= set.first + set.count) continue;
        m_kind = set.kind;
        m_index = iconId - set.first;
    }
}
