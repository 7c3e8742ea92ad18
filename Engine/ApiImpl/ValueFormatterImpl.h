// Distances, durations, positions and phone numbers in the user's language and units.
#pragma once

#include "Engine/Api/ValueFormatter.h"

namespace z48Api {
class CServicesManager;
}

namespace z48ApiImpl {

class CValueFormatterImpl final : public z48Api::IValueFormatter {
public:
    explicit CValueFormatterImpl(z48Api::CServicesManager& manager) : m_manager(manager) {}

    void FormatDistance(z48Api::IString& text, double metres) override;
    void FormatDuration(z48Api::IString& text, int32_t seconds) override;
    bool FormatLatitude(z48Api::IString& text, double degrees, EDegreeStyle style) override;
    bool FormatLongitude(z48Api::IString& text, double degrees, EDegreeStyle style) override;
    bool FormatDegrees(z48Api::IString& text, double degrees, EDegreeStyle style) override;
    bool FormatPhoneNumber(z48Api::IString& text, const z48Api::IString& number, bool national) override;

private:
    z48Api::CServicesManager& m_manager;
};

}  // namespace z48ApiImpl
