/*
 * Writes the records of two kinds of building: a house as an outline with a height and a
 * triangulated top, and a church as a small textured model. For the church, ModelWriter gathers
 * vertices and faces in separate buffers as walls and roofs are added, and joins them when the
 * geometry is asked for, so all faces must be in by then. The picture is painted pixel by pixel,
 * packed as a JPEG on first use and copied into each church record.
 */
#include "sample/map/writers/BuildingRecords.h"

#include <cmath>

#include "Engine/Graphics/Tessellation.h"
#include "Platform/Geometry/Vector3.h"
#include "Platform/Image/Offscreen.h"
#include "sample/Bytes.h"
#include "sample/map/SampleRegion.h"

namespace {

// Its upper half is a bay of wall with a window, its lower half a piece of roof.
constexpr int32_t kChurchPicture = 128, kChurchBand = kChurchPicture / 2;

std::array<uint8_t, 3> PaintChurch(int32_t x, int32_t y) {
    if (y >= kChurchBand) {
        const bool isJoint = y % 8 == 0 || (x + y / 8 * 4) % 8 == 0;
        return isJoint ? std::array<uint8_t, 3>{140, 58, 40} : std::array<uint8_t, 3>{196, 88, 58};
    }
    // Rows above 22 add to the distance and those below do not, which gives straight sides under
    // an arch: 42 columns wide from row 22 to 47, with the crown in row 16.
    const double across = std::abs(x - kChurchPicture / 2 + 0.5) / 3, above = std::max(0, 22 - y);
    if (y < 48 && std::hypot(across, above) < 7) return {58, 78, 120};
    const bool isJoint = y % 8 == 0 || (x + y / 8 * 16) % 32 == 0;
    return isJoint ? std::array<uint8_t, 3>{196, 184, 158} : std::array<uint8_t, 3>{236, 224, 196};
}

std::string MakeChurchPicture() {
    z48POffscreen picture;
    if (!picture.Create(kChurchPicture, kChurchPicture, z48POffscreen::clrDepthRGB, z48POffscreen::clrTypeRGB, 1)) {
        std::abort();
    }
    for (int32_t y = 0; y < kChurchPicture; ++y) {
        for (int32_t x = 0; x < kChurchPicture; ++x) std::ranges::copy(PaintChurch(x, y), picture.GetRow(y) + 3 * x);
    }
    // Goes in as the room in the buffer and is read back as the length of the JPEG.
    uint32_t size = 1 << 16;
    std::string file(size, 0);
    if (!picture.SaveJPEGToMemory(file.data(), size, 85)) std::abort();
    return file.substr(0, size);
}

// Points are metres to the east, upward and to the north.
class ModelWriter {
public:
    enum class ESurface { Wall, Roof };

    // Counter-clockwise as seen from outside, the lower edge first; with three corners it ends in a point.
    void AddFace(const std::vector<vec3d>& corners, ESurface surface) {
        constexpr double kBay = 9;
        m_faces.Write<uint8_t>(static_cast<uint8_t>(corners.size()));
        for (const vec3d& corner : corners) {
            // Faces share no vertices, so the four walls of a box take 16.
            m_faces.WriteCompact16(m_vertexCount++);
            WritePoint(m_vertices, corner);
        }
        // With x east, y up and z north the axes are left-handed, so the third corner goes first
        // in the product to turn the normal outward. A southern wall through (0,0,0), (1,0,0) and
        // (1,1,0) gives (0,0,-1).
        vec3d normal = (corners[2] - corners[0]).Cross(corners[1] - corners[0]);
        normal.Normalize();
        for (const double part : normal.ToArray()) m_faces.Write<int8_t>(static_cast<int8_t>(std::lround(100 * part)));

        // Whole bays, at least one, so that no window is cut at a corner: 18 m make 2 bays or 256
        // columns.
        const auto width = std::max(1, z48Round<int32_t>(corners[0].Distance(corners[1]) / kBay)) * kChurchPicture;
        // Two rows at each end of a band stay unused, to keep the other half from bleeding in:
        // walls take 2 to 62, roofs 66 to 126.
        const int32_t top = (surface == ESurface::Roof ? kChurchBand : 0) + 2, bottom = top + kChurchBand - 4;
        const vec2i texels[] = {{0, bottom}, {width, bottom}, {corners.size() == 3 ? width / 2 : width, top}, {0, top}};
        for (size_t i = 0; i < corners.size(); ++i) {
            m_faces.WriteCompactSigned(16 * texels[i].x).WriteCompactSigned(16 * texels[i].y);
        }
        m_faces.Write<uint16_t>(surface == ESurface::Roof ? 0xC2C7 : 0xEF18).Write<uint8_t>(0x7F);
        ++m_faceCount;
    }

    // Calls side(from, to) for the four sides of a box at a height.
    template <class Side>
    static void GoRound(const z48PEnvelope<double>& box, double height, Side side) {
        // Goes from corner 0 to 3, 2, 1 and back to 0. AddFace relies on this direction: reversed,
        // the normals would point inward.
        for (int32_t i = 4; i > 0; --i) {
            const vec2d from = box.GetCorner(i % 4), to = box.GetCorner(i - 1);
            side(vec3d(from.x, height, from.y), vec3d(to.x, height, to.y));
        }
    }
    void AddWalls(const z48PEnvelope<double>& box, double foot, double top) {
        const vec3d up(0, top - foot, 0);
        GoRound(box, foot, [&](const vec3d& a, const vec3d& b) { AddFace({a, b, b + up, a + up}, ESurface::Wall); });
    }

    std::string GetGeometry(const vec3d& size) const {
        ByteWriter to;
        WritePoint(to, {});
        WritePoint(to, size);
        to.WriteCompact16(m_vertexCount).WriteBytes(m_vertices.bytes);
        return to.WriteCompact16(m_faceCount).WriteBytes(m_faces.bytes).bytes;
    }

private:
    static void WritePoint(ByteWriter& to, const vec3d& point) {
        constexpr vec2d kMetres = SampleRegion::kMetresPerUnit;
        // Only the ground plan is converted to map units. Heights stay in metres, and 12 is
        // written as 192 sixteenths.
        for (const double value : {point.x / kMetres.x, point.y, point.z / kMetres.y}) {
            to.WriteCompactSigned(z48Round<int32_t>(16 * value));
        }
    }

    ByteWriter m_vertices, m_faces;
    uint32_t m_vertexCount = 0, m_faceCount = 0;
};

}  // namespace

// The outline must not be empty, and its first point must not lie below the origin on either axis,
// as that distance is written unsigned.
std::string WriteShapeRecord(const std::vector<vec2i>& outline, uint32_t height, const vec2i& origin) {
    ByteWriter to;
    to.Write<uint8_t>(1).WriteCompact(kHouseCategory).WriteCompactSigned(0).WriteCompact16(1);
    to.WriteCompact16(static_cast<uint32_t>(outline.size()));
    to.WriteCompact(static_cast<uint32_t>(outline[0].x - origin.x));
    to.WriteCompact(static_cast<uint32_t>(outline[0].y - origin.y));
    for (size_t i = 1; i < outline.size(); ++i) {
        to.WriteCompact16Signed(outline[i].x - outline[i - 1].x).WriteCompact16Signed(outline[i].y - outline[i - 1].y);
    }
    to.WriteCompact16(height);

    z48std::vector<uint16_t> roof;
    CTessellator::CutCorners(outline, roof);
    to.WriteCompact16(static_cast<uint32_t>(roof.size()));
    for (const uint16_t point : roof) to.WriteCompact16(point);
    return to.bytes;
}

std::string WriteChurchRecord(const recti& ground, const vec2i& origin) {
    using enum ModelWriter::ESurface;
    constexpr double kEaves = 12, kRidge = 21, kStorey = 10, kStoreys = 3, kSpire = 48, kTowerSide = 18;
    const double length = ground.GetWidth() * SampleRegion::kMetresPerUnit.x;
    const double width = ground.GetHeight() * SampleRegion::kMetresPerUnit.y, middle = width / 2;
    ModelWriter model;

    const z48PEnvelope<double> nave(kTowerSide, 0, length, width);
    model.AddWalls(nave, 0, kEaves);
    // The ridge starts right above the western wall but ends a quarter of the width before the
    // eastern one, so the west end is upright and the east end slopes.
    const vec3d west(kTowerSide, kRidge, middle), east(length - middle / 2, kRidge, middle);
    ModelWriter::GoRound(nave, kEaves, [&](const vec3d& a, const vec3d& b) {
        const vec3d &overA = a.x < length ? west : east, &overB = b.x < length ? west : east;
        // A side whose ends share one ridge point is a short one and gets a triangle. On a long
        // side overB comes before overA, to keep going round the face.
        model.AddFace(&overA == &overB ? std::vector{a, b, overA} : std::vector{a, b, overB, overA}, Roof);
    });

    const z48PEnvelope<double> tower({kTowerSide / 2, middle}, kTowerSide / 2, kTowerSide / 2);
    // Storeys are separate walls, so each has its own row of windows.
    for (int32_t storey = 0; storey < kStoreys; ++storey)
        model.AddWalls(tower, storey * kStorey, (storey + 1) * kStorey);
    ModelWriter::GoRound(tower, kStoreys * kStorey, [&](const vec3d& a, const vec3d& b) {
        model.AddFace({a, b, {kTowerSide / 2, kSpire, middle}}, Roof);
    });

    static const std::string picture = MakeChurchPicture();
    ByteWriter to;
    to.Write<uint8_t>(3).WriteCompact(kChurchCategory).WriteCompactSigned(0);
    to.WriteCompactSigned(16 * ground.minX - origin.x).WriteCompactSigned(16 * ground.minY - origin.y);
    to.WriteBytes(model.GetGeometry({length, kSpire, width}));
    to.Write<uint8_t>(0).WriteCompact16(kChurchPicture).WriteCompact16(kChurchPicture);
    return to.WriteCompact(static_cast<uint32_t>(picture.size())).WriteBytes(picture).bytes;
}
