// Codes the numbers of an elevation tile: samples as the steps from one to the next, patch errors as they are. Four or
// more equal ones in a row are written once, with their count.
#pragma once

#include <span>

#include "Platform/IO/BitStream.h"

class CElvPacker {
public:
    // The flag picks the longer form of the run counts, which tiles with land below the sea are written in.
    explicit CElvPacker(bool longCounts) : m_longCounts(longCounts) {}

    // Steps of up to 8191 either way.
    bool PackDeltas(std::span<const int16_t> samples, z48PBitStream& out) const;
    // Fails when a run goes on beyond the samples.
    static bool UnpackDeltas(std::span<int16_t> samples, z48PBitStream& in);

    // Values from 0 to 32766.
    static bool PackRLE(std::span<const int16_t> values, z48PBitStream& out);
    static bool UnpackRLE(std::span<int16_t> values, z48PBitStream& in);

    // One step: the class of its magnitude and as many bits as the class has, with the sign below them.
    static bool WriteBitStreamVal(int16_t value, z48PBitStream& out);
    static bool ReadBitStreamVal(int16_t& value, z48PBitStream& in);

private:
    bool m_longCounts;
};
