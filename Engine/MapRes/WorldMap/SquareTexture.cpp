/*
 * Gets the picture of a square from the reader and turns it into a device texture when it is first
 * used. The picture is either one JPEG of the square or, in high resolution, sixteen tiles of
 * level 0 laid side by side. `Use` decodes into a temporary image, hands that to the renderer and
 * keeps the id. A square found to have no picture is remembered as missing, while a read that may
 * succeed later is left to the retry object.
 */
#include "Engine/MapRes/WorldMap/SquareTexture.h"

#include "Engine/Graphics/Renderer.h"
#include "Engine/MapRes/WorldMap/Data/WwmFormat.h"
#include "Engine/MapRes/WorldMap/Data/Z48WwmReader.h"
#include "Engine/MapRes/WorldMap/WorldGrid.h"
#include "Platform/Core/Log.h"

namespace {

constexpr int32_t kTilesAcross = 4;
constexpr uint32_t kLargestTile = 1024;  // pixels; no device takes more than four of them in a row

bool Decode(CZ48WwmReader& reader, uint32_t square, uint32_t level, z48POffscreen::PColorDepth depth,
            z48POffscreen& image) {
    std::span<const uint8_t> file;
    if (!reader.GetTextureData(square, level, file)) return false;
    // An empty file is a success that leaves the image empty: that is how a square without a
    // picture is told from one that failed.
    return file.empty() ||
           image.LoadJpegFromBuffer(file, z48POffscreen::typeMemory, depth, z48POffscreen::clrTypeRGB, 1);
}

bool DecodeTiles(const CSquareTexture::TSource& source, z48POffscreen::PColorDepth depth, z48POffscreen& image) {
    const auto edge = static_cast<int32_t>(source.reader.GetHeader().textureSide);
    const int32_t side = kTilesAcross * edge;
    if (!image.Create(side, side, depth, z48POffscreen::clrTypeRGB, 1)) {
        Z48_LOG(Error, "TTexture::SetNumTex  - m_Texture.SetInfo(%i, %i) failed!", side, side);
        Z48_LOG(Error, "CSquareData::LoadTexture - failed!");
        return false;
    }
    // Tiles without a picture are skipped below, so their places keep this colour.
    image.GradientFill({0, 0, side, side}, source.sea, source.sea);

    const CWorldGrid tiles(source.reader.GetSquareSize(0));
    const recti square = CWorldGrid(source.reader.GetSquareSize(source.level)).GetSquareEnvelope(source.square);
    const recti range = tiles.GetSquareRange(square);
    for (int32_t y = 0; y < kTilesAcross; ++y) {
        for (int32_t x = 0; x < kTilesAcross; ++x) {
            // Image rows run southward and grid rows northward, so y is turned over: row 0 of the
            // image takes grid row minY + 3, and row 3 takes minY.
            const uint32_t index = tiles.GetSquareAt(range.minX + x, range.minY + kTilesAcross - 1 - y);
            z48POffscreen tile;
            // By now the image is no longer empty, so a caller has to go by the result and not by
            // `IsEmpty` alone.
            if (!Decode(source.reader, index, 0, depth, tile)) return false;
            if (!tile.IsEmpty()) image.Blit({x * edge, y * edge, (x + 1) * edge, (y + 1) * edge}, tile, {});
        }
    }
    return true;
}

}  // namespace

bool CSquareTexture::CanUseHighResolution(const CZ48WwmReader& reader, uint32_t level) {
    const uint32_t edge = reader.GetHeader().textureSide;
    // `DecodeTiles` lays out exactly four squares of level 0 along a side. The limit on the edge
    // keeps the whole image within 4 * 1024 = 4096 pixels.
    return level == 1 && reader.GetSquareSize(1) == kTilesAcross * reader.GetSquareSize(0) && edge > 0 &&
           edge <= kLargestTile;
}

void CSquareTexture::UseHighResolution() {
    Free();
    m_isHighResolution = true;
    // The tiles may have pictures where the square itself has none, so the earlier verdict no
    // longer counts.
    m_isMissing = false;
}

bool CSquareTexture::LoadTexture(const TSource& source, z48POffscreen::PColorDepth depth, z48POffscreen& image) const {
    if (m_isHighResolution) return DecodeTiles(source, depth, image);
    return Decode(source.reader, source.square, source.level, depth, image);
}

bool CSquareTexture::Use(CRenderer& renderer, const TSource& source) {
    if (m_id == kNoDeviceObject && !m_isMissing && m_loading.IsDue()) {
        const bool isTrueColor = renderer.GetScreenColorDepth() >= z48POffscreen::clrDepthRGB;
        z48POffscreen image;
        const auto depth = isTrueColor ? z48POffscreen::clrDepthRGB : z48POffscreen::clrDepth64k;
        const bool isRead = m_loading.Try([&] { return LoadTexture(source, depth, image); });
        // What has been read of several tiles is no picture yet.
        const bool hasPicture = isRead && !image.IsEmpty();
        // Final only when no further try is pending: either the read succeeded and found nothing,
        // or it failed for good. Only the second is logged.
        m_isMissing = !hasPicture && !m_loading.IsPending();
        if (m_isMissing && !isRead) {
            Z48_LOG(Error, "RenderLands: Error loading world texture for square %i!", source.square);
        }
        m_renderer = &renderer;
        // A device that refuses is asked again.
        if (hasPicture) m_id = renderer.CreateTextureFromOffscreen(image, ETextureOwner::WorldData);
    }
    if (m_id == kNoDeviceObject) return false;
    renderer.UseTexture(m_id);
    return true;
}

void CSquareTexture::Free() {
    if (m_id != kNoDeviceObject) m_renderer->FreeTexture(m_id);
}
