// A file of chains whose links may lead anywhere, read, rewritten and freed.
#include "Platform/IO/ByteCursor.h"
#include "Platform/IO/ClusterStream.h"
#include "Platform/Text/SString.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    z48PByteCursor input(data, size);
    // Between 1 and 40, so it can serve as a divisor in the steps below: a byte of 255 gives 1 +
    // 15 = 16.
    const uint32_t clusterSize = 1 + input.Read<uint8_t>() % 40;
    const bool wideLinks = input.Read<uint8_t>() & 1;
    const int64_t freeHead = input.Read<int16_t>();
    // Up to 32 bytes are steps of two bytes each, so 16 at most; the bytes after them become the
    // file.
    z48PByteCursor steps(input.ReadBytes(input.Remaining() < 32 ? input.Remaining() : 32));

    z48PBinMem file;
    file.Write(input.Current(), static_cast<uint32_t>(input.Remaining()));
    z48PClusterStream clusters;
    clusters.Open(file, clusterSize, freeHead, wideLinks);

    uint8_t buffer[200] = {};
    z48PAText<50> text;
    while (!steps.AtEnd()) {
        const uint8_t step = steps.Read<uint8_t>();
        const uint8_t value = steps.Read<uint8_t>();
        // The first byte of a step picks the call and the second is its argument. The calls come
        // in any order, so a read or write may run with no cluster begun.
        switch (step % 8) {
            case 0:
                file.Seek(value < file.GetSize() ? value : 0, z48PStream::Begin);
                break;
            case 1:
                clusters.BeginReadCluster(value % clusterSize);
                break;
            case 2:
                // At most 199 bytes, which the buffer of 200 holds.
                clusters.Read(buffer, value % sizeof buffer);
                break;
            case 3:
                clusters.Read(text);
                break;
            case 4:
                clusters.ReadLine(text);
                break;
            case 5:
                clusters.BeginWriteCluster(value % clusterSize);
                break;
            case 6:
                clusters.Write(buffer, value % sizeof buffer), clusters.EndCluster();
                break;
            case 7:
                clusters.FreeChain(value);
                // The value is not fitted to the file, so a chain may be freed from a cluster that
                // lies past its end.
                break;
        }
    }
    // Whatever the links say, a stream grows by what is written to it and no more.
    if (file.GetSize() > static_cast<int64_t>(size + 32 * (sizeof buffer + 2) * 9)) __builtin_trap();
    return 0;
}
