/*
 * Queries a host over HTTP and reads a list of map servers out of the reply. Start resolves the
 * host to addresses; the socket's events then drive Connect and send the query, while Poll takes
 * in bytes through Receive and hands out the result. A failed connection, or a reply without
 * servers, leads through TryNext to the address at m_next. The outcome waits in m_state, so the
 * owner has to keep calling Poll, which resets the object once it has told the end.
 */
#include "Engine/Utils/Server/ServerIPResolver.h"

#include <algorithm>
#include <charconv>

#include "Platform/Core/Log.h"
#include "Platform/Core/TryStep.h"
#include "Platform/Time/Clock.h"

namespace {

constexpr size_t kLargestReply = 4096;
// Counted from the moment a connection stands, so each address gets it anew.
constexpr int64_t kPatience = 20 * z48PTime::kPerSecond;
constexpr std::string_view kLineEnd = "\r\n";

constexpr char ToLower(char letter) {
    return letter >= 'A' && letter <= 'Z' ? static_cast<char>(letter + ('a' - 'A')) : letter;
}

// Behind the key, in any case of its letters; nothing when it does not stand there.
std::optional<std::string_view> FindBehind(std::string_view text, std::string_view key) {
    const auto isSame = [](char a, char b) { return ToLower(a) == ToLower(b); };
    const auto found = std::search(text.begin(), text.end(), key.begin(), key.end(), isSame);
    if (found == text.end()) return std::nullopt;
    return text.substr(static_cast<size_t>(found - text.begin()) + key.size());
}

std::string_view UpTo(std::string_view text, std::string_view end) {
    // Without the end in it the whole text comes back, since find gives npos. FindBody and
    // FindChunk compare the sizes to learn that the end has not arrived.
    return text.substr(0, text.find(end));
}

std::optional<size_t> ReadNumber(std::string_view text, int base) {
    text.remove_prefix(std::min(text.find_first_not_of(' '), text.size()));
    size_t number = 0;
    // Reading stops at the first character that is no digit of the base, so "1A;x" gives 26 in
    // base 16. No digit at all, or a number too large for size_t, gives nothing.
    if (std::from_chars(text.data(), text.data() + text.size(), number, base).ec != std::errc()) return std::nullopt;
    return number;
}

z48PAString FromHex(std::string_view digits) {
    z48PAString text;
    // Two digits make a byte: "4F4B" gives 0x4F and 0x4B, thus "OK". A single digit left at the
    // end is dropped.
    for (; digits.size() >= 2; digits.remove_prefix(2)) {
        const auto byte = ReadNumber(digits.substr(0, 2), 16);
        if (!byte) break;
        const char letter = static_cast<char>(*byte);
        text.Append(z48PATextRef(&letter, 1));
    }
    return text;
}

}  // namespace

TServerIPResolver::TAnswer TServerIPResolver::Parse(std::string_view body) {
    TAnswer answer;
    while (!body.empty()) {
        const std::string_view line = UpTo(body, "\n");
        body.remove_prefix(std::min(line.size() + 1, body.size()));
        const std::string_view text = UpTo(line, "\r");
        if (const auto misc = FindBehind(text, "misc ")) {
            if (const auto message = FindBehind(*misc, "msg=0x")) answer.error = FromHex(UpTo(*message, " "));
            if (const auto country = FindBehind(*misc, "country=")) {
                answer.country = z48PATextRef(country->data(), std::min<size_t>(country->size(), 3));
            }
        } else if (const auto server = FindBehind(text, "server="); server && server->find(' ') != text.npos) {
            // The condition above asks for a space behind the host, so a line that ends with the
            // host adds no server.
            const std::string_view host = UpTo(*server, " ");
            answer.servers.emplace_back(z48PATextRef(host.data(), host.size()));
        }
    }
    return answer;
}

void TServerIPResolver::Start(z48PWTextRef host, const z48PAString& query) {
    Cancel();
    m_query = query;
    // Set before the call, so that a failure told from within it is not overwritten.
    m_state = EState::Asking;
    bool isAsked = false;
    z48PTryStep([&] { isAsked = m_socket.ResolveToList(host, m_addresses); });
    if (!isAsked) m_state = EState::Failed;
}

void TServerIPResolver::Cancel() {
    m_socket.Close();
    m_addresses.clear();
    m_next = 0;
    m_state = EState::Idle;
}

TServerIPResolver::EState TServerIPResolver::Poll(TAnswer& answer) {
    if (m_state == EState::Asking && m_socket.IsConnected()) Receive();
    // Kept before Cancel, which makes the state Idle for the next call.
    const EState state = m_state;
    if (state == EState::Answered) answer = std::move(m_answer);
    if (state == EState::Answered || state == EState::Failed) Cancel();
    return state;
}

void TServerIPResolver::ConnectionEvent(int32_t operation, z48PStreamSocket&, bool success) {
    if (operation == z48PStreamSocket::Resolving) {
        if (Z48_LOG_UNLESS(success && !m_addresses.empty(), "OPR name cannot be resolved in IPs")) return Connect();
        m_state = EState::Failed;
        return;
    }
    if (!success) {
        Z48_LOGW(Error, u"Fail to query OPR at: %s", m_addresses[m_next - 1]);
        return TryNext();
    }
    m_reply.clear();
    m_isLost = false;
    m_askedAt = z48PClock::Steady();
    m_socket.Send(m_query.c_str(), static_cast<uint32_t>(m_query.GetLength()), false);
}

void TServerIPResolver::DataTransferEvent(int32_t, uint32_t, z48PStreamSocket&, bool success) {
    // Only noted here. Receive still parses what came before the loss, and moves on only when that
    // is not complete.
    m_isLost = m_isLost || !success;
}

void TServerIPResolver::TryNext() {
    m_socket.Close();
    Connect();
}

void TServerIPResolver::Connect() {
    if (m_next >= m_addresses.size()) {
        m_state = EState::Failed;
        return;
    }
    const z48PWString& address = m_addresses[m_next++];
    Z48_LOGW(Info, u"Query OPR at : %s", address);
    bool isUnderWay = false;
    z48PTryStep([&] { isUnderWay = m_socket.Create(0) && m_socket.Connect(address, m_port); });
    if (!isUnderWay) m_state = EState::Failed;
}

void TServerIPResolver::Receive() {
    size_t size = m_reply.size();
    // The buffer grows to its full size, is filled behind what it holds and cut back: with 1000
    // bytes held, 3096 places are offered. A negative result counts as no bytes.
    m_reply.resize(kLargestReply);
    const int32_t received =
        m_socket.Receive(m_reply.data() + size, static_cast<uint32_t>(kLargestReply - size), false);
    size += static_cast<size_t>(std::max(received, 0));
    m_reply.resize(size);

    const auto body = FindBody({m_reply.data(), size});
    // Waiting goes on only while the connection holds, the buffer has room and the patience lasts.
    // Otherwise an empty answer goes the way of one without servers, to the next address.
    const bool mayComplete = !m_isLost && size < kLargestReply && z48PClock::Steady() - m_askedAt < kPatience;
    if (!body && mayComplete) return;
    m_answer = body ? Parse(*body) : TAnswer();
    if (!m_answer.error.IsEmpty()) Z48_LOG(Error, "Host resolver error: %s", m_answer.error.c_str());
    if (!m_answer.servers.empty()) {
        m_state = EState::Answered;
        return;
    }
    Z48_LOG(Error, "Error in host resolver response");
    TryNext();
}

std::optional<std::string_view> TServerIPResolver::FindBody(std::string_view reply) {
    constexpr std::string_view kHeaderEnd = "\r\n\r\n";
    const std::string_view header = UpTo(reply, kHeaderEnd);
    if (header.size() == reply.size()) return std::nullopt;
    const std::string_view body = reply.substr(header.size() + kHeaderEnd.size());
    if (const auto length = FindBehind(header, "Content-Length:")) {
        const auto size = ReadNumber(UpTo(*length, kLineEnd), 10);
        // Bytes beyond the told length are cut off. A length that cannot be read leaves the reply
        // incomplete until Receive gives up.
        return size && body.size() >= *size ? std::optional(body.substr(0, *size)) : std::nullopt;
    }
    return FindBehind(header, "Transfer-Encoding: chunked") ? FindChunk(body) : std::nullopt;
}

// All servers stand in the first one.
std::optional<std::string_view> TServerIPResolver::FindChunk(std::string_view body) {
    const std::string_view sizeLine = UpTo(body, kLineEnd);
    const auto size = ReadNumber(sizeLine, 16);
    // Before its line end has come the size may be cut short, "1A" to "1" for example, so it is
    // not used yet.
    if (!size || sizeLine.size() == body.size()) return std::nullopt;
    const std::string_view chunk = body.substr(sizeLine.size() + kLineEnd.size());
    return chunk.size() >= *size ? std::optional(chunk.substr(0, *size)) : std::nullopt;
}
