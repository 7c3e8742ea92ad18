/*
 * Decodes PNG data for z48POffscreen::Load and encodes offscreens as PNG, both through libpng. A
 * reader has to go through ReadHeader, Start and ReadRow in that order: the first sets up libpng
 * and fixes the layout, the second decodes the whole image into memory, the third hands out its
 * rows. Saving to a file or to memory shares one function that converts and writes a single row at
 * a time. libpng reaches the stream through its io pointer, and its errors come back through
 * setjmp as false, which is then reported with Z48_RAISE.
 */
#include "Platform/Image/pngp.h"

#include <png.h>

#include <csetjmp>

#include "Platform/Core/Exception.h"
#include "Platform/IO/FileUtils.h"
#include "Platform/IO/MemStream.h"
#include "Platform/Image/ImageReader.h"

namespace {

constexpr uint32_t kSignature = 8;
constexpr uint32_t kPaletteEntries = 256;

// Serves reading and writing alike, as both register a z48PStream pointer. It must be exactly that
// type, because the way through void adjusts nothing for a derived class.
z48PStream& StreamOf(png_structp png) {
    return *static_cast<z48PStream*>(png_get_io_ptr(png));
}

// libpng tells errors by a jump out of its own functions. What is called between setjmp and its functions has nothing
// to destroy, and what is needed afterwards is a member.
[[noreturn]] void JumpOnError(png_structp png, png_const_charp) {
    // Lands in the setjmp last set on this struct, which then returns 1. libpng does not expect an
    // error handler to return.
    png_longjmp(png, 1);
}

void IgnoreWarning(png_structp, png_const_charp) {}

// Owns both libpng structs and so cannot be copied. The stream is only referred to and must
// outlive the reader.
class CPngReader final : public z48PImageReader {
public:
    explicit CPngReader(z48PStream& stream) : m_stream(stream) {}
    // libpng accepts null here, so a reader that failed at the signature is destroyed the same
    // way.
    ~CPngReader() override { png_destroy_read_struct(&m_png, &m_info, nullptr); }
    CPngReader(const CPngReader&) = delete;
    CPngReader& operator=(const CPngReader&) = delete;

    bool ReadHeader() override {
        if (!ReadSignature()) return false;
        // Null also comes when the library does not fit the version of the header, and is then
        // reported as excMemory too.
        m_png = png_create_read_struct(PNG_LIBPNG_VER_STRING, nullptr, JumpOnError, IgnoreWarning);
        m_info = m_png ? png_create_info_struct(m_png) : nullptr;
        if (!m_info) {
            Z48_RAISE(excMemory, 0);
            return false;
        }
        if (!ReadInfo()) {
            Z48_RAISE(excFileRead, 0);
            return false;
        }
        if (m_sampleBits >= 8) return true;
        Z48_RAISE(excInvalidValue, 0);
        return false;
    }

    // An interlaced image comes in several passes over the same rows, so the rows are read all at once.
    bool Start() override {
        // The size after the transformations set in ReadInfo: 100 RGB pixels give 300 bytes, even
        // if the file has 16 bits a sample.
        m_rowSize = png_get_rowbytes(m_png, m_info);
        if (!z48PMakeRoom(m_pixels, m_rowSize * m_image.height)) return false;
        if (ReadPixels()) return true;
        Z48_RAISE(excFileRead, 0);
        return false;
    }

    // To be called at most m_image.height times after Start, since m_row only counts up.
    const uint8_t* ReadRow() override { return m_pixels.GetData() + m_rowSize * m_row++; }

private:
    static void ReadBytes(png_structp png, png_bytep to, size_t count) {
        // libpng takes a return from this callback as success, so a short read has to leave
        // through png_error.
        if (StreamOf(png).Read(to, static_cast<uint32_t>(count)) != count) png_error(png, "short");
    }

    bool ReadSignature() {
        uint8_t signature[kSignature];
        if (m_stream.Read(signature, kSignature) != kSignature) {
            Z48_RAISE(excFileRead, 0);
            return false;
        }
        if (png_sig_cmp(signature, 0, kSignature) != 0) {
            Z48_RAISE(excInvalidValue, 0);
            return false;
        }
        return true;
    }

    // The pixels will come as palette indices, RGB or RGBA of one byte a sample.
    bool ReadInfo() {
        // Each function that calls into libpng sets the jump anew, because a target is dead once
        // the function that set it has returned.
        if (setjmp(png_jmpbuf(m_png))) return false;
        png_set_read_fn(m_png, &m_stream, ReadBytes);
        // ReadSignature has already taken these bytes from the stream. Without this libpng would
        // look for the signature in the first chunk.
        png_set_sig_bytes(m_png, kSignature);
        png_read_info(m_png, m_info);
        // Taken before png_read_update_info, after which the info tells the transformed depth: 8
        // for a file of 16.
        m_sampleBits = png_get_bit_depth(m_png, m_info);
        png_set_strip_16(m_png);
        if (png_get_color_type(m_png, m_info) != PNG_COLOR_TYPE_PALETTE) png_set_gray_to_rgb(m_png);
        // Gives 7 for an interlaced image and 1 for any other.
        m_passes = png_set_interlace_handling(m_png);
        // Brings the info up to date, so that the channels and the row size are those of the
        // output. Transformations must be set before it.
        png_read_update_info(m_png, m_info);
        m_image.width = static_cast<int32_t>(png_get_image_width(m_png, m_info));
        m_image.height = static_cast<int32_t>(png_get_image_height(m_png, m_info));
        m_image.depth = 8 * png_get_channels(m_png, m_info);
        png_colorp colors = nullptr;
        int count = 0;
        if (HasPalette()) png_get_PLTE(m_png, m_info, &colors, &count);
        // Red goes into the lowest byte: red 1, green 2, blue 3 become 0x030201.
        for (int i = 0; i < count; ++i) m_palette[i] = colors[i].red | colors[i].green << 8 | colors[i].blue << 16;
        return true;
    }

    bool ReadPixels() {
        if (setjmp(png_jmpbuf(m_png))) return false;
        // A pass sets only its own pixels and leaves the others, so every pass must get the same
        // rows of the buffer.
        for (int pass = 0; pass < m_passes; ++pass) {
            for (int32_t y = 0; y < m_image.height; ++y)
                png_read_row(m_png, m_pixels.GetData() + y * m_rowSize, nullptr);
        }
        // Reads on to the end chunk, so a file cut off after its last row fails too.
        png_read_end(m_png, nullptr);
        return true;
    }

    z48PStream& m_stream;
    png_structp m_png = nullptr;
    png_infop m_info = nullptr;
    int m_sampleBits = 0;
    int m_passes = 0;
    CMemBuffer m_pixels;
    size_t m_rowSize = 0;
    int32_t m_row = 0;
};

class CPngWriter {
public:
    explicit CPngWriter(z48PStream& stream)
        : m_png(png_create_write_struct(PNG_LIBPNG_VER_STRING, nullptr, JumpOnError, IgnoreWarning)),
          m_info(m_png ? png_create_info_struct(m_png) : nullptr) {
        // The empty flush is needed: for a null libpng would use its own, which takes the io
        // pointer for a FILE.
        if (m_png) png_set_write_fn(m_png, &stream, WriteBytes, [](png_structp) {});
    }
    ~CPngWriter() { png_destroy_write_struct(&m_png, &m_info); }
    CPngWriter(const CPngWriter&) = delete;
    CPngWriter& operator=(const CPngWriter&) = delete;

    // Answers for both structs, as m_info is only made when m_png exists. Write must not be called
    // without it.
    bool IsReady() const { return m_info != nullptr; }

    // Rows come as the import delivers them, from the top.
    bool Write(z48POffscreen::TImportContext& rows, int32_t height, const png_color* palette) {
        if (setjmp(png_jmpbuf(m_png))) return false;
        uint8_t* const row = rows.dst;
        const int colorType = palette               ? PNG_COLOR_TYPE_PALETTE
                              : rows.dstDepth == 32 ? PNG_COLOR_TYPE_RGB_ALPHA
                                                    : PNG_COLOR_TYPE_RGB;
        png_set_IHDR(m_png, m_info, static_cast<png_uint_32>(rows.columns), static_cast<png_uint_32>(height), 8,
                     colorType, PNG_INTERLACE_NONE, PNG_COMPRESSION_TYPE_DEFAULT, PNG_FILTER_TYPE_DEFAULT);
        if (palette) png_set_PLTE(m_png, m_info, palette, kPaletteEntries);
        png_write_info(m_png, m_info);
        for (int32_t y = 0; y < height; ++y) {
            // The one-row buffer is used again for each row, while moving on in the source is left
            // to ImportPixels.
            rows.dst = row;
            if (!z48POffscreen::ImportPixels(rows)) return false;
            png_write_row(m_png, row);
        }
        png_write_end(m_png, m_info);
        return true;
    }

private:
    static void WriteBytes(png_structp png, png_bytep from, size_t count) {
        if (StreamOf(png).Write(from, static_cast<uint32_t>(count)) != count) png_error(png, "full");
    }

    png_structp m_png;
    png_infop m_info;
};

bool Save(z48PStream& stream, const z48POffscreen& offscreen) {
    // What is neither a palette image nor has alpha becomes RGB.
    const int32_t depth = offscreen.GetColorDepth();
    const bool hasPalette = depth == z48POffscreen::clrDepth256;
    const int32_t pixelBytes = hasPalette ? 1 : depth == z48POffscreen::clrDepthRGBA ? 4 : 3;
    CMemBuffer row;
    CPngWriter writer(stream);
    // The cast makes the product a size_t, so a wide image does not overflow 32 signed bits.
    if (!writer.IsReady() || !row.Resize(static_cast<size_t>(offscreen.GetWidth()) * pixelBytes)) {
        Z48_RAISE(excMemory, 0);
        return false;
    }
    png_color palette[kPaletteEntries];
    // Without a palette the array stays unset, and Write gets null instead of it.
    for (uint32_t i = 0; hasPalette && i < kPaletteEntries; ++i) {
        const uint32_t color = offscreen.GetColorTableEntry(static_cast<int32_t>(i));
        palette[i] = {static_cast<png_byte>(color), static_cast<png_byte>(color >> 8),
                      static_cast<png_byte>(color >> 16)};
    }

    // Held from before GetBits until Write is done, so it spans all use of the pixels.
    const z48POffscreenLock lock(offscreen);
    z48POffscreen::TImportContext rows = {
        .src = offscreen.GetBits(),
        .srcDepth = depth,
        .srcLineSize = offscreen.GetLineSize(),
        .srcPalette = offscreen.GetColorTable().data(),
        .dst = row.GetData(),
        .dstDepth = 8 * pixelBytes,
        .dstLineSize = static_cast<int32_t>(row.GetSize()),
        .rows = 1,
        .columns = offscreen.GetWidth(),
        .swapRB = offscreen.GetColorType() == z48POffscreen::clrTypeBGR,
    };
    if (writer.Write(rows, offscreen.GetHeight(), hasPalette ? palette : nullptr)) return true;
    // Stands for a failed import, a stream that takes no more and any other libpng error alike.
    Z48_RAISE(excMemory, 0);
    return false;
}

}  // namespace

bool z48Platform::PngLoadFromFile(z48PWTextRef path, z48POffscreen& offscreen, z48POffscreen::PTypes kind,
                                  int32_t depth, z48POffscreen::PColorTypes type, int32_t alignment) {
    z48PBinFile file(path, z48PBinFile::ReadOnly);
    if (!file.IsOpen()) return false;
    CPngReader reader(file);
    return offscreen.Load(reader, kind, z48POffscreen::PColorDepth(depth), type, alignment);
}

bool z48Platform::PngLoadFromMemory(const void* data, uint32_t size, z48POffscreen& offscreen,
                                    z48POffscreen::PTypes kind, int32_t depth, z48POffscreen::PColorTypes type,
                                    int32_t alignment) {
    z48PBinMem bytes(data, size);
    CPngReader reader(bytes);
    return offscreen.Load(reader, kind, z48POffscreen::PColorDepth(depth), type, alignment);
}

bool z48Platform::PngSaveToFile(z48PWTextRef path, const z48POffscreen& offscreen) {
    z48PFileReplacement file(path);
    // The order matters: Commit is reached only when the whole image was written.
    return file.IsOpen() && Save(file.GetFile(), offscreen) && file.Commit();
}

bool z48Platform::PngSaveToMemory(void* buffer, uint32_t& size, const z48POffscreen& offscreen) {
    z48PBinMem bytes(buffer, size);
    if (!Save(bytes, offscreen)) return false;
    // Changed only on success. After a failure the caller still has the buffer's size in it.
    size = static_cast<uint32_t>(bytes.Tell());
    return true;
}
