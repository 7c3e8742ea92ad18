// A road of the drawn map: its line, what it is called, and where its record lies.
#pragma once

#include <cstdint>
#include <memory>
#include <span>

#include "Platform/DString.h"
#include "Platform/Envelope.h"
#include "Platform/Z48Std.h"

class CMapDB;
class CRoaTileData;
class CSceneMgr;

// One of the names that a road's text holds, "#" behind it.
struct TValidName {
    int32_t kind = -1;  // 1 to 9, -1 when the text tells none
    z48PWString name;
};

class CLink : public z48PHeapObject {
public:
    static constexpr uint32_t kNone = UINT32_MAX;

    enum EFlags : uint8_t {
        Visible = 0x01,        // in the current frame
        OneWayForward = 0x02,  // along its points
        OneWayBackward = 0x04,
        Tunnel = 0x08,         // drawn with the second list of its class
        SecondOutline = 0x10,  // drawn with the other outline colour
        Reversed = 0x80,       // the record counts its points from the other end
    };

    uint8_t country = 0;  // row of the world map's country table; 0 when it has no name
    uint8_t flags = 0;
    // Positions in the map; see TTileHeader.
    uint32_t record = kNone;  // which link it is
    uint32_t name = kNone;
    uint32_t adminArea = kNone;
    uint32_t address = kNone;

    std::span<const vec2i> GetPoints() const { return {m_points, m_numPoints}; }
    uint32_t GetNumPoints() const { return m_numPoints; }
    const recti& GetEnvelope() const { return m_envelope; }
    // The points stay where they are and must live as long as the link.
    void SetPoints(std::span<const vec2i> points);

private:
    const vec2i* m_points = nullptr;
    uint32_t m_numPoints = 0;
    recti m_envelope;
};
