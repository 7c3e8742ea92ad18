// A country, state or town that a search has found. All areas are the engine's own, so that two of them can be compared
// and copied with what the interface doesn't show.
#pragma once

#include <array>

#include "Engine/Api/AdminArea.h"
#include "Engine/ApiImpl/Values/CoordinatesImpl.h"
#include "Engine/ApiImpl/Values/LanguageCodeImpl.h"

namespace z48ApiImpl {

// The search fills the members, the host reads them through the interface.
class CAdminAreaImpl final : public z48Api::IAdminArea, public z48PHeapObject {
public:
    CAdminAreaImpl() = default;
    // A whole country.
    explicit CAdminAreaImpl(const z48Api::ILanguageCode& country)
        : keyB(0xFFFFFFFE), codeNumber(static_cast<int32_t>(country.GetCode())), countryCode(country) {}

    TAdminLevel level = TAdminLevel::Country;
    CStringImpl name;
    std::array<CStringImpl, kLevelCount> levelNames;
    std::array<CStringImpl, kLevelCount> secondTexts;
    bool isMatch = false;
    bool isLeaf = false;
    int32_t parentId = -1;
    // Together they tell which area it is, and where it stands among others.
    uint32_t keyA = 0;
    uint32_t keyB = 0;
    int32_t codeNumber = 0;  // of the country
    CQualifiedCoordinatesImpl coordinates;
    CLanguageCodeImpl countryCode;

    // Takes five texts out of one, where each ends at U+0007. An empty text changes nothing.
    void SetSecondTexts(const z48Api::IString& joined);

    void Assign(const IAdminArea& other) override { *this = static_cast<const CAdminAreaImpl&>(other); }
    TAdminLevel GetLevel() const override { return level; }
    const CStringImpl& GetName() const override { return name; }
    CStringImpl& GetName() override { return name; }
    const CLanguageCodeImpl& GetCountryCode() const override { return countryCode; }
    CLanguageCodeImpl& GetCountryCode() override { return countryCode; }
    const CQualifiedCoordinatesImpl& GetCoordinates() const override { return coordinates; }
    CQualifiedCoordinatesImpl& GetCoordinates() override { return coordinates; }
    const CStringImpl& GetLevelName(int32_t index) const override { return At(levelNames, index); }
    const CStringImpl& GetSecondText(int32_t index) const override { return At(secondTexts, index); }
    int32_t GetParentId() const override { return parentId; }
    bool IsMatch() const override { return isMatch; }
    bool IsLeaf() const override { return isLeaf; }
    bool IsLess(const IAdminArea& other) const override;

    void Release() override { delete this; }

private:
    static const CStringImpl& At(const std::array<CStringImpl, kLevelCount>& texts, int32_t index) {
        return index >= 0 && index < kLevelCount ? texts[static_cast<size_t>(index)] : NoText();
    }
};

}  // namespace z48ApiImpl
