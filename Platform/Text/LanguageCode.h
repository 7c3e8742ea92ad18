// A language as the engine's resources are labelled: language, region, script and variant.
#pragma once

#include <cstdint>
#include <string_view>

#include "Platform/Text/TextRef.h"

class z48PAStringBase;

struct TLanguageCode {
    // ASCII letters, the first in the low byte.
    int32_t language = 0;  // "eng"
    int32_t region = 0;    // "GBR"
    int32_t script = 0;    // "Latn"; negative when the caller has fixed it
    int32_t variant = 0;   // 0, 256 or 512; 512 is a Latin transliteration

    bool operator==(const TLanguageCode&) const = default;

    static constexpr int32_t Pack(std::string_view letters) {
        uint32_t word = 0;
        for (size_t i = 0; i < letters.size() && i < 4; ++i) {
            word |= static_cast<uint32_t>(static_cast<uint8_t>(letters[i])) << 8 * i;
        }
        return static_cast<int32_t>(word);
    }

    // "eng", "eng-GBR" or "srp-ZZZ-Cyrl-0"; the empty code when the text is malformed.
    static TLanguageCode FromString(z48PATextRef text);
    void ToString(z48PAStringBase& text) const;

    // Modes 0 to 3. Mode 1 also translates the older labels found in map data.
    void Normalize(int32_t mode);
    void FillDefaults();
    bool IsRightToLeft() const;
    char GetDecimalSeparator() const;

    static int32_t GetMacroLanguage(int32_t language);
    static bool IsSameMacroLanguage(int32_t a, int32_t b);
    static bool RegionsMatch(int32_t a, int32_t b);
    static bool ScriptsMatch(int32_t a, int32_t b);

    // How well a resource serves a wanted language; the highest score is the best choice.
    static int32_t PreferenceScore(const TLanguageCode& wanted, const TLanguageCode& candidate,
                                   const TLanguageCode& reference);
    static int32_t SimilarityScore(const TLanguageCode& a, const TLanguageCode& b);
    static int32_t BestScore(const TLanguageCode& wanted, const TLanguageCode& candidate,
                             const TLanguageCode& reference);
    static int32_t MatchScore(const TLanguageCode& wanted, const TLanguageCode& candidate);
};
static_assert(sizeof(TLanguageCode) == 16, "stored as it stands");
