// A square tile of terrain: its samples, and what its patches are off by when they are drawn with less detail.
//
// A tile of level l keeps all samples of its border, of its inner rows those at every 2^l-th place, and of the others
// only their two ends; the rest reads as 0. It is stored row by row or column by column, whichever takes less room.
#pragma once

#include "Platform/Core/Z48Std.h"
#include "Platform/Db/db_record.h"

class CElvBaseStats;
class z48PBitStream;

class CElvTile : public z48PHeapObject, public z48PDbRecord {
public:
    // All tiles of a base have the same number of samples along a side, two at least, and of errors. False when memory
    // runs out.
    bool SetSize(uint32_t side, uint32_t errorCount);

    // Sets min, max and the order. Errors lie between 0 and 32766, neighbouring samples at most 8191 m apart.
    bool Pack(z48PStream& out);
    // After a failure the tile holds no usable data.
    bool Unpack(z48PStream& in);

    bool Load(z48PStream& stream) override { return Unpack(stream); }
    bool Save(z48PStream& stream) override { return Pack(stream); }

    // Sets min and max by the samples. Answers whether one of them is 0.
    bool UpdateMinMax();

    int16_t min = 0;  // metres, like the samples; the stored ones stop at 8191
    int16_t max = 0;
    uint8_t level = 0;  // 0 to 7
    bool byColumns = false;
    bool headerOnly = false;              // Unpack stops behind min, max, level and order
    CElvBaseStats* statistics = nullptr;  // hears of each tile packed

    z48std::vector<int16_t> m_ElvData;  // row by row
    z48std::vector<int16_t> m_Errs;

private:
    bool PackSamples(bool columnsFirst, z48PBitStream& out) const;
    uint32_t GetHeader() const;
    void SetHeader(uint32_t header);

    uint32_t m_side = 0;
};

// How much terrain is raised at a viewing distance in metres: 16, its true height, nearby and up to 184 far away. The
// threshold rules how early patches are drawn with less detail; it falls with the height, or with its root.
uint32_t GetLevelForDistance(uint32_t distance, uint32_t* threshold, bool linear);
