// What does the text of a search result say? The map and the map server put all of a place into one:
//
//     an address    <12>Rosenweg [Altstadt; Lornach; Schweiz] (3280)
//     a town        Lornach [Seeland; Schweiz]
//     a postcode    3280 [Lornach; Schweiz]
//     a place       Krone [Lornach; Schweiz] \r Marktgasse <4> (3280) \r Tel:... \r Web:... \r Hotel
//
// Any of them may begin with a group in braces, which is passed over. The texts come from outside: any part may be
// missing or stand where it should not.
#pragma once

#include "Platform/Text/DString.h"

class IUIString;

namespace z48ApiImpl {
class CAddressInfoImpl;
class CContactInfoImpl;
}  // namespace z48ApiImpl

enum class EResultKind : int32_t { Address = 0, Area = 1, Postcode = 2, Poi = 3, Place = 4, None = 5 };

struct TPlaceDetails {
    z48PWString& description;
    z48ApiImpl::CAddressInfoImpl& address;
    z48ApiImpl::CContactInfoImpl& contact;  // its first entry counts as the telephone number
};

// The maps name areas from the smallest up. Those in Han, Kana or Hangul are turned round, as they are written.
z48PWString ReverseAreaLists(z48PWTextRef text);

// Of a text whose areas have been turned round. The strings, which may be null, describe what is not a place. The text
// of an area may have the lines of one.
void ParsePlaceText(z48PWTextRef text, EResultKind kind, const IUIString* strings, const TPlaceDetails& details,
                    bool readsAreaLikePlace = false);
