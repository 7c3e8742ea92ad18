#include "Engine/ApiImpl/PhoneNumber.h"

#include <algorithm>

namespace {

constexpr bool IsDigit(char16_t unit) {
    return unit >= u'0' && unit <= u'9';
}

void AppendDigits(z48PWStringBase& number, std::u16string_view text) {
    for (char16_t unit : text) {
        if (IsDigit(unit)) number.AppendChar(unit);
    }
}

// Takes the text up to the first such unit, or all of it, off the front.
std::u16string_view TakeUntil(std::u16string_view& text, char16_t end) {
    const std::u16string_view part = text.substr(0, text.find(end));
    text.remove_prefix(part.size());
    return part;
}

// The digit, or the digits in brackets, that are only dialled within the country.
void DropTrunkPrefix(std::u16string_view& text) {
    const auto begin = std::find_if(text.begin(), text.end(), [](char16_t c) { return IsDigit(c) || c == u'('; });
    text.remove_prefix(static_cast<size_t>(begin - text.begin()));
    if (text.starts_with(u'(')) TakeUntil(text, u')');
    if (!text.empty()) text.remove_prefix(1);
}

}  // namespace

void z48ApiImpl::FormatPhoneNumber(z48PWStringBase& number, z48PWTextRef text, bool international) {
    std::u16string_view rest = text.View();
    TakeUntil(rest, u'+');
    if (rest.empty()) {
        number.Assign(text);
        return;
    }
    rest.remove_prefix(1);
    const std::u16string_view country = TakeUntil(rest, u'-');
    DropTrunkPrefix(rest);
    number.Clear();
    if (international) {
        number.AppendChar(u'+');
        AppendDigits(number, country);
    }
    AppendDigits(number, rest);
}
