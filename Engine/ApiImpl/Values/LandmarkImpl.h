// A place, as every part of the engine passes it on.
#pragma once

#include "Engine/Api/Landmark.h"
#include "Engine/ApiImpl/Values/AddressInfoImpl.h"
#include "Engine/ApiImpl/Values/ContactInfoImpl.h"
#include "Engine/ApiImpl/Values/GeographicAreaImpl.h"
#include "Engine/ApiImpl/Values/ListImpl.h"
#include "Engine/ApiImpl/Values/TimeImpl.h"
#include "Icon/Icon_Impl.h"
#include "Platform/Geometry/Envelope.h"

namespace z48ApiImpl {

// How much of a stored place is read.
enum class ELandmarkFields : uint8_t { UpToIcon, All };

// Among the texts are numbers of the engine. "##12" is the number that the place has in a list. "Z48_ESD_MA1f_MC2" is a
// key with named hexadecimal values, here 31 and 2.
class CLandmarkImpl : public z48Api::ILandmark, public z48Api::ISerializable, public z48PHeapObject {
public:
    using TTexts = CListImpl<z48Api::IString, CStringImpl>;

    // The icon of a place that has none of its own.
    static constexpr int32_t kDefaultIcon = 105;

    CLandmarkImpl() = default;
    CLandmarkImpl(const z48Api::ILandmark& other) { Assign(other); }
    CLandmarkImpl(const CLandmarkImpl& other) : CLandmarkImpl(static_cast<const z48Api::ILandmark&>(other)) {}
    CLandmarkImpl& operator=(const CLandmarkImpl& other) {
        Assign(other);
        return *this;
    }

    // For the search services. What sort of result it is: 3 a point of interest, 5 none; copies don't keep that.
    int32_t resultKind = 5;
    int32_t userMark = -1;

    // For those who hand places out.
    void SetId(int32_t id) { m_id = id; }
    void SetStoreId(int32_t storeId) { m_storeId = storeId; }

    void Assign(const z48Api::ILandmark& other) override;
    void AssignContent(const z48Api::ILandmark& other) override;
    void Clear() override;

    int32_t GetId() const override { return m_id; }
    int32_t GetStoreId() const override { return m_storeId; }

    const CQualifiedCoordinatesImpl& GetQualifiedCoordinates() const override { return m_coordinates; }
    CQualifiedCoordinatesImpl& GetQualifiedCoordinates() override { return m_coordinates; }
    void SetQualifiedCoordinates(const z48Api::IQualifiedCoordinates& coordinates) override {
        m_coordinates.Assign(coordinates);
    }
    void ResetCoordinates() { m_coordinates.Reset(); }
    // In map units, and the same as an area without extent.
    vec2i GetMapPosition() const { return GeoCoordinatesToVec2i(m_coordinates.GetCoordinates()); }
    z48PEnvelopei GetMapEnvelope() const { return {GetMapPosition(), GetMapPosition()}; }
    const CRectangleGeographicArea& GetArea() const override { return m_area; }
    void SetArea(const z48Api::IGeographicArea& area) override { area.GetBoundingRectangle(m_area); }

    const CStringImpl& GetName() const override { return m_name; }
    z48Api::EApiResult SetName(const z48Api::IString& name) override { return m_name.Assign(name); }
    void SetName(z48PWTextRef name) { m_name.Text() = name; }
    const CStringImpl& GetDescription() const override { return m_description; }
    z48Api::EApiResult SetDescription(const z48Api::IString& text) override { return m_description.Assign(text); }
    void SetDescription(z48PWTextRef text) { m_description.Text() = text; }
    const z48Api::CIconContainer& GetIcon() const override { return m_icon; }
    void SetIcon(const z48Api::IIcon& icon) override { m_icon.Assign(icon); }
    const CStringImpl& GetPicturePath() const override { return m_picturePath; }
    z48Api::EApiResult SetPicturePath(const z48Api::IString& path) override { return m_picturePath.Assign(path); }
    void SetPicturePath(z48PWTextRef path) { m_picturePath.Text() = path; }
    const CTimeImpl& GetTimestamp() const override { return m_timestamp; }
    void SetTimestamp(const z48Api::ITime& time) override { m_timestamp.Assign(time); }

    const CAddressInfoImpl& GetAddressInfo() const override { return m_address; }
    CAddressInfoImpl& GetAddressInfo() override { return m_address; }
    void SetAddressInfo(const z48Api::IAddressInfo& address) override { m_address.Assign(address); }
    const CContactInfoImpl& GetContactInfo() const override { return m_contact; }
    CContactInfoImpl& GetContactInfo() override { return m_contact; }
    void SetContactInfo(const z48Api::IContactInfo& contact) override { ThrowIfOutOfMemory(m_contact.Assign(contact)); }

    const TTexts& GetTextList() const override { return m_texts; }
    void GetTexts(z48Api::IList<z48Api::IString>& texts) const override { ThrowIfOutOfMemory(texts.Assign(m_texts)); }
    void SetTexts(const z48Api::IList<z48Api::IString>& texts) override { ThrowIfOutOfMemory(m_texts.Assign(texts)); }

    // These numbers are -1 when there is no such text.
    int32_t GetHashNumber() const;
    int32_t GetTextHexValue(z48PWTextRef key, z48PWTextRef name) const;
    // In the last text with the key, or in a new one; -1 takes the value out. False when memory runs out.
    [[nodiscard]] bool SetTextHexValue(z48PWTextRef key, z48PWTextRef name, int32_t value);

    // Name, description, coordinates, area and icon id; then address, picture, time, contact, and the texts behind
    // their number.
    bool ReadFromStream(z48PStream& stream) override { return Read(stream, ELandmarkFields::All); }
    bool Read(z48PStream& stream, ELandmarkFields fields);
    bool WriteToStream(z48PStream& stream) const override;

private:
    // Its place in the list, or -1.
    int32_t FindLastText(z48PWTextRef key) const;

    int32_t m_id = -1;
    int32_t m_storeId = -1;
    CStringImpl m_name;
    CStringImpl m_description;
    CQualifiedCoordinatesImpl m_coordinates;
    CRectangleGeographicArea m_area;
    z48Api::CIconContainer m_icon;
    CAddressInfoImpl m_address;
    CStringImpl m_picturePath;
    CTimeImpl m_timestamp;
    CContactInfoImpl m_contact;
    TTexts m_texts;
};

using CLandmarkList = CListImpl<z48Api::ILandmark, CLandmarkImpl>;

}  // namespace z48ApiImpl
