// The GIF format: the first image of a file, and files of one image. What else such a file may hold (animation,
// transparency, texts) is skipped.
#include <algorithm>
#include <bit>
#include <cstring>

#include "Platform/Core/Exception.h"
#include "Platform/IO/ByteCursor.h"
#include "Platform/IO/FileUtils.h"
#include "Platform/Image/ImageReader.h"
#include "Platform/Text/DString.h"

namespace {

enum EBlock : uint8_t { Extension = 0x21, Image = 0x2C, Trailer = 0x3B };
constexpr uint8_t kComment = 0xFE;
constexpr uint8_t kHasColors = 0x80;
constexpr uint8_t kInterlaced = 0x40;

// Codes of up to 12 bits.
constexpr int32_t kMostBits = 12;
constexpr int32_t kMostCodes = 1 << kMostBits;

// Raises the exception and answers false, so that a caller can return the call itself.
bool Refuse(z48PException::PTypes type, uint32_t line, int32_t code, const char16_t* reason) {
    z48PWText<256> message;
    message.Format(u"error (%d) %s", code, reason);
    z48PRaise(type, 0, line, Z48_SOURCE, message.c_str());
    return false;
}

// An interlaced file holds the rows in four passes.
struct TPass {
    int32_t first;
    int32_t step;
};
constexpr TPass kOnePass[] = {{0, 1}};
// A picture of 10 rows is stored as 0, 8, then 4, then 2, 6, then 1, 3, 5, 7, 9.
constexpr TPass kFourPasses[] = {{0, 8}, {4, 8}, {2, 4}, {1, 2}};

std::span<const TPass> GetPasses(bool interlaced) {
    return interlaced ? std::span<const TPass>(kFourPasses) : kOnePass;
}

// Codes out of the blocks that the pixels come in, the lowest bit first.
class CCodeReader {
public:
    explicit CCodeReader(z48PByteCursor& file) : m_file(file) {}

    // -1 at the end.
    int32_t Read(int32_t bits) {
        // New bytes go above the bits still held. At most 11 are held when another byte is added,
        // so 19 is the most that m_bits has to take.
        for (; m_count < bits; m_count += 8) {
            if (m_block.empty() && !NextBlock()) return -1;
            m_bits |= static_cast<uint32_t>(m_block.front()) << m_count;
            m_block = m_block.subspan(1);
        }
        const uint32_t code = m_bits & ((1u << bits) - 1);
        m_bits >>= bits;
        m_count -= bits;
        return static_cast<int32_t>(code);
    }

private:
    // A size byte and as many bytes; size 0 ends the data. A block cut off by the end of the file
    // still gives the bytes that are there.
    bool NextBlock() {
        const size_t size = m_file.Read<uint8_t>();
        m_block = m_file.ReadBytes(std::min(size, m_file.Remaining()));
        return !m_block.empty();
    }

    z48PByteCursor& m_file;
    std::span<const uint8_t> m_block;
    uint32_t m_bits = 0;
    int32_t m_count = 0;
};

// Start unpacks the whole picture at once, since its rows may be stored out of order; ReadRow then
// hands them out from the top, one a call. ReadHeader has to come first, as it leaves m_file at
// the first block of codes.
class CGifDecoder final : public z48PImageReader {
public:
    explicit CGifDecoder(std::span<const uint8_t> file) : m_file(file) {}

    bool ReadHeader() override {
        const std::span<const uint8_t> signature = m_file.ReadBytes(6);
        const bool isOld = signature.data() && std::memcmp(signature.data(), "GIF87a", 6) == 0;
        if (!isOld && (!signature.data() || std::memcmp(signature.data(), "GIF89a", 6) != 0)) {
            return Refuse(z48PException::excInvalidValue, __LINE__, 3, u"not a GIF file");
        }
        m_file.Skip(4);
        const uint8_t packed = m_file.Read<uint8_t>();
        m_file.Skip(1);
        const uint8_t aspect = m_file.Read<uint8_t>();
        if (!m_file.Ok() || (isOld && aspect != 0)) {
            return Refuse(z48PException::excInvalidValue, __LINE__, 3, u"corrupt GIF file (screen descriptor)");
        }
        // Grey steps, entry 128 being 0x808080, serve where the file brings no colours or fewer
        // than 256.
        for (uint32_t i = 0; i < m_palette.size(); ++i) m_palette[i] = i * 0x010101;
        ReadColors(packed);
        if (!FindImage()) {
            return Refuse(z48PException::excInvalidValue, __LINE__, 3, u"no image data found in GIF file");
        }
        return ReadImageHeader() || Refuse(z48PException::excFileRead, __LINE__, 4, u"GIF data read failed");
    }

    // Pixels that are missing have the index 0.
    bool Start() override {
        if (!z48PMakeRoom(m_pixels, static_cast<size_t>(m_image.width) * m_image.height)) return false;
        std::memset(m_pixels.GetData(), 0, m_pixels.GetSize());
        Unpack();
        return true;
    }

    const uint8_t* ReadRow() override {
        const int32_t row = m_row++;
        // Adds up the rows of the passes before the one that holds this row. With 10 interlaced
        // rows, row 6 is in neither of the first two passes, which hold 2 and 1 rows, but in the
        // third: 2 + 1 + 6 / 4 = 4. A pass that starts below the picture counts 0 rows.
        int32_t stored = 0;
        for (const TPass& pass : GetPasses(m_interlaced)) {
            if (row % pass.step == pass.first) {
                stored += row / pass.step;
                break;
            }
            stored += (m_image.height - pass.first + pass.step - 1) / pass.step;
        }
        return m_pixels.GetData() + static_cast<size_t>(stored) * m_image.width;
    }

private:
    // What a code stands for: another string and one pixel more.
    struct TString {
        // Strings are chains back through prefix. A literal has length 1 and ends the chain, so
        // its prefix is not followed. The length tells where the string ends in the picture, and
        // first saves the walk to its start.
        uint16_t prefix;
        uint16_t length;
        uint8_t first;
        uint8_t last;
    };

    void ReadColors(uint8_t packed) {
        if (!(packed & kHasColors)) return;
        // From 2 to 256 entries: packed & 7 = 2 gives 8 colours in 24 bytes. The table of the
        // image is read after the common one and overwrites it from entry 0 on; entries beyond it
        // stay.
        const size_t count = size_t{2} << (packed & 7);
        const std::span<const uint8_t> colors = m_file.ReadBytes(3 * count);
        for (size_t i = 0; i < colors.size() / 3; ++i) {
            m_palette[i] = colors[3 * i] | colors[3 * i + 1] << 8 | colors[3 * i + 2] << 16;
        }
    }

    bool FindImage() {
        while (m_file.Ok()) {
            const uint8_t block = m_file.Read<uint8_t>();
            if (block == Image) return true;
            // Other bytes are passed over one by one, the trailer too. An extension is skipped
            // block by block, so that a 0x2C inside it does not pass for an image.
            if (block != Extension) continue;
            m_file.Skip(1);
            while (const uint8_t size = m_file.Read<uint8_t>()) m_file.Skip(size);
        }
        return false;
    }

    bool ReadImageHeader() {
        m_file.Skip(4);
        const uint16_t width = m_file.Read<uint16_t>();
        const uint16_t height = m_file.Read<uint16_t>();
        const uint8_t packed = m_file.Read<uint8_t>();
        m_image = {width, height, 8};
        m_interlaced = packed & kInterlaced;
        ReadColors(packed);
        m_literalBits = m_file.Read<uint8_t>();
        // At most 8 keeps the literals within a byte and the first codes within 9 bits.
        return m_file.Ok() && m_literalBits >= 1 && m_literalBits <= 8;
    }

    void Unpack() {
        // With 2 literal bits the codes 0 to 3 are pixels, 4 clears, 5 ends, and new strings count
        // from 6 in codes of 3 bits.
        const int32_t clear = 1 << m_literalBits;
        const int32_t end = clear + 1;
        TString strings[kMostCodes];
        for (int32_t i = 0; i < clear; ++i) strings[i] = {0, 1, static_cast<uint8_t>(i), static_cast<uint8_t>(i)};

        CCodeReader codes(m_file);
        int32_t bits = m_literalBits + 1;
        int32_t next = end + 1;
        int32_t previous = -1;
        for (size_t at = 0; at < m_pixels.GetSize();) {
            const int32_t code = codes.Read(bits);
            if (code < 0 || code == end) return;
            if (code == clear) {
                bits = m_literalBits + 1;
                next = end + 1;
                // The first code after a clear has no string before it, so it makes none.
                previous = -1;
                continue;
            }
            // Each code also makes a new string: the one before it, and its own first pixel. It may be that string.
            if (previous >= 0 && next < kMostCodes) {
                const TString& before = strings[previous];
                // If code equals next, it names the string made right here, which ends with the
                // first pixel of the one before: after AB it is ABA.
                strings[next] = {static_cast<uint16_t>(previous), static_cast<uint16_t>(before.length + 1),
                                 before.first, code < next ? strings[code].first : before.first};
                // The width grows as soon as the next free code no longer fits: at next = 8 from 3
                // bits to 4. It stops at 12 bits, and once 4096 codes are taken no string is added
                // until a clear.
                if (++next == 1 << bits && bits < kMostBits) ++bits;
            }
            // A code beyond the known strings would read an entry that was not filled in. What was
            // unpacked so far is kept.
            if (code >= next) return;
            at = AddString(strings, code, at);
            previous = code;
        }
    }

    // From its last pixel to its first. Answers where the next one begins.
    size_t AddString(const TString* strings, int32_t code, size_t at) {
        const size_t end = at + strings[code].length;
        // The string may run past the end of the picture, so each write is checked, while the walk
        // goes on to the start of the string.
        for (size_t i = end; i-- > at; code = strings[code].prefix) {
            if (i < m_pixels.GetSize()) m_pixels.GetData()[i] = strings[code].last;
        }
        return end;
    }

    z48PByteCursor m_file;
    bool m_interlaced = false;
    int32_t m_literalBits = 0;
    CMemBuffer m_pixels;  // rows in the order of the file
    int32_t m_row = 0;
};

// Codes into blocks.
class CCodeWriter {
public:
    explicit CCodeWriter(z48PStream& stream) : m_stream(stream) {}

    void Write(int32_t code, int32_t bits) {
        // Fewer than 8 bits are left between calls, so 12 more fit. The codes 4, 1 and 5 of 3 bits
        // make 332, of which the byte 0x4C goes out and a single 1 bit stays.
        m_bits |= static_cast<uint32_t>(code) << m_count;
        for (m_count += bits; m_count >= 8; m_count -= 8) {
            AddByte(static_cast<uint8_t>(m_bits));
            m_bits >>= 8;
        }
    }
    // With the empty block that ends the data.
    bool Finish() {
        if (m_count > 0) AddByte(static_cast<uint8_t>(m_bits));
        // An empty block here would already end the data.
        if (m_size > 0) FlushBlock();
        return m_ok && m_stream.Write(uint8_t{0});
    }

private:
    void AddByte(uint8_t byte) {
        m_block[m_size++] = byte;
        if (m_size == sizeof m_block) FlushBlock();
    }
    void FlushBlock() {
        // The first failure sticks and stops further writes, and Finish reports it. m_size goes
        // back to 0 even then, so that AddByte stays within m_block.
        m_ok = m_ok && m_stream.Write(m_size) && m_stream.Write(m_block, m_size) == m_size;
        m_size = 0;
    }

    z48PStream& m_stream;
    uint8_t m_block[254];
    uint8_t m_size = 0;
    uint32_t m_bits = 0;
    int32_t m_count = 0;
    bool m_ok = true;
};

// Turns pixels into codes: the longest string that is known, and each time one that is a pixel longer becomes known.
class CPacker {
public:
    // Clear writes its code at once, so a packer must be made after the image header is written.
    CPacker(z48PStream& stream, int32_t literalBits) : m_literalBits(literalBits), m_codes(stream) { Clear(); }

    void Add(uint8_t pixel) {
        if (m_string < 0) {
            m_string = pixel;
            return;
        }
        // Code and pixel make a key of at most 20 bits. Take three pixels of colour 1 with 2
        // literal bits: the second writes code 1 and enters key 257 as string 6, the third finds
        // it, and Finish writes 6 and the end code 5.
        const uint32_t longer = static_cast<uint32_t>(m_string) << 8 | pixel;
        const auto known = m_strings.find(longer);
        if (known != m_strings.end()) {
            m_string = known->second;
            return;
        }
        WriteCode(m_string);
        if (m_next < kMostCodes) {
            m_strings[longer] = m_next++;
        } else {
            Clear();
        }
        m_string = pixel;
    }
    bool Finish() {
        if (m_string >= 0) WriteCode(m_string);
        WriteCode((1 << m_literalBits) + 1);
        return m_codes.Finish();
    }

private:
    void WriteCode(int32_t code) {
        m_codes.Write(code, m_bits);
        // Tested after the code is written but before Add enters its string, since Unpack learns
        // each string one code later. Both sides then widen after the same code: with 2 literal
        // bits, after the third.
        if (m_next == 1 << m_bits && m_bits < kMostBits) ++m_bits;
    }
    void Clear() {
        // Written at the old width, as the reader changes its own only after this code.
        m_codes.Write(1 << m_literalBits, m_bits);
        m_strings.clear();
        m_bits = m_literalBits + 1;
        m_next = (1 << m_literalBits) + 2;
    }

    int32_t m_literalBits;
    CCodeWriter m_codes;
    z48std::unordered_map<uint32_t, int32_t> m_strings;  // by the code of all but the last pixel, and that pixel
    // Has to be set before the body of the constructor runs, because Clear writes with it first.
    int32_t m_bits = m_literalBits + 1;
    int32_t m_next = 0;
    int32_t m_string = -1;
};

bool WriteComment(z48PStream& stream, std::string_view comment) {
    if (comment.empty()) return true;
    if (!stream.Write(uint8_t{Extension}) || !stream.Write(kComment)) return false;
    // A block holds up to 255 bytes: 600 go out as 255, 255 and 90.
    for (; !comment.empty(); comment.remove_prefix(std::min<size_t>(comment.size(), 255))) {
        const uint8_t size = static_cast<uint8_t>(std::min<size_t>(comment.size(), 255));
        if (!stream.Write(size) || stream.Write(comment.data(), size) != size) return false;
    }
    return stream.Write(uint8_t{0});
}

// Each colour comes once in the file, and no more bits are used than they need.
bool WriteGIF(z48PStream& stream, const z48POffscreen& offscreen, bool interlaced, std::string_view comment) {
    uint8_t indices[256];
    uint8_t colors[256][3] = {};
    int32_t colorCount = 0;
    for (int32_t i = 0; i < 256; ++i) {
        const uint32_t entry = offscreen.GetColorTableEntry(i);
        const uint8_t color[3] = {static_cast<uint8_t>(entry), static_cast<uint8_t>(entry >> 8),
                                  static_cast<uint8_t>(entry >> 16)};
        int32_t index = 0;
        while (index < colorCount && std::memcmp(colors[index], color, sizeof color) != 0) ++index;
        if (index == colorCount) std::memcpy(colors[colorCount++], color, sizeof color);
        indices[i] = static_cast<uint8_t>(index);
    }
    // 5 colours give bit_width(4) = 3, a table of 8 whose last 3 entries stay black. A single
    // colour would give 0 and is raised to 1.
    const int32_t bits = std::max<int32_t>(std::bit_width(static_cast<uint32_t>(colorCount - 1)), 1);

    const uint16_t width = static_cast<uint16_t>(offscreen.GetWidth());
    const uint16_t height = static_cast<uint16_t>(offscreen.GetHeight());
    const uint32_t colorBytes = 3u << bits;
    // GIF asks for at least 2, even with two colours.
    const int32_t literalBits = std::max(bits, 2);
    // Comments came with GIF89a, so a file without one keeps the older signature. The byte after
    // the size holds bits - 1 in its lowest three bits, from which ReadColors gets 2 << (bits - 1)
    // entries.
    const bool isStarted =
        stream.Write(comment.empty() ? "GIF87a" : "GIF89a", 6) == 6 && stream.Write(width) && stream.Write(height) &&
        stream.Write(static_cast<uint8_t>((bits - 1) | 0xF0)) && stream.Write(uint16_t{0}) &&
        stream.Write(colors, colorBytes) == colorBytes && WriteComment(stream, comment) &&
        stream.Write(uint8_t{Image}) && stream.Write(uint32_t{0}) && stream.Write(width) && stream.Write(height) &&
        stream.Write(interlaced ? kInterlaced : uint8_t{0}) && stream.Write(static_cast<uint8_t>(literalBits));
    if (!isStarted) return false;

    const z48POffscreenLock lock(offscreen);
    CPacker packer(stream, literalBits);
    for (const TPass& pass : GetPasses(interlaced)) {
        for (int32_t y = pass.first; y < height; y += pass.step) {
            const uint8_t* row = offscreen.GetRow(y);
            for (int32_t x = 0; x < width; ++x) packer.Add(indices[row[x]]);
        }
    }
    return packer.Finish() && stream.Write(uint8_t{Trailer});
}

}  // namespace

bool z48POffscreen::LoadGIF(z48PWTextRef path, PTypes kind, PColorDepth depth, PColorTypes type, int32_t alignment) {
    z48PBinFile file(path, z48PBinFile::ReadOnly);
    if (!file.IsOpen()) return Refuse(z48PException::excFileOpen, __LINE__, 2, u"can't open file");
    CMemBuffer bytes;
    if (!z48PReadAll(file, bytes)) return Refuse(z48PException::excFileRead, __LINE__, 4, u"GIF data read failed");
    // The decoder reads from bytes while Load runs, so bytes must outlive it.
    CGifDecoder decoder({bytes.GetData(), bytes.GetSize()});
    return Load(decoder, kind, depth, type, alignment);
}

bool z48POffscreen::SaveGIF(z48PWTextRef path, bool interlaced, std::string_view comment) const {
    if (IsEmpty() || m_info.depth != clrDepth256) {
        Z48_RAISE(excNotInitialized, 0);
        return false;
    }
    if (GetWidth() > UINT16_MAX || GetHeight() > UINT16_MAX) {
        Z48_RAISE(excInvalidValue, 0);
        return false;
    }
    z48PFileReplacement file(path);
    // Commit comes last and is reached only when everything was written.
    return file.IsOpen() && WriteGIF(file.GetFile(), *this, interlaced, comment) && file.Commit();
}
