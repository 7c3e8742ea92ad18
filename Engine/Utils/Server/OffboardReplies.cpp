// What has the map server answered?
#include <algorithm>

#include "Engine/MapRes/Data/ListInstalledMaps.h"
#include "Engine/Utils/Server/OffboardComm.h"
#include "Platform/Core/Exception.h"
#include "Platform/Core/Log.h"
#include "Platform/Core/ScopeExit.h"
#include "Platform/IO/MemStream.h"
#include "Platform/Time/Clock.h"

namespace {

// Behind the length of a frame stands a word: the sequence byte of the request and, in the lower 24 bits, what the
// frame answers, or what the server has to say by itself.
constexpr uint32_t kFrameHeader = 8;
// The bound also keeps the size computed in ReadReply, which is this length plus 4, from wrapping
// in 32 bits.
constexpr uint32_t kLargestFrame = 64 * 1024 * 1024;
constexpr uint32_t kCodes = 1'000'000, kFirstReply = 500'000;
constexpr uint32_t kGoodbye = kCodes + 10, kServerNews = kCodes + 21;

// Then come times that the server tells of its work. The last frame for a request has nothing else.
constexpr size_t kDataTimes = 5, kSessionTimes = 3;
// 8 bytes of header and five times of 8 bytes make 48. ReadReply takes a frame of just this size
// as the end of a data request.
constexpr uint32_t kClosingFrame = kFrameHeader + kDataTimes * sizeof(uint64_t);
// What must be there before an answer can be read while it arrives.
constexpr uint32_t kResponseHeader = kClosingFrame + 17;

constexpr int64_t kStallTimeout = 60 * z48PTime::kPerSecond;

// Answers carry the command's number plus 500,000, so 502,000 becomes 2000, DrawData. What the
// server says by itself lies below that and is moved up by 1,000,000: 10 becomes kGoodbye and
// can't be mistaken for the answer to Disconnect, which also decodes to 10.
constexpr uint32_t DecodeCode(uint32_t word) {
    const uint32_t code = (word & 0xFFFFFF) % kCodes;
    return code >= kFirstReply ? code - kFirstReply : code + kCodes;
}

// The count of times does more than tell how many to read: HandleReply chooses its path by it.
// Five mean an answer to a pending request, three an answer about the session.
struct TKnownReply {
    uint32_t code;
    size_t times;
    int32_t errorId;  // in the log, when it makes no sense
    const char* name;
};
constexpr TKnownReply kReplies[] = {
    {0, kSessionTimes, 2, "Connect"},
    {10, kSessionTimes, 12, "Disconnect"},
    {100, kSessionTimes, 10, "MapsList"},
    {102, kSessionTimes, 11, "SelectMap"},
    {110, kSessionTimes, 10, "MapServersList"},
    {112, kSessionTimes, 11, "SelectMapServer"},
    {1000, kDataTimes, 4, "InitMap"},
    {1020, kDataTimes, 4, "CheckMapServer"},
    {2000, kDataTimes, 5, "DrawData"},
    {2010, kDataTimes, 6, "SatDrawData"},
    {3000, kDataTimes, 7, "Search"},
    {4000, kDataTimes, 8, "Route"},
    {5000, kDataTimes, 9, "Tmc"},
};
// An unknown code has no times, so its body begins right behind the header. kGoodbye and
// kServerNews take this way as well, and HandleReply sorts them out.
const TKnownReply& Describe(uint32_t code) {
    static constexpr TKnownReply kUnknown = {0, 0, 12, ""};
    const auto known = std::ranges::find(kReplies, code, &TKnownReply::code);
    return known == std::end(kReplies) ? kUnknown : *known;
}

struct TRefusal {
    int32_t code;
    z48PAString text;
};
// The text ends at its first zero byte or, without one, at the end of the frame.
TRefusal ReadRefusal(z48PByteCursor& body) {
    const auto code = body.Read<int32_t>();
    const std::string_view rest(reinterpret_cast<const char*>(body.Current()), body.Remaining());
    return {code, z48PAString(z48PATextRef(rest.substr(0, rest.find('\0'))))};
}

// Of a command that the server may refuse for a value in it.
bool LogRefusal(z48PByteCursor& body, const char* format) {
    // Zero means accepted, and then no value follows. The result tells whether the answer could be
    // read, not whether the server agreed: a refusal that was logged counts as handled.
    if (body.Read<uint8_t>() != 0) Z48_LOG(Error, format, body.Read<int32_t>());
    return body.Ok();
}

// Whoever takes an answer may run out of memory. That is as good as an answer without sense: it must not come again.
template <class TRead>
bool IsReadWithin(TRead read) {
    // Other exceptions than std::bad_alloc pass through.
    try {
        return read();
    } catch (const std::bad_alloc&) {
        return false;
    }
}

}  // namespace

// Reads what is buffered until a frame is incomplete or the step is used up, then receives more
// and goes on. What is left stays in the buffer for a later call. Any handler may end the session,
// so m_session is compared with its value at the start after each step.
void COffboardComm::ParseRemoteData() {
    WatchStall();
    const uint32_t session = m_session;
    TOffbrdAsyncResponse::TStep step{.budget = m_owner.IsBusy() ? 512'000u : 1024u * 1024, .chunks = 11};
    m_isReading = true;
    {
        const z48PScopeExit done([this] { m_isReading = false; });
        do {
            while (session == m_session && step.budget > 0 && ReadReply(step) == EProgress::Next) {
            }
        } while (session == m_session && step.chunks > 0 && step.budget > 0 && ReceiveMore(step));
    }
    // Buffers of a session that ended on the way are given up here, not where it ended: the
    // functions that were reading still held spans into the receive buffer.
    if (session != m_session) FreeBuffers();
    if (step.hasStored) m_owner.OnContentStored();
}

// What has come in the meantime is read in the same frame.
bool COffboardComm::ReceiveMore(TOffbrdAsyncResponse::TStep& step) {
    z48PSockBuffer& received = m_sockets.GetReceiveBuffer();
    received.Compact();
    const size_t before = received.GetUnread().size();
    const uint32_t session = m_session;
    // Receiving can end the session itself. The buffer is then no longer looked at, and the
    // caller's loop stops.
    if (!m_sockets.ReceiveAvailable() || session != m_session) return false;
    const size_t count = received.GetUnread().size() - before;
    step.Spend(count);
    return count > 0;
}

// Sees to it that the buffer can hold the count of bytes the reader waits for. The result is Wait
// in every case, also after a failure, which costs the session.
COffboardComm::EProgress COffboardComm::Await(size_t count, uint32_t code) {
    z48PSockBuffer& received = m_sockets.GetReceiveBuffer();
    const auto size = static_cast<uint32_t>(std::min<size_t>(count, UINT32_MAX));
    // A count beyond the capacity needs a larger buffer. Otherwise the present one will do while
    // it holds unread bytes, and an empty one goes through InitBuffers(0). Without room the frame
    // could never be completed, hence the end of the session below.
    if (size > received.GetCapacity() ? InitBuffers(size) : !received.GetUnread().empty() || InitBuffers(0)) {
        return EProgress::Wait;
    }
    Z48_LOG(Fatal, "Error trying to reallocate offboard recv buffer: id(%d), size(%d)", static_cast<int32_t>(code),
            static_cast<int32_t>(size));
    LoseSession();
    return EProgress::Wait;
}

// --- Frames

COffboardComm::EProgress COffboardComm::ReadReply(TOffbrdAsyncResponse::TStep& step) {
    // While a response is being read, the front of the buffer is the inside of its frame and must
    // not be taken for a header.
    if (m_response) return ContinueResponse(step);
    m_sockets.Skip(std::exchange(m_frameRest, 0));  // of an answer that nobody wants any more

    const std::span<const uint8_t> arrived = m_sockets.GetReceiveBuffer().GetUnread();
    z48PByteCursor header(arrived);
    const auto length = header.Read<uint32_t>();
    const auto word = header.Read<uint32_t>();
    if (!header.Ok()) return Await(kFrameHeader, 0);
    // The length counts the word but not itself, so 4 is the least. After a wrong one nobody can
    // tell where the next frame begins, and the session has to go.
    if (length < sizeof word || length > kLargestFrame) {
        Z48_LOG(Error, "Offboard communication : a frame of %u bytes", length);
        LoseSession();
        return EProgress::Wait;
    }
    // The word 0x0707A8F0 gives sequence 7 and, from 0x07A8F0 = 502,000, code 2000. The size
    // includes the length field: a length of 44 is a frame of 48 bytes.
    const TReply reply{DecodeCode(word), static_cast<uint8_t>(word >> 24), length + uint32_t{sizeof length}};
    // A streamed answer can begin with 65 bytes, or with the whole frame if that is shorter. The
    // 17 behind the times are the longest case, an InitMap with an error: 1 + 4 + 4 + 4 + 4. Any
    // other answer has to be complete.
    const uint32_t needed = reply.IsStreamed() ? std::min(reply.size, kResponseHeader) : reply.size;
    if (arrived.size() < needed) return Await(needed, reply.code);

    // Cut at the end of the frame, so that a damaged answer can't read on into the next one.
    z48PByteCursor body(arrived.first(std::min<size_t>(arrived.size(), reply.size)));
    body.Skip(kFrameHeader);
    std::array<z48PTime, kDataTimes> times;
    const std::span<z48PTime> told = std::span(times).first(Describe(reply.code).times);
    for (z48PTime& time : told) time = z48PTime(body.Read<int64_t>());
    if (body.Ok()) Record(reply, arrived, told);

    step.SpendOnPiece(reply.IsStreamed() ? 0 : reply.size);
    const uint32_t session = m_session;
    // The size alone isn't enough: an answer about the session may happen to have 48 bytes too.
    if (reply.size == kClosingFrame && told.size() == kDataTimes) {
        CloseRequest(reply);
    } else if (!body.Ok() || !IsReadWithin([&] { return HandleReply(reply, body); })) {
        // An answer without sense costs just its own frame. It is skipped below like a good one,
        // and reading goes on unless its handler has ended the session.
        Z48_RAISE(excNotEnoughSpace, 0);
        Z48_LOG(Error, "Offboard communication : Invalid response %d. Error id %i", static_cast<int32_t>(reply.code),
                Describe(reply.code).errorId);
    }
    if (session != m_session) return EProgress::Wait;
    // If a response has begun, just its header is taken and the rest is left to ContinueResponse:
    // of an InitMap frame of 10,000 bytes, 61 are skipped and m_frameRest is 9,939. Otherwise the
    // whole frame is skipped, even when a part of it has yet to arrive.
    const size_t taken = m_response ? body.Position() : reply.size;
    m_frameRest = reply.size - static_cast<uint32_t>(taken);
    m_sockets.Skip(static_cast<uint32_t>(taken));
    return EProgress::Next;
}

// The server's times are those of its work, the last one that of the answer.
void COffboardComm::Record(const TReply& reply, std::span<const uint8_t> arrived, std::span<const z48PTime> told) {
    // With five times t0 to t4 the record holds now, t4, now, t2, t3, t0, t1; with three it holds
    // now, t2, now, t0, t1. There are never one or two, so the indices counted from the end stay
    // in range.
    const z48PTime now = z48PTime::GetCurrentTime();
    CCommandLogRecord::TFrame frame{.id = reply.code, .sequence = reply.sequence, .times = {now}};
    if (!told.empty()) {
        frame.times[1] = told.back();
        frame.times[2] = now;
        frame.times[3] = told[told.size() - 3];
        frame.times[4] = told[told.size() - 2];
    }
    if (told.size() == kDataTimes) std::copy_n(told.begin(), 2, frame.times.begin() + 5);
    frame.bytes = arrived.first(std::min<size_t>(arrived.size(), reply.size));
    // Of a streamed answer just the first 48 bytes are sure to be here.
    frame.checksumLength = reply.IsStreamed() ? kClosingFrame : reply.size;
    m_log.Notify(frame, m_owner.GetFrameRecorder());
}

void COffboardComm::CloseRequest(const TReply& reply) {
    const TPendingRequest* const pending = m_requests.Find(reply.sequence);
    if (!pending || !reply.Is(pending->kind)) return;  // it was cancelled
    // A copy, since Remove ends the entry that pending points to. The request is removed before
    // anybody is told, so that a new one sent from a callback meets a consistent table.
    TPendingRequest request = *pending;
    m_requests.Remove(reply.sequence);
    if (request.counts) request.counts->receivedBytes += reply.size;
    UpdateAwaited();
    if (request.kind == EKind::DrawData) {
        // The tiles that did not come are settled before the map view hears that it may ask again.
        m_owner.OnTilesEnded(request.mapId, request.tiles);
        TellFreePlaces();
    }
    if (request.kind == EKind::SatDrawData) m_owner.OnSquaresEnded(request.squares);
    // ContinueResponse takes a map off this list once it is stored. One that is still there at the
    // close has brought nothing usable, and counts as refused.
    if (request.kind == EKind::InitMap && std::erase(m_mapsAwaited, request.mapId)) {
        m_mapsRefused.push_back(request.mapId);
        m_owner.OnMapRefused(request.mapId);
    }
    if (request.kind == EKind::Route && request.requester) {
        Z48_LOG(Info, "End route computing on server side (route index %d)!", static_cast<int32_t>(request.request.id));
    }
    if (request.requester) request.requester->OnServerRequestEnded(request.request, EServerOutcome::Answered);
}

// --- Answers

bool COffboardComm::HandleReply(const TReply& reply, z48PByteCursor& body) {
    const size_t times = Describe(reply.code).times;
    if (times == kDataTimes) return HandleDataReply(reply, body);
    if (times == kSessionTimes) {
        // Not below zero, should the server answer more often than it was asked.
        m_sessionReplies = std::max(m_sessionReplies - 1, 0);
        UpdateAwaited();
    }
    switch (reply.code) {
        case 0:
            return Connect_Response(body);
        case 10:
            // The session ends whether the server agrees or not.
            LogRefusal(body, "Disconnect command failed because Error %d");
            LoseSession();
            return true;
        case 100:
            return MapsList_Response(body);
        case 102:
            return LogRefusal(body, "Map select command failed because Unknown map %d");
        case 110:
            if (body.Read<uint8_t>() != 0) {
                Z48_LOG(Error, "MapServers list command failed because %s", ReadRefusal(body).text.c_str());
            }
            return body.Ok();
        case 112:
            return LogRefusal(body, "MapServer select command failed because Unknown mapserver %d");
        case kGoodbye:
            LoseSession();
            return true;
        case kServerNews:
            return true;
        default:
            return false;
    }
}

bool COffboardComm::Connect_Response(z48PByteCursor& body) {
    constexpr uint8_t kAccepted = 10, kRefused = 0, kRefusedToo = 100;
    const auto status = body.Read<uint8_t>();
    // Accepted is not yet online: the list of maps is asked for first, and MapsList_Response sets
    // the state. Whatever fails here, an unknown status or a command that can't be sent included,
    // falls through to the closing of the session.
    if (body.Ok() && status == kAccepted) {
        body.Skip(2 * sizeof(uint32_t));
        const auto session = body.Read<uint64_t>();
        if (body.Ok()) m_sessionId = session;
        if (body.Ok() && MapsList_Command()) {
            WaitForNextAttempt();
            return true;
        }
    } else if (body.Ok() && (status == kRefused || status == kRefusedToo)) {
        const TRefusal refusal = ReadRefusal(body);
        Z48_LOG(Error, "Connection refused : %s ( %d )", refusal.text.c_str(), refusal.code);
    }
    CloseSession(false);
    m_owner.SetOnlineState(EOnlineState::Offline);
    return false;
}

// Maps that are open may close now, and commands of the host run to their end.
bool COffboardComm::MapsList_Response(z48PByteCursor& body) {
    if (body.Read<uint8_t>() != 0) {
        Z48_LOG(Error, "Maps list command failed because %s", ReadRefusal(body).text.c_str());
        // The refusal was readable, so this is no invalid answer, but the state doesn't become
        // Online.
        return true;
    }
    CInstalledMapsList* const maps = m_owner.GetMapsList();
    z48PBinMem list(std::span(body.Current(), body.Remaining()));
    const uint32_t session = m_session;
    if (!body.Ok() || !maps || !maps->Reload(false, &list)) return false;
    // Reload may have run a command that ended the session. Setting Online now would bring back a
    // state that is over.
    if (session != m_session || !IsConnected()) return true;
    m_hasMaps = true;
    m_owner.SetOnlineState(EOnlineState::Online);
    return true;
}

bool COffboardComm::HandleDataReply(const TReply& reply, z48PByteCursor& body) {
    const TPendingRequest* const pending = m_requests.Find(reply.sequence);
    // The sequence byte may by now belong to another request, so the kind must fit too. An answer
    // to a cancelled request ends here and its frame is skipped.
    if (!pending || !reply.Is(pending->kind)) return false;
    if (pending->counts) {
        ++pending->counts->replies;
        // For a streamed answer these are the 48 bytes read so far; ContinueResponse adds what it
        // takes later.
        pending->counts->receivedBytes += reply.IsStreamed() ? body.Position() : reply.size;
    }
    int32_t serverError = 0;
    const auto begin = [&] { return BeginResponse(*pending, reply, body, serverError); };
    // DeliverReply guards the requester's call by itself, because it must still end the request
    // when memory runs out. It gets the sequence and not the entry, which callbacks may change;
    // pending is not used after it.
    const bool isRead = reply.IsStreamed() ? IsReadWithin(begin) : DeliverReply(reply.sequence, body, serverError);
    if (!isRead) {
        Z48_LOG(Error, "%s_Response error %i, server error %i", Describe(reply.code).name,
                static_cast<int32_t>(body.Position()), serverError);
    }
    return isRead;
}

// To whoever has asked. What the server tells as an error ends the request.
bool COffboardComm::DeliverReply(uint8_t sequence, z48PByteCursor& body, int32_t& serverError) {
    // The caller has made sure that the sequence is pending. The copy outlives whatever the
    // requester does to the table from its callback.
    const TPendingRequest request = *m_requests.Find(sequence);
    const auto size = body.Read<uint32_t>();
    if (request.kind == EKind::CheckMapServer) return size != 0;
    // A size of zero stands for an error, whose number follows.
    if (size == 0) serverError = body.Read<int32_t>();
    const std::span<const uint8_t> answer = body.ReadBytes(size);
    if (!request.requester) return true;
    const bool isRefused = size == 0;
    const auto read = [&] { return request.requester->OnServerReply(request.request, answer); };
    // After success the request stays open, for more pieces or for the closing frame, which ends
    // it as Answered. A failure ends it at once, and CloseRequest then ignores the closing frame.
    // A size that reaches beyond the frame makes the body fail and counts as Unreadable.
    if (!isRefused && body.Ok() && IsReadWithin(read)) return true;
    if (request.kind == EKind::Tmc) m_resetsTraffic = true;
    m_requests.End(sequence, isRefused ? EServerOutcome::Refused : EServerOutcome::Unreadable);
    return false;
}

// --- Answers that are read while they arrive

bool COffboardComm::BeginResponse(const TPendingRequest& request, const TReply& reply, z48PByteCursor& body,
                                  int32_t& serverError) {
    uint32_t size = 0;
    // The check of the body comes first: the position then lies within the frame and the
    // subtraction can't wrap. Ask only after size has been set.
    const auto isWithinReply = [&] { return body.Ok() && size <= reply.size - body.Position(); };
    if (request.kind == EKind::InitMap) {
        const auto contents = body.Read<uint8_t>();
        body.Skip(sizeof(uint32_t));
        size = body.Read<uint32_t>();
        const auto unpackedSize = body.Read<uint32_t>();
        // Without an unpacked size there is no package. No response is made, the frame is skipped,
        // and the closing frame then reports the map as refused.
        if (unpackedSize == 0) serverError = body.Read<int32_t>();
        if (isWithinReply() && unpackedSize) {
            m_response = TOffbrdAsyncResponse_InitMap::Create(m_owner, request.mapId, size, unpackedSize, contents);
        }
    } else {
        const bool areTiles = request.kind == EKind::DrawData;
        // The announced size includes the fields behind it: 1 + 4 + 4 bytes for tiles, 1 + 4 for
        // squares. 1,009 announced for tiles leave 1,000 of data. Less than the header, such as
        // the zero of an error, must be turned away before the subtraction.
        const uint32_t headerSize = areTiles ? 9 : 5;
        const auto announced = body.Read<uint32_t>();
        if (announced == 0) serverError = body.Read<int32_t>();
        if (announced < headerSize) return false;
        size = announced - headerSize;
        body.Skip(sizeof(uint8_t));
        const auto largestPiece = body.Read<uint32_t>();
        const auto mapId = areTiles ? body.Read<uint32_t>() : 0;
        if (!isWithinReply()) return false;
        if (!areTiles && m_owner.CanStoreSquares()) {
            // The map may have closed since it was asked for. Without a place for the data no
            // response is made, and the frame is skipped.
            m_response.reset(new TOffbrdAsyncResponse_SatDrawData(m_owner, size));
        } else if (areTiles && Z48_LOG_UNLESS(m_owner.FindOpenMap(mapId),
                                              "Received tiles doesn't have a corresponsing opened map!")) {
            m_response =
                TOffbrdAsyncResponse_DrawData::Create(m_owner, mapId, size, largestPiece, request.onlyBuildings);
        }
    }
    m_responseKind = request.kind;
    // ContinueResponse looks the request up by this each time, as it may be cancelled while its
    // answer arrives.
    m_responseSequence = reply.sequence;
    return m_response != nullptr;
}

COffboardComm::EProgress COffboardComm::ContinueResponse(TOffbrdAsyncResponse::TStep& step) {
    const std::span<const uint8_t> arrived = m_sockets.GetReceiveBuffer().GetUnread();
    const std::shared_ptr<TOffbrdAsyncResponse> response = m_response;  // what it stores may end it
    // No more than the response still lacks, or it would read into the next frame.
    z48PByteCursor from(arrived.first(std::min<size_t>(arrived.size(), response->GetRemaining())));
    const uint32_t session = m_session;
    step.wanted = step.tiles = 0;
    const bool isSound = IsReadWithin([&] { return response->Execute(from, step); });
    if (session != m_session) return EProgress::Wait;

    const auto taken = static_cast<uint32_t>(from.Position());
    m_sockets.Skip(taken);
    m_frameRest -= taken;
    if (TPendingRequest* const request = m_requests.Find(m_responseSequence)) {
        if (request->counts) request->counts->receivedBytes += taken;
        // The count may have been set back by WatchStall in the meantime; the minimum keeps it
        // from wrapping below zero.
        request->tilesInFlight -= std::min(request->tilesInFlight, step.tiles);
        if (step.tiles) TellFreePlaces();
    }
    // DropTiles or DropSquares was called during Execute. ReadReply skips what m_frameRest still
    // counts.
    if (!m_response) return EProgress::Next;  // nobody wants the rest
    // With budget and chunks left it is bytes that are missing, and the buffer may have to grow
    // for the next piece. Otherwise the step is used up, and the buffer can stay as it is.
    if (isSound && response->GetRemaining() > 0) {
        return step.budget > 0 && step.chunks > 0 ? Await(step.wanted, static_cast<uint32_t>(m_responseKind))
                                                  : EProgress::Wait;
    }
    m_response.reset();
    if (!isSound) {
        Z48_RAISE(excNotEnoughSpace, 0);
        Z48_LOG(Error, "Offboard communication : Invalid response %d. Error id %i",
                static_cast<int32_t>(m_responseKind), 1);
    }
    if (isSound && m_responseKind == EKind::InitMap) {
        // Before the closing frame comes, or CloseRequest would report the stored map as refused.
        std::erase(m_mapsAwaited, response->GetMapId());
        m_owner.OnMapStored(response->GetMapId());
    }
    return EProgress::Next;
}

// Without a map id the tiles of any map are dropped. The unread rest of the frame is skipped by
// the next ReadReply.
void COffboardComm::DropTiles(std::optional<uint32_t> mapId) {
    if (!m_response || m_responseKind != EKind::DrawData) return;
    if (!mapId || m_response->GetMapId() == *mapId) m_response.reset();
}

void COffboardComm::DropSquares() {
    if (m_responseKind == EKind::SatDrawData) m_response.reset();
}

// --- How many tiles the map view may await

uint32_t COffboardComm::GetFreeTilePlaces() {
    const uint32_t window = m_meter.GetTileWindow(), inFlight = m_requests.GetTilesInFlight();
    // With a window of 40 and 25 tiles in flight, 15 are free. A window that has shrunk below the
    // tiles in flight gives 0, not a wrapped difference.
    if (inFlight < window) return window - inFlight;
    // Kept from the first time the view had to wait, so that asking again doesn't put off the
    // timeout.
    if (!m_stalledSince) m_stalledSince = z48PClock::Steady();
    return 0;
}

void COffboardComm::TellFreePlaces() {
    if (!m_stalledSince || m_requests.GetTilesInFlight() >= m_meter.GetTileWindow()) return;
    // Reset before the call: the view may ask for places from within it and have to wait again,
    // and that new start must not be erased.
    m_stalledSince.reset();
    m_owner.OnTilePlacesFree();
}

// A server that keeps its answers to itself holds nobody up for ever.
void COffboardComm::WatchStall() {
    // Counts from when the view began to wait. After 60 seconds the tiles in flight are written
    // off, which lets TellFreePlaces through if the window isn't zero.
    if (!m_stalledSince || z48PClock::Steady() - *m_stalledSince < kStallTimeout) return;
    m_requests.ForgetTilesInFlight();
    TellFreePlaces();
}
