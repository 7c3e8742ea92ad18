#include "WebLBS/WLBSResponder.h"

#include <algorithm>
#include <optional>
#include <utility>

#include "Platform/Text/NumberText.h"
#include "Platform/Time/Clock.h"
#include "WebLBS/HttpRequestParser.h"

namespace {

constexpr uint32_t kBufferSize = 2048;
constexpr uint32_t kIdleMs = 10'000;
constexpr uint32_t kWatchEveryMs = 10'000;
constexpr size_t kLargestRequest = 64 * 1024;

// The bytes that its headers announce behind them, or none for a request whose headers have not ended.
std::optional<size_t> FindLength(std::string_view request) {
    constexpr std::string_view kEnd = "\r\n\r\n", kLength = "\r\ncontent-length:";
    const size_t end = request.find(kEnd);
    if (end == request.npos) return std::nullopt;
    z48PAString headers(z48PATextRef(request.substr(0, end)));
    headers.MakeLower();
    const size_t length = headers.View().find(kLength);
    const int64_t body = length == request.npos ? 0 : z48ParseInteger(headers.View().substr(length + kLength.size()));
    return end + kEnd.size() + static_cast<size_t>(std::clamp<int64_t>(body, 0, kLargestRequest));
}

}  // namespace

CWLBSResponder::CWLBSResponder(IWLBSRequestListener& listener)
    : m_listener(listener), m_connection(*this, kBufferSize, kBufferSize, kIdleMs) {
    m_notifyTimer.AddObserver(this);
}

bool CWLBSResponder::Start() {
    if (m_connection.GetState() == EState::Connected) m_connection.Close();
    if (!m_connection.Open(nullptr, m_port)) return false;
    m_watchdog.Start();
    return true;
}

void CWLBSResponder::CWatchdog::Start() {
    m_timer.StartRepeating(kWatchEveryMs);
}

void CWLBSResponder::CWatchdog::TimerEvent() {
    if (m_owner.m_connection.GetState() == EState::Closed) m_owner.Start();
}

void CWLBSResponder::OnStateChanged(EState) {
    m_request.Clear();
    m_lastRequest = z48PClock::Steady();
}

// Headers end with an empty line, and may announce a body behind it. A request of one line without an end is complete
// with a piece that leaves room in the buffer.
uint32_t CWLBSResponder::OnData(std::span<const uint8_t> bytes) {
    m_request.Append({reinterpret_cast<const char*>(bytes.data()), bytes.size()});
    const auto length = static_cast<size_t>(m_request.GetLength());
    const std::optional<size_t> announced = FindLength(m_request);
    const bool hasHeaders = m_request.FindChar('\r') >= 0;
    const bool isLastPiece = !hasHeaders && bytes.size() < m_connection.GetReceiveSize();
    const bool isComplete = announced ? length >= *announced : isLastPiece;
    if (isComplete || length > kLargestRequest) Answer();
    // Nor must one that says next to nothing.
    if (z48PClock::Steady() - m_lastRequest > kIdleMs * z48PTime::kPerMillisecond) m_connection.Reset();
    return static_cast<uint32_t>(bytes.size());
}

void CWLBSResponder::Answer() {
    TakeParameters();
    m_request.Clear();
    m_connection.Write("HTTP/1.1 204 No Content\r\n\r\n");
}

void CWLBSResponder::TakeParameters() {
    z48Api::WebLBS::HttpRequestParser parser;
    if (!parser.ParseRequest(m_request)) return;
    m_lastRequest = z48PClock::Steady();
    for (int32_t i = 0; i < parser.GetParameterCount(); ++i) {
        m_parameters.push_back({z48PWString(z48PATextRef(parser.GetParameterName(i))),
                                z48PWString(z48PATextRef(parser.GetParameterValue(i)))});
    }
    // Not from within the connection, and once the answer waits to be sent.
    m_notifyTimer.StartOnce(1);
}

void CWLBSResponder::TimerEvent() {
    const TWLBSParameters parameters = std::exchange(m_parameters, {});
    m_listener.OnServerRequest(parameters);
}
