/*
 * Runs a small scripted HTTP server on the loopback address, with or without TLS. One thread
 * accepts connections and starts a worker for each; a worker reads a request, records it, finds
 * the answer by path and writes it, until either side ends the connection. The answers, the
 * recorded requests, the sockets and the workers are shared between threads under m_lock.
 * Destruction first stops the accepting, then wakes the workers by shutting down their sockets,
 * and joins them.
 */
#include "tests/support/HttpPeer.h"

#include <arpa/inet.h>
#include <gtest/gtest.h>
#include <netinet/in.h>
#include <netinet/tcp.h>
#include <openssl/pem.h>
#include <openssl/ssl.h>
#include <openssl/x509v3.h>
#include <signal.h>
#include <sys/socket.h>
#include <unistd.h>

#include <algorithm>
#include <memory>
#include <optional>

namespace {

struct Free {
    void operator()(EVP_PKEY* key) const { EVP_PKEY_free(key); }
    void operator()(X509* certificate) const { X509_free(certificate); }
    void operator()(X509_EXTENSION* extension) const { X509_EXTENSION_free(extension); }
    void operator()(BIO* bio) const { BIO_free(bio); }
    void operator()(SSL* session) const { SSL_free(session); }
};
template <class T>
using Owned = std::unique_ptr<T, Free>;

// A context with a key and a self-signed certificate for 127.0.0.1; answers the certificate as text.
std::string MakeTlsContext(ssl_ctx_st*& context) {
    Owned<EVP_PKEY> key(EVP_EC_gen("P-256"));
    Owned<X509> certificate(X509_new());
    X509_set_version(certificate.get(), X509_VERSION_3);
    ASN1_INTEGER_set(X509_get_serialNumber(certificate.get()), 1);
    // Valid from an hour ago until a day ahead, so a small difference between clocks does no harm.
    X509_gmtime_adj(X509_getm_notBefore(certificate.get()), -3600);
    X509_gmtime_adj(X509_getm_notAfter(certificate.get()), 24 * 3600);
    X509_set_pubkey(certificate.get(), key.get());
    X509_NAME* name = X509_get_subject_name(certificate.get());
    X509_NAME_add_entry_by_txt(name, "CN", MBSTRING_ASC, reinterpret_cast<const unsigned char*>("peer"), -1, -1, 0);
    // Issuer and subject are the same name, which makes the certificate its own root: a client
    // trusts it by having it in its bundle.
    X509_set_issuer_name(certificate.get(), name);
    // Clients that connect to an IP address compare it with this extension, not with the common
    // name.
    Owned<X509_EXTENSION> address(X509V3_EXT_conf_nid(nullptr, nullptr, NID_subject_alt_name, "IP:127.0.0.1"));
    X509_add_ext(certificate.get(), address.get(), -1);
    // Signing comes last because the signature covers everything set above.
    X509_sign(certificate.get(), key.get(), EVP_sha256());

    context = SSL_CTX_new(TLS_server_method());
    // The context takes its own references to the certificate and the key, so both can be released
    // at the end of this function.
    SSL_CTX_use_certificate(context, certificate.get());
    EXPECT_EQ(SSL_CTX_use_PrivateKey(context, key.get()), 1);

    Owned<BIO> text(BIO_new(BIO_s_mem()));
    PEM_write_bio_X509(text.get(), certificate.get());
    char* data = nullptr;
    // The data still belongs to the BIO; the returned string copies it before the BIO is freed.
    const long size = BIO_get_mem_data(text.get(), &data);
    return {data, static_cast<size_t>(size)};
}

std::string Lower(std::string text) {
    std::transform(text.begin(), text.end(), text.begin(), [](unsigned char c) { return std::tolower(c); });
    return text;
}

// A client that goes away must not end the process.
void BlockPipeSignal() {
    // SSL_write offers no flag against SIGPIPE. With the signal blocked on this thread, a write to
    // a closed connection returns an error, which Write reports as false.
    sigset_t set;
    sigemptyset(&set);
    sigaddset(&set, SIGPIPE);
    pthread_sigmask(SIG_BLOCK, &set, nullptr);
}

}  // namespace

// One socket, with or without TLS around it.
class HttpPeer::Connection {
public:
    Connection(int socket, ssl_ctx_st* tls) : m_socket(socket) {
        if (!tls) return;
        m_session.reset(SSL_new(tls));
        SSL_set_fd(m_session.get(), socket);
        // A failed handshake, for instance when the client rejects the certificate, leaves the
        // connection closed, and Serve reads nothing from it.
        m_open = SSL_accept(m_session.get()) == 1;
    }

    bool IsOpen() const { return m_open; }

    // Up to and including the mark, or none when the client has gone.
    std::optional<std::string> ReadUntil(const std::string& mark) {
        size_t end;
        // A read may bring more than the mark. What lies behind it stays in m_received for the
        // body or the next request.
        while ((end = m_received.find(mark)) == std::string::npos) {
            if (!Receive()) return std::nullopt;
        }
        return Take(end + mark.size());
    }
    std::optional<std::string> ReadBytes(size_t count) {
        while (m_received.size() < count) {
            if (!Receive()) return std::nullopt;
        }
        return Take(count);
    }
    void WaitForEnd() {
        while (Receive()) m_received.clear();
    }

    bool Write(std::string_view bytes) {
        while (!bytes.empty()) {
            // Either call may take only part of the bytes, so the loop goes on with the rest.
            const ssize_t sent = m_session ? SSL_write(m_session.get(), bytes.data(), static_cast<int>(bytes.size()))
                                           : send(m_socket, bytes.data(), bytes.size(), 0);
            if (sent <= 0) return false;
            bytes.remove_prefix(static_cast<size_t>(sent));
        }
        return true;
    }

private:
    bool Receive() {
        char buffer[65536];
        const ssize_t count =
            m_session ? SSL_read(m_session.get(), buffer, sizeof buffer) : recv(m_socket, buffer, sizeof buffer, 0);
        // The client's orderly end (0) and an error (negative) count alike. The shutdown in
        // ~HttpPeer also ends a waiting read this way.
        if (count <= 0) return false;
        m_received.append(buffer, static_cast<size_t>(count));
        return true;
    }
    std::string Take(size_t count) {
        std::string taken = m_received.substr(0, count);
        m_received.erase(0, count);
        return taken;
    }

    int m_socket;
    // Freeing the session does not close the socket; Serve does that.
    Owned<SSL> m_session;
    std::string m_received;
    bool m_open = true;
};

namespace {

std::string Header(const HttpPeer::Response& response) {
    std::string text = response.before + "HTTP/1.1 " + std::to_string(response.status) + " Scripted\r\n";
    // A body of 3 bytes gets "Content-Length: 3" unless it is chunked or the script sets that
    // header itself. A Connection header also suppresses it, as the end of the connection then
    // marks the end of the body. The length is that of the full body even when stopAfter cuts it
    // short.
    bool hasLength = response.chunk > 0;
    for (const auto& [name, value] : response.headers) {
        text += name + ": " + value + "\r\n";
        hasLength |= Lower(name) == "content-length" || Lower(name) == "connection";
    }
    if (response.chunk > 0) text += "Transfer-Encoding: chunked\r\n";
    if (!hasLength) text += "Content-Length: " + std::to_string(response.body.size()) + "\r\n";
    return text + "\r\n";
}

std::string Chunk(std::string_view piece) {
    char size[20];
    // The size is in hexadecimal: 26 bytes are announced as "1a". An empty piece would read as the
    // end of the body, and WriteResponse passes none.
    snprintf(size, sizeof size, "%zx\r\n", piece.size());
    return size + std::string(piece) + "\r\n";
}

}  // namespace

HttpPeer::HttpPeer(EKind kind) {
    // Made before the accepting thread starts, as the workers read m_tls without a lock.
    if (kind == EKind::Tls) m_certificate = MakeTlsContext(m_tls);
    m_listener = socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0);
    sockaddr_in address = {};
    address.sin_family = AF_INET;
    address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
    socklen_t size = sizeof address;
    auto* generic = reinterpret_cast<sockaddr*>(&address);
    EXPECT_EQ(bind(m_listener, generic, size), 0);
    EXPECT_EQ(listen(m_listener, 16), 0);
    // The port was left at 0, so the system chose a free one; this call reads it back.
    EXPECT_EQ(getsockname(m_listener, generic, &size), 0);
    m_port = ntohs(address.sin_port);
    m_acceptor = std::thread(&HttpPeer::Accept, this);
}

HttpPeer::~HttpPeer() {
    // Wakes the accept4 that is waiting. The listener is closed only after the join, so its number
    // cannot be reused while the thread still uses it.
    shutdown(m_listener, SHUT_RDWR);
    m_acceptor.join();
    close(m_listener);
    {
        std::lock_guard lock(m_lock);
        // Finished connections hold -1 here, for which shutdown merely fails. The lock is released
        // before the joins because each worker takes it at its end.
        for (int socket : m_sockets) shutdown(socket, SHUT_RDWR);
    }
    for (std::thread& worker : m_workers) worker.join();
    // Accepts null, as in a peer without TLS.
    SSL_CTX_free(m_tls);
}

void HttpPeer::Answer(const std::string& path, Handler handler) {
    std::lock_guard lock(m_lock);
    m_answers[path] = std::move(handler);
}

void HttpPeer::Answer(const std::string& path, Response response) {
    Answer(path, [response = std::move(response)](const Request&) { return response; });
}

HttpPeer::Handler HttpPeer::File(std::string bytes) {
    return [bytes = std::move(bytes)](const Request& request) -> Response {
        const auto range = request.headers.find("range");
        if (range == request.headers.end()) return {.body = bytes};
        // Only the start counts; the answer runs to the last byte. Of 1000 bytes, "bytes=400-"
        // gets 600 with "bytes 400-999/1000", and a start of 1000 or more gets 416.
        const size_t from = std::stoull(range->second.substr(range->second.find('=') + 1));
        if (from >= bytes.size()) return {.status = 416};
        const std::string span = std::to_string(from) + '-' + std::to_string(bytes.size() - 1);
        return {.status = 206,
                .headers = {{"Content-Range", "bytes " + span + '/' + std::to_string(bytes.size())}},
                .body = bytes.substr(from)};
    };
}

std::string HttpPeer::Url(const std::string& pathAndQuery) const {
    return (m_tls ? "https://127.0.0.1:" : "http://127.0.0.1:") + std::to_string(m_port) + pathAndQuery;
}

std::vector<HttpPeer::Request> HttpPeer::Requests() const {
    std::lock_guard lock(m_lock);
    return m_requests;
}

bool HttpPeer::WaitForRequests(size_t count) const {
    std::unique_lock lock(m_lock);
    // Gives up after ten seconds and then answers whether the count has been reached.
    return m_requestCame.wait_for(lock, std::chrono::seconds(10), [&] { return m_requests.size() >= count; });
}

void HttpPeer::Accept() {
    // The number is both the connection's number in its requests and its index in m_sockets, so
    // entries are never removed.
    for (int number = 0;; ++number) {
        const int socket = accept4(m_listener, nullptr, nullptr, SOCK_CLOEXEC);
        if (socket < 0) return;
        const int noDelay = 1;
        // Small pieces go out at once instead of being held back to be joined, so scripted pieces
        // and delays keep their timing.
        setsockopt(socket, IPPROTO_TCP, TCP_NODELAY, &noDelay, sizeof noDelay);
        std::lock_guard lock(m_lock);
        m_sockets.push_back(socket);
        m_workers.emplace_back(&HttpPeer::Serve, this, socket, number);
    }
}

HttpPeer::Response HttpPeer::Find(const Request& request) {
    Handler handler;
    {
        std::lock_guard lock(m_lock);
        // Recorded before the lookup, so requests answered with 404 count too. WaitForRequests can
        // return before the answer is sent.
        m_requests.push_back(request);
        m_requestCame.notify_all();
        const auto found = m_answers.find(request.path);
        if (found == m_answers.end()) return {.status = 404, .body = "nothing here"};
        // The handler is copied and runs without the lock, so it may be slow, or call Answer or
        // Requests, without blocking other connections or itself.
        handler = found->second;
    }
    return handler(request);
}

// Reads one request; none when the client has gone.
static std::optional<HttpPeer::Request> ReadRequest(auto& connection) {
    const auto head = connection.ReadUntil("\r\n\r\n");
    if (!head) return std::nullopt;
    HttpPeer::Request request;
    const size_t method = head->find(' ');
    const size_t target = head->find(' ', method + 1);
    request.method = head->substr(0, method);
    request.path = head->substr(method + 1, target - method - 1);
    // "/a?b=1" becomes the path "/a" and the query "b=1"; answers are looked up by the path alone.
    if (const size_t mark = request.path.find('?'); mark != std::string::npos) {
        request.query = request.path.substr(mark + 1);
        request.path.resize(mark);
    }
    // Starts behind the request line and ends where a line break comes right at the start of a
    // line, which is the blank line that closes the head. Names are stored in lower case, as HTTP
    // ignores their case.
    for (size_t at = head->find("\r\n") + 2, end; (end = head->find("\r\n", at)) != at; at = end + 2) {
        const size_t colon = head->find(": ", at);
        request.headers[Lower(head->substr(at, colon - at))] = head->substr(colon + 2, end - colon - 2);
    }
    // Such a client may hold its body back until it hears this, so it has to be sent before the
    // body is read.
    if (request.headers.contains("expect")) connection.Write("HTTP/1.1 100 Continue\r\n\r\n");
    if (request.headers.contains("content-length")) {
        const auto body = connection.ReadBytes(std::stoull(request.headers["content-length"]));
        if (!body) return std::nullopt;
        request.body = *body;
    }
    return request;
}

// Sends what the script says; false when the connection is at its end.
static bool WriteResponse(auto& connection, const HttpPeer::Response& response) {
    if (!connection.Write(Header(response))) return false;
    const bool stops = response.stopAfter < response.body.size();
    std::string_view body = std::string_view(response.body).substr(0, response.stopAfter);
    // Without a piece size the whole body goes at once. A chunk size takes precedence over a piece
    // size: with piece 3 and stopAfter 4, a body of 10 goes out as 3 bytes and 1, and then stops.
    const size_t whole = response.piece > 0 ? response.piece : std::max<size_t>(body.size(), 1);
    const size_t piece = response.chunk > 0 ? response.chunk : whole;
    for (; !body.empty(); body.remove_prefix(std::min(piece, body.size()))) {
        std::this_thread::sleep_for(response.delay);
        const std::string_view next = body.substr(0, piece);
        if (!(response.chunk > 0 ? connection.Write(Chunk(next)) : connection.Write(next))) return false;
    }
    if (stops) {
        // Keeps the connection open and silent until the client leaves; otherwise returning false
        // makes Serve close it at once.
        if (response.stop == HttpPeer::EStop::Hang) connection.WaitForEnd();
        return false;
    }
    // A chunked body needs the empty last chunk, or the client would go on waiting.
    return response.chunk == 0 || connection.Write("0\r\n\r\n");
}

void HttpPeer::Serve(int socket, int number) {
    BlockPipeSignal();
    {
        // The inner scope ends the TLS session before its socket is closed below.
        Connection connection(socket, m_tls);
        while (connection.IsOpen()) {
            auto request = ReadRequest(connection);
            if (!request) break;
            request->connection = number;
            const Response response = Find(*request);
            if (!WriteResponse(connection, response)) break;
            if (std::any_of(response.headers.begin(), response.headers.end(),
                            [](const auto& header) { return Lower(header.first) == "connection"; })) {
                break;
            }
        }
    }
    std::lock_guard lock(m_lock);
    // Clearing the entry and closing happen under one lock. Otherwise ~HttpPeer could shut down a
    // number that the system has already given to something else.
    m_sockets[static_cast<size_t>(number)] = -1;
    close(socket);
}
