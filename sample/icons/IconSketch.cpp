/*
 * Turns drawing calls into the records of a vector image. Each call appends to one growing body,
 * while the setters for paint, line ends and holes only change the current style, which BeginShape
 * and EndShape then write into every shape. Gradients and shared colours are records too, and
 * shapes refer to them by their place in the file, so they have to be made before the shape that
 * uses them. MakeCvg wraps the body into a file, MakeMvg joins several such files, and
 * DrawIconSheet renders them for viewing.
 */
#include "sample/icons/IconSketch.h"

#include <algorithm>
#include <cctype>
#include <cmath>
#include <cstdlib>
#include <stdexcept>

#include "Platform/IO/MemStream.h"
#include "Platform/IO/ZLib.h"
#include "Platform/Image/CVGMgr.h"

using namespace z48Cvg;

namespace {

// BeginPaint adds this to places in the body. It is one number for all storages, although MakeCvg
// puts a size of four more bytes before a compressed body.
constexpr size_t kHeaderSize = 23;

std::string Compress(const std::string& bytes) {
    z48PZip zip;
    if (!zip.CompressToBuffer(bytes.data(), static_cast<uint32_t>(bytes.size()), 3)) throw std::bad_alloc();
    return std::string(zip.GetBuffer().begin(), zip.GetBuffer().end());
}

// How many numbers a path command takes each time.
size_t GetPathNumbers(EOperation command) {
    switch (command) {
        case HorizontalTo:
        case VerticalTo:
            return 1;
        case SmoothCurveTo:
            return 4;
        case CurveTo:
            return 6;
        // Moves and lines take one point. ClosePath would land here too, so Path gives it a count
        // of 0 itself.
        default:
            return 2;
    }
}

// Takes both cases of a letter; whether the command is relative is decided by Path. Letters
// outside this list, such as those for arcs, throw.
EOperation GetPathCommand(char letter) {
    switch (std::toupper(letter)) {
        case 'M':
            return MoveTo;
        case 'L':
            return LineTo;
        case 'H':
            return HorizontalTo;
        case 'V':
            return VerticalTo;
        case 'C':
            return CurveTo;
        case 'S':
            return SmoothCurveTo;
        case 'Z':
            return ClosePath;
        default:
            throw std::invalid_argument(std::string("no path command: ") + letter);
    }
}

}  // namespace

IconSketch::TPaint::TPaint(uint32_t rgb) : kind(EPaint::Color), value(rgb) {}

// The size of the drawing is the start of the body, so it must be put before any record.
IconSketch::IconSketch(float width, float height, EStorage storage) : m_storage(storage) {
    m_stroke.paint.kind = EPaint::None;
    PutNumbers({width, height});
}

IconSketch& IconSketch::Fill(TPaint paint, float opacity) {
    m_fill = {paint, opacity};
    return *this;
}

// Only the kind changes. An opacity set earlier stays, and shapes still record it when it is not
// 1.
IconSketch& IconSketch::NoFill() {
    m_fill.paint.kind = EPaint::None;
    return *this;
}

IconSketch& IconSketch::Stroke(TPaint paint, float width, float opacity) {
    m_stroke = {paint, opacity};
    m_strokeWidth = width;
    return *this;
}

IconSketch& IconSketch::NoStroke() {
    m_stroke.paint.kind = EPaint::None;
    return *this;
}

IconSketch& IconSketch::Ends(ECap cap, EJoin join) {
    m_cap = cap;
    m_join = join;
    return *this;
}

IconSketch& IconSketch::Holes(bool on) {
    m_hasHoles = on;
    return *this;
}

// Numbers are stored as hundredths, in two bytes when they fit.
void IconSketch::PutNumber(float value) {
    // Plain storage keeps the float itself, so neither the rounding nor the limits below apply to
    // it.
    if (m_storage == EStorage::Plain) return Put(value);
    const int32_t hundredths = static_cast<int32_t>(std::lround(value * 100));
    // The top bit of the first byte tells the two forms apart. 1.5 is 150 and becomes 80 96 in
    // hex; 200 is 20000, too large for 14 bits and a sign, and becomes 00 4E 20. The long form has
    // 23 bits, which reach from -41943.04 to 41943.03; higher bits are cut off.
    if (hundredths >= -0x4000 && hundredths < 0x4000) {
        Put(static_cast<uint8_t>(0x80 | (hundredths >> 8 & 0x7F)));
    } else {
        Put(static_cast<uint8_t>(hundredths >> 16 & 0x7F));
        Put(static_cast<uint8_t>(hundredths >> 8));
    }
    Put(static_cast<uint8_t>(hundredths));
}

void IconSketch::PutNumbers(const std::vector<float>& values) {
    for (const float value : values) PutNumber(value);
}

IconSketch::TPaint IconSketch::BeginPaint(EOperation operation) {
    TPaint paint(0);
    paint.kind = EPaint::Reference;
    // Taken before the operation is put, so that it points at the start of the record. The answer
    // holds only for this sketch, as it is a place in its body.
    paint.value = static_cast<uint32_t>(kHeaderSize + m_body.bytes.size());
    Put(operation);
    return paint;
}

// Writes a whole gradient record: flags, the box byte, the coordinates, the transforms and the
// stops. Transforms and stops are each counted in one byte, so 255 of them is the limit.
IconSketch::TPaint IconSketch::Gradient(EOperation operation, const std::vector<float>& numbers,
                                        const std::vector<TStop>& stops, bool inBox,
                                        const std::vector<TTransform>& transforms) {
    const TPaint paint = BeginPaint(operation);
    Put(transforms.empty() ? uint16_t{0} : kHasTransforms);
    Put(uint8_t{!inBox});
    PutNumbers(numbers);
    Put(static_cast<uint8_t>(transforms.size()));
    // Record appends to the same body, which nests the transforms inside the gradient instead of
    // applying them to the shapes that follow.
    for (const TTransform& transform : transforms) Record(transform.operation, transform.numbers);
    Put(static_cast<uint8_t>(stops.size()));
    for (const TStop& stop : stops) {
        PutNumber(stop.offset);
        Put(stop.color);
        PutNumber(stop.opacity);
    }
    return paint;
}

IconSketch::TPaint IconSketch::Linear(float x1, float y1, float x2, float y2, const std::vector<TStop>& stops,
                                      bool inBox, const std::vector<TTransform>& transforms) {
    return Gradient(LinearGradient, {x1, y1, x2, y2}, stops, inBox, transforms);
}

IconSketch::TPaint IconSketch::Radial(float x, float y, float radius, const std::vector<TStop>& stops, bool inBox,
                                      const std::vector<TTransform>& transforms) {
    return Gradient(RadialGradient, {x, y, radius}, stops, inBox, transforms);
}

// The opacity is part of this record and comes on top of the one that Fill or Stroke writes with
// the shape.
IconSketch::TPaint IconSketch::Color(uint32_t rgb, float opacity) {
    const TPaint paint = BeginPaint(SolidColor);
    Put(rgb);
    PutNumber(opacity);
    return paint;
}

// The flags say which style values EndShape will leave out because they have their default. Both
// methods must test the same conditions, and the style must not change between them, or the record
// would not match its flags.
void IconSketch::BeginShape(EOperation operation) {
    Put(operation);
    int32_t flags = static_cast<int32_t>(m_fill.paint.kind) | static_cast<int32_t>(m_stroke.paint.kind)
                                                                  << kStrokePaintShift;
    if (!m_hasHoles) flags |= DefaultFillRule;
    if (m_fill.opacity == 1) flags |= DefaultFillOpacity;
    if (m_strokeWidth == 1) flags |= DefaultStrokeWidth;
    if (m_stroke.opacity == 1) flags |= DefaultStrokeOpacity;
    if (m_cap == ECap::Butt) flags |= DefaultLineCap;
    if (m_join == EJoin::Miter) flags |= DefaultLineJoin;
    Put(static_cast<uint16_t>(flags));
}

// Values follow the numbers of the shape in this fixed order. A shape with a plain fill, no stroke
// and defaults elsewhere adds just the four bytes of its colour.
void IconSketch::EndShape() {
    if (m_fill.paint.kind != EPaint::None) Put(m_fill.paint.value);
    if (m_hasHoles) Put(EFillRule::EvenOdd);
    if (m_fill.opacity != 1) PutNumber(m_fill.opacity);
    if (m_stroke.paint.kind != EPaint::None) Put(m_stroke.paint.value);
    if (m_strokeWidth != 1) PutNumber(m_strokeWidth);
    if (m_cap != ECap::Butt) Put(m_cap);
    if (m_join != EJoin::Miter) Put(m_join);
    if (m_stroke.opacity != 1) PutNumber(m_stroke.opacity);
}

IconSketch& IconSketch::Shape(EOperation operation, const std::vector<float>& numbers) {
    BeginShape(operation);
    PutNumbers(numbers);
    EndShape();
    return *this;
}

IconSketch& IconSketch::Points(EOperation operation, const std::vector<TPoint>& points) {
    BeginShape(operation);
    Put(static_cast<uint32_t>(points.size()));
    // Points go out as raw pairs of floats, not through PutNumber, so each takes eight bytes in
    // compressed storage too.
    for (const TPoint& point : points) Put(point);
    EndShape();
    return *this;
}

IconSketch& IconSketch::Line(float x1, float y1, float x2, float y2) {
    // Inside the class the bare name would mean this method, so the operation needs its namespace;
    // the same goes for the other shapes and Scale.
    return Shape(z48Cvg::Line, {x1, y1, x2, y2});
}

IconSketch& IconSketch::Rect(float x, float y, float width, float height) {
    return Shape(z48Cvg::Rect, {x, y, width, height});
}

// Goes clockwise from the left end of the top edge, in relative steps that add up to zero. A box
// of 100 by 60 with radius 10 has edges of 80 and 40 between its corners. The radius must be at
// most half the shorter side, or right or down turns negative.
IconSketch& IconSketch::RoundRect(float x, float y, float width, float height, float radius) {
    const float bend = radius * 0.4477f;  // from the corner, for the curve that is nearest to a circle
    const float right = width - 2 * radius;
    const float down = height - 2 * radius;
    BeginShape(z48Cvg::Path);
    const auto put = [&](uint8_t command, const std::vector<float>& numbers) {
        Put(command);
        PutNumbers(numbers);
    };
    put(MoveTo, {x + radius, y});
    // Adding 1 to a command makes it relative, and the 1 that leads the numbers is how often the
    // command repeats, as in Path. A move has no such count.
    put(HorizontalTo + 1, {1, right});
    put(CurveTo + 1, {1, radius - bend, 0, radius, bend, radius, radius});
    put(VerticalTo + 1, {1, down});
    put(CurveTo + 1, {1, 0, radius - bend, -bend, radius, -radius, radius});
    put(HorizontalTo + 1, {1, -right});
    put(CurveTo + 1, {1, bend - radius, 0, -radius, -bend, -radius, -radius});
    put(VerticalTo + 1, {1, -down});
    put(CurveTo + 1, {1, 0, bend - radius, bend, -radius, radius, -radius});
    put(ClosePath, {});
    put(EndPath, {});
    EndShape();
    return *this;
}

IconSketch& IconSketch::Circle(float x, float y, float radius) {
    return Shape(z48Cvg::Circle, {x, y, radius});
}

IconSketch& IconSketch::Ellipse(float x, float y, float radiusX, float radiusY) {
    return Shape(z48Cvg::Ellipse, {x, y, radiusX, radiusY});
}

IconSketch& IconSketch::Polygon(const std::vector<TPoint>& points) {
    return Points(z48Cvg::Polygon, points);
}

IconSketch& IconSketch::Polyline(const std::vector<TPoint>& points) {
    return Points(z48Cvg::Polyline, points);
}

IconSketch& IconSketch::Path(std::string_view commands) {
    const std::string text(commands);
    BeginShape(z48Cvg::Path);
    for (const char* at = text.c_str(); *at;) {
        if (std::isspace(*at)) {
            ++at;
            continue;
        }
        // Closing has no relative form, so z and Z give the same command.
        const bool isRelative = std::islower(*at) && *at != 'z';
        const EOperation command = GetPathCommand(*at++);
        std::vector<float> numbers;
        // Reads until strtof finds no number, which is at the next letter or the end. Separators
        // are optional before a sign: "10-20" gives 10 and -20.
        for (;;) {
            while (std::isspace(*at) || *at == ',') ++at;
            char* end;
            const float number = std::strtof(at, &end);
            if (end == at) break;
            numbers.push_back(number);
            at = end;
        }
        const size_t each = command == ClosePath ? 0 : GetPathNumbers(command);
        // Closing must have no numbers; other commands need at least one full set and no
        // remainder, so "C" with 8 numbers throws.
        if (each == 0 ? !numbers.empty() : numbers.empty() || numbers.size() % each != 0) {
            throw std::invalid_argument("wrong count of numbers in the path " + text);
        }
        Put(static_cast<uint8_t>(command + isRelative));
        // Further points of a move are lines.
        const bool hasLines = command == MoveTo && numbers.size() > each;
        // A move stores one point without a count. "M0 0 10 0 10 10" becomes a move to 0 0, then a
        // line command with the count 2 and the other two points.
        if (command == MoveTo) {
            PutNumbers({numbers[0], numbers[1]});
            numbers.erase(numbers.begin(), numbers.begin() + 2);
            if (hasLines) Put(static_cast<uint8_t>(LineTo + isRelative));
        }
        // For the lines after a move this still asks with MoveTo, which works because both take
        // two numbers. The count is stored like a coordinate, so compact storage holds 2 as 200.
        if (!numbers.empty()) PutNumber(static_cast<float>(numbers.size() / GetPathNumbers(command)));
        PutNumbers(numbers);
    }
    Put(EndPath);
    EndShape();
    return *this;
}

IconSketch& IconSketch::Move(float x, float y) {
    return Record(Translate, {x, y});
}

IconSketch& IconSketch::Scale(float x, float y) {
    return Record(z48Cvg::Scale, {x, y});
}

IconSketch& IconSketch::Turn(float radians, float x, float y) {
    return Record(Rotate, {radians, x, y});
}

// Neither the operation nor the count of numbers is checked, and no style is added.
IconSketch& IconSketch::Record(uint8_t operation, const std::vector<float>& numbers) {
    Put(operation);
    PutNumbers(numbers);
    return *this;
}

std::string IconSketch::MakeCvg() const {
    ByteWriter to;
    to.Write<uint32_t>(kSignatureNameLength).WriteBytes(kCvgSignature.substr(0, kSignatureNameLength));
    to.Write<uint32_t>(kVersion).Write<uint32_t>(0).Write<EStorage>(m_storage);
    // The end mark goes on a copy, so more can be drawn afterwards and the file made again.
    const std::string body = m_body.bytes + static_cast<char>(End);
    // Only the body is compressed. Its size before compression goes in front of it, and the header
    // stays readable.
    if (m_storage != EStorage::Compressed) return to.WriteBytes(body).bytes;
    return to.Write<uint32_t>(static_cast<uint32_t>(body.size())).WriteBytes(Compress(body)).bytes;
}

std::string IconSketch::MakeMvg(const std::vector<std::string>& images) {
    ByteWriter file;
    file.Write<uint32_t>(static_cast<uint32_t>(kMvgSignature.size())).WriteBytes(kMvgSignature);
    file.Write<uint16_t>(static_cast<uint16_t>(images.size()));
    // Offsets count from the start of the file, so the first image begins behind the whole table
    // of eight bytes per image. If it has 300 bytes, the second offset is 300 higher.
    size_t offset = file.bytes.size() + 2 * sizeof(uint32_t) * images.size();
    for (const std::string& image : images) {
        file.Write<uint32_t>(static_cast<uint32_t>(offset)).Write<uint32_t>(static_cast<uint32_t>(image.size()));
        offset += image.size();
    }
    for (const std::string& image : images) file.WriteBytes(image);
    return file.bytes;
}

z48POffscreen DrawIconSheet(const std::vector<std::string>& images, int32_t side) {
    constexpr int32_t kColumns = 10;
    const int32_t count = static_cast<int32_t>(images.size());
    // Rounds up: 23 images take 3 rows. Fewer than ten make the sheet narrower.
    const int32_t rows = (count + kColumns - 1) / kColumns;
    z48POffscreen sheet(side * std::min(count, kColumns), side * rows, z48POffscreen::clrDepthRGB,
                        z48POffscreen::typeMemory, z48POffscreen::clrTypeRGB, 1);
    // Two equal colours make a plain grey.
    sheet.GradientFill({0, 0, sheet.GetWidth(), sheet.GetHeight()}, 0xC0C0C0, 0xC0C0C0);
    CCVGMgr icons;
    z48POffscreen icon;
    for (int32_t i = 0; i < count; ++i) {
        z48PBinMem stream(std::span(reinterpret_cast<const uint8_t*>(images[i].data()), images[i].size()));
        const z48PVec2<float> size(static_cast<float>(side), static_cast<float>(side));
        // An image that fails to load or render leaves its square grey, and the others keep their
        // places because these come from the index.
        if (!icons.LoadCvgStream(stream) || !icons.RenderFitted(icon, z48POffscreen::typeMemory, size)) continue;
        // With a side of 48, image 12 stands at x 96 and y 48.
        const int32_t x = i % kColumns * side;
        const int32_t y = i / kColumns * side;
        sheet.AlphaBlit({x, y, x + side, y + side}, icon, {0, 0}, 1);
    }
    return sheet;
}
