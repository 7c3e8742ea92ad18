// Takes the records of the world map database apart: areas, borders and cities.
//
// A record that does not hold together is refused: one that ends too early, has more points than its level allows or
// names a point that it does not have.
#pragma once

#include "Engine/MapRes/WorldMap/Data/WwmFormat.h"
#include "Engine/MapRes/WorldMap/Data/Z48WWmInfo.h"
#include "Platform/Core/Z48Std.h"

// Where the record belongs: its points count from the south-west corner.
struct TWwmSquare {
    vec2i corner;
    int32_t side;
    uint32_t maxPoints;
};

class CWwmRecords {
public:
    // What not all records have.
    struct TFields {
        bool key;  // the country of a land; a border has no use for it
        bool triangles;
    };

    // What they decode shows its points and triangles here, until the next call.
    bool DecodeArea(z48PByteCursor& from, const TWwmSquare& square, TFields fields, CZ48WWmInfo::TAreaRecord& area);
    bool DecodeBorder(z48PByteCursor& from, const TWwmSquare& square, TFields fields, CZ48WWmInfo::TAreaRecord& border);
    static bool DecodeNode(z48PByteCursor& from, const vec2i& corner, CZ48WWmInfo::TNodeRecord& node);

private:
    bool DecodeRing(z48PByteCursor& from, const TWwmSquare& square, uint32_t count, uint32_t cornerCode);
    bool DecodeTriangles(z48PByteCursor& from, uint32_t ringCount);
    void AddCorners(const TWwmSquare& square, uint32_t cornerCode);
    // The first point counts from the corner of the square, each other one from the point before it.
    bool AddPoints(z48PByteCursor& from, const TWwmSquare& square, uint32_t count);

    z48std::vector<vec2i> m_points;
    z48std::vector<uint16_t> m_triangles;
};
