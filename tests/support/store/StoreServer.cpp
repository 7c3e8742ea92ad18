/*
 * Plays the content store on top of an HttpPeer. The constructor fills m_products from the sample
 * card through Sell, which also gives each content its own path on the peer. Requests to the
 * service path end up in Answer, which notes them and builds its lists from Describe and List. A
 * client sends SETUP first and then repeats the session it got as sid. Products, notes and pace
 * share m_lock, which is recursive because Answer calls Get while holding it.
 */
#include "tests/support/store/StoreServer.h"

#include <cstring>
#include <functional>
#include <sstream>

#include "tests/support/TempFolder.h"
#include "tests/support/card/ReadyCard.h"

namespace {

constexpr int32_t kFolderType = 0, kCameraType = 5, kMapType = 15, kVoiceType = 9, kColorType = 10;
constexpr char kSession[] = "4711";
constexpr size_t kHeaderSize = 64;

// Keeps a name with spaces in one word of a line: "Ab" becomes "0x4162", and an empty text "0x".
// The bytes are read as unsigned, as a negative char would print more than two digits.
std::string Hex(const std::string& text) {
    std::string digits = "0x";
    for (const unsigned char byte : text) {
        char pair[3];
        snprintf(pair, sizeof pair, "%02x", byte);
        digits += pair;
    }
    return digits;
}

// The words of a request behind its verb, by key. Later ones prevail.
std::map<std::string, std::string> ReadWords(const std::string& request) {
    std::map<std::string, std::string> words;
    std::istringstream from(request);
    for (std::string word; from >> word;) {
        const size_t equals = word.find('=');
        // Cuts at the first equals sign, so "a=b=c" gives "b=c" under "a". Words without one, such
        // as the verb, are passed over.
        if (equals != word.npos) words[word.substr(0, equals)] = word.substr(equals + 1);
    }
    return words;
}

}  // namespace

StoreServer::StoreServer(HttpPeer::EKind kind) : m_peer(kind) {
    Sell({.id = kCountry, .folder = kMapRoot, .name = "Schweiz"});
    Sell({.id = kMap,
          .folder = kCountry,
          .type = kMapType,
          .major = 5,
          .minor = 1,
          .name = "Wallern",
          .fileName = "Wallern.cmap",
          .bytes = ReadFile(GetSampleCardPath("Data/Maps/Sample.cmap"))});
    StoreProduct voice{
        .id = kVoice, .folder = kVoiceRoot, .type = kVoiceType, .name = "Deutsch", .fileName = "Deutsch.speech"};
    // Pack reads type, id, zone and version from the product, so these are set before the bytes.
    // The header of the card's file is cut off and a new one with the store's id takes its place.
    voice.bytes = Pack(voice, ReadFile(GetSampleCardPath("Data/AudioRes/German.speech")).substr(kHeaderSize));
    Sell(voice);
    StoreProduct colors{
        .id = kColors, .folder = kColorRoot, .type = kColorType, .name = "Evening", .fileName = "Evening.lgd"};
    colors.bytes = Pack(colors, ReadFile(GetSampleCardPath("Data/ColorSchemes/Default.lgd")).substr(kHeaderSize));
    Sell(colors);
    StoreProduct cameras{.id = kCameras,
                         .folder = kCameraRoot,
                         .type = kCameraType,
                         .zoneId = kCameraZone,
                         .name = "Wallern",
                         .fileName = "Wallern.safety"};
    // Unlike voice and colors, this file goes in whole as the payload, with nothing cut off.
    cameras.bytes = Pack(cameras, ReadFile(GetSampleCardPath("Data/Res/Extras/Wallern.safety")));
    Sell(cameras);
    m_peer.Answer("/zv48_services/rsrv.php", [this](const HttpPeer::Request& request) { return Answer(request.body); });
}

void StoreServer::WriteCertificate(const std::string& path) const {
    WriteFile(path, m_peer.CertificatePem());
}

void StoreServer::SetPace(size_t piece, std::chrono::milliseconds delay) {
    const std::lock_guard lock(m_lock);
    m_piece = piece;
    m_delay = delay;
}

void StoreServer::Sell(StoreProduct product) {
    const std::lock_guard lock(m_lock);
    if (product.type != kFolderType) {
        // The handler keeps its own copy of the content and the name, but reads the pace at each
        // request. SetPace therefore also affects what was sold before.
        m_peer.Answer(PathOf(product.id), [this, file = HttpPeer::File(product.bytes),
                                           name = product.fileName](const HttpPeer::Request& request) {
            HttpPeer::Response response = file(request);
            response.headers.emplace_back("X-Z48-FILENAME", name);
            const std::lock_guard pace(m_lock);
            response.piece = m_piece;
            response.delay = m_delay;
            return response;
        });
    }
    if (!product.preview.empty()) m_peer.Answer(PathOf(product.id) + ".png", HttpPeer::File(product.preview));
    m_products[product.id] = std::move(product);
}

// An unknown id gives a default product, whose id 0 tells the caller that nothing was found.
StoreProduct StoreServer::Get(int32_t id) const {
    const std::lock_guard lock(m_lock);
    const auto found = m_products.find(id);
    return found == m_products.end() ? StoreProduct() : found->second;
}

std::string StoreServer::TakeRequests() {
    const std::lock_guard lock(m_lock);
    return std::exchange(m_requests, "");
}

// Numbers lie at fixed offsets in the machine's byte order, and bytes not written stay zero. Major
// and minor keep only their lower 16 bits, so 65537 would be stored as 1.
std::string StoreServer::Pack(const StoreProduct& product, const std::string& payload) {
    std::string header(kHeaderSize, '\0');
    const auto put = [&](size_t at, auto value) { std::memcpy(&header[at], &value, sizeof value); };
    std::memcpy(&header[0], "Z48C", 4);
    put(4, product.type);
    put(8, product.id);
    put(12, product.zoneId);
    put(20, static_cast<uint16_t>(product.major));
    put(22, static_cast<uint16_t>(product.minor));
    put(28, static_cast<int64_t>(payload.size()));
    // The last byte starts at zero and takes the XOR of the 63 before it, so all 64 together give
    // zero. This has to come after every other field is written.
    for (size_t i = 0; i + 1 < header.size(); ++i) header.back() = static_cast<char>(header.back() ^ header[i]);
    return header + payload;
}

std::string StoreServer::Describe(const StoreProduct& product) const {
    std::ostringstream to;
    // The record follows the name without a separator, so it must bring its own leading space.
    to << "id=" << product.id << " type=" << (product.type == kFolderType ? 0 : 1) << " zone_id=" << product.zoneId
       << " drm_type=" << product.type << " name=" << Hex(product.name) << product.record;
    if (product.type != kFolderType) {
        to << " size=" << product.bytes.size() << " major=" << product.major << " minor=" << product.minor
           << " filename=" << Hex(product.fileName) << " url=" << Hex(m_peer.Url(PathOf(product.id)) + "?item=7");
    }
    if (!product.preview.empty()) {
        to << " preview_type=1 url_preview=" << Hex(m_peer.Url(PathOf(product.id) + ".png"));
    }
    to << '\n';
    return to.str();
}

// Takes no lock itself, so the caller must hold m_lock. The map is ordered by id, and the same
// products therefore give the same text, on which GetHash relies.
template <class Wanted>
std::string StoreServer::List(Wanted wanted) const {
    std::string lines;
    for (const auto& [id, product] : m_products) {
        if (wanted(product)) lines += Describe(product);
    }
    return lines;
}

// Covers only the lines directly in the folder: a new version of the map changes the hash of
// folder 100, but not that of folder 1 above it. New bytes count only if a listed value, such as
// size or version, changes too.
std::string StoreServer::GetHash(int32_t folder) const {
    const size_t hash = std::hash<std::string>()(List([&](const auto& product) { return product.folder == folder; }));
    std::ostringstream to;
    to << std::hex << hash;
    return to.str();
}

HttpPeer::Response StoreServer::Answer(const std::string& request) {
    const std::lock_guard lock(m_lock);
    const std::string verb = request.substr(0, request.find(' '));
    const auto words = ReadWords(request);
    const auto get = [&](const char* key) {
        const auto found = words.find(key);
        return found == words.end() ? std::string() : found->second;
    };
    // Noted before the session is checked, so refused requests appear as well. The keys come in
    // the order of this list, not in that of the request, and a key that is present but empty is
    // noted too.
    m_requests += verb;
    for (const char* key : {"catalog_shop_ids", "parent", "map_zones", "ids", "service_type", "iso3", "word_search",
                            "zone_id", "custom"}) {
        if (words.count(key)) m_requests += ' ' + std::string(key) + '=' + get(key);
    }
    m_requests += "; ";

    if (verb == "SETUP") {
        std::string hashes;
        std::istringstream levels(get("catalog_shop_ids"));
        for (std::string id; std::getline(levels, id, ';');) {
            // For "1;7" the answer is "1:", the hash of folder 1, ";7:" and the hash of folder 7.
            hashes += (hashes.empty() ? "" : ";") + id + ':' + GetHash(std::stoi(id));
        }
        return {.headers = {{"X-Z48-SESSION", kSession}}, .body = "ok crc_hash=" + hashes};
    }
    if (get("sid") != kSession) return {.body = "error session\n"};
    if (verb == "GL") {
        const int32_t parent = std::stoi(get("parent"));
        // Compares the folder and not the id, so parent 1 lists the country, although the map's
        // own id is also 1.
        return {.body = "ok crc_hash=" + GetHash(parent) + '\n' +
                        List([&](const auto& product) { return product.folder == parent; })};
    }
    if (verb == "SEARCH") {
        const int32_t type = std::stoi(get("service_type"));
        const std::string word = get("word_search");
        return {.body = "ok\n" + List([&](const auto& product) {
                            // The word arrives in hex like the names, and its "0x" is dropped to
                            // find it anywhere inside: "57616c6c" for "Wall" is found in
                            // "0x57616c6c65726e". Case matters, and a negative type stands for all
                            // types.
                            const bool hasWord = word.empty() || Hex(product.name).find(word.substr(2)) != word.npos;
                            return (type < 0 || product.type == type) && hasWord;
                        })};
    }
    if (verb == "GIS") {
        const int32_t id = std::stoi(get("ids"));
        return {.body = "ok\n" + List([&](const auto& product) { return product.id == id; })};
    }
    if (verb == "GUIDS") {
        std::ostringstream to;
        to << "ok\n";
        std::istringstream ids(get("ids"));
        for (std::string id; std::getline(ids, id, ';');) {
            const StoreProduct product = Get(std::stoi(id));
            if (product.id == 0) continue;
            // Names the folder and the folder above it: the map gives
            // "parents_shop_id=100:1:1;1:1:1". Ids that aren't sold are left out without an error.
            to << "id=" << product.id << " major=" << product.major << " minor=" << product.minor
               << " parents_shop_id=" << product.folder << ":1:1;" << Get(product.folder).folder << ":1:1\n";
        }
        return {.body = to.str()};
    }
    return {.body = "error verb\n"};
}
