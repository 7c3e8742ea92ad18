/*
 * Reads, writes, completes and ranks codes of a language, a region, a script and a variant, whose
 * letters are packed into integers. The group tables are turned into sorted lists at compile time
 * and answer which macro language, region group or script a code belongs to. Normalize uses them
 * and the label tables to fill in or translate a code. The scores compare the fields as they
 * stand, so codes should be completed in the same way before they are ranked; FromString does that
 * just for texts that name a script.
 */
#include "Platform/Text/LanguageCode.h"

#include <algorithm>
#include <array>
#include <cstdlib>
#include <cstring>
#include <iterator>
#include <span>

#include "Platform/Text/SString.h"

namespace {

constexpr int32_t Pack(std::string_view letters) {
    return TLanguageCode::Pack(letters);
}

constexpr int32_t kEnglish = Pack("eng");
constexpr int32_t kChinese = Pack("zho");
// Also the answer of GetMacroLanguage for a language that is in no group.
constexpr int32_t kNoLanguage = Pack("qtz");
constexpr int32_t kPrivate = Pack("qaa");
// Stands in for a region that was not given and matches every other.
constexpr int32_t kAnyRegion = Pack("ZZZ");
constexpr int32_t kChina = Pack("CHN");
constexpr int32_t kTaiwan = Pack("TWN");
constexpr int32_t kHongKong = Pack("HKG");
constexpr int32_t kLatin = Pack("Latn");
constexpr int32_t kSimplified = Pack("Hans");
constexpr int32_t kTraditional = Pack("Hant");
// Appears as the digit 2 in text, since the variant is written in steps of 256.
constexpr int32_t kTransliteration = 512;

// A code and those that belong to it, each of three letters.
struct TGroup {
    const char* code;
    // Exactly one blank between the members and none at the ends, because ListMembers moves on by
    // four letters at a time.
    const char* members;
};

// Each general code is among its own members, so GetMacroLanguage gives "zho" for "zho" as well as
// for "cmn".
constexpr TGroup kMacroLanguages[] = {
    {"ara",
     "aao abh abv acm acq acw acx acy adf aeb aec afb ajp apc apd ara arb arq ars ary arz auz avl ayh ayl ayn ayp bbz "
     "pga shu ssh"},
    {"zho", "cdo cjy cmn cpx czh czo gan hak hsn lzh mnp nan wuu yue zho"},
    {"msa",
     "bjn btj bve bvu coa dup hji ind jak jax kvb kvr kxd lce lcf liw max meo mfa mfb min mly mqg msa msi mui orn ors "
     "pel pse tmw urk vkk vkt xmm zlm zmi zsm"},
    {"est", "ekk est vro"},
    {"lav", "lav ltg lvs"},
    {"fas", "fas pes prs"},
    {"hbs", "bos hbs hrv srp"},
    {"sqi", "aae aat aln sqi"},
    {"nor", "nno nob nor"},
};

constexpr TGroup kRegionGroups[] = {
    {"AAA", "BRN AUS KHM MMR CHN TLS IND HKG JPN LAO MYS MAC MNG NZL PRK PNG SGP PHL KOR TWN VNM THA"},
    {"XAA", "USA ARG BOL CHL COL CRI CUB ECU SLV GTM HND MEX NIC PAN PRY PER PRI DOM URY VEN"},
};

// All others are written in Latin letters, but for Chinese, whose script depends on the region.
constexpr TGroup kScriptGroups[] = {
    {"Cyrl", "bel bul kaz mkd rus srp tuk ukr"},
    {"Arab",
     "fas pes prs urd aao abh abv acm acq acw acx acy adf aeb aec afb ajp apc apd ara arb arq ars ary arz auz avl ayh "
     "ayl ayn ayp bbz pga shu ssh"},
    {"Hebr", "heb"},
    {"Grek", "ell"},
    {"Armn", "hye"},
    {"Geor", "kat"},
    {"Deva", "hin mar"},
    {"Beng", "ben"},
    {"Guru", "pan"},
    {"Gujr", "guj"},
    {"Knda", "kan"},
    {"Mlym", "mal"},
    {"Taml", "tam"},
    {"Telu", "tel"},
    {"Sinh", "sin"},
    {"Thai", "tha"},
    {"Laoo", "lao"},
    {"Khmr", "khm"},
    {"Mymr", "mya"},
    {"Tibt", "bod"},
    {"Mong", "khk"},
    {"Tglg", "tgl"},
    {"Ethi", "tir"},
    {"Jpan", "jpn"},
    {"Hang", "kor"},
};

struct TMember {
    int32_t member;
    int32_t group;
};

// The groups as one list that can be searched.
template <const auto& Groups>
consteval auto ListMembers() {
    constexpr size_t kCount = [] {
        size_t letters = 0;
        for (const TGroup& group : Groups) letters += std::string_view(group.members).size() + 1;
        // A blank is added for the last member of a group: "fas pes prs" has 11 letters, and 12 /
        // 4 gives 3 members.
        return letters / 4;
    }();
    std::array<TMember, kCount> list{};
    size_t count = 0;
    for (const TGroup& group : Groups) {
        for (std::string_view rest = group.members;; rest.remove_prefix(4)) {
            list[count++] = {Pack(rest.substr(0, 3)), Pack(group.code)};
            if (rest.size() == 3) break;
        }
    }
    // Sorted by the packed number, which need not be the alphabetical order, as GroupOf searches
    // by that number.
    std::sort(list.begin(), list.end(), [](const TMember& a, const TMember& b) { return a.member < b.member; });
    return list;
}

constexpr auto kMacroLanguageOf = ListMembers<kMacroLanguages>();
constexpr auto kRegionGroupOf = ListMembers<kRegionGroups>();
constexpr auto kScriptOf = ListMembers<kScriptGroups>();

template <size_t N>
int32_t GroupOf(const std::array<TMember, N>& list, int32_t member, int32_t none) {
    const auto found = std::lower_bound(list.begin(), list.end(), member,
                                        [](const TMember& entry, int32_t wanted) { return entry.member < wanted; });
    // lower_bound stops at the first entry that is not smaller, which may be a different member,
    // hence the second test.
    return found != list.end() && found->member == member ? found->group : none;
}

// The labels of older map data. A region of 0 leaves the given one.
struct TLabel {
    constexpr TLabel(const char* from, const char* language, const char* region, const char* script, int32_t variant)
        : label(Pack(from)), code{Pack(language), Pack(region), Pack(script), variant} {}

    // Compared with the language alone; region and script of the code play no part in the choice.
    int32_t label;
    TLanguageCode code;
};

constexpr TLabel kOldLabels[] = {
    {"enu", "eng", "USA", "Latn", 0},   {"eng", "eng", "GBR", "Latn", 0},   {"cze", "ces", "", "Latn", 0},
    {"czx", "ces", "", "Latn", 512},    {"cmd", "cmn", "CHN", "Hans", 0},   {"nan", "yue", "HKG", "Hant", 0},
    {"pyn", "zho", "ZZZ", "Latn", 512}, {"kat", "jpn", "", "Kana", 0},      {"slo", "slk", "", "Latn", 0},
    {"slx", "slk", "", "Latn", 512},    {"wel", "cym", "", "Latn", 0},      {"scr", "hrv", "", "Latn", 0},
    {"srx", "hrv", "", "Latn", 512},    {"baq", "eus", "", "Latn", 0},      {"alb", "sqi", "", "Latn", 0},
    {"may", "zsm", "", "Latn", 0},      {"mol", "ron", "MDA", "Latn", 0},   {"mox", "ron", "MDA", "Latn", 512},
    {"rmx", "ron", "", "Latn", 512},    {"grt", "ell", "", "Latn", 256},    {"grx", "ell", "", "Latn", 512},
    {"bet", "bel", "", "Latn", 256},    {"bex", "bel", "", "Latn", 512},    {"but", "bul", "", "Latn", 256},
    {"bux", "bul", "", "Latn", 512},    {"mac", "mkd", "", "Cyrl", 0},      {"mat", "mkd", "", "Latn", 256},
    {"max", "mkd", "", "Latn", 512},    {"rst", "rus", "", "Latn", 256},    {"rux", "rus", "", "Latn", 512},
    {"scc", "srp", "", "Cyrl", 0},      {"sct", "srp", "", "Latn", 256},    {"scx", "srp", "", "Latn", 512},
    {"mne", "srp", "MNE", "Cyrl", 0},   {"mnx", "srp", "MNE", "Latn", 512}, {"tkt", "tur", "", "Latn", 256},
    {"tux", "tur", "", "Latn", 512},    {"ukt", "ukr", "", "Latn", 256},    {"ukx", "ukr", "", "Latn", 512},
    {"hux", "hun", "", "Latn", 512},    {"pox", "pol", "", "Latn", 512},    {"six", "slv", "", "Latn", 512},
    {"kox", "kor", "", "Latn", 512},    {"box", "bos", "", "Latn", 512},    {"esx", "est", "", "Latn", 512},
    {"lax", "lav", "", "Latn", 512},    {"lix", "lit", "", "Latn", 512},    {"thx", "tha", "", "Latn", 512},
    {"cyt", "qtz", "", "Latn", 512},
};

// Labels of newer data that need a region, a script or a better name.
constexpr TLabel kNewLabels[] = {
    {"eng", "eng", "GBR", "Latn", 0}, {"cze", "ces", "", "Latn", 0},    {"yue", "cmn", "TWN", "Hant", 0},
    {"nan", "yue", "HKG", "Hant", 0}, {"cmd", "cmn", "CHN", "Hans", 0}, {"ind", "ind", "", "Latn", 0},
    {"msa", "zsm", "", "Latn", 0},
};

// The pattern has 'a' for a small letter, 'A' for a capital one and '2' for a digit up to 2.
bool Matches(std::string_view text, std::string_view pattern) {
    const auto fits = [](char letter, char wanted) {
        if (wanted == '-') return letter == '-';
        // The pattern letter is the start of its range: 'a' + 25 is 'z' and 'A' + 25 is 'Z'.
        return wanted == '2' ? letter >= '0' && letter <= '2' : letter >= wanted && letter <= wanted + 25;
    };
    // Compares the lengths too, so a text with anything left over does not match.
    return std::equal(text.begin(), text.end(), pattern.begin(), pattern.end(), fits);
}

z48PAText<5> Unpack(int32_t code) {
    // One more than a code can hold, so that a script of four letters still ends in a zero.
    char letters[5] = {};
    std::memcpy(letters, &code, sizeof code);
    return z48PAText<5>(letters);
}

int32_t ScriptOf(const TLanguageCode& code) {
    // A language that is in no script group counts as Latin. Asking for the macro language sends
    // "cmn" and "yue" the same way as "zho".
    if (TLanguageCode::GetMacroLanguage(code.language) != kChinese) return GroupOf(kScriptOf, code.language, kLatin);
    return code.region == kTaiwan || code.region == kHongKong ? kTraditional : kSimplified;
}

// Resolves the general label by region and script, as far as they are known.
void CompleteChinese(TLanguageCode& code) {
    // The steps build on each other: the region is settled before ScriptOf derives the script from
    // it. "zho" without region or script ends as "cmn", "CHN", "Hans"; with "Hant" it ends as
    // "cmn", "TWN"; with "HKG" as "yue", "HKG", "Hant".
    code.language = Pack(code.region == kHongKong ? "yue" : "cmn");
    if (code.script == kTraditional && code.region != kHongKong) code.region = kTaiwan;
    if (code.region == kAnyRegion) code.region = kChina;
    if (code.script == kLatin) code.variant = kTransliteration;
    // A variant without a script implies Latin letters, just as Latin letters imply the variant
    // above.
    if (code.script == 0) code.script = code.variant ? kLatin : ScriptOf(code);
}

bool Translate(TLanguageCode& code, std::span<const TLabel> labels) {
    // Looks up once and does not follow the result: among the new labels "nan" becomes "yue" and
    // stays so, although "yue" is itself a label for "cmn".
    const auto label = std::find_if(labels.begin(), labels.end(),
                                    [&](const TLabel& candidate) { return candidate.label == code.language; });
    if (label == labels.end()) return false;
    // Saved because the next line overwrites the whole code, script and variant included.
    const int32_t region = code.region;
    code = label->code;
    if (code.region == 0) code.region = region;
    return true;
}

bool TranslateNewLabel(TLanguageCode& code) {
    const int32_t variant = code.variant;
    if (!Translate(code, kNewLabels)) return false;
    // The labels carry a variant of their own, so the given one is put back.
    code.variant = variant;
    // Normalize has already replaced a missing region by the general one, which is why the test is
    // for that and not for 0.
    if (code.region == kAnyRegion && code.language == Pack("ind")) code.region = Pack("IDN");
    if (code.region == kAnyRegion && code.language == Pack("zsm")) code.region = Pack("MYS");
    return true;
}

}  // namespace

// Accepts "eng", "eng-USA", "eng-Latn-0" and "eng-USA-Latn-0"; anything else gives a default code.
TLanguageCode TLanguageCode::FromString(z48PATextRef text) {
    const std::string_view view = text.View();
    const bool hasScript = Matches(view, "aaa-Aaaa-2") || Matches(view, "aaa-AAA-Aaaa-2");
    const bool hasRegion = Matches(view, "aaa-AAA") || Matches(view, "aaa-AAA-Aaaa-2");
    if (!hasScript && !hasRegion && !Matches(view, "aaa")) return {};

    TLanguageCode code;
    code.language = Pack(view.substr(0, 3));
    if (hasRegion) code.region = Pack(view.substr(4, 3));
    if (hasScript) {
        // Counted from the end, since the region in front may be absent: in "eng-USA-Latn-2" the
        // script starts at 14 - 6 = 8, and the digit gives the variant 512.
        code.script = Pack(view.substr(view.size() - 6, 4));
        code.variant = (view.back() - '0') * 256;
        code.FillDefaults();
    }
    return code;
}

void TLanguageCode::ToString(z48PAStringBase& text) const {
    text = Unpack(language);
    if (region) text.Append("-").Append(Unpack(region));
    // Without a script the variant is left out as well, as FromString knows no form that has only
    // the variant.
    if (!script) return;
    // A script that is marked as fixed is negative, see Normalize, and has to be unpacked as a
    // positive number.
    text.Append("-").Append(Unpack(std::abs(script))).Append("-");
    // The clamp keeps to the digits that FromString reads back.
    text.AppendChar(static_cast<char>('0' + std::clamp(variant / 256, 0, 2)));
}

char TLanguageCode::GetDecimalSeparator() const {
    static constexpr int32_t kWithComma[] = {Pack("spa"), Pack("fra"), Pack("ita"), Pack("nld"), Pack("swe"),
                                             Pack("ell"), Pack("pol"), Pack("por"), Pack("tur"), Pack("deu")};
    return std::find(std::begin(kWithComma), std::end(kWithComma), language) != std::end(kWithComma) ? ',' : '.';
}

// Mode 1 translates the old labels and higher modes the new ones; mode 3 also drops script and
// variant at the end. Mode 0 translates nothing but takes English without a region for American.
void TLanguageCode::Normalize(int32_t mode) {
    if (language == kNoLanguage || language == kPrivate) return;
    // A negative script is one the caller insists on. It is made positive for the steps below and
    // set again after them, because translation and derivation both overwrite it.
    const int32_t fixedScript = script < 0 ? -script : 0;
    if (fixedScript) script = fixedScript;
    if (variant < 0) variant = 0;
    // Needs to happen before the translation, which keeps this region when the label has none:
    // "rux" in mode 1 becomes "rus" with "ZZZ", "Latn" and 512.
    if (region == 0) region = mode == 0 && language == kEnglish ? Pack("USA") : kAnyRegion;
    if (region == Pack("AAB")) region = kTaiwan;
    if (region == Pack("AAC")) region = kHongKong;
    if (region == Pack("AAD")) region = kChina;

    const bool isTranslated = mode == 1 ? Translate(*this, kOldLabels) : mode > 1 && TranslateNewLabel(*this);
    // A translated code has its script from the label, so neither branch may touch it; "pyn" stays
    // "zho" in Latin letters.
    if (!isTranslated && language == kChinese) {
        CompleteChinese(*this);
    } else if (!isTranslated) {
        script = ScriptOf(*this);
    }
    if (fixedScript) script = fixedScript;
    if (mode == 3) script = variant = 0;
}

void TLanguageCode::FillDefaults() {
    Normalize(0);
}

bool TLanguageCode::IsRightToLeft() const {
    // Takes the script as stored: one that is unset or still negative answers false, so normalize
    // first.
    return script == Pack("Arab") || script == Pack("Hebr") || script == Pack("Syrc") || script == Pack("Thaa") ||
           script == Pack("Nkoo");
}

int32_t TLanguageCode::GetMacroLanguage(int32_t language) {
    return GroupOf(kMacroLanguageOf, language, kNoLanguage);
}

bool TLanguageCode::IsSameMacroLanguage(int32_t a, int32_t b) {
    // Two unset languages are not the same; 0 is in no group either.
    if (a && a == b) return true;
    const int32_t macroLanguage = GetMacroLanguage(a);
    // Without the first test any two languages outside the groups would count as related.
    return macroLanguage != kNoLanguage && macroLanguage == GetMacroLanguage(b);
}

bool TLanguageCode::RegionsMatch(int32_t a, int32_t b) {
    if (a == kAnyRegion || b == kAnyRegion || (a && a == b)) return true;
    // Matches a region with the name of its group, not two members with each other: "MEX" fits
    // "XAA" but not "USA". The -1 keeps a region without a group from matching an unset one.
    return GroupOf(kRegionGroupOf, a, -1) == b || GroupOf(kRegionGroupOf, b, -1) == a;
}

bool TLanguageCode::ScriptsMatch(int32_t a, int32_t b) {
    static constexpr struct {
        int32_t script;
        std::string_view others;
    } kMatches[] = {
        {Pack("Jpan"), "Hrkt Kana Hira Hani Hans Hant"},
        {Pack("Hrkt"), "Kana Hira"},
        {Pack("Kore"), "Hang Hani Hans Hant"},
        {Pack("Hang"), "Hani Hans Hant"},
        {Pack("Hani"), "Hans Hant"},
        {Pack("Hans"), "Hant"},
    };
    if (!a || !b) return false;
    if (a == b) return true;
    // Each pair is listed in one direction only, so either side may be the one that heads the
    // entry.
    return std::any_of(std::begin(kMatches), std::end(kMatches), [&](const auto& match) {
        if (match.script != a && match.script != b) return false;
        return match.others.find(Unpack(match.script == a ? b : a)) != std::string_view::npos;
    });
}

// Rates from 0 to 5 how well a candidate can stand in for the wanted code, whatever its language.
// The first rule that fits decides, so their order matters. With "rus" in "Cyrl" wanted and
// English as reference, "eng" from "USA" gets 5, "bul" in "Cyrl" 3 and "fra" in "Latn" 1.
int32_t TLanguageCode::PreferenceScore(const TLanguageCode& wanted, const TLanguageCode& candidate,
                                       const TLanguageCode& reference) {
    if (wanted.language == kPrivate) return 0;
    const bool isEnglish = candidate.language == kEnglish;
    const bool isOwnLanguage = candidate.language == reference.language;
    const bool isSameScript = candidate.script == wanted.script;
    if (isEnglish && candidate.region == Pack("USA") && (wanted.script == kLatin || !isSameScript)) return 5;
    if (isEnglish && wanted.script == kLatin) return 4;
    if (isSameScript) return isOwnLanguage ? 4 : 3;
    if (isEnglish) return 4;
    if (ScriptsMatch(wanted.script, candidate.script)) return 2;
    const bool isTransliteration = candidate.variant == kTransliteration && wanted.script == kLatin;
    if (isTransliteration && wanted.language != candidate.language) return 2;
    if (candidate.script != kLatin) return 0;
    return isOwnLanguage ? 2 : 1;
}

// Rates how closely two codes are related: 0 for unrelated languages, otherwise 6 to 12.
// "eng-USA-Latn-0" and "eng-GBR-Latn-0" get 7 for the language, 2 for the script and 1 for the
// variant, 10 in all.
int32_t TLanguageCode::SimilarityScore(const TLanguageCode& a, const TLanguageCode& b) {
    if (a.language == kPrivate && b.language == kPrivate) return 12;
    const bool isSameLanguage = a.language == b.language;
    if (!isSameLanguage && !IsSameMacroLanguage(a.language, b.language)) return 0;

    int32_t score = isSameLanguage ? 7 : 6;
    if (a.region == b.region) {
        // Replaces the score instead of adding to it, so two languages of one group reach 9 as
        // well if they share a region; when both regions are unset they get 8.
        score = isSameLanguage || a.region ? 9 : 8;
    } else if (RegionsMatch(a.region, b.region)) {
        ++score;
    }
    if (a.script == b.script) {
        score += 2;
    } else if (ScriptsMatch(a.script, b.script)) {
        ++score;
    }
    return score + (a.variant == b.variant ? 1 : 0);
}

int32_t TLanguageCode::BestScore(const TLanguageCode& wanted, const TLanguageCode& candidate,
                                 const TLanguageCode& reference) {
    return std::max(PreferenceScore(wanted, candidate, reference), SimilarityScore(wanted, candidate));
}

int32_t TLanguageCode::MatchScore(const TLanguageCode& wanted, const TLanguageCode& candidate) {
    // Built on the first call and kept; the language guarantees that this happens once, even when
    // several threads arrive together.
    static const TLanguageCode kReference = [] {
        TLanguageCode code;
        code.FillDefaults();
        return code;
    }();
    return BestScore(wanted, candidate, kReference);
}
