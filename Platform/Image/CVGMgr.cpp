/*
 * Brings images from streams, files and compressed buffers to the shared renderer, and works out
 * the size and placement for drawing them. An image of an MVG file is found through the index,
 * whose entries are an offset and a size of 32 bits each; the bytes that they name are then loaded
 * like a CVG image. Both public ways to draw end in Render, which makes the target before the
 * renderer fills it.
 */
#include "Platform/Image/CVGMgr.h"

#include <algorithm>

#include "Platform/Geometry/Transform2D.h"
#include "Platform/IO/FileUtils.h"
#include "Platform/IO/MemStream.h"
#include "Platform/IO/ZLib.h"
#include "Platform/Image/CVGReader.h"
#include "Platform/Image/ImageReader.h"

namespace {

// Leaves the stream in front of the index.
bool ReadMvgStart(z48PStream& stream, uint16_t& count) {
    uint8_t start[64];
    if (!stream.IsOpen() || !stream.SeekToBegin()) return false;
    // The header varies in length, so a piece of the start is parsed in memory and the stream is
    // then moved to where the parser stopped.
    CCVGReader in({start, stream.Read(start, sizeof start)});
    if (!in.ReadMvgHeader()) return false;
    count = in.Read<uint16_t>();
    return in.Ok() && stream.Seek(static_cast<int64_t>(in.Position()), z48PStream::Begin);
}

bool ReadRange(z48PStream& stream, uint32_t offset, uint32_t size, CMemBuffer& bytes) {
    // Comparing with what remains before Resize keeps a wrong index entry from asking for more
    // memory than the stream has bytes.
    return stream.Seek(offset, z48PStream::Begin) && size <= stream.GetRemaining() && bytes.Resize(size) &&
           stream.Read(bytes.GetData(), size) == size;
}

}  // namespace

CCVGMgr::CCVGMgr() : m_renderer(*z48Platform::GetVectorRenderer()) {}

bool CCVGMgr::LoadCvgStream(z48PStream& stream) {
    CMemBuffer image;
    return z48PReadAll(stream, image) && m_renderer.Load(std::move(image));
}

bool CCVGMgr::LoadCvgFile(z48PWTextRef path) {
    z48PBinFile file(path, z48PBinFile::ReadOnly);
    return LoadCvgStream(file);
}

bool CCVGMgr::GetMvgImageCount(z48PStream& stream, uint16_t& count) {
    return ReadMvgStart(stream, count);
}

bool CCVGMgr::LoadMvgImage(z48PStream& stream, uint32_t index) {
    uint16_t count = 0;
    uint32_t offset = 0;
    uint32_t size = 0;
    CMemBuffer image;
    // Each step goes on where the one before left the stream; entry 3 lies 24 bytes behind the
    // start of the index. If a step before Load fails, the renderer keeps its earlier image.
    return ReadMvgStart(stream, count) && index < count &&
           stream.Skip(int64_t{index} * (sizeof offset + sizeof size)) && stream.Read(offset) && stream.Read(size) &&
           ReadRange(stream, offset, size, image) && m_renderer.Load(std::move(image));
}

bool CCVGMgr::LoadMvgImage(std::span<const uint8_t> compressed, uint32_t index) {
    // The size is not known beforehand, only the most that it can be.
    for (uint64_t ratio = 8;; ratio *= 4) {
        CMemBuffer file;
        // Tries 8, 32, 128, 512 and at last 1032 times the compressed size. Any failure to unpack
        // leads to the next try, so broken data is given up only after the largest.
        uint32_t size = z48Saturate<uint32_t>(compressed.size() * std::min(ratio, z48Cvg::kMostCompression));
        if (!file.Resize(size)) return false;
        if (z48PZip::UncompressBuffer(compressed.data(), static_cast<uint32_t>(compressed.size()), file.GetData(), size,
                                      false)) {
            z48PBinMem stream(std::span(file.GetData(), size));
            return LoadMvgImage(stream, index);
        }
        if (ratio >= z48Cvg::kMostCompression) return false;
    }
}

bool CCVGMgr::Render(z48POffscreen& target, z48POffscreen::PTypes kind, const z48PVec2<float>& size,
                     const CCVGRenderer::TPlacement& placement) const {
    const int32_t width = z48Round<int32_t>(size.x);
    const int32_t height = z48Round<int32_t>(size.y);
    return width > 0 && height > 0 &&
           target.Create(kind, {width, height, z48POffscreen::clrDepthRGBA, z48POffscreen::clrTypeRGB, 1}) &&
           m_renderer.Render(target, placement, m_replacement);
}

bool CCVGMgr::RenderFitted(z48POffscreen& target, z48POffscreen::PTypes kind, const z48PVec2<float>& size) const {
    // The axes scale apart from each other: a 24 by 24 image in a 48 by 24 target gets 2 and 1 and
    // is stretched.
    return Render(target, kind, size, {.scale = size / m_renderer.GetImageSize(), .angle = 0, .offset = {}});
}

bool CCVGMgr::RenderRotated(z48POffscreen& target, z48POffscreen::PTypes kind, const z48PVec2<float>& scale,
                            double radians) const {
    const z48PVec2<float> scaled = m_renderer.GetImageSize() * scale;
    const z48PEnvelope<float> bounds =
        z48PGeometry2D::GetRotatedBounds(z48PEnvelope<float>(0, 0, scaled.x, scaled.y), radians);
    // The renderer turns about the centre of the image, so half the difference in size brings that
    // centre to the middle of the target. A 40 by 20 image after a quarter turn needs 20 by 40 and
    // an offset of (-10, 10).
    return Render(target, kind, bounds.GetSize(), {scale, radians, (bounds.GetSize() - scaled) / 2.0f});
}

bool CCVGMgr::ExtractImage(z48PWTextRef path) const {
    const std::span<const uint8_t> image = m_renderer.GetImage();
    const uint32_t size = static_cast<uint32_t>(image.size());
    z48PFileReplacement file(path);
    // The renderer holds the unpacked form, so a compressed image is written as a packed one.
    // Commit is reached only after a complete write.
    return size > 0 && file.IsOpen() && file.GetFile().Write(image.data(), size) == size && file.Commit();
}
