#include "Engine/ApiImpl/ValueFormatterImpl.h"

#include <algorithm>

#include "Engine/Api/CommonSettings.h"
#include "Engine/ApiImpl/CoordinateText.h"
#include "Engine/ApiImpl/PhoneNumber.h"
#include "Engine/ApiImpl/RunningEngine.h"
#include "Engine/ApiImpl/ServicesManagerImpl.h"
#include "Engine/Managers/Scene/SceneMgr.h"
#include "Platform/Core/Numbers.h"
#include "Platform/Text/StringImpl.h"

using z48Api::IString;

namespace z48ApiImpl {

void CValueFormatterImpl::FormatDistance(IString& text, double metres) {
    const z48Api::ICommonSettings* settings = m_manager.GetCommonSettings();
    z48PWString distance;
    if (const CSceneMgr* scene = z48GetSceneMgr()) {
        scene->FormatDistance(distance, z48Saturate<uint32_t>(metres), settings && settings->GetUseImperial());
    }
    ThrowIfOutOfMemory(text.Assign(CStringImpl(distance)));
}

void CValueFormatterImpl::FormatDuration(IString& text, int32_t seconds) {
    z48PWString duration;
    if (const CSceneMgr* scene = z48GetSceneMgr()) {
        scene->FormatDuration(duration, static_cast<uint32_t>(std::max(seconds, 0)));
    }
    ThrowIfOutOfMemory(text.Assign(CStringImpl(duration)));
}

bool CValueFormatterImpl::FormatLatitude(IString& text, double degrees, EDegreeStyle style) {
    return z48ApiImpl::FormatLatitude(text, degrees, style);
}
bool CValueFormatterImpl::FormatLongitude(IString& text, double degrees, EDegreeStyle style) {
    return z48ApiImpl::FormatLongitude(text, degrees, style);
}
bool CValueFormatterImpl::FormatDegrees(IString& text, double degrees, EDegreeStyle style) {
    return z48ApiImpl::FormatDegrees(text, degrees, style);
}

bool CValueFormatterImpl::FormatPhoneNumber(IString& text, const IString& number, bool national) {
    z48PWString dialled;
    z48ApiImpl::FormatPhoneNumber(dialled, number.GetData(), !national);
    return text.Assign(CStringImpl(dialled)) == z48Api::KNoError;
}

}  // namespace z48ApiImpl
