// A place: of a landmark store, a search result, a waypoint or an alarm.
#pragma once

#include <cstdint>

#include "Engine/Api/Forward.h"
#include "Platform/Api/ApiResult.h"

namespace z48Api {

class ILandmark {
public:
    virtual ~ILandmark() = default;
    virtual void Assign(const ILandmark& other) = 0;
    // All but the two ids, which become -1.
    virtual void AssignContent(const ILandmark& other) = 0;
    virtual void Clear() = 0;

    // Given by its store; -1 before. For a point of interest of the map it is its category, see MapPoi.
    virtual int32_t GetId() const = 0;
    virtual int32_t GetStoreId() const = 0;

    virtual const IQualifiedCoordinates& GetQualifiedCoordinates() const = 0;
    virtual IQualifiedCoordinates& GetQualifiedCoordinates() = 0;
    virtual void SetQualifiedCoordinates(const IQualifiedCoordinates& coordinates) = 0;
    // The rectangle that the place covers.
    virtual const IRectangleGeographicArea& GetArea() const = 0;
    virtual void SetArea(const IGeographicArea& area) = 0;

    virtual const IString& GetName() const = 0;
    [[nodiscard]] virtual EApiResult SetName(const IString& name) = 0;
    virtual const IString& GetDescription() const = 0;
    [[nodiscard]] virtual EApiResult SetDescription(const IString& description) = 0;
    virtual const IIcon& GetIcon() const = 0;
    // Keeps a copy, as all setters do.
    virtual void SetIcon(const IIcon& icon) = 0;
    virtual const IString& GetPicturePath() const = 0;
    [[nodiscard]] virtual EApiResult SetPicturePath(const IString& path) = 0;
    virtual const ITime& GetTimestamp() const = 0;
    virtual void SetTimestamp(const ITime& time) = 0;

    virtual const IAddressInfo& GetAddressInfo() const = 0;
    virtual IAddressInfo& GetAddressInfo() = 0;
    virtual void SetAddressInfo(const IAddressInfo& address) = 0;
    virtual const IContactInfo& GetContactInfo() const = 0;
    virtual IContactInfo& GetContactInfo() = 0;
    virtual void SetContactInfo(const IContactInfo& contact) = 0;

    // Free texts whose beginnings tell what they are.
    virtual const IList<IString>& GetTextList() const = 0;
    // The same, copied into the list in place of what it held.
    virtual void GetTexts(IList<IString>& texts) const = 0;
    virtual void SetTexts(const IList<IString>& texts) = 0;
};

class ILandmarkCategory {
public:
    virtual ~ILandmarkCategory() = default;
    virtual void Assign(const ILandmarkCategory& other) = 0;
    // -1 until the category has been added to a store.
    virtual int32_t GetId() const = 0;
    virtual const IString& GetName() const = 0;
    virtual void SetName(const IString& name) = 0;
    virtual const IIcon* GetIcon() const = 0;  // or null
    virtual void SetIcon(const IIcon& icon) = 0;
};

}  // namespace z48Api
