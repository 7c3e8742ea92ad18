// The icons of manoeuvres, waypoints and traffic events, and how a host that draws them by itself knows them.
#pragma once

#include <cstdint>

#include "Engine/Api/Instruction.h"
#include "SearchSys/src/Routing/PathSegment.h"

// Of the icon database.
namespace TurnIcon {
constexpr int32_t kStart = 102;
constexpr int32_t kWaypoint = 103;
constexpr int32_t kDestination = 104;
constexpr int32_t kRoute = 588;
constexpr int32_t kSecondRoute = 589;
constexpr int32_t kFirstLaneArrow = 606;  // the others follow by their shapes
constexpr int32_t kFirstTraffic = 670;    // and by their classes
constexpr int32_t kOtherTraffic = 675;
}  // namespace TurnIcon

// Turns and exits have three icons each, which show how many roads on their side come before. -1 for a kind that has no
// icon.
int32_t GetTurnIconId(EManoeuvre kind, int32_t sameTurns);

class CSpecialIconRef final : public z48Api::ISpecialIconRef {
public:
    EKind GetKind() const override { return m_kind; }
    int32_t GetIndex() const override { return m_index; }
    int32_t GetValue() const override { return m_value; }

    void SetKind(EKind kind) { m_kind = kind; }
    void SetIndex(int32_t index) { m_index = index; }
    void SetFromIconId(int32_t iconId, int32_t value);

private:
    int32_t m_value = -1;
    EKind m_kind = EKind::None;
    int32_t m_index = -1;
};
