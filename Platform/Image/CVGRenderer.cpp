/*
 * Keeps one unpacked image and draws it record by record. Load stores an image only once its
 * header and size have proved good; Render parses them again with a reader of its own, sets up the
 * placement and leaves the rest to DrawRecords, which finds a function for each operation in
 * kElements. Such a function must read exactly the fields of its record, because the next
 * operation stands right behind them. Shapes build a path, fill it and then stroke it, and reach
 * shared paints through offsets into the same image.
 */
#include "Platform/Image/CVGRenderer.h"

#include <algorithm>
#include <array>
#include <cstring>

#include "Platform/Core/Log.h"
#include "Platform/IO/ZLib.h"
#include "Platform/Image/CairoMgr.h"
#include "Platform/Image/GradientElement.h"
#include "Platform/Image/PathElement.h"

using namespace z48Cvg;

namespace {

// What an operation does with its record. False ends the image.
using TElement = bool (*)(CCVGReader& in, CCairoMgr& out);

bool SkipNothing(CCVGReader&, CCairoMgr&) {
    return true;
}

bool EndImage(CCVGReader&, CCairoMgr&) {
    return false;
}

bool SkipIgnoredTransform(CCVGReader& in, CCairoMgr&) {
    in.ReadNumber();
    return in.Ok();
}

template <EOperation Operation>
bool TransformAll(CCVGReader& in, CCairoMgr& out) {
    cairo_matrix_t matrix;
    if (!in.ReadTransform(Operation, matrix)) return false;
    out.Transform(matrix);
    return true;
}

// ---- Paints. They stand among the records but draw nothing there.

template <EOperation Kind>
bool SkipGradient(CCVGReader& in, CCairoMgr&) {
    // Read in full and dropped, just to get to the next record. A shape that refers to the
    // gradient reads it again through ApplyPaint.
    return CGradientElement(Kind).Read(in);
}

bool SkipSolidColor(CCVGReader& in, CCairoMgr&) {
    in.Skip(sizeof(uint32_t));
    in.ReadNumber();
    return in.Ok();
}

// The reader is a copy, so the jump to the paint does not disturb the caller's place among the
// records, and a paint may stand before or behind the shape that uses it.
bool ApplyPaint(CCVGReader in, uint32_t offset, CCairoMgr& out, float opacity) {
    uint8_t operation;
    if (!in.Seek(offset) || !in.ReadOperation(operation)) return false;
    if (operation == LinearGradient || operation == RadialGradient) {
        CGradientElement gradient{EOperation(operation)};
        return gradient.Read(in) && gradient.Apply(out, opacity);
    }
    if (operation != SolidColor) return in.RefuseOperation(operation);
    const uint32_t color = in.Read<uint32_t>();
    out.SetSourceColour(color, in.ReadNumber());
    return in.Ok();
}

// ---- Shapes

bool DrawRect(CCVGReader& in, CCairoMgr& out) {
    // Needs a statement of its own: the order in which arguments are evaluated is not fixed, and
    // the corner comes first in the data.
    const vec2d corner = in.ReadPoint();
    out.Rectangle(corner, in.ReadPoint());
    return in.Ok();
}

bool DrawCircle(CCVGReader& in, CCairoMgr& out) {
    const vec2d center = in.ReadPoint();
    const float radius = in.ReadNumber();
    out.Ellipse(center, {radius, radius});
    return in.Ok();
}

bool DrawEllipse(CCVGReader& in, CCairoMgr& out) {
    const vec2d center = in.ReadPoint();
    out.Ellipse(center, in.ReadPoint());
    return in.Ok();
}

bool DrawLine(CCVGReader& in, CCairoMgr& out) {
    out.MoveTo(in.ReadPoint());
    out.LineTo(in.ReadPoint());
    return in.Ok();
}

template <bool Closed>
bool DrawPoints(CCVGReader& in, CCairoMgr& out) {
    const uint32_t count = in.Read<uint32_t>();
    // At 8 bytes a point, a count that the rest of the image cannot hold ends here and not after a
    // long loop.
    if (!in.Fits(count, 2 * sizeof(float))) return false;
    for (uint32_t i = 0; i < count; ++i) {
        // These points are plain floats even in a packed image, so ReadPoint would take the wrong
        // bytes.
        const float x = in.ReadFloat();
        const vec2d p(x, in.ReadFloat());
        i == 0 ? out.MoveTo(p) : out.LineTo(p);
    }
    if (Closed && count > 0) out.ClosePath();
    return in.Ok();
}

bool DrawPath(CCVGReader& in, CCairoMgr& out) {
    return CPathElement(in, out).Draw();
}

// One of the two paints of a shape.
struct TPaint {
    // Expects the kind in the two lowest bits. Only Color and Reference have a value in the
    // record, a colour or an offset; Black reads none and draws with the 0 that value starts with.
    TPaint(CCVGReader& in, int32_t flags) : kind(EPaint(flags & FillPaint)) {
        if (kind == EPaint::Color || kind == EPaint::Reference) value = in.Read<uint32_t>();
    }
    bool Apply(const CCVGReader& in, CCairoMgr& out, float opacity) const {
        if (kind == EPaint::Reference) return ApplyPaint(in, value, out, opacity);
        out.SetSourceColour(value, opacity);
        return true;
    }
    EPaint kind;
    uint32_t value = 0;
};

bool FillShape(CCVGReader& in, CCairoMgr& out, uint16_t flags) {
    // The fields are read in the order of the record, and one whose default flag is set takes no
    // bytes. Swapping two of these lines would misread all that follows.
    const TPaint paint(in, flags);
    const auto rule = flags & DefaultFillRule ? EFillRule::NonZero : EFillRule(in.Read<uint8_t>());
    const float opacity = flags & DefaultFillOpacity ? 1 : in.ReadNumber();
    if (!in.Ok()) return false;
    // Tested only now because the rule and the opacity may be in the record even when nothing is
    // filled.
    if (paint.kind == EPaint::None) return true;
    return paint.Apply(in, out, opacity) && out.Fill(rule == EFillRule::EvenOdd);
}

bool StrokeShape(CCVGReader& in, CCairoMgr& out, uint16_t flags) {
    // Brings the bits of the stroke to where TPaint looks: 0x0020 becomes 2, which is None.
    const TPaint paint(in, flags >> kStrokePaintShift);
    const float width = flags & DefaultStrokeWidth ? 1 : in.ReadNumber();
    const uint8_t lineCap = flags & DefaultLineCap ? 0 : in.Read<uint8_t>();
    const uint8_t lineJoin = flags & DefaultLineJoin ? 0 : in.Read<uint8_t>();
    // Last in the record, although its flag comes before those of cap and join.
    const float opacity = flags & DefaultStrokeOpacity ? 1 : in.ReadNumber();
    if (!in.Ok()) return false;
    if (paint.kind == EPaint::None) return true;
    return paint.Apply(in, out, opacity) && out.Stroke(width, lineCap, lineJoin);
}

template <TElement BuildPath>
bool DrawShape(CCVGReader& in, CCairoMgr& out) {
    const uint16_t flags = in.Read<uint16_t>();
    out.BeginPath();
    // The geometry stands between the flags and the two styles, so this order is that of the data,
    // and it also puts the stroke over the fill.
    return BuildPath(in, out) && FillShape(in, out, flags) && StrokeShape(in, out, flags);
}

// ----

constexpr auto kElements = [] {
    // Operations 7 to 20, the commands of a path, stay null. They have no place among the records,
    // and DrawRecords refuses them.
    std::array<TElement, End + 1> elements{};
    elements[Nop] = SkipNothing;
    elements[Matrix] = TransformAll<Matrix>;
    elements[Scale] = TransformAll<Scale>;
    elements[Translate] = TransformAll<Translate>;
    elements[Rotate] = TransformAll<Rotate>;
    elements[Ignored1] = elements[Ignored2] = SkipIgnoredTransform;
    elements[Rect] = DrawShape<DrawRect>;
    elements[Circle] = DrawShape<DrawCircle>;
    elements[Ellipse] = DrawShape<DrawEllipse>;
    elements[Line] = DrawShape<DrawLine>;
    elements[Polygon] = DrawShape<DrawPoints<true>>;
    elements[Polyline] = DrawShape<DrawPoints<false>>;
    elements[LinearGradient] = SkipGradient<LinearGradient>;
    elements[RadialGradient] = SkipGradient<RadialGradient>;
    elements[SolidColor] = SkipSolidColor;
    elements[Path] = DrawShape<DrawPath>;
    elements[End] = EndImage;
    return elements;
}();

bool DrawRecords(CCVGReader& in, CCairoMgr& out) {
    uint8_t operation;
    do {
        if (!in.ReadOperation(operation)) return false;
        if (!kElements[operation]) return in.RefuseOperation(operation);
    } while (kElements[operation](in, out) && !in.AtEnd());
    // An element returns false both at the end and on an error, so the last operation decides.
    // Data that runs out without an End record counts as an error too.
    if (operation == End) return true;
    Z48_LOG(Error, "Error parsing operation type: %d", operation);
    return false;
}

// Behind the header and the size stand the records.
bool ReadStart(CCVGReader& in, z48PVec2<float>& size) {
    if (!in.ReadCvgHeader()) return false;
    size.x = in.ReadNumber();
    size.y = in.ReadNumber();
    // CCVGMgr::RenderFitted divides by this size, so zero must not get through; a NaN fails the
    // comparison as well.
    return in.Ok() && size.x > 0 && size.y > 0;
}

// A compressed image becomes one that is only packed.
bool Unpack(CMemBuffer& image) {
    CCVGReader in({image.GetData(), image.GetSize()});
    if (!in.ReadCvgHeader()) return false;
    if (in.GetStorage() != EStorage::Compressed) return true;
    const size_t headerSize = in.Position();
    const uint32_t size = in.Read<uint32_t>();
    CMemBuffer unpacked;
    // Checked before memory is taken: 100 compressed bytes may claim 103200 at most, and no image
    // more than 4 MiB.
    if (size > std::min<uint64_t>(kMostCompression * in.Remaining(), kLargestImage)) return false;
    if (!unpacked.Resize(headerSize + size)) return false;
    uint32_t length = size;
    if (!z48PZip::UncompressBuffer(in.Current(), static_cast<uint32_t>(in.Remaining()), unpacked.GetData() + headerSize,
                                   length, false) ||
        length != size) {
        return false;
    }
    std::memcpy(unpacked.GetData(), image.GetData(), headerSize);
    // Only the second form of header can say Compressed, and there the storage is the last byte.
    // Left as it was, an image written by ExtractImage would be unpacked once more when loaded.
    unpacked.GetData()[headerSize - 1] = static_cast<uint8_t>(EStorage::Packed);
    image.Swap(unpacked);
    return true;
}

}  // namespace

bool CCVGRenderer::Load(CMemBuffer image) {
    // Dropped first, so that a failed load leaves no image and a size of zero instead of the
    // previous picture.
    m_image = CMemBuffer();
    m_size = {};
    if (!Unpack(image)) return false;
    CCVGReader in({image.GetData(), image.GetSize()});
    z48PVec2<float> size;
    if (!ReadStart(in, size)) return false;
    m_size = size;
    m_image.Swap(image);
    return true;
}

bool CCVGRenderer::Render(z48POffscreen& target, const TPlacement& placement,
                          const std::optional<TColorReplacement>& replacement) const {
    CCVGReader in(GetImage());
    z48PVec2<float> size;
    if (!ReadStart(in, size)) return false;
    cairo_matrix_t matrix;
    // Cairo applies these from the last to the first: centre to the origin, turn, back, scale,
    // move. For a 40 by 20 image, a quarter turn and an offset of (-10, 10), the corner (0, 0)
    // goes to (-20, -10), (10, -20), (30, -10) and ends at (20, 0), the top right of a 20 by 40
    // target.
    cairo_matrix_init_translate(&matrix, placement.offset.x, placement.offset.y);
    cairo_matrix_scale(&matrix, placement.scale.x, placement.scale.y);
    cairo_matrix_translate(&matrix, size.x / 2, size.y / 2);
    cairo_matrix_rotate(&matrix, placement.angle);
    cairo_matrix_translate(&matrix, -size.x / 2, -size.y / 2);

    CCairoMgr out(target, replacement);
    out.Transform(matrix);
    return DrawRecords(in, out) && out.Ok();
}
