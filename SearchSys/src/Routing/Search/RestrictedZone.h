// Closed links, and those for residents, may only be used to get away from a waypoint that lies among them. Each side
// of a search keeps track of whether it is still doing that.
#pragma once

#include "SearchSys/src/Routing/Search/RoadLink.h"

class CRestrictedZone {
public:
    CRestrictedZone() = default;
    explicit CRestrictedZone(const TRoadLink& first)
        : m_isAmongClosed(first.isClosed), m_throughLinks(first.isForResidents ? 0 : kEnoughThroughLinks) {}

    // Until the first open link is reached.
    bool IsAmongClosed() const { return m_isAmongClosed; }
    // A little longer: the first way out of a quarter may lead the wrong way.
    bool IsAmongResidents() const { return m_throughLinks < kEnoughThroughLinks; }
    bool IsInside() const { return IsAmongClosed() || IsAmongResidents(); }

    void NoteOpenLink() { m_isAmongClosed = false; }
    void NoteThroughLink() { m_throughLinks += IsAmongResidents(); }

private:
    static constexpr int32_t kEnoughThroughLinks = 20;

    bool m_isAmongClosed = false;
    int32_t m_throughLinks = kEnoughThroughLinks;
};
