// Writes a drive down as text, in sentences like those of a GPS receiver: "$" body "*" checksum.
//
// Sentences are collected and appended to the file some hundred fixes at a time. While the card is full or gone they
// wait for the next turn, and the oldest are given up. Engine thread only.
#pragma once

#include "Engine/ApiImpl/Values/AdvancedLocation.h"
#include "Platform/IO/FileStream.h"

class GPSLogGenerator : public z48PHeapObject {
public:
    // With the date and time in its name, on the storage card.
    static z48PWString MakePath(z48PWTextRef prefix);

    explicit GPSLogGenerator(z48PWTextRef path);
    ~GPSLogGenerator();
    GPSLogGenerator(const GPSLogGenerator&) = delete;
    GPSLogGenerator& operator=(const GPSLogGenerator&) = delete;
    // Makes the file. False when it can't be written.
    bool Init();

    // These answer false when what has been collected was due to be written, and could not be.
    bool AddSentence(z48PATextRef body);
    // Of a place that is not valid they say only that there is none.
    bool AddFix(z48PTime time, const Z48::TAdvancedLocation& location);
    bool AddFixQuality(z48PTime time, const Z48::TAdvancedLocation& location);
    // Where the fix comes from. Nothing without a valid place.
    bool AddPositionKind(const Z48::TAdvancedLocation& location);
    // That the map shows the vehicle now; or that it has been estimated where the vehicle is, and the place.
    bool AddDrawingMark(const Z48::TAdvancedLocation& location, bool withPosition);
    bool AddAcceleration(const Z48::TAdvancedLocation& location);
    bool AddCompass(z48PTime time, int32_t x, int32_t y, int16_t z);
    bool AddHeader(z48PTime time, z48PATextRef map, z48PWTextRef from, z48PWTextRef to);

    bool FlushData();

private:
    const z48PWString m_path;
    z48PAString m_text;
    int32_t m_fixes = 0;  // since the last attempt to write
};

bool IsLoggable(const Z48::TAdvancedLocation& location);
