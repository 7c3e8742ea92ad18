/*
 * Answers two questions about a typed word: which full words a customary abbreviation may stand
 * for, and whether the word is at most one typing error away from another. The first is a binary
 * search in a table fixed at compile time, the second a direct comparison from the first
 * difference on. Neither keeps any state.
 */
#include "SearchSys/src/Location/Words/Spellings.h"

#include <algorithm>
#include <array>

namespace {

struct TShortForm {
    std::u16string_view typed;
    // Unused places stay empty, and the first empty one ends the list in GetLongForms. "s" fills
    // all five, so a sixth word needs a larger array.
    std::array<std::u16string_view, 5> words;
};

// As people type them in any country: signs have others.
constexpr TShortForm kShortForms[] = {
    {u"avd", {u"avenida"}},
    {u"avda", {u"avenida"}},
    {u"bd", {u"boulevard"}},
    {u"bld", {u"boulevard"}},
    {u"blvd", {u"boulevard"}},
    {u"bvd", {u"boulevard"}},
    {u"c", {u"calle", u"carrer"}},
    {u"cd", {u"caddesi"}},
    {u"cno", {u"camino"}},
    {u"cso", {u"corso"}},
    {u"ct", {u"court"}},
    {u"ctra", {u"carretera"}},
    {u"d", {u"dom", u"don", u"dona"}},
    {u"dr", {u"doutor", u"doctor"}},
    {u"dra", {u"doutora", u"doctora"}},
    {u"e", {u"east"}},
    {u"fbg", {u"faubourg"}},
    {u"ft", {u"fort"}},
    {u"fwy", {u"freeway"}},
    {u"gdns", {u"gardens"}},
    {u"hts", {u"heights"}},
    {u"hwy", {u"highway"}},
    {u"lg", {u"largo"}},
    {u"lgo", {u"largo"}},
    {u"ln", {u"lane", u"laan"}},
    {u"mt", {u"mount"}},
    {u"n", {u"north", u"nossa"}},
    {u"pc", {u"praca"}},
    {u"pca", {u"praca"}},
    {u"pe", {u"padre"}},
    {u"pg", {u"passeig"}},
    {u"pkwy", {u"parkway"}},
    {u"pln", {u"plein"}},
    {u"pso", {u"paseo"}},
    {u"pza", {u"plaza", u"piazza"}},
    {u"pzza", {u"piazza"}},
    {u"r", {u"rua", u"rue"}},
    {u"rd", {u"road"}},
    {u"rte", {u"route"}},
    {u"s", {u"sao", u"santo", u"santa", u"san", u"south"}},
    {u"sk", {u"sokak", u"sokagi"}},
    {u"sr", {u"senhor", u"senor"}},
    {u"sra", {u"senhora", u"senora"}},
    {u"st", {u"saint", u"sankt"}},
    {u"sta", {u"santa"}},
    {u"ste", {u"sainte"}},
    {u"sto", {u"santo"}},
    {u"tv", {u"travessa"}},
    {u"v", {u"via"}},
    {u"vle", {u"viale"}},
    {u"w", {u"west"}},
    {u"ш", {u"шоссе"}},
};
// The binary search in GetLongForms would miss rows that are out of order. The order is that of
// the character codes, so Cyrillic comes after Latin.
static_assert(std::ranges::is_sorted(kShortForms, {}, &TShortForm::typed));

}  // namespace

std::span<const std::u16string_view> Spellings::GetLongForms(std::u16string_view word) {
    const auto* const form = std::ranges::lower_bound(kShortForms, word, {}, &TShortForm::typed);
    // The search gives the first row that is not less than the word, which need not be equal to
    // it: "stt" lands on "tv" and so has no long forms.
    if (form == std::end(kShortForms) || form->typed != word) return {};
    return {form->words.begin(), std::ranges::find(form->words, std::u16string_view())};
}

bool Spellings::IsOneSlipAway(std::u16string_view typed, std::u16string_view word) {
    const auto same = static_cast<size_t>(std::ranges::mismatch(typed, word).in1 - typed.begin());
    typed.remove_prefix(same);
    word.remove_prefix(same);
    if (typed.size() != word.size()) {
        const auto [shorter, longer] = std::minmax(typed, word, [](auto a, auto b) { return a.size() < b.size(); });
        // The additional letter must be the first one after the common beginning: "brodway" and
        // "broadway" leave "dway" and "adway". Lengths that differ by two or more fail here too,
        // as the rests cannot be equal.
        return longer.substr(1) == shorter;
    }
    // Equal words pass as well. If one letter is left, both tails are empty and equal, so the next
    // line has at least two letters to read.
    if (typed.empty() || typed.substr(1) == word.substr(1)) return true;
    // "raod" and "road" leave "aod" and "oad": the first two letters match crosswise, and "d" is
    // the same in both.
    return typed[0] == word[1] && typed[1] == word[0] && typed.substr(2) == word.substr(2);
}
