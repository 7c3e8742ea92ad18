// How else may be written what somebody types? All words are folded.
#pragma once

#include <span>
#include <string_view>

namespace Spellings {

// What a short form stands for that is no beginning of it, such as "tv" for "Travessa".
std::span<const std::u16string_view> GetLongForms(std::u16string_view word);

// Whether two letters are swapped, or one is wrong, missing or too many.
bool IsOneSlipAway(std::u16string_view typed, std::u16string_view word);

}  // namespace Spellings
