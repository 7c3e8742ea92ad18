// A voice ("*.speech"): its numbered sounds, and a block that tells its names and its language.
//
// Outside bytes: an index that leads out of the file, or a block that is cut off, is refused.
#pragma once

#include <array>

#include "Engine/Api/Sound.h"
#include "Platform/IO/FileStream.h"
#include "Platform/Text/LanguageCode.h"
#include "Sound/Sound_PlayerInfo.h"

class CBundleSoundItem;

namespace z48Api::Sound {

class Bundle final : public z48PHeapObject {
public:
    static constexpr size_t kSoundCount = 111;

    EApiResult Open(z48PWTextRef path);
    bool IsOpen() const { return m_file.IsOpen(); }

    EApiResult ReadIndex();
    // Whether the file can be a voice: it has a name, and the index names sounds within the file.
    bool IsVoice();
    // Those of a prompt that the voice has, in its order. They are read through this object, which has to outlive them.
    EApiResult GetSourceList(SourceList& sources, const CBundleSoundItem& sound);

    EApiResult ReadInfo();
    const TLanguageCode& GetInfo() const { return m_language; }
    // The first name, and the second behind it where there is one.
    EApiResult GetDisplayName(z48PWStringBase& name) const;
    bool HasInfo() const { return !m_names[0].IsEmpty(); }
    const std::array<z48PWString, 4>& GetNames() const { return m_names; }

private:
    EApiResult ReadStart();

    z48PBinFile m_file;
    int64_t m_payload = 0;  // from which all positions are counted

    // Where each sound begins, in the file. The last one only ends the sound before it. Empty until it is read.
    z48std::vector<int64_t> m_index;

    TLanguageCode m_language;
    std::array<z48PWString, 4> m_names;
};

}  // namespace z48Api::Sound
