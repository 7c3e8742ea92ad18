/*
 * Finds the voice files in the app's resources and picks those that suit a language. Rebuild reads
 * each file into a CVoiceImpl, in order of name, and ChooseVoices ranks such voices by the score
 * of their language and region. The chosen pointers lead into the caller's voices, so they end
 * when that list is rebuilt.
 */
#include "Engine/ApiImpl/InstalledVoices.h"

#include <sys/stat.h>

#include <algorithm>
#include <optional>

#include "Platform/Core/System.h"
#include "Platform/IO/DirList.h"
#include "Platform/IO/FileUtils.h"
#include "Sound/Sound_BundleFile.h"

namespace z48ApiImpl {

namespace {

std::optional<CVoiceImpl> ReadVoice(z48PWTextRef path) {
    z48Api::Sound::Bundle file;
    z48PWString name;
    // Each call returns nonzero on failure, and the chain stops there. Such a file is left out
    // without failing Rebuild.
    if (file.Open(path) || file.ReadInfo() || file.GetDisplayName(name)) return std::nullopt;
    return CVoiceImpl(file.GetInfo(), name, path);
}

bool IsFolder(z48PWTextRef path) {
    struct stat status;
    return stat(z48PFileUtils::ToSystemPath(path).c_str(), &status) == 0 && S_ISDIR(status.st_mode);
}

int32_t GetScore(const CVoiceImpl& voice, const TLanguageCode& wanted) {
    const TLanguageCode spoken = {.language = static_cast<int32_t>(voice.GetLanguage().GetLanguage().GetCode()),
                                  .region = static_cast<int32_t>(voice.GetLanguage().GetRegion().GetCode())};
    return TLanguageCode::MatchScore(wanted, spoken);
}

}  // namespace

bool CInstalledVoices::Rebuild() {
    m_voices.clear();
    z48PWString folder;
    if (z48PSystem::GetAppResBasePath(folder, z48PSystem::Primary) < 0) return false;
    folder += u"Data/AudioRes/";
    z48PDirList files(folder);
    // A folder that exists but has no voices is a success with an empty list; a missing folder is
    // a failure.
    if (!files.Scan(u"*.speech", true, true)) return IsFolder(folder);
    // Without a choice the first one speaks.
    files.Sort(z48PDirList::EOrder::Keep, z48PDirList::EOrder::Ascending, z48PDirList::EKey::Name, false);
    for (int32_t i = 0; i < files.Distance(); ++i) {
        if (const std::optional<CVoiceImpl> voice = ReadVoice(files.GetNameAt(i))) m_voices.push_back(*voice);
    }
    return true;
}

z48std::vector<const CVoiceImpl*> ChooseVoices(std::span<const CVoiceImpl> voices, const TLanguageCode& wanted) {
    // The same in all, the same language in another country, and what is just the same language.
    constexpr int32_t kGrades[] = {12, 9, 4};
    z48std::vector<const CVoiceImpl*> chosen;
    for (const int32_t grade : kGrades) {
        for (const CVoiceImpl& voice : voices) {
            if (GetScore(voice, wanted) >= grade) chosen.push_back(&voice);
        }
        // The first grade that finds a voice ends the search. Scores of 12, 9 and 9 give only the
        // first voice, while 9, 9 and 4 give the first two.
        if (!chosen.empty()) return chosen;
    }
    const auto best = std::max_element(voices.begin(), voices.end(), [&](const CVoiceImpl& a, const CVoiceImpl& b) {
        return GetScore(a, wanted) < GetScore(b, wanted);
    });
    // Below all grades a single voice is taken, the earliest of those with the highest score. A
    // score of zero gives none.
    if (best != voices.end() && GetScore(*best, wanted) > 0) chosen.push_back(&*best);
    return chosen;
}

}  // namespace z48ApiImpl
