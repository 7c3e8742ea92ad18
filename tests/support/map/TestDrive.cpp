#include "tests/support/map/TestDrive.h"

#include <numbers>

#include "Platform/Geometry/MapUnits.h"
#include "SearchSys/src/Common/3DFile.h"

TestDrive::TestDrive(const TestRoute& route, const DriveNoise& noise, uint32_t seed)
    : m_route(route), m_noise(noise), m_random(seed) {
    C3DFile& map = *route.engine->GetDBReader();
    const CPathLinkArray& links = route.engine->GetPathLinks();
    const CSSWaypoints& waypoints = route.engine->GetWaypoints();
    const TWaypointMatchData& start = waypoints.GetWaypoint(0)->match;
    const TWaypointMatchData& end = waypoints.GetWaypoint(waypoints.GetCount() - 1)->match;
    const double latitude = map.ToAbsolute(start.matchedPosition).y / kMapUnitsPerDegree * std::numbers::pi / 180;
    m_metresPerUnit = {1.1132 * std::cos(latitude), 1.1132};

    AddPoint(map.ToAbsolute(start.matchedPosition), route.GetLinkIndex(start.link));
    z48std::vector<vec2i> points;
    for (size_t i = links.size(); i-- > 0;) {
        // A road with a waypoint on it is there twice.
        const bool isRepeated = i + 1 < links.size() && links[i].link == links[i + 1].link &&
                                links[i].IsAgainstLink() == links[i + 1].IsAgainstLink();
        if (isRepeated) continue;
        map.GetLinkDrawPoints(links[i].link, points);
        const bool isReversed = links[i].IsAgainstLink();
        ptrdiff_t first = 0, last = std::ssize(points) - 1;
        if (i + 1 == links.size()) (isReversed ? last : first) = start.segment + (isReversed ? 0 : 1);
        if (i == 0) (isReversed ? first : last) = end.segment + (isReversed ? 1 : 0);
        if (isReversed) std::swap(first, last);
        for (ptrdiff_t k = first; isReversed ? k >= last : k <= last; k += isReversed ? -1 : 1) {
            AddPoint(map.ToAbsolute(points[static_cast<size_t>(k)]), route.GetLinkIndex(links[i].link));
        }
    }
    AddPoint(map.ToAbsolute(end.matchedPosition), route.GetLinkIndex(end.link));
    LimitSpeeds();
}

void TestDrive::AddPoint(const vec2i& place, int32_t link) {
    const vec2d point(place);
    if (m_path.empty() || point != m_path.back().place) {
        const double metres =
            m_path.empty() ? 0 : m_path.back().metres + ToMetres(point - m_path.back().place).GetLength();
        m_path.push_back({point, link, metres, 0});
    }
    m_path.back().link = link;
}

void TestDrive::LimitSpeeds() {
    constexpr double kBraking = 2, kCorner = 5;
    for (size_t i = 0; i < m_path.size(); ++i) {
        Vertex& vertex = m_path[i];
        vertex.speedLimit = std::min<double>(m_route.files.region.links[vertex.link].speedLimit, 120) / 3.6;
        if (i == 0 || i + 1 == m_path.size()) continue;
        const vec2d before = vertex.place - m_path[i - 1].place, after = m_path[i + 1].place - vertex.place;
        if (before.Dot(after) < 0.8 * before.GetLength() * after.GetLength()) vertex.speedLimit = kCorner;
    }
    m_path.back().speedLimit = kCorner;
    for (size_t i = m_path.size() - 1; i-- > 0;) {
        const Vertex& next = m_path[i + 1];
        const double way = next.metres - m_path[i].metres;
        m_path[i].speedLimit =
            std::min(m_path[i].speedLimit, std::sqrt(next.speedLimit * next.speedLimit + 2 * kBraking * way));
    }
}

size_t TestDrive::FindVertex(double metres) const {
    const auto next = std::ranges::upper_bound(m_path, metres, {}, &Vertex::metres);
    return std::min<size_t>(std::max<ptrdiff_t>(next - m_path.begin() - 1, 0), m_path.size() - 2);
}

std::optional<TestDrive::Moment> TestDrive::Next() {
    constexpr double kAcceleration = 2;
    constexpr int32_t kSteps = 10;
    if (m_path.size() < 2 || m_metres >= m_path.back().metres) return std::nullopt;
    for (int32_t step = 0; step < kSteps; ++step) {
        const size_t at = FindVertex(m_metres);
        const double left = m_path[at + 1].metres - m_metres, next = m_path[at + 1].speedLimit;
        const double allowed = std::min(std::max(m_path[at].speedLimit, next), std::sqrt(next * next + 4 * left));
        m_speed = std::min(m_speed + kAcceleration / kSteps, allowed);
        m_metres += m_speed / kSteps;
    }
    const size_t at = FindVertex(m_metres);
    const Vertex &a = m_path[at], &b = m_path[at + 1];
    const vec2d way = b.place - a.place, inMetres = ToMetres(way);
    const double course = std::atan2(inMetres.x, inMetres.y) * 180 / std::numbers::pi;
    const double share = std::min((m_metres - a.metres) / (b.metres - a.metres), 1.0);
    return Moment{a.place + way * share, a.link, m_metres, m_speed, course < 0 ? course + 360 : course};
}

Z48::TAdvancedLocation TestDrive::MakeFix(const Moment& moment) {
    std::normal_distribution<double> normal;
    const auto getError = [&] { return vec2d(normal(m_random), normal(m_random)) * m_noise.metres; };
    const double kept = m_noise.persistence;
    m_error = m_error * kept + getError() * std::sqrt(1 - kept * kept);
    vec2d error = m_error;
    if (++m_seconds % 60 == 0) error += getError() * (m_noise.outlierMetres / m_noise.metres / 2);

    Z48::TAdvancedLocation fix;
    fix.longitude = (moment.place.x + error.x / m_metresPerUnit.x) / kMapUnitsPerDegree;
    fix.latitude = (moment.place.y + error.y / m_metresPerUnit.y) / kMapUnitsPerDegree;
    fix.fixTime = fix.satelliteTime = z48PTime::GetCurrentTime();
    fix.satellitesUsed = 8;
    fix.hasSpeed = fix.hasCourse = fix.isValid = true;
    fix.speed = static_cast<float>(std::max(moment.speed + normal(m_random) * 0.3, 0.0));
    // Whoever hardly moves has no course.
    const double degrees = m_noise.degrees * std::max(1.0, 3 / std::max(moment.speed, 0.1));
    const double course = moment.course + normal(m_random) * degrees;
    fix.course = static_cast<float>(course - 360 * std::floor(course / 360));
    fix.dimension = Z48::TAdvancedLocation::EDimension::Three;
    fix.horizontalAccuracy = static_cast<float>(m_noise.metres);
    return fix;
}

bool TestDrive::PassesNear(const Moment& moment, int32_t link, double metres) const {
    const size_t first = FindVertex(std::max(moment.metres - metres, 0.0)), last = FindVertex(moment.metres + metres);
    return std::any_of(m_path.begin() + static_cast<ptrdiff_t>(first),
                       m_path.begin() + static_cast<ptrdiff_t>(last) + 1,
                       [link](const Vertex& vertex) { return vertex.link == link; });
}
