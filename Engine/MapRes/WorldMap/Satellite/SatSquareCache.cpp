/*
 * Keeps satellite squares in zone files inside a shared folder of temporary files. Reading and
 * writing both go through FindZone, which holds a short list of open files, the most recently used
 * first. Squares found to be absent are remembered until their last piece is stored or the card
 * returns. Writing can run out of room, and then the host is told and may close the cache in the
 * middle of the call.
 */
#include "Engine/MapRes/WorldMap/Satellite/SatSquareCache.h"

#include <algorithm>
#include <functional>

#include "Platform/Core/Exception.h"
#include "Platform/Core/Log.h"
#include "Platform/Core/System.h"
#include "Platform/IO/FileUtils.h"

bool CSatSquareCache::Open(CTempTilesFolder& folder) {
    constexpr uint32_t kAbsentSquares = 1000;  // those of several views, with their ancestors
    Close();
    // On failure the cache stays closed and the folder never hears of it.
    if (!m_absent.Init(kAbsentSquares, 0.7f)) return false;
    folder.RegisterOwner(*this);
    m_folder = &folder;
    return true;
}

void CSatSquareCache::Close() {
    if (!IsOpen()) return;
    m_zones.clear();
    m_absent = {};
    // m_folder is null before the folder is told, so a call back from there already finds the
    // cache without it.
    std::exchange(m_folder, nullptr)->UnregisterOwner(*this);
}

void CSatSquareCache::OnCardReturned() {
    ForgetAbsentSquares();
    // What was absent may be there now, and idle files are opened anew when needed. Files in the
    // middle of a write are kept.
    m_zones.remove_if(std::not_fn(&CSatZoneFile::IsWriting));
}

size_t CSatSquareCache::GetMemoryUsage() const {
    return m_zones.size() * sizeof(CSatZoneFile) + m_absent.GetSlotCount() * sizeof(void*) +
           m_absent.GetCount() * sizeof(decltype(m_absent)::TEntry);
}

// ---- Squares

bool CSatSquareCache::HasSquare(TSatSquareId square) {
    if (!MayHave(square)) return false;
    // A mere question creates no file, but it may open one and close the oldest for it.
    CSatZoneFile* const file = FindZone(square, false).file;
    return file && file->GetTileOffset(TSatZoneLayout::GetZone(square).tile).value_or(0) != 0;
}

ESatRead CSatSquareCache::ReadSquare(TSatSquareId square, z48POffscreen& image) {
    if (!MayHave(square)) return ESatRead::Absent;
    const auto [file, hasFailed] = FindZone(square, false);
    // No file and no failure means that the zone has never been stored. Damaged can come only from
    // a file, so the pointer is valid where the tile is erased below.
    const ESatRead read = file ? file->ReadSquare(square, image) : hasFailed ? ESatRead::Failed : ESatRead::Absent;
    if (read == ESatRead::Damaged || read == ESatRead::Failed) {
        // Fetched before EraseTile works on the file again.
        const z48PException* const error = z48PSystem::GetLastError();
        Z48_LOG(Error, "Error loading satellite data square %u_%u ( Err %d )", square.GetHigh(), square.GetLow(),
                error ? error->systemError : 0);
    }
    if (read == ESatRead::Damaged) file->EraseTile(TSatZoneLayout::GetZone(square).tile);
    // A failed read is not noted as absent, so the next call tries the file again.
    if (read == ESatRead::Damaged || read == ESatRead::Absent) NoteAbsent(square);
    return read;
}

void CSatSquareCache::NoteAbsent(TSatSquareId square) {
    m_absent.Add(square.GetWord(), [](const auto&) { return true; });
}

bool CSatSquareCache::AddSquareData(const TSatSquarePiece& piece) {
    const TSatSquareId square = piece.square;
    // After a failed Store the cache may be closed and m_folder null, so this branch must return
    // without using it.
    if (!IsOpen() || !square.IsValid() || !Store(piece)) {
        Z48_LOG(Error, "Fail to cache satellite square %u_%u", square.GetHigh(), square.GetLow());
        return false;
    }
    if (!piece.isLast) return true;
    // Only the last piece ends the absence; before it the square is incomplete.
    if (auto* const absent = m_absent.Find(square.GetWord())) m_absent.Remove(*absent);
    m_folder->MakeRoom(false);
    return true;
}

// The host may answer the news of a full card by switching the pictures off, which closes the cache: no file is in use
// while it is told.
bool CSatSquareCache::Store(const TSatSquarePiece& piece) {
    const auto append = [&] {
        // Looked up afresh at each attempt, since making room may have changed the list of open
        // files.
        CSatZoneFile* const file = FindZone(piece.square, true).file;
        return file ? file->Append(piece) : ESatWrite::Refused;
    };
    ESatWrite written = append();
    if (written != ESatWrite::NoRoom) return written == ESatWrite::Added;

    // Taken now, because m_folder may be null once the host has been told.
    IOnlineMode& mode = m_folder->GetOnlineMode();
    if (m_folder->MakeRoom(true)) {  // otherwise the folder has told the host
        written = append();
        if (written != ESatWrite::NoRoom) return written == ESatWrite::Added;
        mode.EndOnlineMode();
        mode.NotifyOnlineModeFailed(IOnlineMode::TFailure::NoSpaceForTiles);
    }
    // Harmless after a Close, which leaves the list of files empty.
    AbandonSquares();  // nothing more comes when the engine is offline
    Z48_RAISE(excFileWrite, 0);
    return false;
}

void CSatSquareCache::AbandonSquares() {
    for (CSatZoneFile& file : m_zones) file.AbandonSquare();
}

// ---- Files

CSatSquareCache::TFound CSatSquareCache::FindZone(TSatSquareId square, bool create) {
    const auto [zone, tile] = TSatZoneLayout::GetZone(square);
    m_zones.remove_if([](const CSatZoneFile& file) { return !file.IsOpen(); });  // they went with the card
    if (const auto known = std::ranges::find(m_zones, zone, &CSatZoneFile::GetZone); known != m_zones.end()) {
        // Moves the entry to the front without copying it, so pointers to the files stay valid.
        // The order is what CloseOldestZone goes by.
        m_zones.splice(m_zones.begin(), m_zones, known);
        return {&m_zones.front()};
    }
    const z48PWString path = GetFileName(zone);
    const bool exists = z48PFileUtils::GetFileSize(path) >= 0;
    if (!exists && !create) return {};

    CloseOldestZone();
    CSatZoneFile& file = m_zones.emplace_front(*m_folder, zone);
    // A file is created only if there was none. One that exists but can't be opened is reported as
    // a failure, not replaced, which would lose its squares.
    if (file.Open(path, z48PBinFile::ReadWrite) || (!exists && file.Open(path, z48PBinFile::CreateReadWrite)))
        return {&file};
    m_zones.pop_front();
    Z48_RAISE(excFileOpen, 0);
    Z48_LOG(Error, "Error loading zone %u_%u tile %d", zone.GetHigh(), zone.GetLow(), static_cast<int32_t>(tile));
    return {.hasFailed = true};
}

// There are more only while all of them are being written.
void CSatSquareCache::CloseOldestZone() {
    constexpr size_t kOpenZones = 10;
    if (m_zones.size() < kOpenZones) return;
    // From the back, where the least recently used files are.
    const auto idle = std::find_if_not(m_zones.rbegin(), m_zones.rend(), std::mem_fn(&CSatZoneFile::IsWriting));
    // The base of a reverse iterator is the element after it, so it is advanced first: for the
    // last file, base() alone would be end().
    if (idle != m_zones.rend()) m_zones.erase(std::next(idle).base());
}

z48PWString CSatSquareCache::GetFileName(TSatSquareId zone) const {
    z48PWString path;
    path.Format(u"%s%u_%u_%u.sat", m_folder->GetPath().c_str(), zone.GetHigh(), zone.GetLow(), kImageSize);
    return path;
}

bool CSatSquareCache::ParseFileName(z48PWTextRef path, TSatSquareId& zone) {
    constexpr std::u16string_view kExtension = u".sat";
    // Setting bit 0x20 turns a capital into a small letter, so ".SAT" matches too. The dot has to
    // match exactly, because the bit would make a dot of 0x0E as well.
    const auto isSameLetter = [](char16_t a, char16_t b) { return a == b || (b != u'.' && (a | 0x20) == b); };
    std::u16string_view name = path.View();
    const size_t slash = name.rfind(u'/');
    const auto extension = std::search(name.begin(), name.end(), kExtension.begin(), kExtension.end(), isSameLetter);
    if (slash == name.npos || extension == name.end()) return false;
    name.remove_prefix(slash + 1);

    uint64_t word = 0;
    // "12_34_" followed by the image size gives 12 << 32 | 34, the reverse of GetFileName; the
    // size itself is not looked at. The digits end at the underscore at the latest, so name[i]
    // stays within the name.
    for (int32_t half = 0; half < 2; ++half) {
        const size_t end = name.find(u'_');
        if (end == 0 || end == name.npos) return false;
        uint32_t number = 0;
        for (size_t i = 0; name[i] >= u'0' && name[i] <= u'9'; ++i) number = number * 10 + (name[i] - u'0');
        word = word << 32 | number;
        name.remove_prefix(end + 1);
    }
    zone = TSatSquareId(word);
    return true;
}

// The coarsest squares stand in for all others, so they stay.
ITempFileOwner::EAnswer CSatSquareCache::OnTempFileDelete(z48PWTextRef path) {
    TSatSquareId zone;
    // A name that is not a zone's belongs to no square here, so nothing speaks for keeping the
    // file.
    if (!ParseFileName(path, zone)) return EAnswer::Delete;
    const bool isOpen = std::ranges::find(m_zones, zone, &CSatZoneFile::GetZone) != m_zones.end();
    return zone.GetLevel() <= 1 || isOpen ? EAnswer::Keep : EAnswer::Delete;
}
