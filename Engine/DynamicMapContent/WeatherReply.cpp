/*
 * Reads the saved reply block by block on a thread of its own and brings each requested cell's
 * file up to date. A block has either a whole new tile or only a longer term for the stored one;
 * both end in the same write with a fresh expiry. The first failure stops the reading, and the
 * cells written until then stay in the set of arrived ones.
 */
#include "Engine/DynamicMapContent/WeatherReply.h"

#include "Platform/IO/FileUtils.h"
#include "Platform/Internet/HttpEngine.h"
#include "Platform/Text/SString.h"

namespace {

constexpr int32_t kFirstIcon = 619;  // in the icon database: the service counts from there

// From now on, but not for ever.
z48PTime GetExpiry(uint64_t milliseconds) {
    // Limited to 365 days, which is 31,536,000,000 ms, so a huge value from the service can't
    // overflow the sum below.
    constexpr uint64_t kLongest = uint64_t{365} * 24 * 3600 * 1000;
    const auto lasts = static_cast<int64_t>(std::min(milliseconds, kLongest)) * z48PTime::kPerMillisecond;
    return z48PTime(z48PTime::GetCurrentTime().GetMicroseconds() + lasts);
}

bool WriteTile(const TWeatherTile& tile, const z48PWString& path) {
    z48PFileReplacement file(path);
    return file.IsOpen() && tile.WriteToStream(file.GetFile()) && file.CommitUnsynced();
}

}  // namespace

int32_t TWeatherBlock::ReadFromStream(z48PStream& reply) {
    constexpr uint32_t kNothingNew = 12;
    uint32_t length;
    if (!reply.Read(length)) return -3;
    isNew = length != kNothingNew;
    // The length 12 is just the cell (4) and its time (8), so no tile follows.
    if (!isNew) return reply.Read(key) && reply.Read(lasts) ? 0 : -3;

    const int64_t begin = reply.Tell();
    if (!tile.ReadFromStream(reply)) return -8;
    // The tile must fill its block exactly, or the next block would be read from the wrong place.
    if (reply.Tell() - begin != length) return -3;
    key = tile.key;
    // In the reply this field is a span in milliseconds, not a point in time. TakeBlock makes the
    // real expiry of it.
    lasts = static_cast<uint64_t>(tile.expiry.GetMicroseconds());
    for (TWeatherNode& node : tile.nodes) {
        // Icon 3 becomes 622. The sum is unsigned because an extreme value from the reply would
        // overflow a signed one.
        for (int32_t& icon : node.icons) icon = static_cast<int32_t>(static_cast<uint32_t>(icon) + kFirstIcon);
    }
    return 0;
}

bool CWeatherReplyReader::Begin(const z48PWString& path, const TKeys& asked) {
    if (IsStarted()) return false;
    m_path = path;
    m_asked = asked;
    m_arrived.clear();
    m_code = httpOutOfMemory;  // unless the run gets to its end
    return Start();
}

void CWeatherReplyReader::Run() {
    z48PBinFile reply(m_path, z48PBinFile::ReadOnly);
    m_code = reply.IsOpen() ? ReadReply(reply) : -1;
}

void CWeatherReplyReader::OnExit() {
    // Run has closed the file by now, as its stream was local there.
    z48PFileUtils::DeleteFile(m_path);
}

int32_t CWeatherReplyReader::ReadReply(z48PStream& reply) {
    constexpr uint16_t kVersion = 1, kNoVersion = 0xFFFF;
    uint16_t version;
    uint32_t count;
    if (!reply.Read(version) || !reply.Read(count) || version == kNoVersion) return -1;
    if (version != kVersion) return -2;
    for (; count > 0 && ShouldRun(); --count) {
        TWeatherBlock block;
        int32_t code = block.ReadFromStream(reply);
        // A cell that was not asked for has still been read in full, which brings the stream to
        // the next block.
        if (!code && m_asked.contains(block.key)) code = TakeBlock(block);
        if (code) return code;
    }
    return 0;
}

int32_t CWeatherReplyReader::TakeBlock(TWeatherBlock& block) {
    z48PWText<16> name;
    name.Format(u"%u.wdr", block.key);
    const z48PWString path = m_folder + name;
    TWeatherTile& tile = block.tile;
    // Without new data the stored tile is loaded and written back with a later expiry, so it must
    // exist and be of the same cell.
    if (!block.isNew) {
        z48PBinFile file(path, z48PBinFile::ReadOnly);
        if (!file.IsOpen()) return -4;
        if (!tile.ReadFromStream(file) || tile.key != block.key) return -5;
    }
    tile.expiry = GetExpiry(block.lasts);
    if (!WriteTile(tile, path)) return block.isNew ? -13 : -6;
    // Only after the write, so that each cell in the set has its file.
    m_arrived.insert(block.key);
    return 0;
}
