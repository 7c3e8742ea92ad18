// The lanes at a manoeuvre, as the API hands them out.
#pragma once

#include "Engine/Api/Lane.h"
#include "Platform/Core/Z48Std.h"
#include "SearchSys/src/Routing/Turns/Lanes.h"

// The arrows of one lane.
class CLaneItem final : public z48Api::Lane::IItem {
public:
    int32_t GetCount() const override { return static_cast<int32_t>(m_directions.size()); }
    const z48Api::Lane::TDirection* Get(int32_t index) const override {
        // An index out of range, negative ones included, gives null. The pointer leads into the
        // vector and holds only until the next Append or Clear.
        return index >= 0 && index < GetCount() ? &m_directions[static_cast<size_t>(index)] : nullptr;
    }

    void Append(const z48Api::Lane::TDirection& direction) { m_directions.push_back(direction); }
    void Clear() { m_directions.clear(); }

private:
    z48std::vector<z48Api::Lane::TDirection> m_directions;
};

// Owns its lanes by value, in the order in which Build appends them. What Get returns is lost when
// the list is cleared.
class CLaneList final : public z48Api::Lane::IList {
public:
    int32_t GetCount() const override { return static_cast<int32_t>(m_lanes.size()); }
    const CLaneItem* Get(int32_t index) const override {
        return index >= 0 && index < GetCount() ? &m_lanes[static_cast<size_t>(index)] : nullptr;
    }

    // Taken by value and moved on, so that a lane just made need not have its directions copied.
    void Append(CLaneItem lane) { m_lanes.push_back(std::move(lane)); }
    void Clear() { m_lanes.clear(); }

private:
    z48std::vector<CLaneItem> m_lanes;
};

// The three lists exist even when they have no lanes. References to them outlast a Build, but
// pointers to lanes and directions taken from them do not.
class CLaneInfo final : public z48Api::Lane::IInfo {
public:
    const CLaneList& GetLeftExtendedLanes() const override { return m_left; }
    const CLaneList& GetNormalLanes() const override { return m_normal; }
    const CLaneList& GetRightExtendedLanes() const override { return m_right; }
    bool IsEmpty() const { return m_left.GetCount() + m_normal.GetCount() + m_right.GetCount() == 0; }

    void Clear();
    // Lanes without arrows are left out, and so are those that there is no memory for.
    void Build(const TEvaluatedLanes& lanes);

private:
    CLaneList m_left;
    CLaneList m_normal;
    CLaneList m_right;
};
