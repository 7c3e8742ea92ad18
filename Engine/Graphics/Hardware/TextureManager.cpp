#include "Engine/Graphics/Hardware/TextureManager.h"

#include <algorithm>
#include <iterator>
#include <span>

#include "Engine/Graphics/Hardware/OpenGLStatus.h"
#include "Platform/Core/Log.h"
#include "Platform/Core/Retry.h"
#include "Platform/Core/System.h"
#include "Platform/IO/ByteCursor.h"
#include "Platform/IO/FileStream.h"
#include "Platform/IO/FileUtils.h"

namespace {

const char* GetOwnerName(ETextureOwner owner) {
    constexpr const char* kNames[] = {
        "ETO_Engine(Uknown)", "ETO_LabelMgr",  "ETO_NavArrow",   "ETO_NavLanes",
        "ETO_VisualAlarm",    "ETO_Mesh",      "ETO_BackBuffer", "ETO_Buildings",
        "ETO_Atlas",          "ETO_Compass",   "ETO_Cursor",     "ETO_Sky",
        "ETO_Sattelite",      "ETO_WorldData", "ETO_Planet",     "ETO_MapControls(Common UI)",
        "ETO_Watermark",
    };
    static_assert(std::size(kNames) == static_cast<size_t>(ETextureOwner::Watermark) + 1);
    return kNames[static_cast<size_t>(owner)];
}

// The order of channels that the device expects.
z48POffscreen::PColorTypes GetColorType(z48POffscreen::PColorDepth depth) {
    return depth == z48POffscreen::clrDepth64k ? z48POffscreen::clrTypeBGR : z48POffscreen::clrTypeRGB;
}

TColorFormat GetFormat(z48POffscreen::PColorDepth depth) {
    switch (depth) {
        case z48POffscreen::clrDepth64k:
            return TColorFormat::Rgb565;
        case z48POffscreen::clrDepthRGB:
            return TColorFormat::Rgb;
        default:
            return TColorFormat::Rgba;
    }
}

// A texture file begins with thirteen numbers of 32 bits. The format in it is one of these.
struct TCompressedFormat {
    uint32_t types[2];
    uint32_t bitsPerPixel;
    TColorFormat opaque;
    TColorFormat withAlpha;
    int32_t blockWidth;
    int32_t blockHeight;
    int32_t minBlocks;  // across and down

    uint64_t GetSize(int32_t width, int32_t height) const {
        const auto blocks = [&](int32_t texels, int32_t block) {
            return static_cast<uint64_t>(std::max((int64_t{texels} + block - 1) / block, int64_t{minBlocks}));
        };
        return blocks(width, blockWidth) * blocks(height, blockHeight) * 8;
    }
};
constexpr TCompressedFormat kCompressedFormats[] = {
    {{12, 24}, 2, TColorFormat::Pvrtc2Rgb, TColorFormat::Pvrtc2Rgba, 8, 4, 2},
    {{13, 25}, 4, TColorFormat::Pvrtc4Rgb, TColorFormat::Pvrtc4Rgba, 4, 4, 2},
    {{54, 54}, 4, TColorFormat::Etc1, TColorFormat::Etc1, 4, 4, 1},
};
constexpr size_t kHeaderSize = 52;
constexpr uint32_t kAlphaFlag = 0x8000;
constexpr uint32_t kMaxTextureSide = 16384;  // more than any device has

const TCompressedFormat* FindCompressedFormat(uint32_t type, uint32_t bitsPerPixel) {
    for (const TCompressedFormat& format : kCompressedFormats) {
        if ((type == format.types[0] || type == format.types[1]) && bitsPerPixel == format.bitsPerPixel) return &format;
    }
    return nullptr;
}

}  // namespace

// --- Making

uint32_t CTextureManager::LoadTexture(const TTextureParam& param, const void* pixels, ETextureOwner owner,
                                      uint32_t compressedSize) {
    const uint32_t id = m_device.LoadTexture(param, pixels, compressedSize);
    if (id == kNoDeviceObject) return id;
    m_activeTexture = id;
    const uint64_t size = uint64_t{GetFormatBpp(param.format)} * param.width * param.height / 8;
    if (!m_textures.insert({id, {size, {}}}).second) {
        Z48_LOG(Error,
                "CTextureManager::LoadTexture-failed! The texture map already contains an entry (%i) - owner(%s)!", id,
                GetOwnerName(owner));
        return kNoDeviceObject;
    }
    m_bytes += size;
    return id;
}

uint32_t CTextureManager::LoadVBO(EVBOType type, const void* data, uint32_t size, ETextureOwner owner) {
    const uint32_t id = m_device.CreateVBO(type, data, size);
    if (id == kNoDeviceObject) return id;
    ActiveBuffer(type) = kNoDeviceObject;
    const std::span indices(static_cast<const uint16_t*>(data), data && type == EVBOType::Index ? size / 2 : 0);
    if (!m_buffers.insert({id, {size, type, indices.empty() ? uint16_t{0} : std::ranges::max(indices)}}).second) {
        Z48_LOG(Error, "CTextureManager::LoadVBO-failed! The VBO map already contains an entry (%i) - owner(%s)!", id,
                GetOwnerName(owner));
        return kNoDeviceObject;
    }
    m_bytes += size;
    return id;
}

z48POffscreen::PColorDepth CTextureManager::GetUsableDepth(z48POffscreen::PColorDepth depth) const {
    const bool paletted = depth == z48POffscreen::clrDepth256;
    return paletted && !m_device.IsExtensionSupported(EDeviceExtension::PalettedTextures) ? z48POffscreen::clrDepthRGB
                                                                                          : depth;
}

uint32_t CTextureManager::LoadTextureFromOffscreen(const z48POffscreen& bitmap, TTextureParam param,
                                                   ETextureOwner owner) {
    if (bitmap.IsEmpty()) return kNoDeviceObject;
    const z48POffscreenLock lock(bitmap);
    param.width = bitmap.GetWidth();
    param.height = bitmap.GetHeight();
    z48POffscreen::PColorDepth depth = GetUsableDepth(bitmap.GetColorDepth());
    if (depth == z48POffscreen::clrDepth256) return LoadPalettedTexture(bitmap, param, owner);

    if (depth < z48POffscreen::clrDepth256) depth = z48POffscreen::clrDepthRGBA;
    param.format = GetFormat(depth);
    const z48POffscreen::PColorTypes type = GetColorType(depth);
    if (depth == bitmap.GetColorDepth() && type == bitmap.GetColorType() && bitmap.GetLinePadding() == 0) {
        return LoadTexture(param, bitmap.GetBits(), owner);
    }
    z48POffscreen converted;
    if (!converted.Convert(bitmap, z48POffscreen::typeMemory, depth, false, nullptr, type, 1)) return kNoDeviceObject;
    return LoadTexture(param, converted.GetBits(), owner);
}

// First the colours, three bytes each, then the pixels.
uint32_t CTextureManager::LoadPalettedTexture(const z48POffscreen& bitmap, TTextureParam param, ETextureOwner owner) {
    constexpr int32_t kColors = 256;
    const size_t size = kColors * 3 + static_cast<size_t>(param.width) * param.height;
    CMemBuffer memory;
    if (!memory.Resize(size)) return kNoDeviceObject;
    uint8_t* next = memory.GetData();
    for (int32_t i = 0; i < kColors; ++i) {
        const TRgba color = bitmap.GetColorTableEntry(i);
        for (int32_t shift = 0; shift < 24; shift += 8) *next++ = static_cast<uint8_t>(color >> shift);
    }
    for (int32_t y = 0; y < param.height; ++y) next = std::copy_n(bitmap.GetRow(y), param.width, next);
    param.format = TColorFormat::Palette8Rgb;
    return LoadTexture(param, memory.GetData(), owner, static_cast<uint32_t>(size));
}

uint32_t CTextureManager::LoadTextureFromFile(z48PWTextRef name, ETextureFile kind, z48POffscreen::PColorDepth depth,
                                              const TTextureParam& param, ETextureOwner owner) {
    z48PWString path;
    if (z48PSystem::GetAppResBasePath(path, z48PSystem::Primary) < 0) return kNoDeviceObject;
    z48PFileUtils::AppendPath(path, u"Data\\Res\\");
    path.Append(name);
    if (!z48PSystem::FindFirstFile(path)) {
        if (!z48PFileUtils::IsMissing(path)) z48PRetry::NoteRefusal();
        return kNoDeviceObject;
    }
    if (kind == ETextureFile::Compressed) return LoadCompressedTextureFile(path, owner);

    using TLoader = bool (z48POffscreen::*)(z48PWTextRef, z48POffscreen::PTypes, z48POffscreen::PColorDepth,
                                            z48POffscreen::PColorTypes, int32_t);
    constexpr TLoader kLoaders[] = {&z48POffscreen::LoadBMP, &z48POffscreen::LoadJPEG, &z48POffscreen::LoadGIF,
                                    &z48POffscreen::LoadPNG, &z48POffscreen::LoadTGA};
    const TLoader load = kLoaders[static_cast<size_t>(kind)];
    depth = GetUsableDepth(depth);
    z48POffscreen image;
    if (!(image.*load)(path, z48POffscreen::typeMemory, depth, GetColorType(depth), 1)) return kNoDeviceObject;
    return LoadTextureFromOffscreen(image, param, owner);
}

uint32_t CTextureManager::LoadTextureFromStream(z48PStream& stream, ETextureFile kind, z48POffscreen::PColorDepth depth,
                                                const TTextureParam& param, ETextureOwner owner) {
    if (kind == ETextureFile::Compressed) return LoadCompressedTexture(stream, owner);
    if (kind != ETextureFile::Bmp && kind != ETextureFile::Jpeg) return kNoDeviceObject;
    depth = GetUsableDepth(depth);
    z48POffscreen image;
    const auto load =
        kind == ETextureFile::Bmp ? &z48POffscreen::LoadBMPFromStream : &z48POffscreen::LoadJPEGFromStream;
    if (!(image.*load)(stream, z48POffscreen::typeMemory, depth, GetColorType(depth), 1)) return kNoDeviceObject;
    return LoadTextureFromOffscreen(image, param, owner);
}

uint32_t CTextureManager::LoadCompressedTextureFile(z48PWTextRef path, ETextureOwner owner) {
    z48PBinFile file(path, z48PBinFile::ReadOnly);
    return file.IsOpen() ? LoadCompressedTexture(file, owner) : kNoDeviceObject;
}

uint32_t CTextureManager::LoadCompressedTexture(z48PStream& stream, ETextureOwner owner) {
    uint8_t header[kHeaderSize];
    if (stream.Read(header, kHeaderSize) != kHeaderSize) return kNoDeviceObject;
    z48PByteCursor cursor(header);
    cursor.Skip(4);  // its own length
    const auto height = cursor.Read<uint32_t>(), width = cursor.Read<uint32_t>();
    cursor.Skip(4);  // the number of smaller copies that follow the picture
    const auto flags = cursor.Read<uint32_t>(), dataSize = cursor.Read<uint32_t>();
    const TCompressedFormat* format = FindCompressedFormat(flags & 0xFF, cursor.Read<uint32_t>());
    if (!format || width == 0 || height == 0 || width > kMaxTextureSide || height > kMaxTextureSide) {
        return kNoDeviceObject;
    }

    TTextureParam param;
    param.width = static_cast<int32_t>(width);
    param.height = static_cast<int32_t>(height);
    param.format = flags & kAlphaFlag ? format->withAlpha : format->opaque;
    const uint64_t size = format->GetSize(param.width, param.height);
    CMemBuffer pixels;
    if (size > dataSize || static_cast<int64_t>(size) > stream.GetRemaining() || !pixels.Resize(size)) {
        return kNoDeviceObject;
    }
    const auto count = static_cast<uint32_t>(size);
    if (stream.Read(pixels.GetData(), count) != count) return kNoDeviceObject;
    return LoadTexture(param, pixels.GetData(), owner, count);
}

// --- Binding

bool CTextureManager::SetActiveTexture(uint32_t id) {
    if (id == m_activeTexture && id != kNoDeviceObject) return true;
    if (!m_textures.contains(id)) {
        Z48_LOG(Error, "CTextureManager::SetActiveTexture failed to find %i texture!", id);
        return false;
    }
    m_device.SetActiveTexture(id);
    m_activeTexture = id;
    return true;
}

bool CTextureManager::HasGoodIndices(uint32_t id, int32_t vertexCount) const {
    const auto found = m_buffers.find(id);
    return found == m_buffers.end() || found->second.largestIndex < vertexCount;
}

bool CTextureManager::SetActiveBuffer(EVBOType type, uint32_t id) {
    if (id == ActiveBuffer(type) && id != kNoDeviceObject) return true;
    const auto found = m_buffers.find(id);
    if (found == m_buffers.end() || found->second.type != type) {
        if (type == EVBOType::Vertex) {
            Z48_LOG(Error, "CTextureManager::SetActiveVertexBuffer failed to find %i vertex buffer!", id);
        } else {
            Z48_LOG(Error, "CTextureManager::SetActiveIndexBuffer failed to find %i index buffer!", id);
        }
        return false;
    }
    m_device.BindVBO(type, id);
    ActiveBuffer(type) = id;
    return true;
}

void CTextureManager::UnbindBuffer(EVBOType type) {
    if (ActiveBuffer(type) == kNoDeviceObject) return;
    m_device.BindVBO(type, kNoDeviceObject);
    ActiveBuffer(type) = kNoDeviceObject;
}

// --- Deleting

bool CTextureManager::DeleteTexture(uint32_t id) {
    if (Delete(id, m_textures, m_deletedTextures)) return true;
    Z48_LOG(Error, "CTextureManager::DeleteTexture failed to delete %i texture!", id);
    return false;
}

bool CTextureManager::DeleteVBO(uint32_t id) {
    if (Delete(id, m_buffers, m_deletedBuffers)) return true;
    Z48_LOG(Error, "CTextureManager::DeleteVBO failed to delete %i buffer!", id);
    return false;
}

// Takes no memory, so that it can't fail.
bool CTextureManager::Delete(uint32_t id, TObjects& objects, TDeletedObjects& deleted) {
    auto object = objects.extract(id);
    if (!object) return false;
    deleted.insert(std::move(object));
    return true;
}

void CTextureManager::ProcessPendingDeletes() {
    for (const auto& [id, texture] : m_deletedTextures) m_device.DeleteTexture(id);
    for (const auto& [id, buffer] : m_deletedBuffers) m_device.ReleaseVBO(id);
    DiscardPendingDeletes();
}

void CTextureManager::DiscardPendingDeletes() {
    // What is deleted is no longer bound.
    if (m_deletedTextures.contains(m_activeTexture)) m_activeTexture = kNoDeviceObject;
    for (uint32_t& active : m_activeBuffers) {
        if (m_deletedBuffers.contains(active)) active = kNoDeviceObject;
    }
    for (TDeletedObjects* deleted : {&m_deletedTextures, &m_deletedBuffers}) {
        for (const auto& [id, object] : *deleted) m_bytes -= object.size;
        deleted->clear();
    }
}

void CTextureManager::ReleaseAll() {
    m_deletedTextures.merge(m_textures);
    m_deletedBuffers.merge(m_buffers);
}

// --- The context

void CTextureManager::AddObserver(IOpenGLStatus* observer) {
    if (std::find(m_observers.begin(), m_observers.end(), observer) == m_observers.end()) {
        m_observers.push_back(observer);
    }
}

void CTextureManager::RemoveObserver(IOpenGLStatus* observer) {
    std::erase(m_observers, observer);
}

void CTextureManager::NotifyContextReset() {
    for (IOpenGLStatus* observer : m_observers) observer->OnResetContext();
    m_activeTexture = m_activeBuffers[0] = m_activeBuffers[1] = kNoDeviceObject;
}

void CTextureManager::Statistics() {
    if (m_bytes <= m_maxBytes) return;
    m_maxBytes = m_bytes;
    Z48_LOG(Info, "Maximum memory used by %d textures is %.2f MB", static_cast<int32_t>(m_textures.size()),
            static_cast<double>(m_maxBytes) / (1 << 20));
}
