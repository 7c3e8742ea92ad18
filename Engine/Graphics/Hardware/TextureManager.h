// Keeps the books on the textures and vertex buffers of the graphics device: which exist, how many bytes they take and
// which are bound, so that binding the same one again costs nothing.
//
// An id is the device's own name for the object. Deleting only takes it off the books: the device hears of it when the
// next frame begins, because objects are given up at times when no context is current. Engine thread only.
#pragma once

#include <cstdint>

#include "Engine/Graphics/RenderTypes.h"
#include "Platform/Core/Z48Std.h"
#include "Platform/Image/Offscreen.h"

class IOpenGLStatus;
class z48PStream;

// Who made an object; named in error messages.
enum class ETextureOwner : uint32_t {
    Engine,
    LabelMgr,
    NavArrow,
    NavLanes,
    VisualAlarm,
    Mesh,
    BackBuffer,
    Buildings,
    Atlas,
    Compass,
    Cursor,
    Sky,
    Satellite,
    WorldData,
    Planet,
    MapControls,
    Watermark,
};

enum class EVBOType : int32_t { Vertex, Index };

// What an image file or stream holds.
enum class ETextureFile : int32_t { Bmp, Jpeg, Gif, Png, Tga, Compressed };

// What the manager needs of the graphics library. Everyone else goes through the manager.
class ITextureDevice {
public:
    virtual ~ITextureDevice() = default;
    virtual bool IsExtensionSupported(EDeviceExtension extension) const = 0;

    // These answer the object's name, kNoDeviceObject when they fail. A size above 0 is that of compressed pixels. The
    // texture stays bound, the buffer does not.
    virtual uint32_t LoadTexture(const TTextureParam& param, const void* pixels, uint32_t compressedSize) = 0;
    virtual uint32_t CreateVBO(EVBOType type, const void* data, uint32_t size) = 0;
    virtual void SetActiveTexture(uint32_t name) = 0;
    virtual void BindVBO(EVBOType type, uint32_t name) = 0;  // kNoDeviceObject to bind none
    virtual void DeleteTexture(uint32_t name) = 0;
    virtual void ReleaseVBO(uint32_t name) = 0;
};

class CTextureManager : public z48PHeapObject {
public:
    explicit CTextureManager(ITextureDevice& device) : m_device(device) {}
    CTextureManager(const CTextureManager&) = delete;
    CTextureManager& operator=(const CTextureManager&) = delete;

    // Loading answers the id, or kNoDeviceObject when it fails.
    uint32_t LoadTexture(const TTextureParam& param, const void* pixels, ETextureOwner owner,
                         uint32_t compressedSize = 0);
    // Size and format are the bitmap's.
    uint32_t LoadTextureFromOffscreen(const z48POffscreen& bitmap, TTextureParam param, ETextureOwner owner);
    // The first match of the name in the folder of the engine's resources. A compressed texture knows its own format
    // and filters.
    uint32_t LoadTextureFromFile(z48PWTextRef name, ETextureFile kind, z48POffscreen::PColorDepth depth,
                                 const TTextureParam& param, ETextureOwner owner);
    // BMP, JPEG and compressed textures.
    uint32_t LoadTextureFromStream(z48PStream& stream, ETextureFile kind, z48POffscreen::PColorDepth depth,
                                   const TTextureParam& param, ETextureOwner owner);
    uint32_t LoadCompressedTexture(z48PStream& stream, ETextureOwner owner);
    uint32_t LoadCompressedTextureFile(z48PWTextRef path, ETextureOwner owner);
    uint32_t LoadVBO(EVBOType type, const void* data, uint32_t size, ETextureOwner owner);

    // False, logged and without effect, for an object that does not exist.
    bool SetActiveTexture(uint32_t id);
    bool SetActiveVertexBuffer(uint32_t id) { return SetActiveBuffer(EVBOType::Vertex, id); }
    // Whether all indices of the buffer lie below the count. True for a buffer that does not exist.
    bool HasGoodIndices(uint32_t id, int32_t vertexCount) const;
    bool SetActiveIndexBuffer(uint32_t id) { return SetActiveBuffer(EVBOType::Index, id); }
    void UnbindVertexBuffer() { UnbindBuffer(EVBOType::Vertex); }
    void UnbindIndexBuffer() { UnbindBuffer(EVBOType::Index); }
    // kNoDeviceObject when none is known to be bound.
    uint32_t GetActiveTexture() const { return m_activeTexture; }
    uint32_t GetActiveVertexBuffer() const { return m_activeBuffers[0]; }
    uint32_t GetActiveIndexBuffer() const { return m_activeBuffers[1]; }
    // Someone else may have bound another one.
    void InvalidateActiveTexture() { m_activeTexture = kNoDeviceObject; }

    // False, logged, for an id that is not on the books.
    bool DeleteTexture(uint32_t id);
    bool DeleteVBO(uint32_t id);
    // Lets the device delete what has been given up. The context must be current.
    void ProcessPendingDeletes();
    // The same for a device whose objects are gone already.
    void DiscardPendingDeletes();
    // Gives everything up.
    void ReleaseAll();

    void AddObserver(IOpenGLStatus* observer);
    void RemoveObserver(IOpenGLStatus* observer);
    void NotifyContextReset();

    // Logs the bytes held when there have never been more.
    void Statistics();
    uint64_t GetBytes() const { return m_bytes; }  // with what still waits for its deletion

private:
    struct TObject {
        uint64_t size;
        EVBOType type;              // of a buffer
        uint16_t largestIndex = 0;  // in a buffer of indices
    };
    using TObjects = z48std::map<uint32_t, TObject>;
    // After a context is lost a new object may have the name of one that still waits here.
    using TDeletedObjects = z48std::multimap<uint32_t, TObject>;

    static bool Delete(uint32_t id, TObjects& objects, TDeletedObjects& deleted);
    bool SetActiveBuffer(EVBOType type, uint32_t id);
    void UnbindBuffer(EVBOType type);
    uint32_t& ActiveBuffer(EVBOType type) { return m_activeBuffers[static_cast<size_t>(type)]; }
    uint32_t LoadPalettedTexture(const z48POffscreen& bitmap, TTextureParam param, ETextureOwner owner);
    // Paletted where the device can't show that becomes 24 bits.
    z48POffscreen::PColorDepth GetUsableDepth(z48POffscreen::PColorDepth depth) const;

    ITextureDevice& m_device;
    TObjects m_textures;
    TObjects m_buffers;
    // Given up, but still there for the device.
    TDeletedObjects m_deletedTextures;
    TDeletedObjects m_deletedBuffers;
    z48std::vector<IOpenGLStatus*> m_observers;
    uint32_t m_activeTexture = kNoDeviceObject;
    uint32_t m_activeBuffers[2] = {kNoDeviceObject, kNoDeviceObject};
    uint64_t m_bytes = 0;
    uint64_t m_maxBytes = 0;
};
