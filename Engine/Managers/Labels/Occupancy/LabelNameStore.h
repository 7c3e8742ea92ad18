// Where on the screen which names stand, so that none is written twice close together.
//
// Names are told apart by a hash. There are no more entries than labels on and around a screen, so they lie in one
// sorted array, whose memory stays from frame to frame. Engine thread only.
#pragma once

#include "Platform/Core/Z48Std.h"
#include "Platform/Geometry/Envelope.h"
#include "Platform/Text/TextRef.h"

uint32_t HashText(z48PWTextRef text);

class CLabelNameStore {
public:
    static constexpr int32_t kNoGroup = -1;

    // Which entries of a name a search finds.
    enum class EReach : uint8_t {
        Free,   // those of any group: within the free distance, or within the group distance when a group is named
        Group,  // those of that group or of none, within the group distance
    };

    // The group distance grows with the scale; the free distance is the longer side of the screen.
    void SetDistances(int32_t scale, int32_t width, int32_t height);

    // Whether the name stands nearer than the distance, on both axes.
    bool Find(z48PWTextRef text, const vec2i& place, EReach reach, int32_t group = kNoGroup) const {
        return FindHash(HashText(text), place, reach, group);
    }
    bool FindHash(uint32_t hash, const vec2i& place, EReach reach, int32_t group = kNoGroup) const;

    void Insert(z48PWTextRef text, const vec2i& place, int32_t group = kNoGroup) {
        InsertHash(HashText(text), place, group);
    }
    void InsertHash(uint32_t hash, const vec2i& place, int32_t group = kNoGroup);
    // Takes back what a label that goes has entered there.
    void EraseNear(uint32_t hash, const vec2i& place);
    // All names move with the map. Those that leave the area are forgotten.
    void ShiftAndPrune(int32_t dx, int32_t dy, const recti& area);
    // The distances stay.
    void Clear() { m_entries.clear(); }

private:
    struct TEntry {
        uint32_t hash;
        vec2i place;
        int32_t group;

        bool IsNear(const vec2i& other, int32_t distance) const;
    };

    z48std::vector<TEntry> m_entries;  // by hash
    int32_t m_groupDistance = 0;
    int32_t m_freeDistance = 0;
};
