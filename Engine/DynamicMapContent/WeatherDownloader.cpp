#include "Engine/DynamicMapContent/WeatherDownloader.h"

#include "Platform/Core/Log.h"
#include "Platform/Core/Platform.h"
#include "Platform/Core/System.h"
#include "Platform/IO/FileUtils.h"
#include "Platform/Time/Clock.h"

namespace {

constexpr int32_t kTimeout = 10;  // seconds, to connect and for all
constexpr int64_t kPauseAfterFailure = 60 * z48PTime::kPerSecond;
constexpr int32_t kFirstIcon = 619;  // in the icon database: the service counts from there

class CTileRequest final : public IContentRequest {
public:
    CTileRequest(z48PATextRef url, const CWeatherDownloader::TRequests& tiles) : m_url(url), m_tiles(tiles) {}

    bool GetUrl(z48PAString& url) const override {
        url.Append(m_url);
        return true;
    }

    // The service expects the odd quotation marks and full stops.
    bool BuildBody(z48PAString& parameters) const override {
        z48PAString text, keys, stamps;
        for (const auto& [key, stamp] : m_tiles) {
            const char* const separator = keys.IsEmpty() ? "" : "|";
            text.Format("%s%u", separator, key);
            keys.Append(text);
            text.Format("%s%lld", separator, static_cast<long long>(stamp.GetMicroseconds()));
            stamps.Append(text);
        }
        text.Format("GWI shop=9 free_service=1 type=1 ident=11 tile=1 resp_ver=1 univ_time=%lld tile_id=",
                    static_cast<long long>(z48PTime::GetCurrentTime().GetMicroseconds()));
        parameters.Append(text).Append(keys).Append(" upd_time=").Append(stamps).Append(" . \" devid=");
        parameters.Append(z48Platform::GetSystem()->GetApplicationId());
        parameters.Append("\". \" format=1 units=1 multi=1 curl_ts=1284340000");
        return true;
    }

private:
    z48PATextRef m_url;
    const CWeatherDownloader::TRequests& m_tiles;
};

// From now on, but not for ever.
z48PTime GetExpiry(uint64_t milliseconds) {
    constexpr uint64_t kLongest = uint64_t{365} * 24 * 3600 * 1000;
    const auto lasts = static_cast<int64_t>(std::min(milliseconds, kLongest)) * z48PTime::kPerMillisecond;
    return z48PTime(z48PTime::GetCurrentTime().GetMicroseconds() + lasts);
}

bool WriteTile(const TWeatherTile& tile, const z48PWString& path) {
    z48PFileReplacement file(path);
    return file.IsOpen() && tile.WriteToStream(file.GetFile()) && file.CommitUnsynced();
}

}  // namespace

CWeatherDownloader::CWeatherDownloader(IWeatherTileListener& listener, z48PWTextRef folder)
    : m_listener(listener), m_folder(folder), m_job(kTimeout, kTimeout) {}

bool CWeatherDownloader::Download(z48PATextRef url, const TRequests& requests) {
    if (IsRunning()) return false;
    m_fileName = MakeTempFileName();
    m_pending.clear();
    if (StartDownloadPost(m_job, CTileRequest(url, requests), this)) {
        m_fileName.Clear();
        return false;
    }
    for (const auto& request : requests) m_pending.insert(request.first);
    return true;
}

bool CWeatherDownloader::IsPending(uint32_t key) const {
    return m_pending.contains(key) && (IsRunning() || z48PClock::Steady() < m_askAgain);
}

// What the reply does not tell waits for a while before it is asked for again.
void CWeatherDownloader::NotifyComplete(int32_t code, const z48Api::IString*) {
    m_askAgain = z48PClock::Steady() + kPauseAfterFailure;
    const z48PWString path = m_folder + std::exchange(m_fileName, {});
    if (!code) {
        z48PBinFile reply(path, z48PBinFile::ReadOnly);
        code = reply.IsOpen() ? ReadReply(reply) : -1;
        z48PFileUtils::DeleteFile(path);
    }
    if (!code) return;
    Z48_RAISE(excExternal, code);
    Z48_LOG(Error, "Weather extension: Error downloading tiles ( Err : %d )", code);
}

// Answers the step that has failed.
int32_t CWeatherDownloader::ReadReply(z48PStream& reply) {
    constexpr uint16_t kVersion = 1, kNoVersion = 0xFFFF;
    uint16_t version;
    uint32_t count;
    if (!reply.Read(version) || !reply.Read(count) || version == kNoVersion) return -1;
    if (version != kVersion) return -2;
    int32_t code = 0;
    while (count-- > 0 && !code) code = ReadBlock(reply);
    return code;
}

//     length of what follows (4)  cell (4)  milliseconds that it counts (8)
// and, unless what the cell has is still right, the rest of its file.
int32_t CWeatherDownloader::ReadBlock(z48PStream& reply) {
    constexpr uint32_t kNothingNew = 12;
    uint32_t length;
    if (!reply.Read(length)) return -3;
    const int64_t begin = reply.Tell();
    TWeatherTile tile;
    uint64_t lasts;
    if (length == kNothingNew) {
        uint32_t key;
        if (!reply.Read(key) || !reply.Read(lasts)) return -3;
        z48PBinFile file(GetTilePath(key), z48PBinFile::ReadOnly);
        if (!file.IsOpen()) return -4;
        if (!tile.ReadFromStream(file) || tile.key != key) return -5;
    } else {
        if (!tile.ReadFromStream(reply)) return -8;
        if (reply.Tell() - begin != length) return -3;
        lasts = static_cast<uint64_t>(tile.expiry.GetMicroseconds());
        for (TWeatherNode& node : tile.nodes) {
            for (int32_t& icon : node.icons) icon = static_cast<int32_t>(static_cast<uint32_t>(icon) + kFirstIcon);
        }
    }
    tile.expiry = GetExpiry(lasts);
    if (!WriteTile(tile, GetTilePath(tile.key))) return length == kNothingNew ? -6 : -13;
    m_pending.erase(tile.key);
    m_listener.OnTileDownloaded(tile.key);
    return 0;
}

z48PWString CWeatherDownloader::GetTilePath(uint32_t key) const {
    z48PWText<16> name;
    name.Format(u"%u.wdr", key);
    return m_folder + name;
}
