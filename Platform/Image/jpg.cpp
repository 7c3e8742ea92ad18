// JPEG images, packed and unpacked by libjpeg.
#include <cstdio>  // which jpeglib.h wants before it

#include <jpeglib.h>

#include <algorithm>
#include <csetjmp>

#include "Platform/Core/Exception.h"
#include "Platform/Core/Log.h"
#include "Platform/IO/FileUtils.h"
#include "Platform/IO/MemStream.h"
#include "Platform/Image/ImageReader.h"

namespace {

// libjpeg tells errors by a jump out of its own functions. What is called between setjmp and its functions has nothing
// to destroy, and what is needed afterwards is a member.
struct TErrorJump : jpeg_error_mgr {
    TErrorJump() {
        // jpeg_std_error fills in all handlers, so the two set here have to follow it. The cast in
        // error_exit needs err to point to a TErrorJump. Messages are dropped.
        jpeg_std_error(this);
        error_exit = [](j_common_ptr codec) { std::longjmp(static_cast<TErrorJump*>(codec->err)->place, 1); };
        output_message = [](j_common_ptr) {};
    }
    // Holds only while the function that called setjmp is still running, so ReadHeader, Start,
    // ReadRow and Write each set it anew.
    jmp_buf place;
};

// What takes a jump must have called setjmp itself.
#define Z48_JPEG_FAILS(error) (setjmp((error).place) != 0 && (Z48_RAISE(excExternal, 0), true))

// The caller's bytes. libjpeg asks for more only when the file ends too early.
struct TMemorySource : jpeg_source_mgr {
    explicit TMemorySource(std::span<const uint8_t> file) {
        next_input_byte = file.data();
        bytes_in_buffer = file.size();
        init_source = [](j_decompress_ptr) {};
        fill_input_buffer = [](j_decompress_ptr codec) -> boolean {
            // The whole file was handed over at the start, so there is nothing more to give.
            // error_exit jumps away; FALSE only satisfies the return type.
            Z48_LOG(Error, "Invalid call of fill_input_buffer function");
            codec->err->error_exit(reinterpret_cast<j_common_ptr>(codec));
            return FALSE;
        };
        skip_input_data = [](j_decompress_ptr codec, long count) {
            // With 100 bytes left, a count of 500 is cut to 100, and the next byte wanted leads to
            // fill_input_buffer and its error. A negative count skips nothing.
            const size_t skipped = std::min(static_cast<size_t>(std::max(count, 0l)), codec->src->bytes_in_buffer);
            codec->src->next_input_byte += skipped;
            codec->src->bytes_in_buffer -= skipped;
        };
        resync_to_restart = jpeg_resync_to_restart;
        term_source = [](j_decompress_ptr) {};
    }
};

// Each scan goes over the whole image, however few bytes it has. The largest image may have the usual ten.
struct TScanLimit : jpeg_progress_mgr {
    TScanLimit() : jpeg_progress_mgr{} {
        progress_monitor = [](j_common_ptr codec) {
            constexpr int64_t kMostPixels = 1 << 30;
            const auto& image = *reinterpret_cast<j_decompress_ptr>(codec);
            // 8192 by 8192 pixels are 1 << 26, so 16 scans pass and the 17th fails. The product is
            // taken in 64 bits, as two sides of 16 bits can already exceed an int32_t.
            if (int64_t{image.image_width} * image.image_height * image.input_scan_number > kMostPixels) {
                codec->err->error_exit(codec);
            }
        };
    }
};

// The calls go ReadHeader, Start, then ReadRow for each row from the top, since libjpeg unpacks
// forward. An error in one of them jumps back into that same method, which raises and answers
// false or null.
class CJpegReader final : public z48PImageReader {
public:
    // With a palette the colours are reduced to 256 at most.
    CJpegReader(std::span<const uint8_t> file, bool withPalette) : m_source(file), m_withPalette(withPalette) {
        m_codec.err = &m_error;
    }
    ~CJpegReader() override { jpeg_destroy_decompress(&m_codec); }
    // m_codec points to the members beside it; in a copy it would still point into the old object.
    CJpegReader(const CJpegReader&) = delete;
    CJpegReader& operator=(const CJpegReader&) = delete;

    bool ReadHeader() override {
        if (Z48_JPEG_FAILS(m_error)) return false;
        jpeg_create_decompress(&m_codec);
        // jpeg_create_decompress clears the struct but keeps err, so source and progress are set
        // after it.
        m_codec.src = &m_source;
        m_codec.progress = &m_scans;
        jpeg_read_header(&m_codec, TRUE);
        m_image.width = static_cast<int32_t>(m_codec.image_width);
        m_image.height = static_cast<int32_t>(m_codec.image_height);
        m_image.depth = m_withPalette ? 8 : 24;
        return true;
    }

    bool Start() override {
        if (!z48PMakeRoom(m_row, static_cast<size_t>(m_image.width) * m_image.depth / 8)) return false;
        if (Z48_JPEG_FAILS(m_error)) return false;
        // Greys need no reducing.
        if (!m_withPalette || m_codec.jpeg_color_space != JCS_GRAYSCALE) m_codec.out_color_space = JCS_RGB;
        // The settings replace defaults from jpeg_read_header and must stand before
        // jpeg_start_decompress, which also makes the colour map that ReadPalette needs.
        m_codec.quantize_colors = m_withPalette;
        jpeg_start_decompress(&m_codec);
        if (m_withPalette) ReadPalette();
        return true;
    }

    const uint8_t* ReadRow() override {
        if (Z48_JPEG_FAILS(m_error)) return nullptr;
        JSAMPROW row = m_row.GetData();
        jpeg_read_scanlines(&m_codec, &row, 1);
        // After the last row the rest is read up to the end marker. An error there jumps to the
        // top as well and turns this last row into null.
        if (m_codec.output_scanline == m_codec.output_height) jpeg_finish_decompress(&m_codec);
        return row;
    }

private:
    void ReadPalette() {
        // Serves one component and three: grey has last = 0, so a level of 200 becomes 0xC8C8C8;
        // RGB has last = 2 and takes 0, 1 and 2.
        const int last = m_codec.out_color_components - 1;
        for (int i = 0; i < m_codec.actual_number_of_colors; ++i) {
            const JSAMPARRAY colors = m_codec.colormap;
            m_palette[i] = colors[0][i] | colors[last / 2][i] << 8 | colors[last][i] << 16;
        }
    }

    TErrorJump m_error;
    TMemorySource m_source;
    TScanLimit m_scans;
    // Zeroed, so that the destructor finds nothing to free when ReadHeader never ran.
    jpeg_decompress_struct m_codec{};
    bool m_withPalette;
    CMemBuffer m_row;
};

// Collects what libjpeg writes and hands it to a stream.
struct TStreamTarget : jpeg_destination_mgr {
    explicit TStreamTarget(z48PStream& newStream) : stream(newStream) {
        init_destination = [](j_compress_ptr codec) { Get(codec).Empty(); };
        empty_output_buffer = [](j_compress_ptr codec) -> boolean {
            // libjpeg calls this with the buffer full, so its whole size counts, whatever
            // free_in_buffer says.
            Get(codec).Write(codec, sizeof buffer);
            return TRUE;
        };
        term_destination = [](j_compress_ptr codec) {
            // The rest at the end: with 96 bytes free, 4000 are written.
            Get(codec).Write(codec, sizeof buffer - codec->dest->free_in_buffer);
        };
    }

private:
    static TStreamTarget& Get(j_compress_ptr codec) { return *static_cast<TStreamTarget*>(codec->dest); }

    void Empty() {
        next_output_byte = buffer;
        free_in_buffer = sizeof buffer;
    }
    void Write(j_compress_ptr codec, size_t size) {
        // A short write leaves by the error jump, so the Write of CJpegWriter answers false.
        if (stream.Write(buffer, static_cast<uint32_t>(size)) != size) {
            codec->err->error_exit(reinterpret_cast<j_common_ptr>(codec));
        }
        Empty();
    }

    z48PStream& stream;
    uint8_t buffer[4096];
};

class CJpegWriter {
public:
    explicit CJpegWriter(z48PStream& stream) : m_target(stream) { m_codec.err = &m_error; }
    ~CJpegWriter() { jpeg_destroy_compress(&m_codec); }
    CJpegWriter(const CJpegWriter&) = delete;
    CJpegWriter& operator=(const CJpegWriter&) = delete;

    // Row and lock belong to this outer Write, setjmp to the inner one. An error thus lands in the
    // inner function, whose return lets both be destroyed in the ordinary way; a jump over them
    // would skip that.
    bool Write(const z48POffscreen& offscreen, int32_t quality) {
        CMemBuffer row;
        if (!z48PMakeRoom(row, 3 * static_cast<size_t>(offscreen.GetWidth()))) return false;
        const z48POffscreenLock lock(offscreen);
        // Describes one row, turned into 24 bits with red first as JCS_RGB wants it, hence the
        // swap for BGR.
        z48POffscreen::TImportContext rows = {.src = offscreen.GetBits(),
                                              .srcDepth = offscreen.GetColorDepth(),
                                              .srcLineSize = offscreen.GetLineSize(),
                                              .srcPalette = offscreen.GetColorTable().data(),
                                              .dst = row.GetData(),
                                              .dstDepth = 24,
                                              .rows = 1,
                                              .columns = offscreen.GetWidth(),
                                              .swapRB = offscreen.GetColorType() == z48POffscreen::clrTypeBGR};
        return Write(rows, offscreen.GetHeight(), quality);
    }

private:
    bool Write(z48POffscreen::TImportContext& rows, int32_t height, int32_t quality) {
        if (Z48_JPEG_FAILS(m_error)) return false;
        jpeg_create_compress(&m_codec);
        // Set after jpeg_create_compress, which clears the struct.
        m_codec.dest = &m_target;
        m_codec.image_width = static_cast<JDIMENSION>(rows.columns);
        m_codec.image_height = static_cast<JDIMENSION>(height);
        m_codec.input_components = 3;
        m_codec.in_color_space = JCS_RGB;
        // Goes by in_color_space and resets the tables, so the quality has to come after it.
        jpeg_set_defaults(&m_codec);
        jpeg_set_quality(&m_codec, quality, TRUE);
        jpeg_start_compress(&m_codec, TRUE);
        JSAMPROW row = rows.dst;
        while (m_codec.next_scanline < m_codec.image_height) {
            if (!z48POffscreen::ImportPixels(rows)) return false;
            jpeg_write_scanlines(&m_codec, &row, 1);
        }
        // Writes what is left through term_destination, so an error can still come here.
        jpeg_finish_compress(&m_codec);
        return true;
    }

    TErrorJump m_error;
    TStreamTarget m_target;
    jpeg_compress_struct m_codec{};
};

}  // namespace

bool z48POffscreen::LoadJPEG(z48PWTextRef path, PTypes kind, PColorDepth depth, PColorTypes type, int32_t alignment) {
    z48PBinFile file(path, z48PBinFile::ReadOnly);
    return LoadJPEGFromStream(file, kind, depth, type, alignment);
}

bool z48POffscreen::LoadJPEGFromStream(z48PStream& stream, PTypes kind, PColorDepth depth, PColorTypes type,
                                       int32_t alignment) {
    CMemBuffer file;
    return z48PReadAll(stream, file) &&
           LoadJpegFromBuffer({file.GetData(), file.GetSize()}, kind, depth, type, alignment);
}

bool z48POffscreen::LoadJpegFromBuffer(std::span<const uint8_t> file, PTypes kind, PColorDepth depth, PColorTypes type,
                                       int32_t alignment) {
    // Only a target of 256 colours gets a palette; for the others the rows have 24 bits.
    CJpegReader reader(file, depth == clrDepth256);
    return Load(reader, kind, depth, type, alignment);
}

bool z48POffscreen::SaveJPEG(z48PWTextRef path, int32_t quality) const {
    if (!RequirePixels()) return false;
    z48PFileReplacement file(path);
    // All bytes have left the writer when Write returns, so Commit can follow in the same
    // expression.
    return file.IsOpen() && CJpegWriter(file.GetFile()).Write(*this, quality) && file.Commit();
}

bool z48POffscreen::SaveJPEGToMemory(void* buffer, uint32_t& size, int32_t quality) const {
    z48PBinMem stream(buffer, size);
    // size brings the capacity and takes back the length. The stream is given it before it is
    // cleared, and 0 remains on failure.
    size = 0;
    if (!RequirePixels() || !CJpegWriter(stream).Write(*this, quality)) return false;
    size = static_cast<uint32_t>(stream.Tell());
    return true;
}
