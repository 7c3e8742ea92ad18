// A web server on the loopback interface that answers as a test has scripted it and keeps what it was asked.
//
//     HttpPeer peer;
//     peer.Answer("/list", {.headers = {{"X-Z48-SESSION", "7"}}, .body = "ok"});
//     peer.Answer("/old", {.status = 302, .headers = {{"Location", "/new"}}});
//     peer.Answer("/map", {.body = bytes, .stopAfter = 1000});       // then the connection is cut
//     peer.Answer("/echo", [](const HttpPeer::Request& request) { return HttpPeer::Response{.body = request.body}; });
//
// A path without an answer gives 404. Connections stay open between requests, as a real server keeps them.
#pragma once

#include <chrono>
#include <condition_variable>
#include <functional>
#include <list>
#include <map>
#include <mutex>
#include <string>
#include <thread>
#include <utility>
#include <vector>

struct ssl_ctx_st;

class HttpPeer {
public:
    struct Request {
        std::string method;
        std::string path;
        std::string query;                           // without the '?'
        std::map<std::string, std::string> headers;  // by lower-case name
        std::string body;
        int connection = 0;  // equal for requests that came over the same connection
    };

    enum class EStop { Cut, Hang };  // close the connection, or keep silent until the client goes away

    struct Response {
        int status = 200;
        std::vector<std::pair<std::string, std::string>> headers = {};  // Content-Length is added where it is missing
        std::string body = {};
        size_t chunk = 0;                      // chunked transfer coding in pieces of that size
        size_t piece = 0;                      // the same without that coding
        std::chrono::milliseconds delay = {};  // before each piece, or before the body
        size_t stopAfter = std::string::npos;  // bytes of the body
        EStop stop = EStop::Cut;
        std::string before = {};  // sent first as it stands, such as a 103 response
    };
    using Handler = std::function<Response(const Request&)>;

    enum class EKind { Plain, Tls };

    // A TLS peer has a new certificate that nobody trusts.
    explicit HttpPeer(EKind kind = EKind::Plain);
    ~HttpPeer();
    HttpPeer(const HttpPeer&) = delete;
    HttpPeer& operator=(const HttpPeer&) = delete;

    // For the path without its query; replaces an earlier answer.
    void Answer(const std::string& path, Handler handler);
    void Answer(const std::string& path, Response response);

    // An answer that serves a file by ranges, as a plain web server does.
    static Handler File(std::string bytes);

    std::string Url(const std::string& pathAndQuery) const;
    int Port() const { return m_port; }
    // The certificate of a TLS peer, for a client that is to trust it.
    const std::string& CertificatePem() const { return m_certificate; }

    std::vector<Request> Requests() const;
    // Waits until that many requests have come; false after 10 seconds.
    bool WaitForRequests(size_t count) const;

private:
    class Connection;

    void Accept();
    void Serve(int socket, int number);
    Response Find(const Request& request);

    ssl_ctx_st* m_tls = nullptr;
    std::string m_certificate;
    int m_listener = -1;
    int m_port = 0;

    mutable std::mutex m_lock;
    mutable std::condition_variable m_requestCame;
    std::map<std::string, Handler> m_answers;
    std::vector<Request> m_requests;
    std::vector<int> m_sockets;  // by number of the connection, -1 once closed
    std::list<std::thread> m_workers;
    std::thread m_acceptor;
};
