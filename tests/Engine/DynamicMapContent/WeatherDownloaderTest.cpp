/*
 * Drives a weather downloader against a local HTTP peer and checks both what it reports and what
 * it leaves in a folder of .wdr files. Fetch puts a canned reply on the peer, starts a download
 * and ticks the host until it has ended; cells that arrive are gathered in m_arrived through the
 * listener's callback. ReadTile then loads a cell from the disk, so the tests judge what was
 * stored. Expiry and waiting times go by the host's clock, which the tests move by hand.
 */
#include "Engine/DynamicMapContent/WeatherDownloader.h"

#include <filesystem>
#include <thread>

#include "Platform/Core/System.h"
#include "tests/support/HttpPeer.h"
#include "tests/support/TempFolder.h"
#include "tests/support/TestHost.h"
#include "tests/support/TestPlatform.h"
#include "tests/support/TestVolume.h"

namespace {

using namespace std::string_literals;

// Two cells, as the service sends them: the weather of station 65, which changes in the course of the day, for 20 s,
// and of a cell whose file is still right, for some minutes.
constexpr uint32_t kBerlin = 137 + 101 * 256, kOther = 5;
// A block begins with the number of bytes after that number: 0x31 = 49, made up of 4 for the key
// (0x6589 = 25993), 8 for the 20000 ms, 8 for the stamp 12345, 4 for the node count and 25 for the
// one node. The node count therefore lies at offset 24. Numbers have their low byte first.
const std::string kBerlinBlock =
    "\x31\0\0\0"
    "\x89\x65\0\0"
    "\x20\x4E\0\0\0\0\0\0"
    "\x39\x30\0\0\0\0\0\0"
    "\1\0\0\0"
    "\x41\0\0\0\0\0\0\0"
    "\1"
    "\1\0\0\0\2\0\0\0\3\0\0\0\4\0\0\0"s;
// Only 12 bytes follow here: the key and 0x0BB800 = 768000 ms, nearly 13 minutes. Without a stamp
// or nodes the block is of use only to a cell that has a file already.
const std::string kOtherBlock = "\x0C\0\0\0\5\0\0\0\0\xB8\x0B\0\0\0\0\0"s;

// Puts six bytes before the blocks, with the version in the first and the number of blocks in the
// third. The count is not derived from the blocks, so a caller with two of them has to pass 2.
std::string Reply(const std::string& blocks, uint8_t count = 1, uint8_t version = 1) {
    return std::string{static_cast<char>(version), 0, static_cast<char>(count), 0, 0, 0} + blocks;
}

class WeatherDownloadConcurrent : public PlatformTest, public IWeatherTileListener {
protected:
    void OnTileDownloaded(uint32_t key) override { m_arrived.push_back(key); }

    // The cells that have come.
    std::vector<uint32_t> Fetch(const HttpPeer::Response& response,
                                const CWeatherDownloader::TRequests& requests = {{kBerlin, z48PTime(0)},
                                                                                 {kOther, z48PTime(12345)}}) {
        m_arrived.clear();
        m_peer.Answer("/w", response);
        const z48PAString url(z48PATextRef(m_peer.Url("/w")));
        EXPECT_TRUE(m_downloader->Download(url, requests));
        // While one download runs a second is refused, and the key it asked for must not become
        // pending.
        EXPECT_FALSE(m_downloader->Download(url, {{9, z48PTime(0)}}));
        for (const auto& request : requests) EXPECT_TRUE(m_downloader->IsPending(request.first));
        EXPECT_FALSE(m_downloader->IsPending(9));
        while (m_downloader->IsRunning()) {
            std::this_thread::sleep_for(std::chrono::milliseconds(1));
            m_host.Tick();
        }
        return m_arrived;
    }
    TWeatherTile ReadTile(uint32_t key) {
        TWeatherTile tile;
        z48PBinFile file(z48PWString(z48PATextRef(m_folder / std::to_string(key) + ".wdr")), z48PBinFile::ReadOnly);
        // Bytes left over after the tile count as a failure too.
        EXPECT_TRUE(file.IsOpen() && tile.ReadFromStream(file) && file.Tell() == file.GetSize());
        return tile;
    }

    HttpPeer m_peer;
    TestHost m_host;
    TempFolder m_folder;
    std::vector<uint32_t> m_arrived;
    // Declared last and so destroyed first: it holds a reference to this listener, and m_arrived
    // must still exist for as long as a cell can come in.
    std::unique_ptr<CWeatherDownloader> m_downloader =
        std::make_unique<CWeatherDownloader>(*this, z48PWString(z48PATextRef(m_folder / "")));
};

}  // namespace

TEST_F(WeatherDownloadConcurrent, PutsCellsIntoTheirFiles) {
    EXPECT_EQ(Fetch({.body = Reply(kBerlinBlock)}), std::vector{kBerlin});
    const std::string form = m_peer.Requests().at(0).body;
    EXPECT_EQ(form.find("GWI shop=9 free_service=1 type=1 ident=11 tile=1 resp_ver=1 univ_time=17096224"), 0u) << form;
    // The cells are listed by rising key, not in the order given, and the times follow the same
    // order: 5 goes with 12345, 25993 with 0.
    EXPECT_NE(form.find(" tile_id=5|25993 upd_time=12345|0 . \" devid=ZORVA48__ZORVA48\". \" format=1 units=1 multi=1 "
                        "curl_ts=1284340000"),
              std::string::npos)
        << form;

    TWeatherTile tile = ReadTile(kBerlin);
    ASSERT_EQ(tile.nodes.size(), 1u);
    EXPECT_EQ(tile.nodes[0].stationCode, 65);
    EXPECT_EQ(tile.nodes[0].icons, (std::array<int32_t, 4>{620, 621, 622, 623}));
    EXPECT_EQ(tile.stamp, z48PTime(12345));
    EXPECT_FALSE(tile.IsExpired());
    // One millisecond more than the block grants.
    m_host.clock.AdvanceMs(20'001);
    EXPECT_TRUE(tile.IsExpired());

    // The other cell was not told: it is left alone for a while, whatever else is asked for. So is one that comes
    // although nobody wants it.
    EXPECT_FALSE(m_downloader->IsPending(kBerlin));
    EXPECT_TRUE(Fetch({.body = Reply(kBerlinBlock)}, {{7, z48PTime(0)}}).empty());
    for (const uint32_t key : {kOther, 7u}) EXPECT_TRUE(m_downloader->IsPending(key));
    // Had the unwanted block been written, the file would be good for another 20 s.
    EXPECT_TRUE(ReadTile(kBerlin).IsExpired());
    m_host.clock.AdvanceMs(60'000);
    for (const uint32_t key : {kOther, 7u}) EXPECT_FALSE(m_downloader->IsPending(key));

    // What a cell has still counts, and longer.
    std::filesystem::copy(m_folder / "25993.wdr", m_folder / "5.wdr");
    // The copy still carries 25993 in its first four bytes, so key 5 is put there to go with the
    // new name.
    std::string bytes = ReadFile(m_folder / "5.wdr");
    bytes.replace(0, 4, std::string("\5\0\0\0", 4));
    WriteFile(m_folder / "5.wdr", bytes);
    EXPECT_EQ(Fetch({.body = Reply(kOtherBlock)}), std::vector{kOther});
    tile = ReadTile(kOther);
    EXPECT_FALSE(tile.IsExpired());
    // The block brought no nodes, so this icon can only stem from the file.
    EXPECT_EQ(tile.nodes[0].icons[3], 623);
}

TEST_F(WeatherDownloadConcurrent, KeepsWhatIsThereWhenAReplyIsBad) {
    Fetch({.body = Reply(kBerlinBlock)});
    const std::string before = ReadFile(m_folder / "25993.wdr");
    std::string longer = kBerlinBlock, endless = kBerlinBlock;
    // Announces 50 bytes where 49 follow.
    longer[0] = 0x32;
    // Announces 127 nodes where there is one.
    endless[24] = 127;
    // kOtherBlock is well formed, but fails with -4 here because cell 5 has no file whose time
    // could be extended.
    const struct {
        HttpPeer::Response response;
        int32_t code;
    } cases[] = {
        {{.body = Reply(kBerlinBlock), .stopAfter = 20}, -1},
        {{.body = Reply(kBerlinBlock) + std::string(5'000'000, 'x')}, -21},
        {{.body = Reply(kBerlinBlock), .chunk = 10}, -27},
        {{.status = 500, .body = Reply(kBerlinBlock)}, -21},
        {{.body = "\1"}, -1},
        {{.body = Reply(kBerlinBlock, 1, 2)}, -2},
        {{.body = Reply("", 1)}, -3},
        {{.body = Reply(longer)}, -3},
        {{.body = Reply(kOtherBlock)}, -4},
        {{.body = Reply(endless)}, -8},
        {{.body = Reply(kBerlinBlock.substr(0, 40))}, -8},
    };
    for (const auto& test : cases) {
        EXPECT_TRUE(Fetch(test.response).empty());
        EXPECT_EQ(m_log.Count("Weather extension: Error downloading tiles ( Err : " + std::to_string(test.code) + " )"),
                  1u)
            << test.code;
        m_log.Clear();
        EXPECT_EQ(ReadFile(m_folder / "25993.wdr"), before);
    }
    // A good cell counts although a bad one follows.
    EXPECT_EQ(Fetch({.body = Reply(kBerlinBlock + kOtherBlock, 2)}), std::vector{kBerlin});
    size_t files = 0;
    for ([[maybe_unused]] const auto& file : std::filesystem::directory_iterator(m_folder.Path())) ++files;
    EXPECT_EQ(files, 1u) << "nothing temporary is left";

    // It may go while it runs.
    m_peer.Answer("/w", {.body = Reply(kBerlinBlock), .stopAfter = 20, .stop = HttpPeer::EStop::Hang});
    EXPECT_TRUE(m_downloader->Download(z48PATextRef(m_peer.Url("/w")), {{kBerlin, z48PTime(0)}}));
    // The peer has then seen 1 + 11 + 1 + 1 = 14 requests: the first fetch, the cases, the reply
    // with two blocks and this one. A new case above raises the number. The wait makes sure that
    // the downloader is destroyed in the middle of a transfer.
    EXPECT_TRUE(m_peer.WaitForRequests(14));
    m_downloader.reset();
}

TEST_F(WeatherDownloadConcurrent, LosesNothingOnAFullCard) {
    TestVolume volume(64 * 1024);
    if (!volume) GTEST_SKIP() << volume.Reason();
    z48PSystem::OverrideFreeSpace(1 << 30);  // it fills up all the same
    m_downloader = std::make_unique<CWeatherDownloader>(*this, z48PWString(z48PATextRef(volume / "")));
    ASSERT_EQ(Fetch({.body = Reply(kBerlinBlock)}), std::vector{kBerlin});
    const std::string before = ReadFile(volume / "25993.wdr");
    for (const size_t bytesLeft : {4096, 0}) {  // for the reply only, and for nothing
        volume.Fill(bytesLeft);
        EXPECT_TRUE(Fetch({.body = Reply(kBerlinBlock)}).empty());
        EXPECT_EQ(ReadFile(volume / "25993.wdr"), before);
    }
    z48PSystem::OverrideFreeSpace(-1);
    // The volume is local to this test and goes before the fixture's members do, so the downloader
    // that writes to it has to go first.
    m_downloader.reset();
}
