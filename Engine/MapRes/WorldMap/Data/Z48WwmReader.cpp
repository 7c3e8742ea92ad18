/*
 * Keeps up to two open databases and passes requests to the right one. The base must be opened
 * first, since an overlay is refused without it; the overlay can then be replaced or dropped while
 * the base stays. Areas and names go through Find, which falls back to the base when there is no
 * overlay and gives null while the reader is closed. Textures come from the base alone. The cause
 * of a failure waits in m_error for ReportError.
 */
#include "Engine/MapRes/WorldMap/Data/Z48WwmReader.h"

#include "Engine/MapRes/WorldMap/Data/WwmNames.h"
#include "Platform/Core/Assert.h"
#include "Platform/Core/Log.h"
#include "Platform/IO/CompactInt.h"
#include "Platform/IO/FileStream.h"
#include "Platform/IO/MemStream.h"

CZ48WwmReader::CZ48WwmReader() {
    m_language.language = TLanguageCode::Pack("eng");
    m_language.Normalize(0);
}

CZ48WwmReader::CZ48WwmReader(const IWorldCityScene* scene) : CZ48WwmReader() {
    Z48_ASSERT_AS(scene, "pNewSceneMgr");
    m_scene = scene;
}

// Stands here because the header only declares TWwmSource, and unique_ptr needs the whole type to
// delete it.
CZ48WwmReader::~CZ48WwmReader() = default;

// ---- Opening

bool CZ48WwmReader::Fail(EWwmError error) {
    // Close also clears the error, so the cause must be set after it.
    Close();
    m_error = error;
    return false;
}

void CZ48WwmReader::ReportError(bool clear) {
    Z48_LOG(Error, "%s", CWwmDatabase::GetErrorText(m_error));
    if (clear) m_error = EWwmError::None;
}

bool CZ48WwmReader::Open(z48PWTextRef path, z48PWTextRef overlayPath) {
    auto file = std::make_unique<z48PBinFile>(path, z48PBinFile::ReadOnly);
    // When the reader is already open, the state of the file does not matter: the next call
    // refuses with AlreadyOpen and leaves the open databases in place.
    if (!m_base && !file->IsOpen()) return Fail(EWwmError::FileOpen);
    if (!Open(std::move(file))) return false;
    // OpenOverlayFile also succeeds when it drops an unusable overlay, so m_overlay is asked as
    // well: an overlay named here must really load. Fail takes the error by value, so it outlives
    // the reset in Close.
    if (overlayPath.IsEmpty() || (OpenOverlayFile(overlayPath) && m_overlay)) return true;
    return Fail(m_error);
}

bool CZ48WwmReader::Open(std::unique_ptr<z48PStream> stream) {
    if (m_base) {
        m_error = EWwmError::AlreadyOpen;
        return false;
    }
    auto base = std::make_unique<TWwmSource>();
    const EWwmError error = base->squares.Open(std::move(stream));
    if (error != EWwmError::None) return Fail(error);
    // One flag decides two things: with it texts are UTF-8 and borders have no key, without it
    // texts have 16-bit units and borders have one.
    const bool hasSingleLevel = base->squares.GetHeader().flags & TWwmHeader::SingleLevel;
    base->squares.SetBordersHaveKey(!hasSingleLevel);
    base->names.SetTextsAreUtf8(hasSingleLevel);
    // Set before the rest is loaded, since LoadNameIndex reads through m_base. If loading fails,
    // Fail takes it away again.
    m_base = std::move(base);
    if (m_base->names.LoadTexts() && LoadNameIndex() && m_base->names.LoadLanguages()) return true;
    return Fail(EWwmError::NoHeader);
}

bool CZ48WwmReader::LoadNameIndex() {
    const TWwmTable& table = m_base->squares.GetHeader().nameIndex;
    z48std::vector<uint8_t> bytes;
    if (table.count == 0) return true;
    // Its count tells how far it may reach; files need not tell its size.
    constexpr uint64_t kLongestEntry = 2 * sizeof(uint32_t);
    CWwmDatabase& database = m_base->squares;
    // The offset is cut to the size of the database, or the subtraction would wrap for one behind
    // the end. A count of 1000 then asks for 8000 bytes, or for what is left if that is less.
    const uint64_t left = database.GetSize() - std::min<uint64_t>(table.offset, database.GetSize());
    const uint64_t size = std::min(table.count * kLongestEntry, left);
    if (!database.ReadTable(table.offset, size, bytes, CWwmNames::kNoMemory)) return false;
    z48PByteCursor from(bytes);
    // An entry is two numbers of at least one byte each, so a count too large for the data is
    // refused before the index is allocated.
    if (!from.Fits(table.count, 2)) return false;
    if (!z48std::TryResize(m_nameIndex, table.count)) {
        Z48_LOG(Error, "%s", CWwmNames::kNoMemory);
        return false;
    }
    for (TNameIndexEntry& entry : m_nameIndex) {
        entry.text = DecodeCompactInt(from);
        entry.node = DecodeCompactInt(from);
    }
    return from.Ok();
}

// The language and the scene stay, so the reader can be opened again with them.
void CZ48WwmReader::Close() {
    m_overlay.reset();
    m_base.reset();
    m_nameIndex = {};
    m_error = EWwmError::None;
}

bool CZ48WwmReader::OpenOverlayFile(z48PWTextRef path, int64_t start) {
    // The old overlay goes first, so after a failure only the base is left.
    m_overlay.reset();
    if (path.IsEmpty()) return true;
    auto file = std::make_unique<z48PBinFile>(path, z48PBinFile::ReadOnly);
    if (file->IsOpen()) return OpenOverlay(std::move(file), start);
    m_error = EWwmError::FileOpen;
    return false;
}

bool CZ48WwmReader::OpenOverlayStream(z48PStream& stream) {
    m_overlay.reset();
    if (stream.GetSize() == 0) return true;
    // OpenOverlay takes ownership of its stream, which one borrowed from the caller cannot give.
    auto copy = std::make_unique<z48PBinMem>();
    return copy->CopyFrom(stream, 0, 0, 0) && OpenOverlay(std::move(copy), 0);
}

bool CZ48WwmReader::OpenOverlay(std::unique_ptr<z48PStream> stream, int64_t start) {
    if (!m_base) return false;
    auto overlay = std::make_unique<TWwmSource>();
    m_error = overlay->squares.Open(std::move(stream), start);
    // Only the languages are loaded here. The texts of the overlay are read from its database when
    // a name is asked for.
    if (m_error == EWwmError::None && !overlay->names.LoadLanguages()) m_error = EWwmError::NoHeader;
    if (m_error != EWwmError::None) {
        // The cause stays in m_error although the call succeeds; Open passes it on when it finds
        // no overlay.
        ReportError(false);
        return true;
    }
    // The flag is that of the base, not of the overlay just opened.
    if (GetHeader().flags & TWwmHeader::SingleLevel) overlay->squares.UseSecondLevelAsLowest();
    m_overlay = std::move(overlay);
    return true;
}

// ---- Squares

TWwmSource* CZ48WwmReader::Find(EDatabase database) const {
    return database == EDatabase::Overlay && m_overlay ? m_overlay.get() : m_base.get();
}

const TWwmHeader& CZ48WwmReader::GetHeader() const {
    return m_base->squares.GetHeader();
}

int32_t CZ48WwmReader::GetSquareSize(uint32_t level) const {
    // The level must be 0, 1 or 2.
    return static_cast<int32_t>(GetHeader().squareSize[level]);
}

bool CZ48WwmReader::ReadAreas(EWwmKind kind, uint32_t square, uint32_t level, EDatabase database,
                              const TAreaVisitor& visit) {
    // The four public readers differ only in the kind they pass. A closed reader answers false
    // without a visit.
    TWwmSource* const source = Find(database);
    return source && source->squares.ReadAreas(kind, square, level, visit);
}

bool CZ48WwmReader::ReadLands(uint32_t square, uint32_t level, EDatabase database, const TAreaVisitor& visit) {
    return ReadAreas(EWwmKind::Lands, square, level, database, visit);
}

bool CZ48WwmReader::ReadWaters(uint32_t square, uint32_t level, EDatabase database, const TAreaVisitor& visit) {
    return ReadAreas(EWwmKind::Waters, square, level, database, visit);
}

bool CZ48WwmReader::ReadWaterNameAreas(uint32_t square, uint32_t level, EDatabase database, const TAreaVisitor& visit) {
    return ReadAreas(EWwmKind::WaterNames, square, level, database, visit);
}

bool CZ48WwmReader::ReadBorders(uint32_t square, uint32_t level, EDatabase database, const TAreaVisitor& visit) {
    return ReadAreas(EWwmKind::Borders, square, level, database, visit);
}

bool CZ48WwmReader::GetTextureData(uint32_t square, uint32_t level, std::span<const uint8_t>& image) {
    return m_base && m_base->squares.ReadTexture(square, level, image);
}

bool CZ48WwmReader::GetMapString(uint32_t nameId, EDatabase database, EMarkedPart markedPart, z48PWStringBase& name) {
    // Name ids are offsets into a database's own table, so an id must be looked up with the same
    // EDatabase as the record it came from.
    TWwmSource* const source = Find(database);
    return source && source->names.GetName(nameId, m_language, markedPart, name);
}
