/*
 * Packs and unpacks data with zlib in three ways. Whole buffers go through one call into given
 * memory or into m_buffer, of which m_length bytes are in use. Longer data goes through a callback
 * object that supplies input and takes output piece by piece. Block files are raw deflate data cut
 * at flushes, with a table of offsets that CompressBlocks makes and UncompressBlocks or ReadBlock
 * uses. InitBlockReader has to come before ReadBlock, which loads its packed bytes into the same
 * m_buffer and so overwrites what was there.
 */
#include "Platform/IO/ZLib.h"

#include <zlib.h>

#include <algorithm>
#include <cstring>

#include "Platform/Core/Assert.h"
#include "Platform/Core/Exception.h"
#include "Platform/IO/StreamBase.h"

namespace {

// Window bits as zlib takes them: its own format, gzip (16 more) with a window of 2^9 bytes, and raw data (negative).
constexpr int kZlibFormat = 15;
constexpr int kGzipFrame = 16 + 9;
constexpr int kMemoryLevel = 8;

// The window bits also set the block size, from 512 to 32768 bytes.
constexpr int32_t kMinBlockBits = 9;
constexpr int32_t kMaxBlockBits = 15;

int GetCompressLevel(int32_t quality) {
    switch (quality) {
        case 2:
            return 5;
        case 3:
            return 9;
        default:
            return 1;
    }
}

// What deflate makes of that many bytes at worst, with the flush behind them.
constexpr uint64_t PackedBound(uint64_t size) {
    // A block of 32768 bytes gets 32768 + 4096 + 512 + 32 = 37408. The sum is 64 bits wide, so
    // that GrowBuffer can reject what exceeds 32 bits.
    return size + size / 8 + size / 64 + 32;
}

Bytef* Bytes(const void* data) {
    return static_cast<Bytef*>(const_cast<void*>(data));
}

// One running compression or decompression.
template <int (*end)(z_streamp)>
class CZStream {
public:
    ~CZStream() {
        if (m_ready) end(&m_stream);
    }

    void SetInput(const void* data, uint32_t size) {
        m_stream.next_in = Bytes(data);
        m_stream.avail_in = size;
    }
    void SetOutput(void* data, uint32_t size) {
        m_stream.next_out = Bytes(data);
        // The room is remembered because zlib counts avail_out down; the difference is what has
        // been produced since.
        m_stream.avail_out = m_space = size;
    }
    uint32_t GetInputLeft() const { return m_stream.avail_in; }
    uint32_t GetProduced() const { return m_space - m_stream.avail_out; }
    bool IsOutputFull() const { return m_stream.avail_out == 0; }

protected:
    z_stream m_stream = {};
    uint32_t m_space = 0;
    bool m_ready = false;
};

class CDeflater : public CZStream<deflateEnd> {
public:
    bool Init(int level, int windowBits) {
        return m_ready =
                   deflateInit2(&m_stream, level, Z_DEFLATED, windowBits, kMemoryLevel, Z_DEFAULT_STRATEGY) == Z_OK;
    }
    int Run(int flush) { return deflate(&m_stream, flush); }
};

class CInflater : public CZStream<inflateEnd> {
public:
    bool Init(int windowBits) { return m_ready = inflateInit2(&m_stream, windowBits) == Z_OK; }
    void Reset() { inflateReset(&m_stream); }
    int Run(int flush) { return inflate(&m_stream, flush); }

    // Unpacks a piece that ends in a flush. False when it is damaged or holds more than there is room for.
    bool RunPiece() {
        // Z_BUF_ERROR only says that no progress was possible, as with an empty piece, so the
        // input left over decides. The stream is not ended here, and the next piece may refer back
        // to the data of this one.
        const int status = Run(Z_SYNC_FLUSH);
        return (status == Z_OK || status == Z_STREAM_END || status == Z_BUF_ERROR) && GetInputLeft() == 0;
    }
};

bool IsBlockSize(int32_t windowBits) {
    return windowBits >= kMinBlockBits && windowBits <= kMaxBlockBits;
}

// Where a block lies in the compressed stream: none when the table, which comes from a file, holds no such block.
struct TBlockRange {
    int64_t offset = 0;
    uint32_t size = 0;
};
bool FindBlock(std::span<const int64_t> offsets, size_t index, uint64_t maxSize, TBlockRange& range) {
    // The table holds one entry more than there are blocks: with 0, 300, 700, index 1 gives 400
    // bytes at 300 and index 2 fails. The first test also keeps index + 1 from wrapping round.
    if (index >= offsets.size() || index + 1 >= offsets.size()) return false;
    const int64_t begin = offsets[index];
    const int64_t end = offsets[index + 1];
    if (begin < 0 || end < begin || static_cast<uint64_t>(end - begin) > maxSize) return false;
    range = {begin, static_cast<uint32_t>(end - begin)};
    return true;
}

}  // namespace

// Lives from one ReadBlock to the next, since blocks cut with a sync flush may refer back to data
// of earlier ones. It stays at one address on the heap because zlib's state points back to its
// stream.
class z48PBlockInflater : public z48PHeapObject {
public:
    explicit z48PBlockInflater(int32_t windowBits) : blockSize(uint32_t{1} << windowBits) {}

    CInflater stream;
    uint32_t blockSize;
};

z48PZip::z48PZip() = default;

z48PZip::~z48PZip() {
    CloseWriter();
    CloseArchive();
}

// On entry length is the room in the destination, afterwards the bytes stored; a failure, such as
// too little room, leaves it unchanged.
bool z48PZip::CompressBuffer(const void* source, uint32_t sourceLength, void* destination, uint32_t& length,
                             int32_t quality, bool gzip) {
    if (!Z48_ASSERT_AS(source && destination, "pSrcBuff != NULL && pDstBuff != NULL")) return false;
    CDeflater stream;
    if (!stream.Init(GetCompressLevel(quality), gzip ? kGzipFrame : kZlibFormat)) return false;
    stream.SetInput(source, sourceLength);
    stream.SetOutput(destination, length);
    if (stream.Run(Z_FINISH) != Z_STREAM_END) return false;
    length = stream.GetProduced();
    return true;
}

bool z48PZip::UncompressBuffer(const void* source, uint32_t sourceLength, void* destination, uint32_t& length,
                               bool gzip, int32_t* zlibStatus) {
    if (!Z48_ASSERT_AS(source && destination, "pSrcBuff != NULL && pDstBuff != NULL")) return false;
    CInflater stream;
    int status = Z_MEM_ERROR;
    if (stream.Init(gzip ? kGzipFrame : kZlibFormat)) {
        stream.SetInput(source, sourceLength);
        stream.SetOutput(destination, length);
        status = stream.Run(Z_FINISH);
        // Without progress although there is room, the source is cut short.
        if (status == Z_NEED_DICT || (status == Z_BUF_ERROR && !stream.IsOutputFull())) status = Z_DATA_ERROR;
    }
    // A full destination stays Z_BUF_ERROR, which tells the caller that more room may help, while
    // a source cut short has become Z_DATA_ERROR.
    if (zlibStatus) *zlibStatus = status == Z_STREAM_END ? Z_OK : status;
    if (status != Z_STREAM_END) return false;
    length = stream.GetProduced();
    return true;
}

// Grows only, so the buffer may be larger than m_length. Sizes come in 64 bits so that sums are
// tested before they are narrowed.
bool z48PZip::GrowBuffer(uint64_t size) {
    return size <= UINT32_MAX && (size <= m_buffer.GetSize() || m_buffer.Resize(size));
}

bool z48PZip::SetBuffer(const void* data, uint32_t length) {
    if (!GrowBuffer(uint64_t{length} + 64)) return false;
    if (data && length > 0) std::memcpy(m_buffer.GetData(), data, length);
    m_length = length;
    return true;
}

bool z48PZip::CompressFromBuffer(void* destination, uint32_t& length, int32_t quality) const {
    return Z48_ASSERT_AS(destination, "pBuff != NULL") &&
           CompressBuffer(m_buffer.GetData(), m_length, destination, length, quality, false);
}

bool z48PZip::CompressToBuffer(const void* source, uint32_t sourceLength, int32_t quality) {
    if (!Z48_ASSERT_AS(source, "pBuff != NULL") || !GrowBuffer(PackedBound(sourceLength))) return false;
    uint32_t length = static_cast<uint32_t>(m_buffer.GetSize());
    if (!CompressBuffer(source, sourceLength, m_buffer.GetData(), length, quality, false)) return false;
    m_length = length;
    return true;
}

bool z48PZip::UncompressFromBuffer(void* destination, uint32_t& length, bool gzip) const {
    return Z48_ASSERT_AS(destination, "pBuff != NULL") &&
           UncompressBuffer(m_buffer.GetData(), m_length, destination, length, gzip);
}

bool z48PZip::UncompressToBuffer(const void* source, uint32_t sourceLength, uint32_t size) {
    if (!Z48_ASSERT_AS(source, "pBuff != NULL") || !GrowBuffer(size)) return false;
    if (!UncompressBuffer(source, sourceLength, m_buffer.GetData(), size, false)) return false;
    // UncompressBuffer has replaced size by the true count, which may be smaller than the expected
    // one.
    m_length = size;
    return true;
}

// Answers 0 once zlib has met the end of its data, and a negative number on failure. The end is
// found in the data itself and not through last, so input that runs dry earlier gives -9.
int32_t z48PZip::InflateStream(IInflateBuffer& buffer, bool gzip) {
    CInflater stream;
    if (!stream.Init(gzip ? kGzipFrame : kZlibFormat)) return -1;
    for (;;) {
        bool last = false;
        if (!buffer.ReadInput(last)) return -2;
        if (buffer.InputSize() == 0) return -9;
        stream.SetInput(buffer.InputData(), buffer.InputSize());
        do {
            const uint32_t space = buffer.OutputSpace();
            if (space == 0) return -7;
            stream.SetOutput(buffer.OutputData(), space);
            const int status = stream.Run(Z_NO_FLUSH);
            // Z_BUF_ERROR goes on: when the output was filled exactly as the input ran out, the
            // next run has nothing to do, produces 0 bytes and leads to new input.
            switch (status) {
                case Z_NEED_DICT:
                    return -3;
                case Z_DATA_ERROR:
                    return -4;
                case Z_MEM_ERROR:
                    return -5;
                case Z_STREAM_ERROR:
                    return -6;
            }
            if (!buffer.OutputBuffFilled(stream.GetProduced())) return -7;
            // Tested after the output is handed over, or the final bytes would be lost.
            if (status == Z_STREAM_END) return 0;
        } while (stream.IsOutputFull());
    }
}

int32_t z48PZip::DeflateStream(IInflateBuffer& buffer, int32_t level, bool gzip) {
    CDeflater stream;
    level = std::clamp<int32_t>(level, Z_DEFAULT_COMPRESSION, Z_BEST_COMPRESSION);
    if (!stream.Init(level, gzip ? kGzipFrame : kZlibFormat)) return -1;
    for (;;) {
        bool last = false;
        if (!buffer.ReadInput(last)) return -2;
        stream.SetInput(buffer.InputData(), buffer.InputSize());
        int status;
        // A full output may leave data inside zlib, so it runs again; a stream that had just
        // finished then answers Z_STREAM_END once more.
        do {
            const uint32_t space = buffer.OutputSpace();
            if (space == 0) return -4;
            stream.SetOutput(buffer.OutputData(), space);
            status = stream.Run(last ? Z_FINISH : Z_NO_FLUSH);
            if (status == Z_STREAM_ERROR) return -3;
            if (!buffer.OutputBuffFilled(stream.GetProduced())) return -4;
        } while (stream.IsOutputFull());
        if (stream.GetInputLeft() != 0) return -5;
        if (last) return status == Z_STREAM_END ? 0 : -6;
    }
}

// Reads on from the source's position and writes from the start of the destination. With 15 window
// bits, 70000 bytes become blocks of 32768, 32768 and 4464 bytes and four offsets, the last being
// the packed size.
bool z48PZip::CompressBlocks(z48PStream& source, z48PStream& destination, int32_t windowBits,
                             z48std::vector<int64_t>& offsets, int32_t quality, bool fullFlush) {
    CDeflater stream;
    CMemBuffer input, output;
    if (!IsBlockSize(windowBits) || !stream.Init(GetCompressLevel(quality), -windowBits)) {
        Z48_RAISE(excInvalidValue, 0);
        return false;
    }
    const uint32_t blockSize = uint32_t{1} << windowBits;
    if (!input.Resize(blockSize) || !output.Resize(PackedBound(blockSize)) || !destination.SeekToBegin()) return false;
    offsets.assign(1, 0);
    while (const uint32_t count = source.Read(input.GetData(), blockSize)) {
        stream.SetInput(input.GetData(), count);
        stream.SetOutput(output.GetData(), static_cast<uint32_t>(output.GetSize()));
        // The flush ends each block on a byte boundary. A full flush also drops the history, so
        // that the block can be unpacked alone. A full output counts as failure because the flush
        // may then be incomplete.
        if (stream.Run(fullFlush ? Z_FULL_FLUSH : Z_SYNC_FLUSH) != Z_OK || stream.IsOutputFull()) {
            Z48_RAISE(excBufferOverflow, 0);
            return false;
        }
        if (destination.Write(output.GetData(), stream.GetProduced()) != stream.GetProduced()) {
            Z48_RAISE(excFileWrite, 0);
            return false;
        }
        offsets.push_back(destination.Tell());
    }
    return true;
}

bool z48PZip::UncompressBlocks(z48PStream& source, z48PStream& destination, int32_t windowBits,
                               std::span<const int64_t> offsets) {
    CInflater stream;
    CMemBuffer input, output;
    if (!IsBlockSize(windowBits) || !stream.Init(-windowBits)) {
        Z48_RAISE(excInvalidValue, 0);
        return false;
    }
    const uint32_t blockSize = uint32_t{1} << windowBits;
    if (!input.Resize(PackedBound(blockSize)) || !output.Resize(blockSize) || !destination.SeekToBegin()) return false;
    // The offsets serve only for the sizes: the source is read on without seeking and must stand
    // at the first block. Fewer than two entries mean no blocks, and success.
    for (size_t i = 0; i + 1 < offsets.size(); ++i) {
        TBlockRange range;
        if (!FindBlock(offsets, i, input.GetSize(), range)) {
            Z48_RAISE(excBufferOverflow, 0);
            return false;
        }
        if (source.Read(input.GetData(), range.size) != range.size) {
            Z48_RAISE(excFileRead, 0);
            return false;
        }
        stream.SetInput(input.GetData(), range.size);
        stream.SetOutput(output.GetData(), blockSize);
        if (!stream.RunPiece()) {
            Z48_RAISE(excBufferOverflow, 0);
            return false;
        }
        if (destination.Write(output.GetData(), stream.GetProduced()) != stream.GetProduced()) {
            Z48_RAISE(excFileWrite, 0);
            return false;
        }
    }
    return true;
}

bool z48PZip::InitBlockReader(int32_t windowBits) {
    // Dropped first, so that after a failure ReadBlock answers 0 instead of using an old window
    // size.
    m_blockInflater.reset();
    if (!IsBlockSize(windowBits)) return false;
    std::unique_ptr<z48PBlockInflater> inflater(new z48PBlockInflater(windowBits));
    if (!inflater->stream.Init(-windowBits) || !GrowBuffer(PackedBound(inflater->blockSize))) return false;
    m_blockInflater = std::move(inflater);
    return true;
}

// Answers the bytes unpacked, 0 on failure. Blocks written with a full flush may be read in any
// order when fullFlush is set; without it the inflater needs the history, so they must be read one
// after the other from the first.
uint32_t z48PZip::ReadBlock(z48PStream& stream, std::span<const int64_t> offsets, uint32_t index,
                            std::span<uint8_t> output, bool fullFlush) {
    TBlockRange range;
    if (!m_blockInflater || !FindBlock(offsets, index, m_buffer.GetSize(), range)) return 0;
    if (!stream.Seek(range.offset, z48PStream::Begin) || stream.Read(m_buffer.GetData(), range.size) != range.size) {
        return 0;
    }
    CInflater& inflater = m_blockInflater->stream;
    // Clears the history and also the error of an earlier damaged block, which would otherwise
    // make later runs fail.
    if (fullFlush) inflater.Reset();
    inflater.SetInput(m_buffer.GetData(), range.size);
    inflater.SetOutput(output.data(),
                       static_cast<uint32_t>(std::min<size_t>(output.size(), m_blockInflater->blockSize)));
    return inflater.RunPiece() ? inflater.GetProduced() : 0;
}
