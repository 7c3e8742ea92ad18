/*
 * Wraps IPv4 sockets and turns hosts into addresses. A host text is first tried as a dotted
 * address and otherwise goes to the system's resolver through CLookUp. Sockets hold a descriptor
 * and whether they own it; those made or accepted here are non-blocking, and a blocking transfer
 * is built from attempts with a wait in poll between them. Send and Receive share Transfer, which
 * takes the differences between the directions from a TTransfer and tells the observer before it
 * returns. System errors travel in errno, so it has to be read before another call changes it.
 */
#include "Platform/Sockets/XSock.h"

#include <arpa/inet.h>
#include <poll.h>
#include <sys/ioctl.h>
#include <sys/socket.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>

#include "Platform/Core/Assert.h"
#include "Platform/Core/Exception.h"
#include "Platform/Core/Numbers.h"
#include "Platform/Sockets/LookUp.h"
#include "Platform/Text/SString.h"

namespace {

constexpr uint32_t kLongestHost = 512;

using THostText = z48PAText<kLongestHost>;

sockaddr_in MakeAddress(in_addr_t address) {
    sockaddr_in result{};
    result.sin_family = AF_INET;
    result.sin_addr.s_addr = address;
    return result;
}

// Empty for a text that is no address, with no error recorded, because FindAddresses then takes
// the text for a name. inet_aton also accepts forms with fewer than four parts.
std::optional<sockaddr_in> ParseDotted(z48PWTextRef text) {
    THostText dotted;
    in_addr address{};
    if (!dotted.AssignW(text) || !inet_aton(dotted.c_str(), &address)) return std::nullopt;
    return MakeAddress(address.s_addr);
}

const sockaddr* Generic(const sockaddr_in& address) {
    return reinterpret_cast<const sockaddr*>(&address);
}

// The result of a system call that sets up a socket, with its failure recorded.
bool Check(int result, uint32_t line) {
    if (result < 0) z48PRaise(z48PException::excSocketInit, errno, line, Z48_SOURCE);
    return result >= 0;
}

// A time-out in microseconds as poll takes it; 0 waits without limit.
int32_t ToPollTimeout(uint32_t timeout) {
    // Rounded up, so that 1 microsecond waits 1 millisecond and not 0, and 1500 become 2. The sum
    // is made in 64 bits because adding 999 could overflow 32.
    return timeout ? static_cast<int32_t>((uint64_t{timeout} + 999) / 1000) : -1;
}

int SystemOption(z48PStreamSocket::EOption kind) {
    switch (kind) {
        case z48PStreamSocket::EOption::SendBuffer:
            return SO_SNDBUF;
        case z48PStreamSocket::EOption::ReceiveBuffer:
            return SO_RCVBUF;
        case z48PStreamSocket::EOption::ReuseAddress:
            return SO_REUSEADDR;
        default:
            return SO_BROADCAST;
    }
}

int32_t QueryOption(int descriptor, int option) {
    int value = 0;
    socklen_t size = sizeof value;
    return Check(getsockopt(descriptor, SOL_SOCKET, option, &value, &size), __LINE__) ? value : 0;
}

}  // namespace

bool WaitForDescriptor(int descriptor, short events, int32_t timeoutMs) {
    pollfd entry{descriptor, events, 0};
    int ready = 0;
    do {
        ready = poll(&entry, 1, timeoutMs);
    } while (ready < 0 && errno == EINTR);
    // poll leaves errno alone when the time runs out, but ConnectTo and TransferAll read it after
    // a failed wait.
    if (ready == 0) errno = ETIMEDOUT;
    // Also true when poll reports an error or a hang-up; the caller's next system call brings that
    // to light.
    return ready > 0;
}

std::optional<sockaddr_in> ParseAddress(z48PWTextRef text, bool broadcast) {
    // Both constants are the same in either byte order, so they need no htonl.
    if (text.IsNull()) return MakeAddress(broadcast ? INADDR_BROADCAST : INADDR_ANY);
    const std::optional<sockaddr_in> address = ParseDotted(text);
    if (!address) Z48_RAISE(excInvalidValue, 0);
    return address;
}

bool ResolveAllHosts(z48PWTextRef host, z48std::vector<sockaddr_in>& addresses, const TIsWanted& isWanted) {
    addresses.clear();
    THostText name;
    if (host.IsNull()) {
        char own[kLongestHost] = {};
        // One byte less than the zeroed array, so a name that is cut off still ends in a zero.
        if (!Check(gethostname(own, sizeof own - 1), __LINE__)) return false;
        name.Assign(own);
    } else if (!name.AssignW(host)) {
        Z48_RAISE(excInvalidValue, 0);
        return false;
    }

    const std::shared_ptr<CLookUp> lookUp = CLookUp::Start(name.c_str());
    // An answer that is no longer wanted is no error, so none is recorded. Error and addresses may
    // be read only after a wait that gave true.
    if (!lookUp->Wait(isWanted)) return false;
    if (const int error = lookUp->GetError()) {
        Z48_RAISE(excSocketInit, error);
        return false;
    }
    const std::vector<sockaddr_in>& found = lookUp->GetAddresses();
    // The two vectors differ in type, so the elements are copied. Without memory the vector stays
    // as empty as it was cleared above, and the check below covers that as well.
    if (z48std::TryResize(addresses, found.size())) std::copy(found.begin(), found.end(), addresses.begin());
    if (addresses.empty()) Z48_RAISE(excInvalidRequest, 0);
    return !addresses.empty();
}

std::optional<sockaddr_in> ResolveHost(z48PWTextRef host) {
    z48std::vector<sockaddr_in> addresses;
    if (!ResolveAllHosts(host, addresses)) return std::nullopt;
    return addresses.front();
}

bool AddressToText(const sockaddr_in& address, z48PWStringBase& text) {
    char dotted[INET_ADDRSTRLEN];
    if (inet_ntop(AF_INET, &address.sin_addr, dotted, sizeof dotted) && text.AssignA(dotted)) return true;
    Z48_RAISE(excInvalidValue, errno);
    return false;
}

bool ResolveToText(z48PWTextRef host, z48PWStringBase& text) {
    const std::optional<sockaddr_in> address = ResolveHost(host);
    return address && AddressToText(*address, text);
}

bool FindAddresses(z48PWTextRef host, uint16_t port, z48std::vector<sockaddr_in>& addresses,
                   const TIsWanted& isWanted) {
    // A dotted address needs neither resolver nor thread. A null host goes on to ResolveAllHosts,
    // which looks up this device's own name.
    const std::optional<sockaddr_in> dotted = host.IsNull() ? std::nullopt : ParseDotted(host);
    if (dotted ? !z48std::TryResize(addresses, 1) : !ResolveAllHosts(host, addresses, isWanted)) return false;
    if (dotted) addresses.front() = *dotted;
    for (sockaddr_in& address : addresses) address.sin_port = htons(port);
    return true;
}

namespace {

// Here a null host is the wildcard or the broadcast address, unlike in FindAddresses, where it is
// this device. Other hosts may need a look-up, and the caller waits for it.
std::optional<sockaddr_in> FindAddress(z48PWTextRef host, uint16_t port, bool broadcast) {
    if (host.IsNull()) {
        std::optional<sockaddr_in> address = ParseAddress(host, broadcast);
        address->sin_port = htons(port);
        return address;
    }
    z48std::vector<sockaddr_in> addresses;
    if (FindAddresses(host, port, addresses)) return addresses.front();
    Z48_RAISE(excInvalidValue, 0);
    return std::nullopt;
}

}  // namespace

void z48PSocket::Close() {
    if (m_owned) close(m_descriptor);
    Release();
}

void z48PSocket::Release() {
    m_descriptor = -1;
    m_owned = false;
}

void z48PSocket::Adopt(int descriptor, bool owned) {
    // Named with its class so that an overriding Close does not run: that would also reset the
    // connected state and cancel a connector.
    z48PSocket::Close();
    m_descriptor = descriptor;
    m_owned = owned;
}

bool z48PSocket::CheckDescriptor() const {
    return Z48_ASSERT_AS(HasDescriptor(), "sock != 0");
}

bool z48PSocket::CreateOfType(int type, uint16_t port) {
    Close();
    // Non-blocking from the start, so that blocking transfers can wait in poll, where a time-out
    // applies.
    const int descriptor = socket(AF_INET, type | SOCK_NONBLOCK | SOCK_CLOEXEC, 0);
    if (!Check(descriptor, __LINE__)) return false;
    Adopt(descriptor, true);
    return SetupLocal(port);
}

bool z48PSocket::SetupLocal(uint16_t port) {
    const int on = 1;
    // Has to be set before Bind to have an effect on it. A failure is recorded but does not stop
    // the set-up. With port 0 the socket stays unbound.
    Check(setsockopt(m_descriptor, SOL_SOCKET, SO_REUSEADDR, &on, sizeof on), __LINE__);
    if (port == 0 || Bind(kLoopback, port)) return true;
    Close();
    return false;
}

bool z48PSocket::Bind(z48PWTextRef host, uint16_t port) {
    if (!CheckDescriptor()) return false;
    const std::optional<sockaddr_in> address = FindAddress(host, port, false);
    return address && Check(bind(m_descriptor, Generic(*address), sizeof *address), __LINE__);
}

int32_t z48PUDPSocket::SendTo(z48PWTextRef host, uint16_t port, const void* buffer, uint32_t length) {
    if (!CheckDescriptor()) return 0;
    const std::optional<sockaddr_in> address = FindAddress(host, port, true);
    if (!address) return 0;
    const int on = 1;
    // Without this option the system refuses to send to the broadcast address.
    if (host.IsNull()) Check(setsockopt(GetDescriptor(), SOL_SOCKET, SO_BROADCAST, &on, sizeof on), __LINE__);
    const ssize_t sent = sendto(GetDescriptor(), buffer, length, MSG_NOSIGNAL, Generic(*address), sizeof *address);
    if (sent < 0) Z48_RAISE(excSocketSend, errno);
    return sent < 0 ? 0 : static_cast<int32_t>(sent);
}

// One direction of a transfer.
struct z48PStreamSocket::TTransfer {
    PAsyncOps operation;
    z48PException::PTypes error;
    short ready;  // what poll has to report before the next attempt
    ssize_t (*move)(int descriptor, void* buffer, size_t length);

    static const TTransfer kSend;
    static const TTransfer kReceive;

    void Raise(int32_t systemError) const { z48PRaise(error, systemError, __LINE__, Z48_SOURCE); }
    // As the system call, but it is not interrupted, and a peer that has closed the connection is a failure without
    // a system error.
    ssize_t Move(int descriptor, void* buffer, size_t length) const {
        ssize_t moved = 0;
        do {
            // When the peer has closed, recv answers 0 and leaves errno alone, so a failure with
            // errno 0 means just that.
            errno = 0;
            moved = move(descriptor, buffer, length);
        } while (moved < 0 && errno == EINTR);
        return moved > 0 ? moved : -1;
    }
    static bool MustWait() { return errno == EAGAIN || errno == ENOBUFS; }
};

// MSG_NOSIGNAL makes a send on a broken connection fail with EPIPE; without it SIGPIPE would by
// default end the process.
const z48PStreamSocket::TTransfer z48PStreamSocket::TTransfer::kSend = {
    Sending, z48PException::excSocketSend, POLLOUT,
    [](int descriptor, void* buffer, size_t length) { return send(descriptor, buffer, length, MSG_NOSIGNAL); }};

const z48PStreamSocket::TTransfer z48PStreamSocket::TTransfer::kReceive = {
    Receiving, z48PException::excSocketReceive, POLLIN,
    [](int descriptor, void* buffer, size_t length) { return recv(descriptor, buffer, length, 0); }};

int32_t z48PStreamSocket::Send(const void* buffer, uint32_t length, bool blocking) {
    return Transfer(TTransfer::kSend, const_cast<void*>(buffer), length, blocking);
}

int32_t z48PStreamSocket::Receive(void* buffer, uint32_t length, bool blocking) {
    return Transfer(TTransfer::kReceive, buffer, length, blocking);
}

// A blocking call answers the bytes moved, fewer than the length after a failure. Otherwise 0
// means that nothing can move now, and -1 that the transfer failed or there is no descriptor.
int32_t z48PStreamSocket::Transfer(const TTransfer& kind, void* buffer, uint32_t length, bool blocking) {
    if (!CheckDescriptor()) return blocking ? 0 : -1;
    int32_t moved = 0;
    bool success = true;
    if (blocking) {
        moved = TransferAll(kind, static_cast<uint8_t*>(buffer), length);
        success = static_cast<uint32_t>(moved) == length;
    } else if (length > 0) {
        // Not reached for 0 bytes: the system call would answer 0, which Move takes for a closed
        // connection.
        moved = static_cast<int32_t>(kind.Move(GetDescriptor(), buffer, length));
        if (moved < 0 && TTransfer::MustWait()) moved = 0;
        success = moved >= 0;
        if (!success) kind.Raise(errno);
    }
    NotifyDataTransfer(kind.operation, z48Saturate<uint32_t>(moved), success);
    return moved;
}

int32_t z48PStreamSocket::TransferAll(const TTransfer& kind, uint8_t* buffer, uint32_t length) {
    uint32_t done = 0;
    while (done < length) {
        // Each pass moves what the system takes: of 1000 bytes perhaps 600, then EAGAIN, a wait,
        // and the other 400. The time-out holds for each wait, not for the whole transfer.
        const ssize_t moved = kind.Move(GetDescriptor(), buffer + done, length - done);
        if (moved > 0) {
            done += static_cast<uint32_t>(moved);
        } else if (!TTransfer::MustWait() ||
                   !WaitForDescriptor(GetDescriptor(), kind.ready, z48Saturate<int32_t>(m_timeout))) {
            // errno comes from Move or from the wait, where it is ETIMEDOUT when the time ran out.
            // The bytes moved before still count in the answer.
            kind.Raise(errno);
            break;
        }
    }
    return static_cast<int32_t>(done);
}

int32_t z48PStreamSocket::ReceiveRaw(void* buffer, uint32_t length) {
    if (!CheckDescriptor()) return 0;
    const ssize_t received = recv(GetDescriptor(), buffer, length, 0);
    // An error and a closed connection both give 0, and neither is recorded or told to the
    // observer.
    return received < 0 ? 0 : static_cast<int32_t>(received);
}

void z48PStreamSocket::Close() {
    z48PSocket::Close();
    m_connected = false;
}

void z48PStreamSocket::Detach() {
    Release();
    m_connected = false;
}

bool z48PStreamSocket::Listen(int32_t backlog) {
    if (!CheckDescriptor() || !Check(listen(GetDescriptor(), backlog), __LINE__)) return false;
    m_connected = true;
    return true;
}

bool z48PStreamSocket::Accept(z48PStreamSocket& target) {
    if (!CheckDescriptor()) return false;
    target.Close();
    // The flags are given here because on Linux an accepted socket does not inherit them from the
    // listening one.
    const int descriptor = accept4(GetDescriptor(), nullptr, nullptr, SOCK_NONBLOCK | SOCK_CLOEXEC);
    const bool accepted = descriptor >= 0;
    if (accepted) {
        target.Adopt(descriptor, true);
        target.m_connected = true;
    } else if (errno != EAGAIN) {
        // EAGAIN only means that nobody is waiting: the observer hears of a failure, but no error
        // is recorded.
        Z48_RAISE(excSocketInit, errno);
    }
    NotifyConnection(Accepting, accepted);
    return accepted;
}

bool z48PStreamSocket::Attach(z48PStreamSocket& source, bool takeOwnership) {
    Close();
    const int descriptor = source.GetDescriptor();
    const bool connected = source.m_connected;
    // Detach clears the source's connected state, which is why it was read before. Without
    // ownership both sockets use one descriptor, and closing this one leaves it open.
    if (takeOwnership) source.Detach();
    Adopt(descriptor, takeOwnership);
    m_connected = connected;
    if (SetNonBlocking()) return true;
    Close();
    return false;
}

bool z48PStreamSocket::SetBlocking(bool blocking) {
    int nonBlocking = blocking ? 0 : 1;
    return CheckDescriptor() && Check(ioctl(GetDescriptor(), FIONBIO, &nonBlocking), __LINE__);
}

bool z48PStreamSocket::WaitReadable(uint32_t timeout) {
    return CheckDescriptor() && WaitForDescriptor(GetDescriptor(), POLLIN, ToPollTimeout(timeout));
}

bool z48PStreamSocket::WaitWritable(uint32_t timeout) {
    return CheckDescriptor() && WaitForDescriptor(GetDescriptor(), POLLOUT, ToPollTimeout(timeout));
}

int32_t z48PStreamSocket::GetAvailable() {
    int available = 0;
    return CheckDescriptor() && Check(ioctl(GetDescriptor(), FIONREAD, &available), __LINE__) ? available : -1;
}

int32_t z48PStreamSocket::GetPeerName(z48PWStringBase& text) {
    return GetName(getpeername, text);
}

int32_t z48PStreamSocket::GetSockName(z48PWStringBase& text) {
    return GetName(getsockname, text);
}

int32_t z48PStreamSocket::GetName(int (*query)(int, sockaddr*, socklen_t*), z48PWStringBase& text) {
    sockaddr_in address{};
    socklen_t size = sizeof address;
    if (!CheckDescriptor() || !Check(query(GetDescriptor(), reinterpret_cast<sockaddr*>(&address), &size), __LINE__) ||
        !AddressToText(address, text)) {
        return -1;
    }
    return ntohs(address.sin_port);
}

bool z48PStreamSocket::SetOption(EOption kind, int32_t value) {
    return CheckDescriptor() &&
           Check(setsockopt(GetDescriptor(), SOL_SOCKET, SystemOption(kind), &value, sizeof value), __LINE__);
}

int32_t z48PStreamSocket::GetSocketOption(EOption kind) {
    return CheckDescriptor() ? QueryOption(GetDescriptor(), SystemOption(kind)) : 0;
}

int32_t z48PStreamSocket::GetSocketError() {
    // Reading SO_ERROR also clears it, so a second call gives 0 unless a new error has come.
    return CheckDescriptor() ? QueryOption(GetDescriptor(), SO_ERROR) : 0;
}

void z48PStreamSocket::NotifyConnection(int32_t operation, bool success) {
    // Set before the observer hears, so that it finds the new state. In synchronous mode
    // ConnectNow has already set it.
    if (m_asynchronous && operation == Connecting) m_connected = success;
    // Comes last, because the observer may delete the socket.
    if (m_observer) m_observer->ConnectionEvent(operation, *this, success);
}

void z48PStreamSocket::NotifyDataTransfer(int32_t operation, uint32_t count, bool success) {
    if (m_observer) m_observer->DataTransferEvent(operation, count, *this, success);
}
