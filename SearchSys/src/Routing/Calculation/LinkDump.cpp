#include "Platform/IO/FileStream.h"
#include "SearchSys/src/Routing/PRRouting.h"

bool CRoutingEngine::DumpPathLinks(z48PWTextRef path) const {
    z48PBinFile file;
    if (!file.Open(path, z48PBinFile::Create)) return false;
    z48PAString text;
    for (auto i = static_cast<int32_t>(m_route.links.size()); i-- > 0;) {
        const TLinkPathData& link = m_route.links[i];
        const vec2i start = ToMapRelative(link.firstPoint);
        text.Format(
            "%i ----------------------------------------------------------------\r\n"
            "LinkOffset:\t%i\r\nLinkLength:\t%i\r\nLinkDist:\t%i\r\nLinkTime:\t%i\r\nWaypointNum:\t%i\r\n"
            "LinkFlags:\t%i\r\nLinkType:\t%i\r\nLinkSpeed:\t%i\r\nPath turn id:\t%i\r\n"
            "Link first point:\t%i, %i\r\n",
            i, static_cast<int32_t>(link.link.record), link.linkLength, link.distance, link.time, link.waypoint,
            static_cast<int16_t>(link.flags), link.roadClass, link.speed, link.nextTurn, start.x, start.y);
        if (!file.WriteText(text)) return false;
    }
    return file.Close();
}
