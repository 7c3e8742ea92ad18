// The file of a zone of satellite squares with any insides. Whatever it holds, each square is loaded or else absent
// from then on, and one that is added can be read.
#include <cstring>

#include "Engine/MapRes/WorldMap/Satellite/SatSquareCache.h"
#include "Platform/Image/Offscreen.h"
#include "tests/fuzz/FuzzScene.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    static const MemoryFolder files;
    static const bool isRunning = z48Platform::Init();
    files.Write("0_0_128.sat", std::string(data, data + size));
    FuzzOnlineMode onlineMode;
    CTempTilesFolder folder(onlineMode);
    folder.SetPath(z48PWString(files.Path().c_str()));
    CSatSquareCache cache;
    if (!isRunning || !cache.Open(folder)) return 0;

    for (int32_t level = 0; level <= 2; ++level) {
        for (int32_t i = 0; i < 1 << 2 * level; ++i) {
            const TSatSquareId square(i % (1 << level), i >> level, level);
            z48POffscreen image;
            const ESatRead read = cache.ReadSquare(square, image);
            if (read == ESatRead::Damaged && cache.HasSquare(square)) __builtin_trap();
            if (read != ESatRead::Damaged && i != 0) continue;

            uint8_t record[512] = {};
            const uint64_t word = square.GetWord();
            std::memcpy(record, &word, sizeof word);
            if (!cache.AddSquareData({square, record}) || cache.ReadSquare(square, image) != ESatRead::Loaded)
                __builtin_trap();
        }
    }
    return 0;
}
