// The codes and records through which everything that draws speaks with the renderer.
#pragma once

#include <cstdint>

#include "Engine/Api/Types.h"
#include "Platform/Text/DString.h"

// Red in the lowest byte, then green, blue and alpha.
using z48Api::TRgba;

constexpr TRgba z48MakeRgba(uint32_t red, uint32_t green, uint32_t blue, uint32_t alpha = 255) {
    return red | green << 8 | blue << 16 | alpha << 24;
}
constexpr TRgba WithAlpha(TRgba color, uint8_t alpha) {
    return (color & 0xFFFFFF) | TRgba{alpha} << 24;
}

// A texture or a buffer that does not exist.
inline constexpr uint32_t kNoDeviceObject = 0xFFFFFFFF;

// What can be switched on and off for all that is drawn afterwards.
enum ERenderState : uint32_t {
    RS_DEPTH_TEST = 1,
    RS_STENCIL_TEST = 2,
    RS_MULTISAMPLE = 4,
    RS_POLYGON_OFFSET = 8,
    RS_TEXTURE = 32,
    RS_CULL_FACE = 128,
    RS_BLEND = 256,
    RS_LIGHTING = 2048,
    RS_ALPHA_TEST = 4096,
    RS_RESCALE_NORMAL = 8192,
    RS_FOG = 16384,
};

enum class EStencilFunc : int32_t { Always, Less, LessOrEqual, Greater, GreaterOrEqual, Equal, NotEqual };
enum class EStencilOp : int32_t { Keep, Zero, Replace, Increment, Decrement, Invert };
enum class ECullFace : int32_t { Front, Back, Both };
enum class EMaterialColor : uint32_t { Ambient, Diffuse, Specular };

// What the graphics library may offer beyond its standard.
enum class EDeviceExtension : uint32_t {
    Etc1Textures,
    PalettedTextures,
    MapBuffer,
    HalfFloatTextures,
    VertexArrayObjects,
    PvrtcTextures,
    Count,
};

// The numbers are those of OpenGL.
enum class EPrimitive : uint32_t { Points, Lines, LineLoop, LineStrip, Triangles, TriangleStrip, TriangleFan };

// What the vertices of a polygon are, and which primitive they make.
enum TPolygonFlags : uint32_t {
    PF_LINE_LOOP = 1,        // a closed line even in fill mode
    PF_INT_VERTEX = 8,       // int32 coordinates, otherwise float
    PF_2D = 16,              // two coordinates a vertex, otherwise three
    PF_WORLD = 64,           // places on the map, which vertices with three coordinates always are outside screen space
    PF_BLACK_OUTLINE = 128,  // a closed black line on top
    PF_STRIP = 256,
    PF_FINE_UNITS = 512,   // places on the map are in 1/32 map units, otherwise in whole ones
    PF_LINE_STRIP = 1024,  // this and the next two in outline mode only, whose default is a closed line
    PF_LINES = 2048,
    PF_POINTS = 4096,  // as large as the pen is wide
    PF_TRIANGLES = 8192,
    // Integer places on the ground are drawn `shift` further east, even if their copy across the date line is nearer.
    PF_SHIFTED = 16384,
    PF_FAN = 32768,  // wins over PF_TRIANGLES, and that over PF_STRIP
};

// All pointers are borrowed for the call.
struct TRenderPolygon3D {
    int32_t vertexCount = 0;
    int32_t indexCount = 0;
    const void* vertices = nullptr;     // as the flags say
    const TRgba* colors = nullptr;      // one a vertex
    const float* texCoords = nullptr;   // two a vertex
    const float* normals = nullptr;     // three a vertex
    const uint16_t* indices = nullptr;  // null to take the vertices in their order
    uint32_t flags = 0;                 // TPolygonFlags
    int32_t shift = 0;                  // map units, with PF_SHIFTED
};

// A polygon of integer pairs.
struct TSimplePolygon {
    int32_t vertexCount = 0;
    int32_t indexCount = 0;
    const vec2i* vertices = nullptr;
    const uint16_t* indices = nullptr;
    const float* texCoords = nullptr;
    uint32_t flags = 0;  // TPolygonFlags
};

// One attribute of geometry that may lie in a device buffer. Without a buffer the data is in memory; without either
// the attribute is absent.
struct TVertexSource {
    uint32_t buffer = kNoDeviceObject;
    const void* data = nullptr;  // with a buffer the offset in it
    int32_t stride = 0;          // from vertex to vertex; 0 when they are packed

    bool IsPresent() const { return buffer != kNoDeviceObject || data; }
};

struct TRenderPolygonVBO {
    uint32_t flags = 0;  // PF_STRIP or PF_TRIANGLES
    int32_t vertexCount = 0;
    int32_t indexCount = 0;
    TVertexSource vertices;   // three floats each, as the matrices take them
    TVertexSource normals;    // three floats
    TVertexSource colors;     // TRgba
    TVertexSource texCoords;  // two floats
    TVertexSource indices;    // uint16, always packed
};

// How CRenderer::DrawAreaOGL takes a list of points. The Screen ones are in pixels, all others on the map.
enum class TDrawAraType : int32_t {
    Area,
    OutlinedInBlack,
    LineStrip,
    Lines,
    Strip,
    Fan,
    Points,
    Triangles,
    ScreenArea,
    ScreenLineStrip,
    ScreenStrip,
    ScreenFan,
};

// Pixels of textures: the number of channels in bits 12 to 15, the bits of a pixel in bits 4 to 11, and a variant.
enum class TColorFormat : uint32_t {
    Alpha8 = 0x1080,
    Alpha16 = 0x1100,
    Pvrtc2Rgb = 0x3020,
    Pvrtc4Rgb = 0x3040,
    Etc1 = 0x3041,
    Palette8Rgb565 = 0x3081,
    Palette8Rgb = 0x3082,
    Rgb565 = 0x3100,
    Rgb = 0x3180,
    Pvrtc2Rgba = 0x4020,
    Pvrtc4Rgba = 0x4040,
    Palette8Rgba4444 = 0x4081,
    Palette8Rgba5551 = 0x4082,
    Palette8Rgba = 0x4083,
    Rgba4444 = 0x4100,
    Rgba5551 = 0x4101,
    Rgba = 0x4200,
};

constexpr uint32_t GetFormatBpp(TColorFormat format) {
    return static_cast<uint32_t>(format) >> 4 & 0xFF;
}
// Of a pixel that stands by itself; 0 in compressed and paletted formats.
constexpr uint32_t BytesPerPixel(TColorFormat format) {
    switch (format) {
        case TColorFormat::Alpha8:
        case TColorFormat::Alpha16:
        case TColorFormat::Rgb565:
        case TColorFormat::Rgb:
        case TColorFormat::Rgba4444:
        case TColorFormat::Rgba5551:
        case TColorFormat::Rgba:
            return GetFormatBpp(format) / 8;
        default:
            return 0;
    }
}

enum class ETextureFilter : uint32_t { Nearest, Linear };

struct TTextureParam {
    int32_t width = 0;
    int32_t height = 0;
    TColorFormat format = TColorFormat::Rgba;
    ETextureFilter minFilter = ETextureFilter::Linear;
    ETextureFilter magFilter = ETextureFilter::Linear;
    bool repeatS = false;  // otherwise the pixels of the edge go on
    bool repeatT = false;
};

// What a text or a line looks like. Each view has its own.
struct TRenderAttributes {
    enum EAlign : int32_t { Left = 1, Right = 2, Centre = 4, Top = 8, Middle = 32, Baseline = 0 };

    int32_t penWidth = 1;  // pixels
    TRgba color = 0;
    z48PWString fontName = u"Sans";
    int32_t fontSize = 8;
    int32_t fontStyle = 0;
    TRgba textColor = 0xFFFFFFFF;
    // Which part of the text lies at its anchor. Values that are not named mean Left and Baseline.
    int32_t textAlignH = Left;
    int32_t textAlignV = Top;
};
