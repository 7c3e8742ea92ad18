/*
 * Fills one square of the world map with lands, waters, borders and cities, and tells which
 * country lies at a point or nearest to it. The reader passes its records one by one to the Add
 * methods, which check their extent before they keep a shape. A single record that reaches too far
 * marks the whole square as damaged, and Load then drops what it holds. Reads that fail for the
 * time being are repeated later, for the square as a whole and for each name separately. Country
 * queries work on whatever lands are loaded at that moment.
 */
#include "Engine/MapRes/WorldMap/SquareData.h"

#include "Engine/Graphics/Tessellation.h"
#include "Engine/MapRes/WorldMap/Data/WwmDatabase.h"
#include "Platform/Core/Log.h"
#include "Platform/Core/Retry.h"
#include "Platform/Core/TryStep.h"
#include "Platform/Geometry/MapUnits.h"
#include "Platform/Geometry/Polyline2D.h"

using namespace z48PGeometry2D;
using TAreaRecord = CZ48WWmInfo::TAreaRecord;

namespace {

recti GetEnvelope(std::span<const vec2i> points) {
    recti envelope;
    envelope.SetFromPoints(points);
    return envelope;
}

void SetShape(CSquareData::TArea& area, const TAreaRecord& record, bool isDrawn) {
    area.points.assign(record.points.begin(), record.points.end());
    area.envelope = GetEnvelope(record.points);
    // Areas that serve only as outlines or for names get no triangles. Drawn ones use those of the
    // record, or are tessellated here when it has none.
    if (!isDrawn) return;
    area.triangles.assign(record.triangles.begin(), record.triangles.end());
    if (area.triangles.empty()) CTessellator::CutCorners(area.points, area.triangles);
}

// The middle of a small square, which is all that some waters are; otherwise the place that the record tells.
vec2i GetLabelPosition(const TAreaRecord& water) {
    constexpr int64_t kLargestSide = 5000;
    const std::span<const vec2i> ring = water.points;
    // Five points, a right angle at the second and four equal sides make a square, however it is
    // turned. The lengths are compared as squares, so the limit is 5000 * 5000 = 25000000, and a
    // side of exactly 5000 still counts as small.
    if (ring.size() != 5 || Between(ring[1], ring[0]).Dot(Between(ring[1], ring[2])) != 0) return water.label;
    const int64_t side = ring[0].GetSquaredDistance(ring[1]);
    for (size_t i = 1; i < 4; ++i) {
        if (ring[i].GetSquaredDistance(ring[i + 1]) != side) return water.label;
    }
    return side <= kLargestSide * kLargestSide ? GetEnvelope(ring).GetCenter() : water.label;
}

bool IsInside(const CSquareData::TLandArea& land, const vec2i& point) {
    return land.envelope.Contains(point) && IsPointInPolygon(land.points, point);
}

}  // namespace

CZ48WwmReader::EDatabase CSquareData::GetDatabase() const {
    return m_key.mapId == -1 ? CZ48WwmReader::EDatabase::Base : CZ48WwmReader::EDatabase::Overlay;
}

// ---- Loading

bool CSquareData::Load(CZ48WwmReader& reader, TWanted wanted) {
    // True means here that there is nothing more to wait for, not that there is anything to show.
    if (m_isDamaged) return true;
    if (!m_loading.IsDue()) return false;
    const bool isRead = m_loading.Try([&] {
        // Kinds that are there already are skipped: after a call for lands alone, one for lands
        // and waters reads just the waters. Borders and cities come along with the first call,
        // whatever is wanted.
        return (!wanted.lands || m_hasLands || LoadLands(reader)) &&
               (!wanted.waters || m_hasWaters || LoadWaters(reader)) &&
               (m_hasRest || (LoadBorders(reader) && LoadCities(reader)));
    });
    // The reader can succeed although Accept has turned a record down, so the damage has to be
    // tested as well.
    if (isRead && !m_isDamaged) {
        m_hasLands |= wanted.lands;
        m_hasWaters |= wanted.waters;
        m_hasRest = true;
        return true;
    }
    // What could not be read, with the card away or no memory left, is tried again by a later culling.
    m_isDamaged |= !m_loading.IsPending();
    // Everything goes together, even kinds that an earlier call had loaded, so flags and lists
    // agree and the next attempt starts from nothing.
    m_hasLands = m_hasWaters = m_hasRest = false;
    m_lands.clear();
    m_waters.clear();
    m_borders.clear();
    m_cities.clear();
    return false;
}

// Fills the lands without triangles and leaves m_hasLands alone, so a later Load that wants lands
// replaces them with drawable ones. False also when a land was turned down.
bool CSquareData::LoadOutlines(CWwmDatabase& database) {
    m_lands.clear();
    const auto add = [this](const TAreaRecord& land) { AddLand(land, false); };
    return database.ReadAreas(EWwmKind::Lands, m_key.index, m_key.level, add) && !m_isDamaged;
}

bool CSquareData::LoadLands(CZ48WwmReader& reader) {
    m_lands.clear();
    const auto add = [this](const TAreaRecord& land) { AddLand(land, true); };
    return reader.ReadLands(m_key.index, m_key.level, GetDatabase(), add);
}

bool CSquareData::LoadWaters(CZ48WwmReader& reader) {
    m_waters.clear();
    const auto add = [this](const TAreaRecord& water) { AddWater(water, true); };
    const auto addName = [this](const TAreaRecord& water) { AddWater(water, false); };
    // Name areas join the same list after the drawn waters, but without triangles.
    return reader.ReadWaters(m_key.index, m_key.level, GetDatabase(), add) &&
           reader.ReadWaterNameAreas(m_key.index, m_key.level, GetDatabase(), addName);
}

bool CSquareData::LoadBorders(CZ48WwmReader& reader) {
    m_borders.clear();
    const auto add = [this](const TAreaRecord& border) { AddBorder(border.points); };
    return reader.ReadBorders(m_key.index, m_key.level, GetDatabase(), add);
}

bool CSquareData::LoadCities(CZ48WwmReader& reader) {
    m_cities.clear();
    return reader.LoadSquareCities(m_key.index, m_key.level, [this](const TCity& city) { m_cities.push_back(city); });
}

CSquareData::EName CSquareData::ReadName(CZ48WwmReader& reader, uint32_t nameId, CZ48WwmReader::EDatabase database,
                                         z48PWString& name) {
    constexpr auto kAsDrawn = CZ48WwmReader::EMarkedPart::Remove;
    const std::pair key(database, nameId);
    const auto unread = m_unreadNames.find(key);
    if (unread != m_unreadNames.end() && !unread->second.IsDue()) return EName::NotNow;
    z48PRetry reading;
    const auto read = [&] { return reader.GetMapString(nameId, database, kAsDrawn, name); };
    const bool isRead = reading.Try(read, z48PRetry::kSecond);
    // Still pending means that the name may yet be read: the retry state is kept under its key,
    // and until it is due callers get NotNow without another read. Any other outcome is final and
    // removes the key. If storing the state fails, the name is merely asked for again at the next
    // call.
    if (reading.IsPending()) {
        z48PTryStep([&] { m_unreadNames.insert_or_assign(key, reading); });
        return EName::NotNow;
    }
    m_unreadNames.erase(key);
    return isRead ? EName::Read : EName::Missing;
}

// Points may stray from their square, but further out the arithmetic of drawing and of distances would overflow.
bool CSquareData::Accept(std::span<const vec2i> points) {
    constexpr recti kReach(-kWorldWidth, -kWorldWidth / 2, kWorldWidth, kWorldWidth / 2);
    if (m_isDamaged) return false;
    m_isDamaged = !kReach.Contains(GetEnvelope(points));
    if (m_isDamaged) Z48_LOG(Error, "World square %u of level %u reaches beyond the earth", m_key.index, m_key.level);
    return !m_isDamaged;
}

void CSquareData::AddLand(const TAreaRecord& record, bool isDrawn) {
    if (!Accept(record.points)) return;
    TLandArea& land = m_lands.emplace_back();
    land.country = record.country;
    SetShape(land, record, isDrawn);
}

void CSquareData::AddWater(const TAreaRecord& record, bool isDrawn) {
    if (!Accept(record.points)) return;
    TWaterArea& water = m_waters.emplace_back();
    water.nameId = record.nameId;
    water.label = GetLabelPosition(record);
    SetShape(water, record, isDrawn);
}

// In pieces that share their ends: the renderer takes no long strips, and short ones are more often out of sight.
void CSquareData::AddBorder(std::span<const vec2i> points) {
    constexpr size_t kLongest = 256;
    if (!Accept(points)) return;
    // Steps by one less than the piece length, so that the last point of a piece is also the first
    // of the next. 600 points give pieces starting at 0, 255 and 510, the last with 90 points; a
    // single point gives none.
    for (size_t first = 0; first + 1 < points.size(); first += kLongest - 1) {
        const std::span piece = points.subspan(first, std::min(kLongest, points.size() - first));
        m_borders.push_back({{piece.begin(), piece.end()}, GetEnvelope(piece)});
    }
}

// ---- Countries

int32_t CSquareData::GetCountryAtPoint(const vec2i& point, int32_t tolerance) const {
    for (const TLandArea& land : m_lands) {
        if (land.country != CZ48WWmInfo::eID_NoCountry && IsInside(land, point)) return land.country;
    }
    if (tolerance <= 0) return -1;
    tolerance = std::min(tolerance, 4 * kWorldWidth);  // reaches every land, and still fits into sums
    // Returns the first land in the list within the tolerance, which need not be the nearest;
    // GetNearestCountry compares distances.
    for (const TLandArea& land : m_lands) {
        if (land.country == CZ48WWmInfo::eID_NoCountry || !land.envelope.Contains(point, tolerance)) continue;
        if (IsPointNearPolyline(land.points, point, tolerance)) return land.country;
    }
    return -1;
}

int32_t CSquareData::GetNearestCountry(const vec2i& point, int32_t& distance, int32_t skipped) const {
    int32_t country = GetCountryAtPoint(point, 0);
    distance = 0;
    if (country != -1 && country != skipped) return country;

    // The point lies in no country or in the skipped one, so outlines are measured. With no
    // candidate the result stays -1 and the distance INT32_MAX.
    country = -1;
    distance = INT32_MAX;
    for (const TLandArea& land : m_lands) {
        if (land.country == skipped || land.country == CZ48WWmInfo::eID_NoCountry) continue;
        // No side can be closer than the box around it, so boxes that are no nearer than the best
        // so far spare the exact computation, first for the land and then for each side. On a tie
        // the earlier land stays.
        if (land.envelope.GetDistance(point) >= distance) continue;
        for (size_t i = 1; i < land.points.size(); ++i) {
            const vec2i &from = land.points[i - 1], &to = land.points[i];
            if (recti(from, to).GetDistance(point) >= distance) continue;
            const int32_t toSide = GetDistanceToSegment(from, to, point);
            if (toSide >= distance) continue;
            distance = toSide;
            country = land.country;
        }
    }
    return country;
}
