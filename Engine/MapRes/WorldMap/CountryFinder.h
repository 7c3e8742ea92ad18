// Which country lies at a point? Told by the lands of the world map's finest level, whatever is on the screen.
//
// Any thread may ask. It has the database open for itself, so that a search never stands in the way of a frame, and
// keeps the squares that were asked for last.
#pragma once

#include <memory>

#include "Engine/MapRes/WorldMap/SquareData.h"
#include "Platform/Core/ThreadSync.h"

class CCountryFinder : public z48PHeapObject {
public:
    CCountryFinder();
    ~CCountryFinder();

    // In place of the database that it had. Without one there is no country anywhere.
    bool Open(std::unique_ptr<z48PStream> stream);
    void Close();

    // As CSquareData answers for the square of the point; lands in the squares beside it don't count.
    int32_t GetCountryAtPoint(const vec2i& point, int32_t tolerance);
    int32_t GetNearestCountry(const vec2i& point, int32_t& distance, int32_t skipped);

private:
    struct TKept {
        std::unique_ptr<CSquareData> square;
        size_t points = 0;
        uint64_t lastUse = 0;
    };

    // Null outside the earth. A point on its eastern or northern edge is moved into the square.
    const CSquareData* FindSquare(vec2i& point) Z48_REQUIRES(m_lock);
    void MakeRoom(size_t points) Z48_REQUIRES(m_lock);

    z48PMutex m_lock;  // any lock may be held when it is taken; under it only the file's own is
    std::unique_ptr<CWwmDatabase> m_database Z48_GUARDED_BY(m_lock);
    z48std::unordered_map<uint32_t, TKept> m_squares Z48_GUARDED_BY(m_lock);  // by their index
    size_t m_points Z48_GUARDED_BY(m_lock) = 0;
    uint64_t m_uses Z48_GUARDED_BY(m_lock) = 0;
};
