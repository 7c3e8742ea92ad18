/*
 * Turns a landmark's record into a mesh and a picture, and hands both to the renderer. Load takes
 * the geometry first and then the picture, and notes where the picture lies in the tile's
 * buildings. QueueDraw makes the texture from the picture and then drops it; when one is wanted
 * again, ReloadTexture fetches the same bytes through the noted place. Skip walks the same layout
 * without keeping anything, so a change to what Load reads has to be made there too.
 */
#include "Engine/MapRes/Buildings/BuildingModel.h"

#include <cstring>
#include <new>

#include "Engine/Camera/MapController.h"
#include "Platform/Core/Exception.h"
#include "Platform/Core/System.h"
#include "Platform/IO/CompactInt.h"

// The spans point into the cursor's bytes, so this must not outlive them. A mask is rounded up to
// whole bytes: 5 by 3 pixels are 15 bits and take 2 bytes.
struct CBuildingModel::TStoredPicture {
    TStoredPicture(z48PByteCursor& from, bool hasMask)
        : width(z48PDecodeCompactInt16(from)),
          height(z48PDecodeCompactInt16(from)),
          file(from.ReadBytes(DecodeCompactInt(from))),
          mask(from.ReadBytes(hasMask ? (width * height + 7) / 8 : 0)) {}

    // Members are initialised in the order they are declared, and each initialiser moves the
    // cursor. This order is therefore that of the record.
    int32_t width;
    int32_t height;
    std::span<const uint8_t> file;
    std::span<const uint8_t> mask;
};

// Cut goes before Senseless, since nothing read from a failed cursor means anything. The picture
// is read even after senseless geometry, which leaves the cursor at the end of the record. A width
// of 0 has to be turned away before the texture coordinates are divided by it: with a width of
// 256, a u of 2048 becomes 2048 / 4096 = 0.5.
EBuildingRecord CBuildingModel::Load(z48PByteCursor& from, uint64_t offset, const vec2i& origin) {
    const bool hasGeometry = LoadGeometry(from, origin);
    m_hasMask = from.Read<uint8_t>() & 1;
    const size_t start = from.Position();
    const TStoredPicture picture(from, m_hasMask);
    if (!from.Ok()) return EBuildingRecord::Cut;
    // With bytes that begin at 1000 in the tile's buildings and a picture 240 bytes into them,
    // this is 1240.
    m_pictureOffset = offset + start;
    m_pictureSize = from.Position() - start;
    if (!hasGeometry || picture.width == 0) return EBuildingRecord::Senseless;

    // A picture that there is no memory for is read again when it is needed.
    z48PSystem::ClearLastError();
    if (!DecodePicture(picture)) {
        // The error was cleared before decoding, so an older one can't condemn this record.
        const z48PException* const error = z48PSystem::GetLastError();
        if (error && error->type != z48PException::excMemory) return EBuildingRecord::Senseless;
    }
    // Also downward they count in widths.
    for (z48PVec2<float>& texCoord : m_mesh.texCoords) texCoord *= 1.0f / static_cast<float>(16 * picture.width);
    return EBuildingRecord::Sound;
}

void CBuildingModel::Skip(z48PByteCursor& from) {
    // Stops with the cursor, so that a damaged count doesn't keep it turning.
    const auto skip = [&](size_t numbers) {
        while (numbers-- > 0 && from.Ok()) DecodeCompactIntSigned(from);
    };
    // The unused number, two for the origin and three for each of the two corners.
    skip(9);
    skip(3 * size_t{z48PDecodeCompactInt16(from)});
    for (size_t faces = z48PDecodeCompactInt16(from); faces > 0 && from.Ok(); --faces) {
        const size_t corners = from.Read<uint8_t>();
        for (size_t i = 0; i < corners; ++i) z48PDecodeCompactInt16(from);
        // The normal; after the texture coordinates, the other three bytes are the colour and the
        // alpha.
        from.Skip(3);
        skip(2 * corners);
        from.Skip(3);
    }
    const bool hasMask = from.Read<uint8_t>() & 1;
    // Made only because its constructor moves the cursor past the file and the mask.
    [[maybe_unused]] const TStoredPicture picture(from, hasMask);
}

// Reads all of it, whatever it answers.
bool CBuildingModel::LoadGeometry(z48PByteCursor& from, const vec2i& origin) {
    constexpr int32_t kHighest = 1 << 20;
    DecodeCompactIntSigned(from);
    // In 64 bits, since the sum of two 32-bit numbers may not fit before it has been checked.
    const int64_t originX = int64_t{origin.x} + DecodeCompactIntSigned(from);
    const int64_t originY = int64_t{origin.y} + DecodeCompactIntSigned(from);
    bool isSound = true;
    const auto readPoint = [&] {
        const int64_t x = originX + DecodeCompactIntSigned(from);
        const int32_t height = DecodeCompactIntSigned(from);
        const int64_t y = originY + DecodeCompactIntSigned(from);
        // Once a point is bad this stays false, and that point and all later ones become zero
        // while their bytes are still read. Sound points are doubled to 1/32 map units, which is
        // why the envelope shifts by 5: 1600 sixteenths become 3200, and 3200 >> 5 is 100 map
        // units.
        isSound &= IsOnEarth(x >> 4, y >> 4) && std::abs(height) <= kHighest;
        return isSound ? vec3i(static_cast<int32_t>(x), ScaleHeight(height), static_cast<int32_t>(y)) * 2 : vec3i();
    };
    const vec3i first = readPoint(), second = readPoint();
    m_envelope = {first.x >> 5, first.z >> 5, second.x >> 5, second.z >> 5, true};

    const size_t count = z48PDecodeCompactInt16(from);
    // A vertex takes at least three bytes. A count that the rest can't hold fails here, before
    // memory is taken for it.
    if (!from.Fits(count, 3)) from.Fail();
    z48std::vector<vec3i> vertices(from.Ok() ? count : 0);
    for (vec3i& vertex : vertices) vertex = readPoint();
    for (size_t faces = z48PDecodeCompactInt16(from); faces > 0 && from.Ok(); --faces) {
        isSound &= LoadFace(from, vertices);
    }
    return isSound;
}

// Corners are written out one by one, so positions and texCoords run in parallel and a face is a
// stretch of both. After a first face of 4 corners the second begins at 4. A bad vertex number
// puts zeros in for the rest of the face, which keeps the two lists equally long.
bool CBuildingModel::LoadFace(z48PByteCursor& from, std::span<const vec3i> vertices) {
    C3DFace& face = m_mesh.faces.emplace_back();
    face.firstCorner = static_cast<uint32_t>(m_mesh.positions.size());
    face.cornerCount = from.Read<uint8_t>();
    bool isSound = true;
    for (int32_t i = 0; i < face.cornerCount; ++i) {
        const uint16_t vertex = z48PDecodeCompactInt16(from);
        isSound &= vertex < vertices.size();
        m_mesh.positions.push_back(isSound ? vertices[vertex] : vec3i());
    }
    // The sign is turned round as well: a stored -100 becomes 1.0.
    for (float* part : {&face.normal.x, &face.normal.y, &face.normal.z}) *part = from.Read<int8_t>() * -0.01f;
    for (int32_t i = 0; i < face.cornerCount; ++i) {
        const auto u = static_cast<float>(DecodeCompactIntSigned(from));
        m_mesh.texCoords.push_back({u, static_cast<float>(DecodeCompactIntSigned(from))});
    }
    const uint32_t color = from.Read<uint16_t>();
    // Five, six and five bits move to the top of their bytes, so a full red of 31 gives 248 and a
    // full green of 63 gives 252.
    face.color = z48MakeRgba(color >> 11 << 3, (color >> 5 & 0x3F) << 2, (color & 0x1F) << 3);
    const uint8_t last = from.Read<uint8_t>();
    // 127 doubled would be 254 and not quite opaque, hence the special case. Otherwise the cast
    // drops the flag: 0xC0 doubled is 384, which leaves 128.
    face.alpha = (last & 0x7F) == 0x7F ? UINT8_MAX : static_cast<uint8_t>(last * 2);
    face.flag = last & 0x80;
    return isSound;
}

// With a mask the lowest bit of green makes way for one of alpha.
bool CBuildingModel::DecodePicture(const TStoredPicture& stored) {
    // The size must match the record's because the loop below goes by the stored width and height,
    // in the pixels as well as in the mask.
    const bool isSound = stored.width > 0 && stored.height > 0 &&
                         m_picture.LoadJpegFromBuffer(stored.file, z48POffscreen::typeMemory,
                                                      z48POffscreen::clrDepth64k, z48POffscreen::clrTypeBGR, 1) &&
                         m_picture.GetWidth() == stored.width && m_picture.GetHeight() == stored.height;
    if (!isSound) m_picture.Destroy();
    if (!isSound || !m_hasMask) return isSound;
    uint8_t* at = m_picture.GetBits();
    for (int32_t i = 0; i < stored.width * stored.height; ++i, at += sizeof(uint16_t)) {
        const auto old = z48LoadUnaligned<uint16_t>(at);
        // Red and the upper five bits of green stay, and blue moves up by one: 0x001F with its
        // mask bit set becomes 0x003F. The mask counts from the lowest bit, so pixel 10 is bit 2
        // of byte 1.
        const auto pixel =
            static_cast<uint16_t>((old & 0xFFC0) | (old & 0x1F) << 1 | (stored.mask[i / 8] >> i % 8 & 1));
        std::memcpy(at, &pixel, sizeof pixel);
    }
    return true;
}

bool CBuildingModel::ReloadTexture(const IBuildingBytes& tile) {
    CMemBuffer bytes;
    // An empty answer also compares unequal, so bytes that can't be had and bytes that end early
    // both give false.
    if (!bytes.Resize(m_pictureSize) || tile.Read(m_pictureOffset, {bytes.GetData(), m_pictureSize}) != m_pictureSize) {
        return false;
    }
    z48PByteCursor from(bytes.GetData(), m_pictureSize);
    const TStoredPicture stored(from, m_hasMask);
    return from.Ok() && DecodePicture(stored);
}

void CBuildingModel::Cull(const TBuildingSight& sight) {
    constexpr int32_t kFirstStreetLevel = 114;  // from there on landmarks show at any distance
    const bool isLimited = LimitsDistance(sight) && sight.controller.GetZoomLevel() < kFirstStreetLevel;
    C3DEntity::Cull(sight, true, isLimited ? DistanceToNearestCorner(sight) : INT32_MIN);
}

void CBuildingModel::QueueDraw(CBuildingRenderer& renderer, const IBuildingBytes& tile, uint8_t alpha) {
    // The tile is read only when no picture is in memory. The picture goes only after the texture
    // was made; if that fails, the next call tries again with it.
    if (!m_texture.Exists() && (!m_picture.IsEmpty() || ReloadTexture(tile))) {
        const TTextureParam param = {.width = m_picture.GetWidth(),
                                     .height = m_picture.GetHeight(),
                                     .format = m_hasMask ? TColorFormat::Rgba5551 : TColorFormat::Rgb565,
                                     .repeatS = true,
                                     .repeatT = true};
        if (m_texture.Create(renderer, param, m_picture.GetBits())) m_picture.Destroy();
    }
    renderer.AddBuilding(m_mesh, m_texture.GetId(), alpha);
}
