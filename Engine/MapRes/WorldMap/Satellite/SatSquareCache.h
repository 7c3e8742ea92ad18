// The satellite squares that have been downloaded: zone files in the folder of temporary tiles, of which the most
// recent ones are kept open. Engine thread only.
#pragma once

#include "Engine/MapRes/WorldMap/Satellite/SatZoneFile.h"
#include "Engine/Utils/TempTilesFolder.h"
#include "Platform/IO/ChunkTable.h"

class CSatSquareCache final : private ITempFileOwner {
public:
    static constexpr int32_t kImageSize = 128;  // pixels

    ~CSatSquareCache() override { Close(); }

    // Files are looked for when they are needed. False without memory.
    bool Open(CTempTilesFolder& folder);
    void Close();
    bool IsOpen() const { return m_folder != nullptr; }

    bool HasSquare(TSatSquareId square);
    // See CSatZoneFile. A damaged square is taken out of its file and absent from then on.
    ESatRead ReadSquare(TSatSquareId square, z48POffscreen& image);
    bool AddSquareData(const TSatSquarePiece& piece);
    // The rest of what has been begun will not come.
    void AbandonSquares();
    void ForgetAbsentSquares() { m_absent.Clear(); }
    // The card is back, or another one is there.
    void OnCardReturned();
    size_t GetMemoryUsage() const;

    // "high_low_128.sat", after the halves of the zone's id.
    z48PWString GetFileName(TSatSquareId zone) const;
    static bool ParseFileName(z48PWTextRef path, TSatSquareId& zone);

private:
    struct TNothing {};
    struct TFound {
        CSatZoneFile* file = nullptr;
        bool hasFailed = false;  // there may be one
    };

    bool Store(const TSatSquarePiece& piece);
    TFound FindZone(TSatSquareId square, bool create);
    void CloseOldestZone();
    bool MayHave(TSatSquareId square) { return IsOpen() && square.IsValid() && !m_absent.Find(square.GetWord()); }
    void NoteAbsent(TSatSquareId square);
    EAnswer OnTempFileDelete(z48PWTextRef path) override;

    CTempTilesFolder* m_folder = nullptr;
    z48std::list<CSatZoneFile> m_zones;  // the most recent first
    // A view asks for what it lacks in every frame, and must not go to the card for that.
    z48PChunkTable<uint64_t, TNothing> m_absent;
};
