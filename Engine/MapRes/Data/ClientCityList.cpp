#include "Engine/MapRes/Data/ClientCityList.h"

#include <algorithm>

#include "Engine/MapRes/Data/MapDB.h"
#include "Engine/MapRes/WorldMap/Data/Z48WwmReader.h"
#include "Platform/Core/Exception.h"
#include "Platform/Core/Log.h"
#include "Platform/Core/Platform.h"
#include "Platform/Core/Retry.h"
#include "Platform/Core/System.h"
#include "Platform/Core/TryStep.h"
#include "Platform/IO/FileUtils.h"
#include "Platform/Text/Folding.h"

namespace {

constexpr uint32_t DEFAULT_MAP_LANG_ID = 1;
constexpr size_t kCityLevel = 3;

// What a record has room for, without a broken character at its end.
void CutName(z48PWString& name) {
    constexpr int32_t kLongest = 255;
    while (z48PAString(z48PWTextRef(name)).GetLength() > kLongest) {
        const bool endsInPair = (name[name.GetLength() - 1] & 0xFC00) == 0xDC00;
        name.SetLength(name.GetLength() - (endsInPair ? 2 : 1));
    }
}

template <class Key>
Key MakeKey(z48PWTextRef normalisedName) {
    Key key{};
    const std::u16string_view text = normalisedName.View().substr(0, key.size());
    std::ranges::copy(text, key.begin());
    return key;
}

}  // namespace

// A name of a city.
struct CClientCityList::TCity : z48PDbRecord {
    z48PWString name;
    recti tiles;  // columns and rows
    uint32_t nameOffset = 0;
    uint8_t country = 0;
    uint8_t language = DEFAULT_MAP_LANG_ID;  // otherwise the index of the map's language, counted from 1

    bool IsSameCity(const TCity& other) const {
        return language == other.language && country == other.country && name == other.name;
    }

    bool Load(z48PStream& stream) override {
        char text[UINT8_MAX];
        uint8_t length = 0, width = 0, height = 0;
        int16_t x = 0, y = 0;
        const bool isRead = stream.Read(length) && stream.Read(text, length) == length && stream.Read(x) &&
                            stream.Read(y) && stream.Read(width) && stream.Read(height) && stream.Read(nameOffset) &&
                            stream.Read(country) && stream.Read(language);
        tiles = {x, y, x + width, y + height};
        return isRead && name.AssignAN(text, length);
    }
    bool Save(z48PStream& stream) override {
        const z48PAString text{z48PWTextRef(name)};
        const auto length = static_cast<uint8_t>(text.GetLength());
        const auto getSize = [](int32_t size) { return static_cast<uint8_t>(std::min(size, UINT8_MAX)); };
        return stream.Write(length) && stream.Write(text.c_str(), length) == length &&
               stream.Write(static_cast<int16_t>(tiles.minX)) && stream.Write(static_cast<int16_t>(tiles.minY)) &&
               stream.Write(getSize(tiles.GetWidth())) && stream.Write(getSize(tiles.GetHeight())) &&
               stream.Write(nameOffset) && stream.Write(country) && stream.Write(language);
    }
};

CClientCityList::~CClientCityList() {
    z48PTryStep([this] { CloseAndSync(); });
}

bool CClientCityList::Open(uint32_t mapId, bool bUseWorkingCopy) {
    m_database.Close();
    m_mapId = mapId;
    if (OpenFile(bUseWorkingCopy)) {
        m_openPath = m_database.GetFileName();
        if (m_cities.Open(m_database, u"CITIES") || m_cities.Create(m_database, u"CITIES", {})) return true;
    }
    Z48_RAISE(excFileAccess, 0);
    Z48_LOG(Error, "Error opening client cities list");
    m_database.Close();
    return false;
}

// Opens the copy to work on, or else the home copy. A damaged file gives way to a new one.
bool CClientCityList::OpenFile(bool bUseWorkingCopy) {
    z48PWString file, workingPath;
    file.Format(u"Data/Temporary/Tiles/%d_cities.db", m_mapId);
    if (z48PSystem::GetAppResBasePath(m_homePath, z48PSystem::Secondary) < 0) return false;
    z48PSystem::GetAppResBasePath(workingPath, z48PSystem::Primary);
    m_homePath.Append(file);
    workingPath.Append(file);

    z48PWString path = m_homePath;
    if (bUseWorkingCopy && workingPath != m_homePath) {
        const int64_t homeSize = z48PFileUtils::GetFileSize(m_homePath);
        if (homeSize < 0) z48PFileUtils::DeleteFile(workingPath);
        const bool isBehind = z48PFileUtils::GetFileSize(workingPath) < homeSize;
        if (!isBehind || z48PFileUtils::CopyFile(m_homePath, workingPath)) path = workingPath;
    }
    const uint32_t refusals = z48PRetry::CountRefusals();
    if (z48PFileUtils::CreateFolder(path) && m_database.OpenOrCreate(path)) return true;
    const bool isDamaged = z48PFileUtils::GetFileSize(path) >= 0 && z48PRetry::CountRefusals() == refusals;
    return z48PFileUtils::CreateFolder(m_homePath) &&
           (isDamaged ? m_database.Create(m_homePath) : m_database.OpenOrCreate(m_homePath));
}

bool CClientCityList::Reopen() {
    if (!m_openPath.IsEmpty() && m_database.Open(m_openPath, false) && m_cities.Open(m_database, u"CITIES"))
        return true;
    Z48_RAISE(excFileAccess, 0);
    Z48_LOG(Error, "Error re-opening client cities list");
    m_database.Close();
    return false;
}

void CClientCityList::CloseAndSync() {
    m_database.Close();
    if (m_openPath == m_homePath) return;
    const bool isNewer = z48PFileUtils::GetFileSize(m_homePath) < z48PFileUtils::GetFileSize(m_openPath);
    if (isNewer && z48PFileUtils::CreateFolder(m_homePath)) z48PFileUtils::CopyFile(m_openPath, m_homePath);
}

// A full card leaves the list to the phone's storage or, when it lies on the card itself, as it is.
bool CClientCityList::HasSpace() {
    constexpr int64_t kLeast = 1024;
    const z48PSystem* system = z48Platform::GetSystem();
    if (system && system->GetResourceFreeSpace(z48PSystem::Secondary) >= kLeast) return true;
    if (m_openPath == m_homePath) {
        m_database.Close();
        return false;
    }
    CloseAndSync();
    return Open(m_mapId, false);
}

bool CClientCityList::ParseTileAdministrativeData(const TTileHeader& tile) {
    if (!m_database.is_open() && !Reopen()) return false;
    if (!tile.administrative.IsPresent()) return true;
    if (!HasSpace()) return false;
    bool changed = false;
    EError error{};
    const uint32_t refusals = z48PRetry::CountRefusals();
    const bool isParsed = AddCities(tile, changed, error);
    if (changed) m_database.Flush();
    if (!isParsed) ReportError(tile, error, z48PRetry::CountRefusals() != refusals);
    return isParsed;
}

bool CClientCityList::AddCities(const TTileHeader& tile, bool& changed, EError& error) {
    const std::span<const uint8_t> section = m_map.ReadSection(tile.id, tile.administrative);
    error = EError::ReadTile;
    if (section.empty()) return false;

    const vec2i place(static_cast<int32_t>(tile.id.GetColumn()), static_cast<int32_t>(tile.id.GetRow()));
    z48std::set<uint32_t> names;  // that have been added: many areas lie in the same city
    for (z48PByteCursor from(section); !from.AtEnd();) {
        TAdminArea area;
        if (!area.Read(from)) continue;
        const uint32_t name = area.names[kCityLevel];
        if (name == TAdminArea::kNone || !names.insert(name).second) continue;
        m_badName = tile.strings.position + name;
        error = EError::ReadName;
        const std::span<const TNameVariant> variants = m_map.ReadStringVariants(m_badName, tile.id);
        if (variants.empty()) return false;
        for (const TNameVariant& variant : variants) {
            TCity city;
            city.name = variant.text;
            StrOps::StripMarkers(city.name);
            CutName(city.name);
            city.tiles.SetCorners(place, place + vec2i(1, 1));
            city.nameOffset = m_badName;
            city.country = area.country;
            if (&variant != variants.data()) city.language = variant.language;
            if (!AddCity(city, changed, error)) return false;
        }
    }
    return true;
}

bool CClientCityList::AddCity(TCity& city, bool& changed, EError& error) {
    z48PWString form = city.name;
    CMapDB::NormalizeName(form, true);
    const TKey key = MakeKey<TKey>(form);
    for (auto it = m_cities.Find(key); it && it.GetKey() == key; it.Next()) {
        TCity known;
        error = EError::ReadCity;
        if (!m_cities.ReadRecord(it, known)) return false;
        if (!known.IsSameCity(city)) continue;
        if (known.tiles.Contains(city.tiles)) return true;
        known.tiles.Union(city.tiles);
        changed = true;
        error = EError::UpdateCity;
        return m_cities.WriteRecord(it, known);
    }
    changed = true;
    error = EError::InsertCity;
    return m_cities.Insert(key, city);
}

void CClientCityList::ReportError(const TTileHeader& tile, EError error, bool mayPass) {
    static constexpr const char* kTexts[] = {"Error reading tile admin data", nullptr, "Error reading city record",
                                             "Error updating city record", "Error inserting city record"};
    Z48_RAISE(excFileAccess, static_cast<int32_t>(error));
    if (error == EError::ReadName) {
        Z48_LOG(Error, "Error parsing client cities : Error reading string with offset %d from tile %d:", m_badName,
                tile.id.GetWord());
        return;
    }
    Z48_LOG(Error, "Error parsing client cities : %s", kTexts[static_cast<size_t>(error)]);
    // Neither want of memory nor a full volume is a reason to lose the list, a damaged file is one to begin anew.
    if (mayPass || error == EError::ReadTile || !m_database.HasSpace(z48PDbTree::kSpareSpace)) return;
    m_database.Discard();
    z48PFileUtils::DeleteFile(m_openPath);
    Open(m_mapId, true);
}

// Of the map's languages the one that serves the user best, counted from 1.
uint32_t CClientCityList::GetCurrentLanguage() const {
    const CStringReader* names = m_map.GetStringReader();
    if (!names) return DEFAULT_MAP_LANG_ID;
    const TLanguageCode wanted = m_map.GetWantedLanguage(0);
    const std::span languages = names->GetLanguages().GetEntries();
    const auto best = std::ranges::max_element(languages, {}, [&](const CMapLanguagesList::TEntry& entry) {
        return TLanguageCode::MatchScore(wanted, entry.code);
    });
    return static_cast<uint32_t>(best - languages.begin()) + 1;
}

bool CClientCityList::SetFilter(z48PWTextRef filter, uint32_t country) {
    if (filter.IsEmpty() || (!m_database.is_open() && !Reopen())) return false;
    m_results.clear();
    z48PWString text(filter);
    CMapDB::NormalizeName(text, true);
    if (text.IsEmpty()) return true;

    const TKey first = MakeKey<TKey>(text);
    const std::u16string_view wanted = text.View(), keyStart = wanted.substr(0, first.size());
    const uint32_t language = GetCurrentLanguage();
    for (auto it = m_cities.FindFrom(first); it; it.Next()) {
        if (std::u16string_view(it.GetKey().data(), keyStart.size()) != keyStart) break;
        TCity city;
        if (!m_cities.ReadRecord(it, city)) {
            Z48_RAISE(excFileAccess, 0);
            Z48_LOG(Error, "Error searching client cities");
            return false;
        }
        const bool isKnown = city.language == language || city.language == DEFAULT_MAP_LANG_ID;
        if (!isKnown || (country != kAnyCountry && country != city.country)) continue;
        if (wanted.size() > first.size()) {
            z48PWString name = city.name;
            CMapDB::NormalizeName(name, true);
            if (!name.View().starts_with(wanted)) continue;
        }
        TResult& result = m_results.emplace_back();
        result.text = city.name;
        result.text.Append(u"[").AppendA(CZ48WwmReader::GetCountryIso2(city.country)).Append(u"]");
        result.nameOffset = city.nameOffset;
        result.m_nLangId = city.language;
        result.envelope = GetMapRect(city.tiles);
    }
    RemoveSecondNames();
    return true;
}

recti CClientCityList::GetMapRect(const recti& tiles) const {
    const CMapBaseValues& map = m_map.GetMapBaseValues();
    const int32_t size = map.GetTileSize(map.levelCount - 1u);
    const vec2i corner = map.gridBox.GetMin();
    return {corner + tiles.GetMin() * size, corner + tiles.GetMax() * size};
}

// A city that was found by its usual name and by that in the user's language keeps the latter.
void CClientCityList::RemoveSecondNames() {
    std::ranges::stable_sort(m_results, {}, [](const TResult& result) {
        const bool isUsual = result.m_nLangId == DEFAULT_MAP_LANG_ID;
        return std::pair(result.nameOffset, isUsual);
    });
    const auto repeated = std::unique(m_results.begin(), m_results.end(),
                                      [](const TResult& a, const TResult& b) { return a.nameOffset == b.nameOffset; });
    m_results.erase(repeated, m_results.end());
}

const char16_t* CClientCityList::GetName(int32_t index) const {
    return static_cast<size_t>(index) < m_results.size() ? m_results[index].text.c_str() : nullptr;
}

const recti* CClientCityList::GetEnvelope(int32_t index) const {
    return static_cast<size_t>(index) < m_results.size() ? &m_results[index].envelope : nullptr;
}

size_t CClientCityList::GetMemoryUsage() const {
    uint32_t nodes = 0;
    return m_cities.GetMemoryUsage(nodes);
}
