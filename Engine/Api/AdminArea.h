// A country, state or town that a search has found.
#pragma once

#include <cstdint>

#include "Engine/Api/Forward.h"

namespace z48Api {

class IAdminArea {
public:
    enum class TAdminLevel : uint8_t { Country = 0, State = 1, County = 2, City = 3, Settlement = 4 };
    static constexpr int32_t kLevelCount = 5;

    virtual ~IAdminArea() = default;
    virtual void Assign(const IAdminArea& other) = 0;

    virtual TAdminLevel GetLevel() const = 0;
    virtual const IString& GetName() const = 0;
    virtual IString& GetName() = 0;
    virtual const ILanguageCode& GetCountryCode() const = 0;
    virtual ILanguageCode& GetCountryCode() = 0;
    virtual const IQualifiedCoordinates& GetCoordinates() const = 0;
    virtual IQualifiedCoordinates& GetCoordinates() = 0;

    // The name of the area of that level in which this one lies, and another text of it. Both are empty for a level
    // outside 0 to 4.
    virtual const IString& GetLevelName(int32_t level) const = 0;
    virtual const IString& GetSecondText(int32_t level) const = 0;

    // Only where a search lists the areas of a given one as a tree: the place of the parent in the same results, and -1
    // at the top. Other searches put nothing of use here.
    virtual int32_t GetParentId() const = 0;
    // Whether it is what was searched for, and not just a parent of it.
    virtual bool IsMatch() const = 0;
    virtual bool IsLeaf() const = 0;
    // Two areas are the same one when neither is less.
    virtual bool IsLess(const IAdminArea& other) const = 0;

    virtual void Release() = 0;
};

}  // namespace z48Api
