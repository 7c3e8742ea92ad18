/*
 * Answers which country lies at or near a point by loading the square of the world grid around it
 * and asking that square's lands. Both questions lock, go through FindSquare and hand it a copy of
 * the point, which it may move inside the grid. Loaded squares stay in a cache limited by their
 * points, where those unused for the longest time leave first. The squares come from the open
 * database, so they go whenever it is closed or replaced.
 */
#include "Engine/MapRes/WorldMap/CountryFinder.h"

#include "Engine/MapRes/WorldMap/Data/WwmDatabase.h"
#include "Engine/MapRes/WorldMap/WorldGrid.h"

namespace {

constexpr size_t kMostPoints = 65536;  // half a megabyte
// What a square or a land takes beside its points, counted in points.
constexpr size_t kOverhead = 16;

int32_t GetSide(const CWwmDatabase& database) {
    return static_cast<int32_t>(database.GetHeader().squareSize[0]);
}

}  // namespace

CCountryFinder::CCountryFinder() = default;
CCountryFinder::~CCountryFinder() = default;

bool CCountryFinder::Open(std::unique_ptr<z48PStream> stream) {
    auto database = std::make_unique<CWwmDatabase>();
    const bool isOpen =
        stream && database->Open(std::move(stream)) == EWwmError::None && CWorldGrid::IsSideUsable(GetSide(*database));
    const z48PMutexLock lock(m_lock);
    // The new database was opened before the lock was taken, so its file doesn't hold up
    // questions. The old one goes even when the new one did not open.
    Close();
    if (isOpen) m_database = std::move(database);
    return isOpen;
}

void CCountryFinder::Close() {
    const z48PMutexLock lock(m_lock);
    m_database.reset();
    m_squares.clear();
    m_points = 0;
}

int32_t CCountryFinder::GetCountryAtPoint(const vec2i& point, int32_t tolerance) {
    const z48PMutexLock lock(m_lock);
    vec2i place = point;
    const CSquareData* square = FindSquare(place);
    return square ? square->GetCountryAtPoint(place, tolerance) : -1;
}

int32_t CCountryFinder::GetNearestCountry(const vec2i& point, int32_t& distance, int32_t skipped) {
    const z48PMutexLock lock(m_lock);
    distance = INT32_MAX;
    vec2i place = point;
    const CSquareData* square = FindSquare(place);
    return square ? square->GetNearestCountry(place, distance, skipped) : -1;
}

const CSquareData* CCountryFinder::FindSquare(vec2i& point) {
    if (!m_database || !kWorldBox.Contains(recti(point, point))) return nullptr;
    point.Min(kWorldBox.GetMax() - vec2i(1, 1));
    const CWorldGrid grid(GetSide(*m_database));
    const uint32_t index = grid.GetSquareIndex(point);

    auto kept = m_squares.find(index);
    if (kept == m_squares.end()) {
        auto square = std::make_unique<CSquareData>(TSquareKey{.index = index}, grid.GetSquareEnvelope(index));
        // A failure has been logged, and the lands before the damage are better than none. Without any it may be the
        // storage card that is away: the next question tries again.
        if (!square->LoadOutlines(*m_database) && square->GetLands().empty()) return nullptr;
        // A square with lands of 100 and 50 points costs 16 + 116 + 66 = 198. One without lands
        // still costs 16, which limits how many empty squares are kept.
        size_t points = kOverhead;
        for (const CSquareData::TLandArea& land : square->GetLands()) points += kOverhead + land.points.size();
        MakeRoom(points);
        kept = m_squares.emplace(index, TKept{std::move(square), points}).first;
        m_points += points;
    }
    kept->second.lastUse = ++m_uses;
    return kept->second.square.get();
}

void CCountryFinder::MakeRoom(size_t points) {
    // Runs before the new square is added, so that one is not dropped itself. A square above the
    // limit empties the cache and is then kept alone.
    while (!m_squares.empty() && m_points + points > kMostPoints) {
        const auto oldest = std::min_element(m_squares.begin(), m_squares.end(), [](const auto& a, const auto& b) {
            return a.second.lastUse < b.second.lastUse;
        });
        m_points -= oldest->second.points;
        m_squares.erase(oldest);
    }
}
