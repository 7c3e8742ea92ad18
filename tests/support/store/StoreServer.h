// The content store on the loopback address. It sells what lies on the sample card, in folders as the engine asks for
// them, and whatever a test adds:
//
//     StoreServer store;
//     store.Trust(card);      // its certificate, for the engine that runs
//     endpoint->SetServicesHost(&store.GetHost());
//     store.Sell({.id = StoreServer::kMap, .minor = 2, .bytes = newerMap});   // in place of the one with that id
//
// Faults are answers of the web server beneath, see HttpPeer: GetPeer().Answer(StoreServer::PathOf(id), ...).
#pragma once

#include <map>
#include <mutex>
#include <string>

#include "tests/support/HttpPeer.h"

struct StoreProduct {
    int32_t id = 0;
    int32_t folder = 0;  // the entry below which it is listed
    int32_t type = 0;    // as the store numbers them; 0 is a folder
    int32_t zoneId = 0;
    int32_t major = 1;
    int32_t minor = 0;
    std::string name = {};
    std::string fileName = {};
    std::string bytes = {};   // as they are installed
    std::string record = {};  // further keys, such as " iso3=AUT"
    std::string preview = {};
};

class StoreServer {
public:
    // The folders of the first level, by which the engine asks.
    static constexpr int32_t kMapRoot = 1, kColorRoot = 7, kVoiceRoot = 8, kCameraRoot = 15;
    // What it sells: the town lies in a folder of its own.
    static constexpr int32_t kCountry = 100, kMap = 1, kVoice = 22, kColors = 31, kCameras = 41;
    static constexpr int32_t kCameraZone = 48;  // the id of the cameras' own file

    explicit StoreServer(HttpPeer::EKind kind = HttpPeer::EKind::Tls);

    // "127.0.0.1:4711"
    std::string GetHost() const { return "127.0.0.1:" + std::to_string(m_peer.Port()); }
    HttpPeer& GetPeer() { return m_peer; }
    static std::string PathOf(int32_t id) { return "/content/" + std::to_string(id); }
    // For HttpEngine::SetCertificateBundle.
    void WriteCertificate(const std::string& path) const;

    // Content comes in pieces of that size, each after the delay.
    void SetPace(size_t piece, std::chrono::milliseconds delay);
    // Replaces one with the same id.
    void Sell(StoreProduct product);
    StoreProduct Get(int32_t id) const;

    // The requests to the store so far, without what the engine tells of itself: "GL parent=1".
    std::string TakeRequests();

    // Content of any kind, with the header that all of it has.
    static std::string Pack(const StoreProduct& product, const std::string& payload);

private:
    HttpPeer::Response Answer(const std::string& request);
    std::string Describe(const StoreProduct& product) const;
    std::string GetHash(int32_t folder) const;
    template <class Wanted>
    std::string List(Wanted wanted) const;

    mutable std::recursive_mutex m_lock;
    std::map<int32_t, StoreProduct> m_products;
    std::string m_requests;
    size_t m_piece = 0;
    std::chrono::milliseconds m_delay = {};
    HttpPeer m_peer;
};
