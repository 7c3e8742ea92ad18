/*
 * Takes the text of a search result or a place apart into address, contact and description. Marks
 * tell the parts: {} in front is skipped, <> holds a house number or floor, [] the areas, () the
 * postcode, and "Tel:" and "Web:" begin the contacts. ParsePlaceText empties address and
 * description, then picks by kind one of three short layouts or CPlaceLines, which reads line by
 * line and remembers how far it got. All pieces are views into one trimmed copy, and the address
 * is trimmed at the end. ReverseAreaLists works alone and only reorders areas within a text.
 */
#include "Engine/ApiImpl/Search/PlaceText.h"

#include <algorithm>
#include <optional>

#include "Engine/ApiImpl/Values/AddressInfoImpl.h"
#include "Engine/ApiImpl/Values/ContactInfoImpl.h"
#include "Engine/MapRes/WorldMap/Data/Z48WwmReader.h"
#include "Engine/StringRes/UIString.h"
#include "Platform/Text/Script.h"

using z48Api::IAddressInfo;
using z48ApiImpl::CAddressInfoImpl;

namespace {

using TView = std::u16string_view;
constexpr size_t kNotThere = TView::npos;

// What stands between two marks, and where they are.
struct TGroup {
    size_t open;
    size_t close;
    TView content;
};

// Empty when the end lies before the beginning.
TView Between(TView text, size_t begin, size_t end) {
    // An end of npos means the rest of the text.
    return begin < std::min(end, text.size()) ? text.substr(begin, end - begin) : TView();
}

// What stands at open is not checked, so a line break can serve as a mark too. An open of npos
// gives nothing, which lets callers hand on the result of find untested.
std::optional<TGroup> GroupAt(TView text, size_t open, char16_t closing) {
    const size_t close = open == kNotThere ? kNotThere : text.find(closing, open + 1);
    if (close == kNotThere) return std::nullopt;
    return TGroup{open, close, Between(text, open + 1, close)};
}

size_t SkipLeadingGroup(TView text) {
    const std::optional<TGroup> group = text.starts_with(u'{') ? GroupAt(text, 0, u'}') : std::nullopt;
    return group ? group->close + 1 : 0;
}

size_t EndOfLine(TView text, size_t from) {
    return std::min(text.find(u'\r', from), text.size());
}

// Gives at least one item, even for an empty list, so back() can be used. Items may be empty: in
// "a;;b" begin goes 0, 2, 3 and the items are "a", "" and "b".
z48std::vector<TView> SplitItems(TView list, TView separator) {
    z48std::vector<TView> items;
    for (size_t begin = 0; begin <= list.size(); begin += items.back().size() + separator.size()) {
        items.push_back(Between(list, begin, list.find(separator, begin)));
    }
    return items;
}

bool IsCJKList(TView list) {
    return std::ranges::any_of(list, IsCJKChar);
}

// Three letters, by the name that the table of the world map has. What is no such name stays as it is.
z48PWString GetCountryCode(TView country) {
    z48PWString name{z48PWTextRef(country)};
    // Splitting at ";" leaves a blank after it on the item, and the comparison would fail.
    name.Trim();
    for (uint8_t row = 0; row < CZ48WWmInfo::eID_LastCountry; ++row) {
        if (name == z48PWString(z48PATextRef(CZ48WwmReader::GetCountryName(row)))) {
            return z48PWString(z48PATextRef(CZ48WwmReader::GetCountryIso3(row)));
        }
    }
    return name;
}

// The largest area is the country, and with more than five its English name comes beyond it. Up to four below are
// placed by their number. Two are a town and its district, but in the list of a town they are itself and its county.
void SplitAreaList(TView list, bool isOfArea, CAddressInfoImpl& address) {
    if (list.empty()) return;
    z48std::vector<TView> items = SplitItems(list, u";");
    // Such lists begin with the largest area. Turned round, they end with the country like the
    // others.
    if (IsCJKList(list)) std::ranges::reverse(items);
    // Of six items the last gives the code, the fifth the country, and four remain to be placed.
    // Of seven, five would remain, so only code and country are set.
    if (items.size() > 5) {
        address.SetField(GetCountryCode(items.back()), IAddressInfo::CountryCode);
        items.pop_back();
    }
    address.SetField(items.back(), IAddressInfo::Country);
    items.pop_back();
    if (items.size() > 4) return;

    const bool hasSettlement = items.size() == 4 || (items.size() == 2 && !isOfArea);
    int32_t field = hasSettlement ? IAddressInfo::Settlement : IAddressInfo::City;
    // Counts on from Settlement or City, so the fields behind them must keep their order in
    // IAddressInfo.
    for (const TView item : items) address.SetField(item, field++);
}

// "<12>Main Street[Berlin;Germany](10115)" gives house number 12, the street from index 4 up to
// the bracket at 15, city Berlin, country Germany and postcode 10115. Without a bracket the street
// ends with its line, and the postcode is looked for behind that.
void ParseAddressText(TView text, CAddressInfoImpl& address) {
    size_t begin = SkipLeadingGroup(text);
    if (text.substr(begin).starts_with(u'<')) {
        if (const auto house = GroupAt(text, begin, u'>'); house && house->close >= 2) {
            address.SetField(house->content, IAddressInfo::HouseNumber);
            begin = house->close + 1;
        }
    }
    const size_t open = text.find(u'[', begin);
    const size_t end = open == kNotThere ? EndOfLine(text, begin) : open;
    address.SetField(Between(text, begin, end), IAddressInfo::Street);
    if (const auto areas = GroupAt(text, open, u']')) SplitAreaList(areas->content, false, address);
    if (const auto postcode = GroupAt(text, text.find(u'(', end), u')')) {
        address.SetField(postcode->content, IAddressInfo::PostalCode);
    }
}

void ParseArea(TView text, CAddressInfoImpl& address) {
    const size_t begin = SkipLeadingGroup(text);
    // From index 1 at least: a bracket that opens the text belongs to the name.
    const size_t open = text.find(u'[', std::max<size_t>(begin, 1));
    if (const auto areas = GroupAt(text, open, u']')) SplitAreaList(areas->content, true, address);
    // The list may hold no more than the country. "Potsdam[Germany]" takes its city from the name
    // in front.
    if (address.GetField(IAddressInfo::City).GetLength() == 0) {
        address.SetField(Between(text, begin, open), IAddressInfo::City);
    }
}

void ParsePostcode(TView text, CAddressInfoImpl& address) {
    // Without an area list this is npos, and the whole text becomes the postcode.
    const size_t open = text.find(u'[', SkipLeadingGroup(text));
    address.SetField(text.substr(0, open), IAddressInfo::PostalCode);
    if (const auto areas = GroupAt(text, open, u']')) SplitAreaList(areas->content, false, address);
}

// Entry 0 is taken for the telephone, the place where ReadContact puts it.
void RemoveTelephone(z48ApiImpl::CContactInfoImpl& contact) {
    if (contact.GetCount() > 0) contact.Remove(0);
}

// The lines of a place. Each step notes how far it has read; what is left behind them all is the description.
class CPlaceLines {
public:
    CPlaceLines(TView text, const TPlaceDetails& details) : m_text(text), m_details(details) {}

    // The order matters. The first lines set the bounds of the street, postcode and house number
    // then cut themselves off its ends, and only after that is the street stored. The description
    // comes last, as it begins where the others stopped reading.
    void Parse() {
        ReadFirstLines();
        ReadPostcode();
        ReadHouseNumber();
        m_details.address.SetField(Between(m_text, m_streetBegin, m_streetEnd), IAddressInfo::Street);
        ReadContact();
        ReadDescription();
    }

private:
    void ReadFirstLines() {
        const size_t open = m_text.find(u'[', SkipLeadingGroup(m_text));
        // A bracket behind the telephone is not the area list. Without "Tel:" find gives npos, and
        // any closed group passes.
        if (const auto areas = GroupAt(m_text, open, u']'); areas && areas->close < m_text.find(u"Tel:")) {
            SplitAreaList(areas->content, false, m_details.address);
        }
        const size_t afterAreas = m_text.find(u'\r', open);
        m_read = afterAreas == kNotThere ? EndOfLine(m_text, 0) : afterAreas;
        // The street lies between two line breaks. In "Cafe\rMain Street 5\r(10115)" they are at 4
        // and 18, so it runs from 5 up to 18. Without a second break there is no street, and the
        // line is left to the later steps.
        if (const auto street = GroupAt(m_text, m_read, u'\r')) {
            m_streetBegin = street->open + 1;
            m_read = m_streetEnd = street->close;
        }
    }

    void ReadPostcode() {
        const size_t lineBreak = m_text.find(u"\r(");
        // Steps over the line break to the parenthesis, but only if one was found: npos plus one
        // would wrap to 0.
        size_t open = m_text.starts_with(u'(') ? 0 : lineBreak + (lineBreak != kNotThere);
        // The maps have it behind the street.
        const TView street = Between(m_text, m_streetBegin, m_streetEnd);
        if (open == kNotThere && street.ends_with(u')') && street.rfind(u'(') != kNotThere) {
            open = m_streetBegin + street.rfind(u'(');
        }
        const std::optional<TGroup> postcode = GroupAt(m_text, open, u')');
        if (!postcode) return;
        if (IsInStreetLine(postcode->close)) {
            // The street now stops before the postcode. If the postcode fills the whole line, the
            // street becomes empty.
            m_streetEnd = std::max(open, m_streetBegin);
        } else if (!m_text.substr(postcode->close + 1).starts_with(u'\r')) {
            // Outside the street line a postcode must have a line break right behind it; other
            // text in parentheses is left alone.
            return;
        }
        Take(*postcode, IAddressInfo::PostalCode);
        m_postcode = open;
    }

    void ReadHouseNumber() {
        size_t rest = 1;
        const std::optional<TGroup> house = GroupAt(m_text, m_text.find(u'<', m_streetBegin), u'>');
        if (house && IsInStreetLine(house->close)) {
            Take(*house, IAddressInfo::HouseNumber);
            rest = house->close + 1;
            if (house->open == m_streetBegin) {
                // Number in front: "<5> Main Street" loses the number and one blank or comma. The
                // street ends at a character of the text, so index rest can be read.
                m_streetBegin = rest + IsGap(rest);
            } else {
                // Number behind: "Main Street <5>" ends before the blank. The index is valid, as
                // the number begins after the street does.
                m_streetEnd = house->open - IsGap(house->open - 1);
            }
        }
        const std::optional<TGroup> floor = GroupAt(m_text, m_text.find(u'<', rest), u'>');
        // A second <> is a floor only when it closes before the postcode; without a postcode none
        // is read.
        if (floor && m_postcode && floor->close < *m_postcode) Take(*floor, IAddressInfo::BuildingFloor);
    }

    void ReadContact() {
        using z48Api::IContactInfo;
        constexpr char16_t kPhoneLabel[] = u"Phone nr. ";
        z48ApiImpl::CContactInfoImpl& contact = m_details.contact;
        const TView numbers = ReadLabelled(u"Tel:");
        // Only the first of several numbers: "Tel:123,456" gives 123.
        const TView number = numbers.substr(0, numbers.find(u','));
        // The contact is not emptied before parsing, so an old number has to be removed or
        // replaced here.
        if (number.empty()) {
            RemoveTelephone(contact);
        } else if (contact.GetCount() == 0) {
            contact.Add(IContactInfo::Telephone, number, kPhoneLabel);
        } else {
            contact.Set(0, IContactInfo::Telephone, number, kPhoneLabel);
        }
        if (const TView web = ReadLabelled(u"Web:"); !web.empty()) contact.Add(IContactInfo::Web, web, u"Web:");
    }

    // A name may begin like a label.
    TView ReadLabelled(TView label) {
        const size_t begin = m_text.find(label);
        if (begin == 0 || begin == kNotThere) return {};
        const size_t end = EndOfLine(m_text, begin);
        // The labels may come in either order, and the mark must not go back, or a line already
        // read would end up in the description.
        m_read = std::max(m_read, end);
        return Between(m_text, begin + label.size(), end);
    }

    void ReadDescription() {
        // The mark may stand in the middle of a line, so the rest of that line is skipped. Behind
        // the last line begin lies past the end, and both parts are empty.
        const size_t begin = EndOfLine(m_text, m_read) + 1;
        const size_t end = EndOfLine(m_text, begin);
        const TView first = Between(m_text, begin, end), rest = Between(m_text, end + 1, kNotThere);
        // Only the first break becomes a blank: "Cosy\rOpen daily\rNo dogs" gives "Cosy Open
        // daily\rNo dogs".
        m_details.description.Append(first).Append(first.empty() || rest.empty() ? u"" : u" ").Append(rest);
    }

    void Take(const TGroup& group, int32_t field) {
        m_details.address.SetField(group.content, field);
        m_read = std::max(m_read, group.close);
    }
    bool IsInStreetLine(size_t index) const { return index >= m_streetBegin && index < m_streetEnd; }
    // Between a street and its number.
    bool IsGap(size_t index) const { return m_text[index] == u' ' || m_text[index] == u','; }

    const TView m_text;
    const TPlaceDetails& m_details;
    size_t m_read = 0;
    size_t m_streetBegin = 0;
    size_t m_streetEnd = 0;
    std::optional<size_t> m_postcode;
};

// Kinds other than Area and Address get the postcode's text, so the caller keeps places and None
// away.
z48PWString DescribeKind(EResultKind kind, const IUIString& strings) {
    constexpr int32_t kAddressText = 129, kPostcodeText = 143, kCityText = 176, kTownText = 181;
    if (kind == EResultKind::Area) return strings.GetText(kCityText) + u"/" + strings.GetText(kTownText);
    return strings.GetText(kind == EResultKind::Address ? kAddressText : kPostcodeText);
}

}  // namespace

// Turns "京都[日本; 京都府]" into "京都[京都府; 日本]". Lists without such characters are split and joined with
// the same separator and come out as they were.
z48PWString ReverseAreaLists(z48PWTextRef text) {
    constexpr TView kSeparator = u"; ";
    TView rest = text.View();
    z48PWString result;
    while (const std::optional<TGroup> list = GroupAt(rest, rest.find(u'['), u']')) {
        result.Append(rest.substr(0, list->open + 1));
        z48std::vector<TView> items = SplitItems(list->content, kSeparator);
        if (IsCJKList(list->content)) std::ranges::reverse(items);
        for (size_t i = 0; i < items.size(); ++i) result.Append(i == 0 ? TView() : kSeparator).Append(items[i]);
        // The closing bracket stays in rest and is copied along with what follows it.
        rest.remove_prefix(list->close);
    }
    result.Append(rest);
    return result;
}

void ParsePlaceText(z48PWTextRef text, EResultKind kind, const IUIString* strings, const TPlaceDetails& details,
                    bool readsAreaLikePlace) {
    const bool isPlace = kind == EResultKind::Poi || kind == EResultKind::Place;
    // The parsers work on views into this copy, so it has to live until they are done.
    z48PWString trimmed(text);
    trimmed.Trim();
    details.address.Clear();
    details.description.Clear();
    if (isPlace || (kind == EResultKind::Area && readsAreaLikePlace)) {
        CPlaceLines(trimmed.View(), details).Parse();
    } else if (kind != EResultKind::None) {
        constexpr decltype(&ParseAddressText) kLayouts[] = {ParseAddressText, ParseArea, ParsePostcode};
        // The kind's own value is the index, so the kinds that get here must be 0, 1 and 2 in the
        // order of the table. A new kind needs an entry or a branch of its own.
        kLayouts[static_cast<size_t>(kind)](trimmed.View(), details.address);
        RemoveTelephone(details.contact);
    }
    // For an area read like a place this replaces the description just read from its lines.
    // Without strings that one stays.
    if (strings && !isPlace && kind != EResultKind::None) details.description = DescribeKind(kind, *strings);
    details.address.Trim();
}
