// The lanes before a turn, from left to right, with the directions that each one allows.
#pragma once

#include <cstdint>

namespace z48Api::Lane {

struct TDirection {
    enum class ESuggestion : int32_t { None = 0, Recommended = 1, StronglyRecommended = 2 };

    ESuggestion suggestion = ESuggestion::None;
    // 0 straight on, 1 to 5 and 7 to 11 more and more to the left and to the right, 6 and 12 a U-turn to the left and
    // to the right
    int32_t shape = 0;

    bool operator==(const TDirection&) const = default;
};

class IItem {
public:
    virtual ~IItem() = default;
    virtual int32_t GetCount() const = 0;
    virtual const TDirection* Get(int32_t index) const = 0;
};

class IList {
public:
    virtual ~IList() = default;
    virtual int32_t GetCount() const = 0;
    virtual const IItem* Get(int32_t index) const = 0;
};

class IInfo {
public:
    virtual ~IInfo() = default;
    // Lanes that begin before the turn, on either side of those that are there already.
    virtual const IList& GetLeftExtendedLanes() const = 0;
    virtual const IList& GetNormalLanes() const = 0;
    virtual const IList& GetRightExtendedLanes() const = 0;
};

}  // namespace z48Api::Lane
