// Compressed buffers, streams and block streams with their tables.
#include "Platform/IO/ByteCursor.h"
#include "Platform/IO/MemStream.h"
#include "Platform/IO/ZLib.h"

namespace {

// Feeds the input in small pieces and forgets the output.
class TPump : public IInflateBuffer {
public:
    // The span is only a view, so the input must outlive the pump.
    explicit TPump(std::span<const uint8_t> input) : m_rest(input) {}

    bool ReadInput(bool& last) override {
        // At most 50 bytes go out at a time, so a longer stream is met in pieces: 120 bytes come
        // as 50, 50 and 20.
        m_piece = m_rest.first(std::min<size_t>(m_rest.size(), 50));
        m_rest = m_rest.subspan(m_piece.size());
        // The end is told together with the final piece. Empty input gives an empty piece that is
        // already the last.
        last = m_rest.empty();
        return true;
    }
    bool OutputBuffFilled(uint32_t) override { return true; }
    const uint8_t* InputData() override { return m_piece.data(); }
    uint32_t InputSize() override { return static_cast<uint32_t>(m_piece.size()); }
    uint8_t* OutputData() override { return m_output; }
    uint32_t OutputSpace() override { return sizeof m_output; }

private:
    std::span<const uint8_t> m_rest;
    std::span<const uint8_t> m_piece;
    uint8_t m_output[100];
};

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    z48PByteCursor input(data, size);
    const uint8_t kind = input.Read<uint8_t>();
    // The value runs from 8 to 16: a kind of 8 gives 16, and 9 starts again at 8.
    const int32_t bits = 8 + kind % 9;
    int64_t offsets[4];
    // Signed 16-bit values let the table hold negative offsets and ones far beyond the data.
    for (int64_t& offset : offsets) offset = input.Read<int16_t>();
    const std::span<const uint8_t> packed = input.ReadBytes(input.Remaining());
    if (packed.empty()) return 0;

    uint8_t unpacked[5000];
    uint32_t length = sizeof unpacked;
    z48PZip::UncompressBuffer(packed.data(), static_cast<uint32_t>(packed.size()), unpacked, length, kind & 1);
    TPump pump(packed);
    z48PZip::InflateStream(pump, kind & 1);

    z48PBinMem source(packed), target;
    z48PZip::UncompressBlocks(source, target, bits, offsets);
    z48PZip reader;
    if (!reader.InitBlockReader(bits)) return 0;
    // One reader takes the four table entries out of order, with jumps forwards and back.
    for (uint32_t index : {2, 0, 1, 3}) reader.ReadBlock(source, offsets, index, unpacked, kind & 2);
    return 0;
}
