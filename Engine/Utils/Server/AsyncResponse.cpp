/*
 * Takes large answers of the map server apart, a share at a time. Each Execute consumes only whole
 * units from the cursor, calls Take for them and charges the step; when a unit is incomplete,
 * IsThere notes the bytes needed and the call returns true to be repeated later. Tiles alternate
 * between BeginTile and AddPiece, with m_tileRest as the state between calls. Squares go to the
 * owner one by one, while a package is collected as a whole and unpacked at its end. The owner is
 * held by reference and has to outlive the answers.
 */
#include "Engine/Utils/Server/AsyncResponse.h"

#include <algorithm>

#include "Engine/MapRes/Data/MapDB.h"
#include "Engine/Utils/Server/OffboardOwner.h"
#include "Platform/Core/Log.h"
#include "Platform/Core/System.h"
#include "Platform/Core/TryStep.h"
#include "Platform/IO/MemStream.h"
#include "Platform/IO/ZLib.h"

namespace {

constexpr uint32_t kSizeField = sizeof(uint32_t);
constexpr uint32_t kTileKey = 5;

// No server packs more into one piece, and no map has a larger package.
constexpr uint32_t kLargestPiece = 512 * 1024;
constexpr uint32_t kLargestPackage = 64 * 1024 * 1024;
constexpr uint32_t kBestCompression = 1032;  // that there is: bytes out of one

// Size goes in as the room in the buffer and comes back as the number of bytes unpacked.
bool Unpack(std::span<const uint8_t> packed, CMemBuffer& to, uint32_t& size) {
    return z48PZip::UncompressBuffer(packed.data(), static_cast<uint32_t>(packed.size()), to.GetData(), size, false);
}

}  // namespace

// --- Tiles

std::unique_ptr<TOffbrdAsyncResponse> TOffbrdAsyncResponse_DrawData::Create(IOffboardOwner& owner, uint32_t mapId,
                                                                            uint32_t size, uint32_t largestPiece,
                                                                            bool onlyBuildings) {
    std::unique_ptr<TOffbrdAsyncResponse_DrawData> response(
        new TOffbrdAsyncResponse_DrawData(owner, mapId, size, onlyBuildings));
    // The last piece is filled up to a whole sector.
    constexpr uint32_t kSector = z48PSystem::GetSectorSize();
    if (largestPiece > kLargestPiece || !response->m_piece.Resize(largestPiece + kSector)) return nullptr;
    return response;
}

// What was written of an unfinished tile goes.
TOffbrdAsyncResponse_DrawData::~TOffbrdAsyncResponse_DrawData() {
    // A rest other than 0 means that a tile was begun and its last piece never came. If the map
    // has closed, there is nothing to flush.
    CMapDB* const map = m_tileRest ? m_owner.FindOpenMap(m_mapId) : nullptr;
    if (map) z48PTryStep([map] { map->FlushCaches(); });
}

bool TOffbrdAsyncResponse_DrawData::Execute(z48PByteCursor& arrived, TStep& step) {
    while (GetRemaining() > 0 && step.chunks > 0 && step.budget > 0) {
        // Looked up anew for every step, since the map may have closed since the last one. A
        // pointer kept between calls could dangle.
        CMapDB* const map = m_owner.FindOpenMap(m_mapId);
        if (!map) return false;
        const EResult result = m_tileRest == 0 ? BeginTile(*map, arrived, step) : AddPiece(*map, arrived, step);
        if (result != EResult::Next) return result == EResult::Wait;
    }
    return true;
}

// A tile that the map has already, or has no place for, is read over.
TOffbrdAsyncResponse_DrawData::EResult TOffbrdAsyncResponse_DrawData::BeginTile(CMapDB& map, z48PByteCursor& arrived,
                                                                                TStep& step) {
    if (GetRemaining() <= kSizeField + kTileKey) return EResult::Failed;
    if (!IsThere(arrived, kSizeField + kTileKey, step)) return EResult::Wait;
    const auto size = arrived.Read<uint32_t>();
    // The size covers the key and the pieces, but not itself. With 105, at least 109 bytes must
    // remain, and 100 are left for pieces.
    if (size <= kTileKey || size > GetRemaining() - kSizeField) return EResult::Failed;
    z48PByteCursor key(arrived.ReadBytes(kTileKey));
    Take(kSizeField + kTileKey);
    m_tileRest = size - kTileKey;
    // The key has been taken by now, so an unwanted tile still passes through AddPiece, which
    // skips its pieces and keeps the cursor at the right place.
    m_isWanted =
        map.ReadResponseTileId(key, m_tile) && (m_onlyBuildings ? map.IsTileCached(m_tile) : map.IsTileWanted(m_tile));
    return EResult::Next;
}

TOffbrdAsyncResponse_DrawData::EResult TOffbrdAsyncResponse_DrawData::AddPiece(CMapDB& map, z48PByteCursor& arrived,
                                                                               TStep& step) {
    constexpr uint32_t kSector = z48PSystem::GetSectorSize();
    if (m_tileRest < kSizeField) return EResult::Failed;
    if (!IsThere(arrived, kSizeField, step)) return EResult::Wait;
    // Only looked at, not consumed: if the piece is incomplete, the next call must find its size
    // here again.
    const auto size = z48LoadUnaligned<uint32_t>(arrived.Current());
    // Checked before waiting, as otherwise a wrong size would make it wait for bytes that are not
    // part of this tile.
    if (size > m_tileRest - kSizeField) return EResult::Failed;
    if (!IsThere(arrived, kSizeField + size, step)) return EResult::Wait;
    arrived.Skip(kSizeField);
    const std::span<const uint8_t> packed = arrived.ReadBytes(size);
    Take(kSizeField + size);
    m_tileRest -= kSizeField + size;

    const bool isLast = m_tileRest == 0;
    // Skipped pieces count as well, but only stored ones are charged to the budget.
    --step.chunks;
    if (m_isWanted) {
        // The spare sector from Create is withheld from unpacking, so that the padding of the last
        // piece always fits.
        auto length = static_cast<uint32_t>(m_piece.GetSize() - kSector);
        if (!Unpack(packed, m_piece, length)) {
            Z48_LOG(Error, "TOffbrdAsyncResponse_DrawData::Execute - Decompression of the draw data buffer failed!");
            return EResult::Failed;
        }
        if (isLast) {
            // With sectors of 512 bytes, 1000 become 1024, and the 24 added ones are cleared so
            // that no remains of an earlier piece are stored.
            const uint32_t whole = (length + kSector - 1) / kSector * kSector;
            std::fill(m_piece.GetData() + length, m_piece.GetData() + whole, uint8_t{0});
            length = whole;
        }
        if (!map.AddTileData_Offbrd(m_tile, {m_piece.GetData(), length}, isLast, m_onlyBuildings)) {
            return EResult::Failed;
        }
        step.Spend(length);
        step.hasStored = step.hasStored || isLast;
    }
    if (isLast) ++step.tiles;
    return EResult::Next;
}

// --- Satellite squares

// A square is stored in one go, so that none is ever left half done.
bool TOffbrdAsyncResponse_SatDrawData::Execute(z48PByteCursor& arrived, TStep& step) {
    constexpr uint32_t kLeast = kSizeField + sizeof(uint64_t), kLargest = 256 * 1024;
    while (GetRemaining() > 0 && step.budget > 0) {
        if (!IsThere(arrived, kSizeField, step)) return true;
        const auto size = z48LoadUnaligned<uint32_t>(arrived.Current());
        // The size includes its own field. The lower limit of 12 guarantees the 8 bytes of the key
        // that is loaded from the record below.
        if (size < kLeast || size > kLargest || size > GetRemaining()) return false;
        if (!IsThere(arrived, size, step)) return true;
        arrived.Skip(kSizeField);
        const std::span<const uint8_t> record = arrived.ReadBytes(size - kSizeField);
        Take(size);
        if (!m_owner.AddSquareData(z48LoadUnaligned<uint64_t>(record.data()), record)) return false;
        // A budget of 10000 ends after three small squares, at 4096 each; the last may exceed what
        // is left.
        step.SpendOnPiece(size);
        step.hasStored = true;
    }
    return true;
}

// --- Packages

std::unique_ptr<TOffbrdAsyncResponse> TOffbrdAsyncResponse_InitMap::Create(IOffboardOwner& owner, uint32_t mapId,
                                                                           uint32_t size, uint32_t unpackedSize,
                                                                           uint8_t contents) {
    // The claimed size is checked against the best possible compression before memory is taken:
    // 1000 packed bytes can't claim more than 1032999.
    const bool isSound = size > 0 && size <= kLargestPackage && unpackedSize <= kLargestPackage &&
                         unpackedSize / kBestCompression <= size;
    if (!isSound) return nullptr;
    std::unique_ptr<TOffbrdAsyncResponse_InitMap> response(
        new TOffbrdAsyncResponse_InitMap(owner, mapId, size, unpackedSize, contents));
    return response->m_packed.Resize(size) ? std::move(response) : nullptr;
}

bool TOffbrdAsyncResponse_InitMap::Execute(z48PByteCursor& arrived, TStep& step) {
    const auto count = static_cast<uint32_t>(std::min<size_t>(arrived.Remaining(), GetRemaining()));
    // What has been taken so far is the offset: with 400 of 1000 bytes remaining, the copy goes to
    // 600. Take must therefore come after it.
    std::ranges::copy(arrived.ReadBytes(count), m_packed.GetData() + (m_packed.GetSize() - GetRemaining()));
    Take(count);
    step.Spend(count);
    return GetRemaining() > 0 || Store();
}

bool TOffbrdAsyncResponse_InitMap::Store() {
    CMemBuffer unpacked;
    uint32_t size = m_unpackedSize;
    if (!unpacked.Resize(size) || !Unpack({m_packed.GetData(), m_packed.GetSize()}, unpacked, size)) return false;
    z48PByteCursor from(unpacked.GetData(), size);
    // The id leads the unpacked data and must be that of the map asked for; only what follows it
    // is handed on as blocks.
    if (from.Read<uint32_t>() != m_mapId) return false;
    z48PBinMem blocks(std::span(from.Current(), from.Remaining()));
    return from.Ok() && m_owner.StoreInitMapData(m_mapId, m_contents, blocks);
}
