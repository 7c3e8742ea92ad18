// The TGA format: colours or indices, plain or in runs, from the top or from the bottom.
#include <algorithm>

#include "Platform/Core/Exception.h"
#include "Platform/Core/Log.h"
#include "Platform/IO/ByteCursor.h"
#include "Platform/IO/FileStream.h"
#include "Platform/Image/ImageReader.h"

namespace {

// Not laid out as in the file, where the header takes 18 bytes. ReadHeader fills the fields one by
// one and skips the rest.
struct TgaHeader {
    enum EImageType : uint8_t { Mapped = 1, TrueColor = 2, Compressed = 8 };  // the last one is added to the others
    static constexpr uint8_t kTopDown = 0x20;

    uint8_t idLength;
    uint8_t imageType;
    uint16_t mapLength;
    uint8_t mapEntryBits;
    uint16_t width;
    uint16_t height;
    uint8_t depth;
    uint8_t descriptor;

    // Taking off the flag makes 9 a compressed form of 1, and 10 one of 2.
    bool IsMapped() const { return (imageType & ~Compressed) == Mapped; }
    bool IsCompressed() const { return imageType & Compressed; }
    bool IsKnown() const {
        if (IsMapped()) return depth == 8;
        return (imageType & ~Compressed) == TrueColor && (depth == 15 || depth == 16 || depth == 24 || depth == 32);
    }
};

class CTgaReader final : public z48PImageReader {
public:
    explicit CTgaReader(std::span<const uint8_t> file) : m_data(file) {}

    bool ReadHeader() override {
        m_header.idLength = m_data.Read<uint8_t>();
        m_data.Skip(1);
        m_header.imageType = m_data.Read<uint8_t>();
        m_data.Skip(2);
        m_header.mapLength = m_data.Read<uint16_t>();
        m_header.mapEntryBits = m_data.Read<uint8_t>();
        m_data.Skip(4);
        m_header.width = m_data.Read<uint16_t>();
        m_header.height = m_data.Read<uint16_t>();
        m_header.depth = m_data.Read<uint8_t>();
        m_header.descriptor = m_data.Read<uint8_t>();
        // The reads above go unchecked, so this relies on the cursor remembering a failure.
        if (!m_data.Ok()) {
            Z48_LOG(Error, "Could not read file header");
            return false;
        }
        // Words have 5 bits a channel and one that is not used.
        const int32_t depth = m_header.depth == 16 ? 15 : m_header.depth;
        m_image = {m_header.width, m_header.height, depth, z48POffscreen::clrTypeBGR,
                   !(m_header.descriptor & TgaHeader::kTopDown)};
        // Rounded up to whole bytes: 15 and 16 bits give 2, 24 bits give 3.
        m_pixelSize = (m_header.depth + 7u) / 8;
        if (m_header.IsKnown() && SkipToPixels()) return true;
        Z48_RAISE(excExternal, 0);
        return false;
    }

    // Plain rows are handed out straight from the file's bytes, so only compressed ones need a
    // buffer.
    bool Start() override { return !m_header.IsCompressed() || z48PMakeRoom(m_row, GetRowSize()); }

    const uint8_t* ReadRow() override {
        if (!m_header.IsCompressed()) return m_data.ReadBytes(GetRowSize()).data();
        return ReadCompressedScanline() ? m_row.GetData() : nullptr;
    }

private:
    size_t GetRowSize() const { return m_pixelSize * m_header.width; }

    // A true-colour image may have a map too, which nothing uses.
    bool SkipToPixels() {
        m_data.Skip(m_header.idLength);
        const uint32_t entrySize = (m_header.mapEntryBits + 7u) / 8;
        const std::span<const uint8_t> map = m_data.ReadBytes(entrySize * m_header.mapLength);
        if (!m_data.Ok() || (m_header.IsMapped() && !ReadColorMap(map, entrySize))) return false;
        // The size of plain pixels is known beforehand, so a short file is refused before any row
        // is read. 64 bits are needed: 65535 by 65535 pixels of 4 bytes exceed 32. Runs are
        // checked as they are unpacked.
        return m_header.IsCompressed() || m_data.Fits(uint64_t{m_header.height} * GetRowSize());
    }

    bool ReadColorMap(std::span<const uint8_t> map, uint32_t entrySize) {
        // Accepts entries of 9 to 32 bits, which round up to 2, 3 or 4 bytes.
        if (!Z48_ASSERT_AS(entrySize >= 2 && entrySize <= 4, "false")) return false;
        // The palette is put together with red in the lowest byte, unlike true-colour pixels,
        // which stay BGR.
        m_image.type = z48POffscreen::clrTypeRGB;
        z48PByteCursor entries(map);
        // Entries beyond the size of m_palette are left out.
        for (size_t i = 0; i < std::min<size_t>(m_header.mapLength, m_palette.size()); ++i) {
            const uint8_t* entry = entries.ReadBytes(entrySize).data();
            if (entrySize == 2) {
                const uint32_t word = z48LoadUnaligned<uint16_t>(entry);
                // Moves each 5 bits to the top of their byte and leaves the low three at 0: full
                // red, 0x7C00, becomes 0xF8, and full blue, 0x001F, becomes 0xF80000.
                m_palette[i] = (word & 0x1F) << 19 | (word & 0x03E0) << 6 | (word & 0x7C00) >> 7;
            } else {
                // The file has blue first: bytes 1, 2, 3 become 0x010203. A fourth byte is
                // ignored.
                m_palette[i] = entry[0] << 16 | entry[1] << 8 | entry[2];
            }
        }
        return true;
    }

    // Packets hold one pixel and how often it comes, or that many pixels. They end with the row.
    bool ReadCompressedScanline() {
        constexpr uint8_t kRun = 0x80;
        for (size_t at = 0; at < m_row.GetSize();) {
            const uint8_t packet = m_data.Read<uint8_t>();
            if (!m_data.Ok()) return RefuseRow("Could not read RLE header");
            // The low seven bits hold the count less one. With 3 bytes a pixel, 0x82 repeats one
            // pixel to fill 9 bytes, and 0x02 is followed by 9 bytes of pixels.
            const size_t size = ((packet & ~kRun) + 1) * m_pixelSize;
            // The loop keeps at below the row size, so the subtraction cannot wrap.
            if (size > m_row.GetSize() - at) return RefuseRow("Too many pixels read");
            const std::span<const uint8_t> pixels = m_data.ReadBytes(packet & kRun ? m_pixelSize : size);
            if (!m_data.Ok()) {
                return RefuseRow(packet & kRun ? "Could not read from file" : "Could not open the image data");
            }
            // A run copies its single pixel until the end is reached, while a plain packet is done
            // in one turn.
            for (const size_t end = at + size; at < end; at += pixels.size()) {
                std::copy(pixels.begin(), pixels.end(), m_row.GetData() + at);
            }
        }
        return true;
    }

    static bool RefuseRow(const char* reason) {
        Z48_LOG(Error, "%s", reason);
        Z48_RAISE(excExternal, 0);
        return false;
    }

    z48PByteCursor m_data;
    TgaHeader m_header;
    size_t m_pixelSize = 0;
    CMemBuffer m_row;  // of a compressed image
};

}  // namespace

bool z48POffscreen::LoadTGA(z48PWTextRef path, PTypes kind, PColorDepth depth, PColorTypes type, int32_t alignment) {
    z48PBinFile file(path, z48PBinFile::ReadOnly);
    CMemBuffer bytes;
    if (!z48PReadAll(file, bytes)) {
        Z48_LOG(Error, "Could not open the image file");
        return false;
    }
    // The reader works on these bytes in place, so they must stay until Load returns.
    CTgaReader reader({bytes.GetData(), bytes.GetSize()});
    // A depth of 0 means clrDepthRGB here, whatever depth the image has.
    return Load(reader, kind, depth ? depth : clrDepthRGB, type, alignment);
}
