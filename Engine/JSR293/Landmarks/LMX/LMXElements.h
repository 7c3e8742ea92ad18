// The elements of a landmark exchange document (LMX), and what each has to do with a landmark.
//
// A document is UTF-16 with every tag and every value on a line of its own. Its root holds one landmark, or a
// collection of them.
#pragma once

#include <optional>

#include "Engine/JSR293/Landmarks/LMX/LmxLandmark.h"
#include "Engine/JSR293/Landmarks/LMX/LmxText.h"

enum class ELmxType : int32_t {
    Lmx = 1,
    LandmarkCollection,
    Landmark,
    Coordinates,
    AddressInfo,
    MediaLink,
    Category,
    Name,
    Description,
    Longitude,
    Latitude,
    Altitude,
    HorizontalAccuracy,
    VerticalAccuracy,
    CoverageRadius,
    TimeStamp,
    Country,
    CountryCode,
    State,
    County,
    City,
    District,
    PostalCode,
    Crossing1,
    Crossing2,
    Street,
    BuildingName,
    BuildingZone,
    BuildingFloor,
    BuildingRoom,
    Extension,
    PhoneNumber,
    Mime,
    Url,
    Id,
};

// A container of further elements, or a value. Throws std::bad_alloc.
class CLmxElement {
public:
    explicit CLmxElement(ELmxType type) : m_type(type) {}

    ELmxType GetType() const { return m_type; }

    // --- Export

    // Takes what the landmark has for this element and those inside it. False when that is nothing.
    bool Build(const CLmxLandmark& source);
    bool WriteOpen(z48PStream& stream) const;
    bool WriteContent(z48PStream& stream) const;
    bool WriteClose(z48PStream& stream) const;
    bool Write(z48PStream& stream) const { return WriteOpen(stream) && WriteContent(stream) && WriteClose(stream); }

    // --- Import

    // What stands between its tags. False for a container, and for a time stamp that is none.
    bool SetText(std::u16string_view text);
    // Gives its value to the landmark. False when it does not belong into that parent.
    bool Apply(ELmxType parent, CLmxLandmark& target) const;

private:
    void BuildChildren(std::initializer_list<ELmxType> types, const CLmxLandmark& source);
    void BuildCategories(const CLmxLandmark& source);
    bool TakeText(const z48Api::IString& text);
    bool TakeContact(const z48Api::IContactInfo& contact, int32_t type);
    bool TakeNumber(double number);

    bool BelongsInto(ELmxType parent) const;
    void ApplyText(ELmxType parent, CLmxLandmark& target) const;

    ELmxType m_type;
    z48std::vector<CLmxElement> m_children;  // of an export
    // One of these is its value.
    TLmxText m_text;
    double m_number = 0;
    z48PTime m_time;
};

// The element whose name the tag contains, so that a prefix does not matter; none for a foreign tag.
std::optional<CLmxElement> CreateLmxElement(std::u16string_view tag);
