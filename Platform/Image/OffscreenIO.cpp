// Image files into offscreens and back: what all formats share, and the BMP format.
#include <algorithm>
#include <cstdlib>

#include "Platform/Core/Exception.h"
#include "Platform/IO/ByteCursor.h"
#include "Platform/IO/FileUtils.h"
#include "Platform/Image/ImageReader.h"
#include "Platform/Image/pngp.h"

namespace {

// A few bytes can announce any size, so there is a limit to what is believed.
constexpr int64_t kMostPixels = 64 << 20;

constexpr uint16_t kBmpSignature = 0x4D42;  // "BM"
constexpr uint32_t kBmpHeaderSize = 14;
constexpr uint32_t kBmpInfoSize = 40;
constexpr int32_t kBmpAlignment = 4;  // of rows
// Words whose channels are given by three masks behind the info.
constexpr uint32_t kBmpBitFields = 3;
// Green is the middle channel: bits 5 to 10 in words of 5-6-5, bits 5 to 9 in words of 5-5-5. That
// is enough to tell the two apart.
constexpr uint32_t kGreenOf6Bits = 0x07E0;
constexpr uint32_t kGreenOf5Bits = 0x03E0;

// Hands out pointers into the file's bytes instead of copying rows, so those bytes must outlive
// the reader. Parse checks beforehand that all rows are there.
class CBmpReader final : public z48PImageReader {
public:
    explicit CBmpReader(std::span<const uint8_t> file) : m_file(file) {}

    // Whatever Parse objects to is reported in one place, as the same exception.
    bool ReadHeader() override {
        if (Parse()) return true;
        Z48_RAISE(excInvalidValue, 0);
        return false;
    }
    // The line size includes the padding, so each call ends at the start of the next row. Rows
    // come in the order of the file; ImportRows puts them in their places.
    const uint8_t* ReadRow() override { return m_rows.ReadBytes(m_lineSize).data(); }

private:
    bool Parse() {
        z48PByteCursor header(m_file);
        const auto signature = header.Read<uint16_t>();
        // The file size and two reserved words, which aren't needed. The pixel offset follows at
        // byte 10.
        header.Skip(8);
        const auto pixelOffset = header.Read<uint32_t>();
        const auto infoSize = header.Read<uint32_t>();
        const auto width = header.Read<int32_t>();
        const auto height = header.Read<int32_t>();
        // The number of planes.
        header.Skip(2);
        const auto bits = header.Read<uint16_t>();
        const auto compression = header.Read<uint32_t>();
        if (signature != kBmpSignature || pixelOffset < kBmpHeaderSize + kBmpInfoSize) return false;
        // Only plain pixels and pixels with masks are read; run-length compression is turned down
        // here.
        if (compression != 0 && compression != kBmpBitFields) return false;

        // A negative height marks a picture stored from the top, so the size is taken without its
        // sign and the sign goes into bottomUp below.
        const z48POffscreen::TInfo info{width, std::abs(height), z48POffscreen::PColorDepth(bits),
                                        z48POffscreen::clrTypeBGR, kBmpAlignment};
        if (!info.IsValid()) return false;
        m_lineSize = info.GetLineSize();
        // Has to be filled before the next two steps: ReadPalette changes the type in it and
        // ReadMasks may change the depth.
        m_image = {width, info.height, bits, z48POffscreen::clrTypeBGR, height > 0};
        // The palette begins behind the info, whose announced size counts only if it's more than
        // 40 bytes, and ends where the pixels begin.
        if (HasPalette()) ReadPalette(kBmpHeaderSize + std::max(infoSize, kBmpInfoSize), pixelOffset);
        if (bits == z48POffscreen::clrDepth64k && !ReadMasks(compression)) return false;

        m_rows = z48PByteCursor(m_file);
        // With this check all rows are known to lie in the file, before room is made for the
        // picture.
        return m_rows.Seek(pixelOffset) && m_rows.Fits(info.GetSize());
    }

    void ReadPalette(uint32_t from, uint32_t to) {
        // The entries are turned to red first below, so the type must say so, or ImportRows would
        // swap them wrongly.
        m_image.type = z48POffscreen::clrTypeRGB;
        z48PByteCursor entries(m_file.first(std::min<size_t>(to, m_file.size())));
        entries.Seek(from);
        for (uint32_t& color : m_palette) {
            // A palette may have fewer entries than the table; the others are left as they were.
            if (!entries.Fits(1, sizeof color)) return;
            // The file has blue, green, red and an unused byte. Bytes 10 20 30 00 are read as
            // 0x00302010 and become 0x00102030, with red lowest.
            color = __builtin_bswap32(entries.Read<uint32_t>()) >> 8;
        }
    }

    bool ReadMasks(uint32_t compression) {
        z48PByteCursor masks(m_file);
        // The red mask stands at byte 54 and is passed over; green follows at 58.
        masks.Seek(kBmpHeaderSize + kBmpInfoSize + sizeof(uint32_t));
        // Without masks, 16-bit words are 5-5-5 by the format's own rule.
        const uint32_t green = compression == kBmpBitFields ? masks.Read<uint32_t>() : kGreenOf5Bits;
        // A pixel still takes two bytes; 15 only tells the import which bits belong to which
        // channel.
        if (green == kGreenOf5Bits) m_image.depth = 15;
        return green == kGreenOf5Bits || green == kGreenOf6Bits;
    }

    std::span<const uint8_t> m_file;
    // Stands at the next row to be handed out, once Parse has succeeded.
    z48PByteCursor m_rows;
    int32_t m_lineSize = 0;
};

// Writes the file header, the info and then the rows from GetRow(0) on. The first write that falls
// short ends it with false.
bool WriteBmp(z48PStream& stream, const z48POffscreen& offscreen) {
    z48std::vector<uint8_t> info;
    if (!offscreen.GetBitmapInfo(info)) return false;
    z48POffscreen::TInfo stored = offscreen.GetInfo();
    // The sizes and the padding are those of the file, whose rows are aligned to 4 bytes, while
    // GetRow goes by the offscreen's own alignment.
    stored.alignment = kBmpAlignment;
    const auto infoSize = static_cast<uint32_t>(info.size()), pixelSize = static_cast<uint32_t>(stored.GetSize());
    // The type of each value sets its width in the file: 2 bytes of signature, then the file size,
    // a reserved zero and the pixel offset at 4 bytes each, 14 in all.
    bool isWritten = stream.Write(kBmpSignature) && stream.Write(kBmpHeaderSize + infoSize + pixelSize) &&
                     stream.Write(uint32_t{0}) && stream.Write(kBmpHeaderSize + infoSize) &&
                     stream.Write(info.data(), infoSize) == infoSize;

    constexpr uint8_t kPadding[kBmpAlignment] = {};
    const auto width = static_cast<uint32_t>(stored.GetByteWidth());
    // At 24 bits a row of 5 pixels has 15 bytes and gets 1 of padding.
    const auto padding = static_cast<uint32_t>(stored.GetLinePadding());
    const z48POffscreenLock lock(offscreen);
    for (int32_t y = 0; isWritten && y < stored.height; ++y) {
        isWritten = stream.Write(offscreen.GetRow(y), width) == width && stream.Write(kPadding, padding) == padding;
    }
    return isWritten;
}

bool ImportRows(z48PImageReader& reader, z48POffscreen& target) {
    const z48PImageReader::TImage& image = reader.GetImage();
    const z48POffscreenLock lock(target);
    // One context serves all rows: ImportPixels moves dst on after its single row, and src is set
    // anew each time.
    z48POffscreen::TImportContext context = {.srcDepth = image.depth,
                                             .srcPalette = reader.GetPalette().data(),
                                             .dst = target.GetRow(image.bottomUp ? image.height - 1 : 0),
                                             .dstDepth = target.GetColorDepth(),
                                             .dstLineSize = target.GetLineSize(),
                                             .rows = 1,
                                             .columns = image.width,
                                             .swapRB = image.type != target.GetColorType()};
    // The first row of the file belongs at the bottom, so the target is walked upwards from its
    // last row.
    if (image.bottomUp) context.dstLineSize = -context.dstLineSize;
    for (int32_t row = 0; row < image.height; ++row) {
        context.src = reader.ReadRow();
        if (!context.src || !z48POffscreen::ImportPixels(context)) return false;
    }
    return true;
}

}  // namespace

// Reports the lack of memory itself, so callers need only pass the false on.
bool z48PMakeRoom(CMemBuffer& buffer, size_t size) {
    if (buffer.Resize(size)) return true;
    Z48_RAISE(excMemory, 0);
    return false;
}

// Reads from the beginning, wherever the stream stands. An empty stream, one above INT32_MAX bytes
// and a short read all fail.
bool z48PReadAll(z48PStream& stream, CMemBuffer& bytes) {
    const int64_t size = stream.GetSize();
    if (!stream.IsOpen() || size <= 0 || size > INT32_MAX || !stream.SeekToBegin()) return false;
    return z48PMakeRoom(bytes, static_cast<size_t>(size)) &&
           stream.Read(bytes.GetData(), static_cast<uint32_t>(size)) == size;
}

bool z48POffscreen::RequirePixels() const {
    if (IsEmpty()) Z48_RAISE(excNotInitialized, 0);
    return !IsEmpty();
}

// The path for all readers: header, room, start, rows. Each step needs the one before it, and the
// first failure skips the rest.
bool z48POffscreen::Load(z48PImageReader& reader, PTypes kind, PColorDepth depth, PColorTypes type, int32_t alignment) {
    // Still unfilled at this point; being a reference, it shows what ReadHeader puts there.
    const z48PImageReader::TImage& image = reader.GetImage();
    const auto makeRoom = [&] {
        // The product is taken in 64 bits, as two large sides would overflow 32.
        if (image.width < 1 || image.height < 1 || int64_t{image.width} * image.height > kMostPixels) {
            Z48_RAISE(excInvalidValue, 0);
            return false;
        }
        // A depth of 0 asks for that of the file. Offscreens store 15-bit pixels as 16-bit ones.
        if (depth == 0) depth = image.depth == 15 ? clrDepth64k : PColorDepth(image.depth);
        const TInfo info = {image.width, image.height, depth, type, alignment};
        if (Create(kind, info)) return true;
        // If the description is valid and Create still fails for this kind, memory is what was
        // missing.
        if (kind == typeMemory && info.IsValid()) Z48_RAISE(excMemory, 0);
        return false;
    };
    if (!reader.ReadHeader() || !makeRoom() || !reader.Start() || !ImportRows(reader, *this)) {
        // The caller gets an empty offscreen rather than a half-read picture.
        Destroy();
        return false;
    }
    // Only if the pixels are still indices do they need the palette; otherwise the import has
    // already replaced them by colours.
    if (reader.HasPalette() && m_info.depth == image.depth) {
        for (int32_t i = 0; i < GetColorTableSize(); ++i) SetColorTableEntry(i, reader.GetPalette()[i]);
    }
    return true;
}

// The extension alone picks the loader, whatever its case; the contents aren't tried against other
// formats. Returns the number of the format, or 0 for an unknown extension or a failed load.
int32_t z48POffscreen::LoadImage(z48PWTextRef path, PTypes kind, PColorDepth depth, PColorTypes type,
                                 int32_t alignment) {
    static constexpr struct {
        const char16_t* extension;
        bool (z48POffscreen::*load)(z48PWTextRef, PTypes, PColorDepth, PColorTypes, int32_t);
        int32_t result;
    } kFormats[] = {
        {u"bmp", &z48POffscreen::LoadBMP, 1},  {u"gif", &z48POffscreen::LoadGIF, 1},
        {u"jpg", &z48POffscreen::LoadJPEG, 2}, {u"jpeg", &z48POffscreen::LoadJPEG, 2},
        {u"png", &z48POffscreen::LoadPNG, 3},  {u"tga", &z48POffscreen::LoadTGA, 5},
    };
    const std::u16string_view name = path.View();
    const size_t dot = name.rfind(u'.');
    // A name without a dot, or with its only dot in front, has no extension.
    if (dot == 0 || dot == name.npos) return 0;
    const z48PWString extension(name.substr(dot + 1));
    for (const auto& format : kFormats) {
        if (extension.CompareNoCase(format.extension) != 0) continue;
        return (this->*format.load)(path, kind, depth, type, alignment) ? format.result : 0;
    }
    return 0;
}

bool z48POffscreen::LoadBMP(z48PWTextRef path, PTypes kind, PColorDepth depth, PColorTypes type, int32_t alignment) {
    z48PBinFile file(path, z48PBinFile::ReadOnly);
    // Whether the file could be opened is checked in z48PReadAll.
    return LoadBMPFromStream(file, kind, depth, type, alignment);
}

bool z48POffscreen::LoadBMPFromStream(z48PStream& stream, PTypes kind, PColorDepth depth, PColorTypes type,
                                      int32_t alignment) {
    // Must live until Load is done, because the reader points into it.
    CMemBuffer file;
    if (!z48PReadAll(stream, file)) return false;
    CBmpReader reader({file.GetData(), file.GetSize()});
    return Load(reader, kind, depth, type, alignment);
}

bool z48POffscreen::SaveBMP(z48PWTextRef path) const {
    if (!RequirePixels()) return false;
    z48POffscreen converted;
    // WriteBmp puts out the rows byte for byte and the format wants blue first, so other
    // offscreens go through a converted copy.
    const bool fits = m_info.type == clrTypeBGR;
    if (!fits && !converted.Copy(*this, clrTypeBGR, 1)) return false;
    z48PFileReplacement file(path);
    // Commit comes last, so it's reached only once every byte has been written.
    return file.IsOpen() && WriteBmp(file.GetFile(), fits ? *this : converted) && file.Commit();
}

bool z48POffscreen::LoadPNG(z48PWTextRef path, PTypes kind, PColorDepth depth, PColorTypes type, int32_t alignment) {
    return z48Platform::PngLoadFromFile(path, *this, kind, depth, type, alignment);
}

bool z48POffscreen::LoadPNGFromMemory(std::span<const uint8_t> file, PTypes kind, PColorDepth depth, PColorTypes type,
                                      int32_t alignment) {
    return z48Platform::PngLoadFromMemory(file.data(), static_cast<uint32_t>(file.size()), *this, kind, depth, type,
                                          alignment);
}

bool z48POffscreen::SavePNG(z48PWTextRef path) const {
    // An empty offscreen is reported before the writer is called.
    return RequirePixels() && z48Platform::PngSaveToFile(path, *this);
}

bool z48POffscreen::SavePNGToMemory(void* buffer, uint32_t& size) const {
    return RequirePixels() && z48Platform::PngSaveToMemory(buffer, size, *this);
}
