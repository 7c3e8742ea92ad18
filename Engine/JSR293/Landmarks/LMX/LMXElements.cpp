/*
 * Turns a landmark into a tree of LMX elements and writes it as text, and gives values read from
 * such text back to a landmark. On export, Build fills an element and, through BuildChildren,
 * those inside it; Write then sends opening tag, content and closing tag to the stream. Import
 * needs no tree: CreateLmxElement picks the element for a tag, SetText parses its value, and
 * Apply, which must come after that, checks the parent and changes the landmark. Both directions
 * rely on kKinds, which ties a type to its tag name, its kind of value and its address field.
 */
#include "Engine/JSR293/Landmarks/LMX/LMXElements.h"

#include <algorithm>
#include <cfloat>
#include <cmath>

#include "Platform/IO/StreamBase.h"
#include "Platform/Text/NumberText.h"

using z48Api::IAddressInfo;
using z48Api::IContactInfo;

namespace {

#define LMX_NAMESPACE u"urn:velmor:landmarks:1.0"
// Begins with the byte order mark, so it has to be the first thing in the stream. It also declares
// the prefix "lm", which WriteOpen and WriteClose put before the other tag names.
constexpr char16_t kRootStart[] =
    u"\uFEFF<?xml version=\"1.0\" encoding=\"UTF-16\"?>\r\n"
    u"<lm:lmx xmlns:lm=\"" LMX_NAMESPACE u"\" xmlns:xsi=\"http://www.w3.org/2001/XMLSchema-instance\""
    u" xsi:schemaLocation=\"" LMX_NAMESPACE u" lmx.xsd\">\r\n";
#undef LMX_NAMESPACE

// Decides which member of an element holds its value: m_text for Text, m_number for Double and
// Float, m_time for Time. None marks a container.
enum class ELmxValue { None, Text, Double, Float, Time };

struct TLmxKind {
    std::u16string_view name;
    ELmxType type;
    ELmxValue value = ELmxValue::None;
    // Index for IAddressInfo. It stays -1 for whatever is no address field, and the code tests for
    // that with >= 0.
    int32_t addressField = -1;
};

// In the order in which a tag is tried: a name stands before those that it contains.
constexpr TLmxKind kKinds[] = {
    {u"lmx", ELmxType::Lmx},
    {u"landmarkCollection", ELmxType::LandmarkCollection},
    {u"landmark", ELmxType::Landmark},
    {u"coordinates", ELmxType::Coordinates},
    {u"addressInfo", ELmxType::AddressInfo},
    {u"mediaLink", ELmxType::MediaLink},
    {u"category", ELmxType::Category},
    {u"name", ELmxType::Name, ELmxValue::Text},
    {u"description", ELmxType::Description, ELmxValue::Text},
    {u"longitude", ELmxType::Longitude, ELmxValue::Double},
    {u"latitude", ELmxType::Latitude, ELmxValue::Double},
    {u"altitude", ELmxType::Altitude, ELmxValue::Float},
    {u"horizontalAccuracy", ELmxType::HorizontalAccuracy, ELmxValue::Float},
    {u"verticalAccuracy", ELmxType::VerticalAccuracy, ELmxValue::Float},
    {u"coverageRadius", ELmxType::CoverageRadius, ELmxValue::Float},
    {u"timeStamp", ELmxType::TimeStamp, ELmxValue::Time},
    {u"countryCode", ELmxType::CountryCode, ELmxValue::Text, IAddressInfo::CountryCode},
    {u"country", ELmxType::Country, ELmxValue::Text, IAddressInfo::Country},
    {u"state", ELmxType::State, ELmxValue::Text, IAddressInfo::State},
    {u"county", ELmxType::County, ELmxValue::Text, IAddressInfo::County},
    {u"city", ELmxType::City, ELmxValue::Text, IAddressInfo::City},
    {u"district", ELmxType::District, ELmxValue::Text, IAddressInfo::District},
    {u"postalCode", ELmxType::PostalCode, ELmxValue::Text, IAddressInfo::PostalCode},
    {u"crossing1", ELmxType::Crossing1, ELmxValue::Text, IAddressInfo::Crossing1},
    {u"crossing2", ELmxType::Crossing2, ELmxValue::Text, IAddressInfo::Crossing2},
    {u"street", ELmxType::Street, ELmxValue::Text, IAddressInfo::Street},
    {u"buildingName", ELmxType::BuildingName, ELmxValue::Text, IAddressInfo::BuildingName},
    {u"buildingZone", ELmxType::BuildingZone, ELmxValue::Text, IAddressInfo::BuildingZone},
    {u"buildingFloor", ELmxType::BuildingFloor, ELmxValue::Text, IAddressInfo::BuildingFloor},
    {u"buildingRoom", ELmxType::BuildingRoom, ELmxValue::Text, IAddressInfo::BuildingRoom},
    {u"extension", ELmxType::Extension, ELmxValue::Text, IAddressInfo::Extension},
    {u"phoneNumber", ELmxType::PhoneNumber, ELmxValue::Text},
    {u"mime", ELmxType::Mime, ELmxValue::Text},
    {u"url", ELmxType::Url, ELmxValue::Text},
    {u"id", ELmxType::Id, ELmxValue::Text},
};

// The result of the search is used without a check for the end, so every ELmxType needs a row in
// kKinds. A new type without one would read past the table.
const TLmxKind& KindOf(ELmxType type) {
    return *std::ranges::find(kKinds, type, &TLmxKind::type);
}

// The clamp comes first because converting a double beyond the range of float is undefined. It
// also turns DBL_MAX into exactly FLT_MAX, which TakeNumber compares with.
double ToSinglePrecision(double number) {
    return static_cast<float>(std::clamp<double>(number, -FLT_MAX, FLT_MAX));
}

// Half the smaller side, in degrees.
double GetCoverageRadius(const z48ApiImpl::CRectangleGeographicArea& area) {
    const z48ApiImpl::CCoordinatesImpl &first = area.GetFirstCorner(), &second = area.GetSecondCorner();
    // The absolute values make the order of the corners irrelevant. Corners at latitude 10,
    // longitude 20 and latitude 14, longitude 26 have sides of 4 and 6 degrees, which gives 2.
    return 0.5 * std::min(std::abs(second.GetLatitude() - first.GetLatitude()),
                          std::abs(second.GetLongitude() - first.GetLongitude()));
}

// "2010-05-03T09:07:02.5+02:00", without regard to the fraction and the zone.
bool ParseTimeStamp(std::u16string_view text, z48PTime& time) {
    // Takes the text by reference, so each call sees what the loop below has left of it. The whole
    // rest is passed, not just one field, so the parser has to stop at the separator by itself.
    // The clamp keeps the cast to int32_t from overflowing.
    const auto readNumber = [&text] {
        return static_cast<int32_t>(std::clamp<int64_t>(z48ParseInteger(text), 0, INT16_MAX));
    };
    int32_t fields[5];
    int32_t* field = fields;
    // Each round reads the number before a separator and then cuts both off. The example above
    // gives 2010, 5, 3, 9 and 7 and leaves "02.5+02:00", from which the seconds are read as 2
    // after the loop.
    for (const char16_t separator : {u'-', u'-', u'T', u':', u':'}) {
        const size_t end = text.find(separator);
        // A missing separator ends the parsing before the time is assigned, so the caller's value
        // stays as it was.
        if (end == text.npos) return false;
        *field++ = readNumber();
        text.remove_prefix(end + 1);
    }
    // The time of day is kept as written: 09:07:02 with the zone +02:00 is not shifted to
    // 07:07:02.
    time = z48PTime::FromFields(fields[0], fields[1], fields[2], fields[3], fields[4], readNumber(), 0);
    return true;
}

// As the C library does; the engine's wide format has rules of its own.
bool FormatSixDecimals(z48PWString& text, double number) {
    z48PAString digits;
    return digits.Format("%f", number) && text.AssignA(digits);
}

bool WriteLmxLine(z48PStream& stream, z48PWTextRef text) {
    return stream.WriteText(text) && stream.WriteText(u"\r\n");
}

}  // namespace

std::optional<CLmxElement> CreateLmxElement(std::u16string_view tag) {
    for (const TLmxKind& kind : kKinds) {
        // The first row that fits wins, and the case of letters counts. "lm:countryCode" also
        // contains "country", but meets the row of countryCode first; "lm:buildingName" does not
        // contain "name" with a small n, so it passes that row by.
        if (tag.find(kind.name) != tag.npos) return CLmxElement(kind.type);
    }
    return std::nullopt;
}

// ---- Export

bool CLmxElement::Build(const CLmxLandmark& source) {
    using enum ELmxType;
    const z48ApiImpl::CQualifiedCoordinatesImpl& place = source.GetQualifiedCoordinates();
    // Lets an element be built again without keeping the children of the previous landmark.
    m_children.clear();
    // Containers leave the switch by break and are judged by their children at the end; values
    // return at once. The lists of types also fix the order in which the children are written.
    switch (m_type) {
        case Landmark:
            BuildChildren({Name, Description, Coordinates}, source);
            // Categories stand between the coordinates and the coverage radius, and their number
            // varies, which is why the fixed children are split over two calls.
            BuildCategories(source);
            BuildChildren({CoverageRadius, AddressInfo, MediaLink}, source);
            break;
        case Coordinates:
            BuildChildren({Latitude, Longitude, Altitude, HorizontalAccuracy, VerticalAccuracy, TimeStamp}, source);
            break;
        case AddressInfo:
            BuildChildren({Country, CountryCode, State, County, City, District, PostalCode, Crossing1, Crossing2,
                           Street, BuildingName, BuildingZone, BuildingFloor, BuildingRoom, Extension, PhoneNumber},
                          source);
            break;
        case MediaLink:
            BuildChildren({Url}, source);
            break;
        case Name:
            return TakeText(source.GetName());
        case Description:
            return TakeText(source.GetDescription());
        case Latitude:
            return TakeNumber(place.GetCoordinates().GetLatitude());
        case Longitude:
            return TakeNumber(place.GetCoordinates().GetLongitude());
        case Altitude:
            return TakeNumber(place.GetCoordinates().GetAltitude());
        case HorizontalAccuracy:
            return TakeNumber(place.GetHorizontalAccuracy());
        case VerticalAccuracy:
            return TakeNumber(place.GetVerticalAccuracy());
        case CoverageRadius:
            // The result is dropped on purpose of the return below: a radius counts as present
            // whatever its number. A landmark therefore has at least this one child, and Build
            // succeeds for it.
            TakeNumber(GetCoverageRadius(source.GetArea()));
            return true;
        case TimeStamp:
            m_time = source.GetTimestamp().GetTime();
            return true;
        case PhoneNumber:
            return TakeContact(source.GetContactInfo(), IContactInfo::Telephone);
        case Url:
            return TakeContact(source.GetContactInfo(), IContactInfo::Web);
        default:
            // Reached by the address fields, whose index comes from the table. Types without an
            // index, such as Lmx, LandmarkCollection or Category, would pass -1 here, so Build is
            // for a landmark and the elements that BuildChildren creates below it. WriteOpen and
            // WriteClose need no Build.
            return TakeText(source.GetAddressInfo().GetField(KindOf(m_type).addressField));
    }
    // Drops an address or media link in which nothing was found. Coordinates are always kept,
    // since their time stamp reports success in any case.
    return !m_children.empty();
}

void CLmxElement::BuildChildren(std::initializer_list<ELmxType> types, const CLmxLandmark& source) {
    for (const ELmxType type : types) {
        CLmxElement child(type);
        // Build calls this method again for a container, so the tree grows depth first. A child
        // without content is not stored, and so leaves no empty pair of tags.
        if (child.Build(source)) m_children.push_back(std::move(child));
    }
}

void CLmxElement::BuildCategories(const CLmxLandmark& source) {
    for (int32_t i = 0; i < source.GetCategoryCount(); ++i) {
        CLmxElement name(ELmxType::Name);
        // TakeText is called directly because Build would fill a Name with the name of the
        // landmark. It runs before the Category is added, so a category without a name leaves
        // nothing behind.
        if (!name.TakeText(source.GetCategory(i))) continue;
        m_children.emplace_back(ELmxType::Category).m_children.push_back(std::move(name));
    }
}

bool CLmxElement::TakeText(const z48Api::IString& text) {
    m_text = z48ApiImpl::TextOf(text).View();
    return !m_text.empty();
}

bool CLmxElement::TakeContact(const IContactInfo& contact, int32_t type) {
    for (int32_t i = 0; i < contact.GetCount(); ++i) {
        if (contact.GetType(i) != type) continue;
        TakeText(contact.GetValue(i));
        // The first entry of the type decides, even when its value is empty; later entries of that
        // type are not exported.
        return true;
    }
    return false;
}

// The largest number stands for none.
bool CLmxElement::TakeNumber(double number) {
    // A Float is narrowed before the comparison, so an altitude of DBL_MAX becomes FLT_MAX and
    // still counts as none. Latitude and longitude keep double precision and are compared with
    // DBL_MAX.
    const bool isFloat = KindOf(m_type).value == ELmxValue::Float;
    m_number = isFloat ? ToSinglePrecision(number) : number;
    return m_number != (isFloat ? FLT_MAX : DBL_MAX);
}

bool CLmxElement::WriteOpen(z48PStream& stream) const {
    // The root tag carries the namespace declarations, so it comes from the prepared text. Its
    // closing tag has none and is written like the others.
    if (m_type == ELmxType::Lmx) return stream.WriteText(kRootStart);
    return stream.WriteText(u"<lm:") && stream.WriteText(KindOf(m_type).name) && WriteLmxLine(stream, u">");
}

bool CLmxElement::WriteContent(z48PStream& stream) const {
    z48PWString value;
    switch (KindOf(m_type).value) {
        case ELmxValue::None:
            // Writes the children in the order in which they were built and stops at the first
            // that fails. A container without children writes nothing and succeeds.
            return std::ranges::all_of(m_children, [&](const CLmxElement& child) { return child.Write(stream); });
        case ELmxValue::Text:
            // m_text holds the plain text. It is escaped only here and unescaped in SetText, so
            // that neither step happens twice.
            return WriteLmxLine(stream, EscapeLmxText(m_text));
        case ELmxValue::Time:
            return m_time.FormatIso(value) && WriteLmxLine(stream, value);
        default:
            return FormatSixDecimals(value, m_number) && WriteLmxLine(stream, value);
    }
}

bool CLmxElement::WriteClose(z48PStream& stream) const {
    return stream.WriteText(u"</lm:") && stream.WriteText(KindOf(m_type).name) && WriteLmxLine(stream, u">");
}

// ---- Import

bool CLmxElement::SetText(std::u16string_view text) {
    switch (KindOf(m_type).value) {
        case ELmxValue::None:
            return false;
        case ELmxValue::Text:
            m_text = UnescapeLmxText(text);
            return true;
        case ELmxValue::Time:
            return ParseTimeStamp(text, m_time);
        default:
            // Narrows a Float as on export. The result is ignored, because it tells whether there
            // is something to write, not whether the text could be parsed.
            TakeNumber(z48ParseDouble(text));
            return true;
    }
}

bool CLmxElement::BelongsInto(ELmxType parent) const {
    using enum ELmxType;
    // The table settles all address fields at once, so they have no cases below. A phone number
    // has no address index and needs its own case, though it has the same parent.
    if (KindOf(m_type).addressField >= 0) return Z48_ASSERT_AS(parent == AddressInfo, "false");
    switch (m_type) {
        case Lmx:
            return false;
        case LandmarkCollection:
            return parent == Lmx;
        case Landmark:
            return parent == Lmx || parent == LandmarkCollection;
        case Name:
            // Wider than what ApplyText uses: the name of a collection or a media link is accepted
            // here and then left alone, so that it is not reported as misplaced.
            return parent == Landmark || parent == Category || parent == LandmarkCollection || parent == MediaLink;
        case Description:
            return Z48_ASSERT_AS(parent == Landmark || parent == LandmarkCollection, "false");
        case Latitude:
        case Longitude:
        case Altitude:
        case HorizontalAccuracy:
        case VerticalAccuracy:
        case TimeStamp:
            return Z48_ASSERT_AS(parent == Coordinates, "false");
        case CoverageRadius:
            return Z48_ASSERT_AS(parent == Landmark, "false");
        case PhoneNumber:
            return parent == AddressInfo;
        case Url:
            return parent == MediaLink;
        default:
            // Coordinates, AddressInfo, MediaLink, Category, Mime and Id are accepted in any
            // parent.
            return true;
    }
}

bool CLmxElement::Apply(ELmxType parent, CLmxLandmark& target) const {
    using enum ELmxType;
    // Comes before any setter, so a misplaced element leaves the landmark unchanged.
    if (!BelongsInto(parent)) return false;
    z48ApiImpl::CQualifiedCoordinatesImpl& place = target.GetQualifiedCoordinates();
    switch (m_type) {
        case Latitude:
            place.GetCoordinates().SetLatitude(m_number);
            return true;
        case Longitude:
            place.GetCoordinates().SetLongitude(m_number);
            return true;
        case Altitude:
            place.GetCoordinates().SetAltitude(m_number);
            return true;
        case HorizontalAccuracy:
            place.SetHorizontalAccuracy(m_number);
            return true;
        case VerticalAccuracy:
            place.SetVerticalAccuracy(m_number);
            return true;
        case TimeStamp:
            // The time stamp stands inside the coordinates in the document, but belongs to the
            // landmark itself, not to its place.
            target.SetTimestamp(z48ApiImpl::CTimeImpl(m_time));
            return true;
        default:
            if (KindOf(m_type).value == ELmxValue::Text) ApplyText(parent, target);
            // True means that the element belongs here, not that the landmark has changed:
            // containers pass through without effect.
            return true;
    }
}

void CLmxElement::ApplyText(ELmxType parent, CLmxLandmark& target) const {
    using enum ELmxType;
    if (const int32_t field = KindOf(m_type).addressField; field >= 0) {
        return target.GetAddressInfo().SetField(m_text, field);
    }
    switch (m_type) {
        case Name:
            // The parent decides what a name means. In a category it is added to the landmark's
            // categories, so several can follow one another; in a landmark it sets the landmark's
            // own name.
            if (parent == Category) target.AddCategory(m_text);
            if (parent == Landmark) target.SetName(m_text);
            break;
        case Description:
            if (parent == Landmark) target.SetDescription(m_text);
            break;
        case PhoneNumber:
            // Adds an entry under a fixed label, as the web address below does. Repeated elements
            // each make a call, whereas TakeContact exports only the first entry of a type.
            target.GetContactInfo().Add(IContactInfo::Telephone, m_text, u"PHONE NUMBER");
            break;
        case Url:
            target.GetContactInfo().Add(IContactInfo::Web, m_text, u"URL");
            break;
        default:
            break;
    }
}
