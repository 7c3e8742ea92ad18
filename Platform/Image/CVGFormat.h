// The files of vector icons. A CVG file holds one image, an MVG file several behind an index.
//
// An image is a header, its width and height, and records: an operation and its fields, in the order in which they are
// drawn. Offsets count from the start of the header. Colours are 0x00RRGGBB.
#pragma once

#include <cstdint>
#include <string_view>

namespace z48Cvg {

// The first form of a header is this text, the second one its first 10 characters, the version and a word that nobody
// reads, and for an image the storage. A 32-bit length stands before the text.
constexpr std::string_view kCvgSignature = "Brisel.cvg ver.1";
constexpr std::string_view kMvgSignature = "Brisel.mvg ver.1";
constexpr size_t kSignatureNameLength = 10;
constexpr uint32_t kVersion = 2;

enum class EStorage : uint8_t {
    Plain = 0,       // a number is a float
    Packed = 1,      // a number is that of hundredths, in two or three bytes
    Compressed = 2,  // the same, and all behind the header is its size and a zlib stream
};

// No byte of a zlib stream becomes more than that many.
constexpr uint64_t kMostCompression = 1032;
// Unpacked. An icon takes some kilobytes.
constexpr uint64_t kLargestImage = 4 << 20;

enum EOperation : uint8_t {
    Nop = 0,
    // Transforms, of all that follows or of a gradient.
    Matrix = 1,
    Scale = 2,
    Translate = 3,
    Rotate = 4,
    Ignored1 = 5,
    Ignored2 = 6,
    // The commands of a path. The even ones count from where the path stands.
    MoveTo = 7,
    LineTo = 9,
    HorizontalTo = 11,
    VerticalTo = 13,
    CurveTo = 15,
    SmoothCurveTo = 17,
    ClosePath = 19,
    EndPath = 20,
    // Shapes: flags, the geometry, and how it is filled and stroked.
    Rect = 21,
    Circle = 22,
    Ellipse = 23,
    Line = 24,
    Polygon = 25,
    Polyline = 26,
    // Paints, which shapes refer to.
    LinearGradient = 27,
    RadialGradient = 28,
    SolidColor = 29,
    Path = 30,
    End = 31,
};

enum class EPaint : uint8_t { Color = 0, Black = 1, None = 2, Reference = 3 };
enum class EFillRule : uint8_t { EvenOdd = 0, NonZero = 1 };

// The flags of a shape: two paints, and for each other field of its style that it is left out.
enum EShapeFlag : uint16_t {
    FillPaint = 0x0003,
    DefaultFillRule = 0x0004,
    DefaultFillOpacity = 0x0008,
    StrokePaint = 0x0030,
    DefaultStrokeWidth = 0x0040,
    DefaultStrokeOpacity = 0x0080,
    DefaultLineCap = 0x0100,
    DefaultLineJoin = 0x0200,
};
constexpr int32_t kStrokePaintShift = 4;

// The flag of a gradient.
constexpr uint16_t kHasTransforms = 1;

}  // namespace z48Cvg
