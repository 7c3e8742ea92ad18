// What the weather service answers for the cells of the map, see WeatherTile.h, and its way into their files.
//
//     version (2)  block count (4)  blocks
//
// A block:
//
//     length of what follows (4)  cell (4)  milliseconds that it counts (8)
//
// and, unless what the cell has is still right, the rest of a new file.
#pragma once

#include "Engine/MapRes/WeatherTile.h"
#include "Platform/Core/Thread.h"
#include "Platform/Text/DString.h"

struct TWeatherBlock {
    uint32_t key = 0;
    uint64_t lasts = 0;  // milliseconds
    bool isNew = false;
    TWeatherTile tile;  // when it is new, but for its expiry

    // 0, or which step has failed.
    int32_t ReadFromStream(z48PStream& reply);
};

// Writes the files in the background: nobody knows how many there are.
class CWeatherReplyReader final : public z48PThread {
public:
    using TKeys = z48std::set<uint32_t>;

    // The folder of the tile files, with its closing '/'.
    explicit CWeatherReplyReader(z48PWTextRef folder) : m_folder(folder) {}
    ~CWeatherReplyReader() override { Join(); }

    // The file of the reply is deleted in the end. Cells that nobody has asked for are passed over.
    bool Begin(const z48PWString& path, const TKeys& asked);

    // Once the thread has ended: 0, or which step has failed, and the cells that have come all the same.
    int32_t GetCode() const { return m_code; }
    const TKeys& GetArrived() const { return m_arrived; }

private:
    void Run() override;
    void OnExit() override;
    int32_t ReadReply(z48PStream& reply);
    int32_t TakeBlock(TWeatherBlock& block);

    const z48PWString m_folder;
    z48PWString m_path;
    TKeys m_asked;
    TKeys m_arrived;
    int32_t m_code = 0;
};
