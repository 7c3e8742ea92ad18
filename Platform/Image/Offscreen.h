// The engine's bitmap in memory. Images are decoded into it, glyphs, icons and labels are drawn into it, and textures
// and snapshots are made from it.
//
// A memory offscreen has its pixels on the engine heap or looks at those of its caller. A system offscreen has them in
// a device bitmap, whose pixels may be touched only between Lock and Unlock; the operations here lock for themselves.
//
// Colours are given and answered with red in the lowest byte, then green, blue and alpha, whatever the pixels look
// like.
#pragma once

#include <cstdint>
#include <memory>
#include <span>
#include <string_view>

#include "Platform/Core/Platform.h"
#include "Platform/Core/Z48Std.h"
#include "Platform/Geometry/Envelope.h"
#include "Platform/Text/TextRef.h"

class TSimpleBitmap;
class z48PImageReader;
class z48PStream;

class z48POffscreen : public z48PHeapObject {
public:
    // Bits per pixel.
    enum PColorDepth : int32_t {
        clrDepth2 = 1,    // an index; the leftmost pixel in the highest bit
        clrDepth16 = 4,   // an index; the left pixel in the high half
        clrDepth256 = 8,  // an index
        clrDepth64k = 16,
        clrDepthRGB = 24,
        clrDepthRGBA = 32,
    };
    // The order of the bytes of a pixel and of a colour-table entry. In 16 bits the first one is the lowest 5 bits and
    // the third one the highest.
    enum PColorTypes : int32_t { clrTypeRGB = 0, clrTypeBGR = 1 };
    enum PTypes : int32_t { typeSystem = 0, typeMemory = 1 };

    // What the pixels look like. Rows lie from top to bottom.
    struct TInfo {
        int32_t width = 0;
        int32_t height = 0;
        PColorDepth depth = PColorDepth(0);
        PColorTypes type = clrTypeBGR;
        int32_t alignment = 1;  // each row takes a multiple of that many bytes

        // The bytes of a row without its padding, the padding, and both.
        int32_t GetByteWidth() const;
        int32_t GetLinePadding() const { return GetLineSize() - GetByteWidth(); }
        int32_t GetLineSize() const;
        size_t GetSize() const { return static_cast<size_t>(GetLineSize()) * height; }
        // A known depth, and no more than 2 GB.
        bool IsValid() const;

        bool operator==(const TInfo&) const = default;
    };

    z48POffscreen() = default;
    // Empty when there is no memory.
    z48POffscreen(int32_t width, int32_t height, PColorDepth depth, PTypes kind, PColorTypes type, int32_t alignment);
    // Copies the pixels.
    z48POffscreen(const z48POffscreen& source);
    z48POffscreen(z48POffscreen&& other) noexcept { Swap(other); }
    z48POffscreen& operator=(z48POffscreen other) noexcept {
        Swap(other);
        return *this;
    }

    // An offscreen that already has this format keeps its pixels; new ones are not set to anything.
    bool Create(int32_t width, int32_t height, PColorDepth depth, PColorTypes type, int32_t alignment);
    // Always clrTypeBGR without padding, and at least 8 bits. New pixels are white.
    bool CreateSys(int32_t width, int32_t height, PColorDepth depth);
    bool Create(PTypes kind, TInfo info);
    // The same format in another size.
    bool Resize(int32_t width, int32_t height);
    void Destroy() { *this = z48POffscreen(); }
    void Swap(z48POffscreen& other) noexcept;

    // Looks at pixels that belong to the caller and must live longer than their use here.
    bool Attach(uint8_t* pixels, const TInfo& info);
    bool AttachSys(std::shared_ptr<TSimpleBitmap> bitmap);

    const TInfo& GetInfo() const { return m_info; }
    int32_t GetWidth() const { return m_info.width; }
    int32_t GetHeight() const { return m_info.height; }
    PColorDepth GetColorDepth() const { return m_info.depth; }
    PColorTypes GetColorType() const { return m_info.type; }
    int32_t GetLineSize() const { return m_info.GetLineSize(); }
    int32_t GetLinePadding() const { return m_info.GetLinePadding(); }

    bool IsEmpty() const { return !m_bits; }
    bool IsSysOffscreen() const { return m_bitmap != nullptr; }
    PTypes GetKind() const { return IsSysOffscreen() ? typeSystem : typeMemory; }
    // Locks nest. A memory offscreen needs none.
    void Lock() const { m_lockCount += IsSysOffscreen(); }
    void Unlock() const { m_lockCount -= m_lockCount > 0; }
    bool IsLocked() const { return m_lockCount > 0; }
    uint8_t* GetBits() { return const_cast<uint8_t*>(std::as_const(*this).GetBits()); }
    const uint8_t* GetBits() const;
    uint8_t* GetRow(int32_t y) { return GetBits() + static_cast<size_t>(y) * GetLineSize(); }
    const uint8_t* GetRow(int32_t y) const { return GetBits() + static_cast<size_t>(y) * GetLineSize(); }

    // The colour table has an entry for every index that a pixel can hold, in the byte order of the colour type; with
    // 16 bits the masks of the three channels, above that none.
    const z48std::vector<uint32_t>& GetColorTable() const { return m_colorTable; }
    int32_t GetColorTableSize() const { return static_cast<int32_t>(m_colorTable.size()); }
    uint32_t GetColorTableEntry(int32_t index) const;  // 0 outside the table
    void SetColorTableEntry(int32_t index, uint32_t color);
    bool CopyColorTable(const z48POffscreen& source);
    // The entry that is the colour, if exact is set and there is one, otherwise one near to it. -1 when memory runs
    // out.
    int32_t FindColorIndex(uint32_t color, bool exact) const;
    uint32_t GetNearestColor(uint32_t color) const;

    // The pixels of this colour are left out by a keyed Blit, and in 32 bits they become transparent. Without isColor
    // the value is an index or a 16-bit pixel.
    void SetTransparentColor(uint32_t value, bool isColor);
    uint32_t GetTransparentColor() const { return m_transparentColor; }  // as a pixel
    // A 32-bit copy in which the pixels of that colour are transparent.
    bool CreateTransparentCopy(const z48POffscreen& source, uint32_t color, PTypes kind);

    // The header of a BMP file behind its first 14 bytes: 40 bytes and the colour table.
    bool GetBitmapInfo(z48std::vector<uint8_t>& info) const;

    // Becomes a copy in another format, of the whole source or of a rectangle inside it. A system offscreen takes
    // neither the colour type nor the alignment. To 8 bits go only 8-bit pixels and the alpha of 32-bit ones.
    bool Convert(const z48POffscreen& source, PTypes kind, PColorDepth depth, bool flipVertical, const recti* rect,
                 PColorTypes type, int32_t alignment);
    bool Copy(const z48POffscreen& source, PColorTypes type, int32_t alignment) {
        return Convert(source, typeMemory, source.GetColorDepth(), false, nullptr, type, alignment);
    }
    bool CopySys(const z48POffscreen& source) {
        return Convert(source, typeSystem, source.GetColorDepth(), false, nullptr, clrTypeBGR, 1);
    }
    // From an offscreen of the same format.
    bool CopyScreen(const z48POffscreen& source);
    bool FlipVertical();

    // Moves the picture; the pixels that it leaves keep their values.
    bool ShiftRight(int32_t pixels) { return MovePixels(pixels, 0); }
    bool ShiftLeft(int32_t pixels) { return MovePixels(-pixels, 0); }
    bool ShiftDown(int32_t rows) { return MovePixels(0, rows); }
    bool ShiftUp(int32_t rows) { return MovePixels(0, -rows); }

    // Splits a 32-bit offscreen into one of 16 bits and its alpha in 8 bits.
    bool SplitAlpha(z48POffscreen& colors, z48POffscreen& alpha, PTypes kind, bool invertAlpha) const;
    // Becomes a 32-bit copy of the colours whose alpha comes from the 8-bit mask: 0 is opaque, and the first black
    // entry of its colour table transparent. With smooth each alpha is the mean of its neighbourhood.
    bool ApplyAlphaMask(const z48POffscreen& colors, const z48POffscreen& mask, PTypes kind, bool smooth);

    // Drawing into a rectangle, whose maximum does not belong to it. Only the part that lies in this offscreen counts:
    // false when there is none, and for depths that don't go together. System offscreens are locked on the way.
    //
    bool ClipRect(recti& area) const;
    // A keyed blit leaves out the pixels of the source's transparent colour. Alpha is copied only from 32 to 32 bits.
    enum class EBlit { Copy, Keyed };
    bool Blit(const recti& to, const z48POffscreen& source, const vec2i& from, EBlit mode = EBlit::Copy);
    // A 32-bit source over the pixels that are there, its own alpha scaled by the one given. The bytes of a pixel keep
    // their places whatever the colour types say.
    bool AlphaBlit(const recti& to, const z48POffscreen& source, const vec2i& from, float alpha);
    bool ReplaceColor(recti area, uint32_t from, uint32_t to, bool ignoreAlpha);
    // From the colour of the first row to that of the row below the last one.
    bool GradientFill(recti area, uint32_t top, uint32_t bottom);
    // One colour over the pixels that are there, with an alpha that runs from row to row in the same way.
    bool AlphaGradient(recti area, float startAlpha, float endAlpha, uint32_t color);
    // Gives the whole picture that colour and keeps how bright its pixels are.
    bool Colorize(uint32_t color);
    // In a 32-bit offscreen the pixels of that colour become transparent.
    bool ClearAlphaOfColor(uint32_t color);
    // 16 bits only: white and grey cells, or with blend just the grey ones over what is there. Pixels that were visited
    // are left out and the others become so.
    bool Checkerboard(recti area, bool blend, const vec2i& pattern, z48std::vector<bool>* visited = nullptr);

    // The source rectangle scaled into the target rectangle. Bicubic also smooths.
    enum class EFilter : int32_t { Nearest = 0, Bilinear = 1, Bicubic = 2 };
    bool Stretch(const recti& to, const z48POffscreen& source, const recti& from, EFilter filter);
    // 16 bits only: the same, but the source repeats itself. The phase says where in it to begin, from 0 to 1.
    bool StretchTiled(const recti& to, const z48POffscreen& source, const recti& from, const z48PVec2<float>& phase,
                      EFilter filter);
    // The source turned clockwise, its centre at that point of this offscreen.
    bool Rotate(const vec2i& center, double radians, const z48POffscreen& source, EFilter filter);

    // Image files. The offscreen takes the image's size and, when the depth is 0, a depth that suits the format; it is
    // empty after a failure. Of 8 bits an offscreen takes images with a palette, and the alpha of others.
    bool LoadBMP(z48PWTextRef path, PTypes kind, PColorDepth depth, PColorTypes type, int32_t alignment);
    bool LoadGIF(z48PWTextRef path, PTypes kind, PColorDepth depth, PColorTypes type, int32_t alignment);
    bool LoadJPEG(z48PWTextRef path, PTypes kind, PColorDepth depth, PColorTypes type, int32_t alignment);
    bool LoadPNG(z48PWTextRef path, PTypes kind, PColorDepth depth, PColorTypes type, int32_t alignment);
    bool LoadTGA(z48PWTextRef path, PTypes kind, PColorDepth depth, PColorTypes type, int32_t alignment);
    bool LoadBMPFromStream(z48PStream& stream, PTypes kind, PColorDepth depth, PColorTypes type, int32_t alignment);
    bool LoadJPEGFromStream(z48PStream& stream, PTypes kind, PColorDepth depth, PColorTypes type, int32_t alignment);
    bool LoadJpegFromBuffer(std::span<const uint8_t> file, PTypes kind, PColorDepth depth, PColorTypes type,
                            int32_t alignment);
    bool LoadPNGFromMemory(std::span<const uint8_t> file, PTypes kind, PColorDepth depth, PColorTypes type,
                           int32_t alignment);
    // By the extension of the name. Answers 0 for a failure, otherwise the format: 1 BMP or GIF, 2 JPEG, 3 PNG, 5 TGA.
    int32_t LoadImage(z48PWTextRef path, PTypes kind, PColorDepth depth, PColorTypes type, int32_t alignment);
    // From the reader of any format.
    bool Load(z48PImageReader& reader, PTypes kind, PColorDepth depth, PColorTypes type, int32_t alignment);

    // A file appears whole or not at all. In memory the size is the buffer's and becomes what was written.
    bool SaveBMP(z48PWTextRef path) const;
    bool SaveGIF(z48PWTextRef path, bool interlaced, std::string_view comment = {}) const;  // 8 bits only
    bool SaveJPEG(z48PWTextRef path, int32_t quality) const;
    bool SavePNG(z48PWTextRef path) const;
    bool SaveJPEGToMemory(void* buffer, uint32_t& size, int32_t quality) const;
    bool SavePNGToMemory(void* buffer, uint32_t& size) const;

    // Rows of pixels on their way from one format to another. After ImportPixels both pointers stand behind the last
    // row, so that a reader can bring one row after the other.
    struct TImportContext {
        const uint8_t* src = nullptr;
        int32_t srcDepth = 0;       // of a PColorDepth, or 15 for 16-bit words with 5 bits a channel
        int32_t srcFirstPixel = 0;  // where in the row to begin, for less than 8 bits
        int32_t srcLineSize = 0;
        const uint32_t* srcPalette = nullptr;  // an entry for every index that a pixel can hold
        uint8_t* dst = nullptr;
        int32_t dstDepth = 0;
        int32_t dstLineSize = 0;  // negative to write from the bottom up
        int32_t rows = 0;
        int32_t columns = 0;
        bool swapRB = false;  // the colour types differ
    };
    static bool ImportPixels(TImportContext& context);

private:
    // In the byte order of this offscreen, or back.
    uint32_t ToPixelOrder(uint32_t color) const;
    // As it stands in the offscreen. Exact is for indices, see FindColorIndex.
    uint32_t ToPixel(uint32_t color, bool exact) const;
    bool MakeColorTable();
    bool BuildInverseColorMap() const;
    int32_t InverseLookup(uint32_t color) const;
    bool MovePixels(int32_t right, int32_t down);
    bool RequirePixels() const;

    TInfo m_info;
    uint8_t* m_bits = nullptr;
    CMemBuffer m_memory;                      // of a memory offscreen that owns its pixels
    std::shared_ptr<TSimpleBitmap> m_bitmap;  // of a system offscreen
    mutable int32_t m_lockCount = 0;
    uint32_t m_transparentColor = 0;
    z48std::vector<uint32_t> m_colorTable;
    // The index of the nearest entry for each colour of 5 bits a channel. Built when it is first asked for.
    mutable z48std::vector<uint8_t> m_inverseColorMap;
};

// Keeps an offscreen locked for a scope.
class z48POffscreenLock {
public:
    explicit z48POffscreenLock(const z48POffscreen& offscreen) : m_offscreen(offscreen) { m_offscreen.Lock(); }
    ~z48POffscreenLock() { m_offscreen.Unlock(); }
    z48POffscreenLock(const z48POffscreenLock&) = delete;
    z48POffscreenLock& operator=(const z48POffscreenLock&) = delete;

private:
    const z48POffscreen& m_offscreen;
};
