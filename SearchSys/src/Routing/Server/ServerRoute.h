// Routes of the map server: how the engine of a route takes them, and what it tells the server of the route so far.
//
// An answer comes in pieces, each a stream of chunks of manoeuvres and links; behind the last one stands the state of
// the calculation. A recalculation brings only the way back to the route, which replaces the beginning of that.
#pragma once

#include <optional>

#include "SearchSys/src/Common/InflateZip.h"
#include "SearchSys/src/Common/ServerPieces.h"
#include "SearchSys/src/Routing/Server/RouteRecords.h"

class CRoutingEngine;
class z48PStream;

// Between the pieces of an answer.
struct TServerRouteState {
    int32_t startLink = 0;  // the links of the route that were left when the server was asked
    int32_t joinSegment = 0;

    // What has arrived. Each answer begins anew, wherever the last one has broken off.
    struct TAnswer {
        std::optional<bool> isReroute;  // its first chunk tells
        bool joinsOnLink = false;       // otherwise where a leg starts
        uint32_t room = kMostServerBytes;
        size_t memory = 32 << 20;  // that more records may take: a few bytes repeat a long text
        // The way back to the route.
        CPathLinkArray links;
        CPathSegmentArray segments;
    };
    TAnswer answer;
};

// Whether all indices lead somewhere and the manoeuvres are in the order of travel: whoever follows a route relies on
// that.
bool IsRouteConsistent(const CPathLinkArray& links, const CPathSegmentArray& segments);

class CServerRoute final : private IRecordSink {
public:
    explicit CServerRoute(CRoutingEngine& engine) : m_engine(engine) {}

    // One piece; the stream stands behind it afterwards. An error of the server is read with success and becomes the
    // result of the calculation.
    bool Load(z48PStream& from);
    bool Save(z48PStream& to, const TServerForm& form);
    // After the last piece and the waypoints, which may be all that tells where the map lies. False when there is no
    // route that can be followed.
    bool MergeServerReroute();

    // What the server is to know for a recalculation. Some of it is told once: until it has been sent, it is there
    // again for the next request. When that is lost, nobody knows whether the server has read it.
    bool WriteSettingsBlock(z48PStream& to);
    void OnSettingsSent();
    void OnSettingsLost();
    bool ReadSettingsBlock(z48PStream& from);

private:
    enum EKind : uint8_t { Segments = 0, Links = 1 };

    bool LoadChunks(z48PStream& from);
    size_t PartialLoad(std::span<const uint8_t> bytes) override;
    bool IsReroute() const;
    bool ReadTail(z48PStream& from);
    bool WriteTail(z48PStream& to);
    template <class Records, class Items>
    bool WriteChunks(z48PStream& to, const TServerForm& form, EKind kind, const Items& items);

    CRoutingEngine& m_engine;
    uint8_t m_kind = Segments;
    CSegmentRecords m_segmentRecords;
    CLinkRecords m_linkRecords;
    std::optional<CServerPieces> m_pieces;
    size_t m_pieceSize = 0;
};
