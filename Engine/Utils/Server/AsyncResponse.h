// Answers of the map server that are too large to be waited for: tiles, satellite squares and the packages of maps.
//
// The client gives such an answer a share of every frame. It takes what it can of the bytes that have arrived, and a
// tile is shown as soon as its last byte is there.
#pragma once

#include <algorithm>
#include <cstdint>
#include <memory>
#include <span>

#include "Engine/MapRes/Data/TileId.h"
#include "Platform/Core/Platform.h"
#include "Platform/IO/ByteCursor.h"

class CMapDB;
class IOffboardOwner;

class TOffbrdAsyncResponse : public z48PHeapObject {
public:
    // What a frame may still take, and what it has brought.
    struct TStep {
        size_t budget = 0;   // bytes to be received, read and stored
        int32_t chunks = 0;  // at most so many pieces are unpacked
        uint32_t tiles = 0;  // that are complete now, or not wanted
        size_t wanted = 0;   // bytes that have to be there at once before it can go on
        bool hasStored = false;

        void Spend(size_t bytes) { budget -= std::min(bytes, budget); }
        // Whatever is read on its own takes time, however short it is.
        void SpendOnPiece(size_t bytes) { Spend(std::max<size_t>(bytes, 4096)); }
    };

    virtual ~TOffbrdAsyncResponse() = default;

    // Takes bytes from the front, which are then not shown again. False when they make no sense or can't be stored.
    virtual bool Execute(z48PByteCursor& arrived, TStep& step) = 0;
    // 0 for what belongs to no map.
    virtual uint32_t GetMapId() const { return 0; }
    // Bytes of the answer that have not been taken.
    uint32_t GetRemaining() const { return m_remaining; }

protected:
    explicit TOffbrdAsyncResponse(uint32_t size) : m_remaining(size) {}
    void Take(uint32_t count) { m_remaining -= count; }
    // Whether so many bytes have arrived. If not, the step tells that they are waited for.
    static bool IsThere(const z48PByteCursor& arrived, uint32_t count, TStep& step) {
        if (arrived.Fits(count)) return true;
        step.wanted = count;
        return false;
    }

private:
    uint32_t m_remaining;
};

// Tiles: each has its size in 32 bits, its place in the map in 32 and its level in 8, and then its data in packed
// pieces, every one behind its size in 32 bits.
class TOffbrdAsyncResponse_DrawData final : public TOffbrdAsyncResponse {
public:
    // The map is the one that was asked for, and may close: then it is not found any more. Null when a piece may be
    // larger than anyone can unpack.
    static std::unique_ptr<TOffbrdAsyncResponse> Create(IOffboardOwner& owner, uint32_t mapId, uint32_t size,
                                                        uint32_t largestPiece, bool onlyBuildings);
    ~TOffbrdAsyncResponse_DrawData() override;

    bool Execute(z48PByteCursor& arrived, TStep& step) override;
    uint32_t GetMapId() const override { return m_mapId; }

private:
    TOffbrdAsyncResponse_DrawData(IOffboardOwner& owner, uint32_t mapId, uint32_t size, bool onlyBuildings)
        : TOffbrdAsyncResponse(size), m_owner(owner), m_mapId(mapId), m_onlyBuildings(onlyBuildings) {}

    enum class EResult : uint8_t { Next, Wait, Failed };
    EResult BeginTile(CMapDB& map, z48PByteCursor& arrived, TStep& step);
    EResult AddPiece(CMapDB& map, z48PByteCursor& arrived, TStep& step);

    IOffboardOwner& m_owner;
    const uint32_t m_mapId;
    const bool m_onlyBuildings;
    CMemBuffer m_piece;

    TTileId m_tile;
    uint32_t m_tileRest = 0;  // bytes of it that are still to come
    bool m_isWanted = false;
};

// Satellite squares: each has its size in 32 bits, this field included, and then its record as the files have it.
class TOffbrdAsyncResponse_SatDrawData final : public TOffbrdAsyncResponse {
public:
    TOffbrdAsyncResponse_SatDrawData(IOffboardOwner& owner, uint32_t size)
        : TOffbrdAsyncResponse(size), m_owner(owner) {}
    bool Execute(z48PByteCursor& arrived, TStep& step) override;

private:
    IOffboardOwner& m_owner;
};

// The package of a map, packed as a whole: its id in 32 bits, then the blocks of CInitMapData.
class TOffbrdAsyncResponse_InitMap final : public TOffbrdAsyncResponse {
public:
    // Of the map that was asked for. Null when there is no memory for it, or it can't be what it says.
    static std::unique_ptr<TOffbrdAsyncResponse> Create(IOffboardOwner& owner, uint32_t mapId, uint32_t size,
                                                        uint32_t unpackedSize, uint8_t contents);
    bool Execute(z48PByteCursor& arrived, TStep& step) override;
    uint32_t GetMapId() const override { return m_mapId; }

private:
    TOffbrdAsyncResponse_InitMap(IOffboardOwner& owner, uint32_t mapId, uint32_t size, uint32_t unpackedSize,
                                 uint8_t contents)
        : TOffbrdAsyncResponse(size),
          m_owner(owner),
          m_mapId(mapId),
          m_unpackedSize(unpackedSize),
          m_contents(contents) {}
    bool Store();

    IOffboardOwner& m_owner;
    const uint32_t m_mapId;
    const uint32_t m_unpackedSize;
    const uint8_t m_contents;
    CMemBuffer m_packed;
};
