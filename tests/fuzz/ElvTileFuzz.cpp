#include <cstdlib>

#include "Engine/MapRes/WorldMap/Data/ElvTile.h"
#include "Platform/IO/MemStream.h"

// A tile as it comes out of a record, whatever its bytes. What can be read and packed again has to come back the same.
extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    z48PBinMem record(data, static_cast<uint32_t>(size)), again;
    CElvTile tile, second;
    if (!tile.SetSize(17, 20) || !tile.Unpack(record) || !tile.Pack(again)) return 0;
    again.SeekToBegin();
    if (!second.SetSize(17, 20) || !second.Unpack(again) || second.m_ElvData != tile.m_ElvData) std::abort();
    return 0;
}
