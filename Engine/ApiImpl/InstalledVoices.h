// The voices for spoken guidance that lie on the phone, one to a file ("*.speech").
#pragma once

#include <span>

#include "Engine/ApiImpl/Values/LanguageImpl.h"
#include "Platform/Core/Z48Std.h"

namespace z48ApiImpl {

class CInstalledVoices {
public:
    // Looks at the folder anew. False when there is no such folder; files that hold no voice are passed over.
    bool Rebuild();
    std::span<const CVoiceImpl> Get() const { return m_voices; }

private:
    z48std::vector<CVoiceImpl> m_voices;
};

// Those that serve a language equally well, and better than the others. Empty when none serves it at all.
z48std::vector<const CVoiceImpl*> ChooseVoices(std::span<const CVoiceImpl> voices, const TLanguageCode& wanted);

}  // namespace z48ApiImpl
