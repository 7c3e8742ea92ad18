/*
 * Turns a found location into a landmark and fills only the groups of fields that are asked for.
 * The steps in FillLandmarkFromPOI depend on their order: FillCategory replaces the id that
 * FillIcon sets, FillName may fall back on the description from FillTexts, and JoinCrossing comes
 * last because it replaces the landmark as a whole. The street of a crossing search is kept in the
 * helper between calls, so it must be filled with its texts before its crossings are, and by the
 * same helper.
 */
#include "Engine/ApiImpl/Search/SearchModelHelper.h"

#include <new>

#include "Engine/Api/CategoryFilter.h"
#include "Engine/ApiImpl/Search/PlaceText.h"
#include "Engine/ApiImpl/Search/Searchable.h"
#include "Engine/ApiImpl/Values/StoreId.h"
#include "SearchSys/src/Location/SearchResults.h"

using z48ApiImpl::CLandmarkImpl;
using z48ApiImpl::CStringImpl;

namespace {

constexpr char16_t kSearchDataKey[] = u"Z48_ESD";

// Places of interest are tested first, so such a kind stays Poi even if its number is not above
// kLastTown. Kinds that no test knows become None.
EResultKind GetResultKind(uint8_t kind) {
    if (LocationKind::IsPoi(kind)) return EResultKind::Poi;
    if (kind <= LocationKind::kLastTown) return EResultKind::Area;
    if (kind == LocationKind::kPostcode) return EResultKind::Postcode;
    const bool isAddress = kind == LocationKind::kNumberedStreet || kind == LocationKind::kChosenStreet ||
                           kind == LocationKind::kCrossing || kind == LocationKind::kLink;
    return isAddress ? EResultKind::Address : EResultKind::None;
}

void FillPosition(const CLocationItemView& item, CLandmarkImpl& landmark) {
    vec2i point;
    item.GetPosition(point);
    landmark.SetQualifiedCoordinates(z48ApiImpl::CQualifiedCoordinatesImpl(z48ApiImpl::Vec2iToGeoCoordinates(point)));

    const int32_t distance = item.GetResultDistance();
    // A negative distance or INT32_MAX means that none is known, and then no text is added. A
    // distance of 350 gives "~~350".
    if (distance < 0 || distance == INT32_MAX) return;
    CStringImpl text;
    text.Text().Format(u"~~%d", distance);
    // The list is extended and set again as a whole, so that texts put in earlier, such as the
    // search data, stay.
    CLandmarkImpl::TTexts texts(landmark.GetTextList());
    ThrowIfOutOfMemory(texts.Add(text));
    landmark.SetTexts(texts);
}

void FillIcon(const CLocationItemView& item, CLandmarkImpl& landmark) {
    z48Api::IconImpl icon;
    icon.SetPoiTypeIcon(item.GetKind(), item.GetCategory());
    landmark.SetId(item.GetCategory());
    landmark.SetIcon(icon);
}

void FillCategory(const CLocationItemView& item, CLandmarkImpl& landmark) {
    const bool isPoi = LocationKind::IsPoi(item.GetKind());
    landmark.resultKind = static_cast<int32_t>(GetResultKind(item.GetKind()));
    landmark.SetStoreId(isPoi ? StoreId::kMapPois : StoreId::kOtherPlaces);
    // The id of a place of interest is its category moved up by kFirst, which keeps it apart from
    // the bare category of other places.
    landmark.SetId(item.GetCategory() + (isPoi ? z48Api::MapPoi::kFirst : 0));
}

// What stands before the areas, or without them the first line. A place that has no name is called what it is.
void FillName(const CLocationItemView& item, CLandmarkImpl& landmark) {
    const std::u16string_view text = item.GetName().View();
    const size_t areas = text.find(u'[');
    // "Krone [Lornach; Schweiz]" gives "Krone". With neither a bracket nor a line end find returns
    // npos, and substr takes the whole text.
    CStringImpl name(text.substr(0, areas == text.npos ? text.find(u'\r') : areas));
    name.Text().Trim();
    // The description is there only if it was filled before, by FillTexts in this call or by an
    // earlier one.
    landmark.SetName((name.Text().IsEmpty() ? landmark.GetDescription() : name).Text());
}

}  // namespace

// Reads what PutInto has written, so key and names must stay the same in both.
TExtendedSearchData TExtendedSearchData::Of(const CLandmarkImpl& landmark) {
    return {.area = landmark.GetTextHexValue(kSearchDataKey, u"_MA"),
            .country = landmark.GetTextHexValue(kSearchDataKey, u"_MC"),
            .level = landmark.GetTextHexValue(kSearchDataKey, u"_ML")};
}

void TExtendedSearchData::PutInto(CLandmarkImpl& landmark) const {
    // The chain stops at the first value that can't be stored. Those before it are then already in
    // the landmark when the exception leaves.
    const bool isPut = landmark.SetTextHexValue(kSearchDataKey, u"_MA", area) &&
                       landmark.SetTextHexValue(kSearchDataKey, u"_MC", country) &&
                       landmark.SetTextHexValue(kSearchDataKey, u"_ML", level);
    if (!isPut) throw std::bad_alloc();
}

void CSearchModelHelper::FillLandmarkFromPOI(const CLocationItemView& item, CLandmarkImpl& landmark, uint32_t fields) {
    using EField = ISearchResultSource::EFields;
    if (fields & EField::SearchData) {
        // CResultMerger orders by this mark, which is why it asks for SearchData along with the
        // name.
        landmark.userMark = item.GetMark();
        TExtendedSearchData{item.GetLinkOrArea(), item.GetTileOrCountry(), item.GetSubCategory()}.PutInto(landmark);
    }
    if (fields & EField::Position) FillPosition(item, landmark);
    if ((fields & EField::Icon) && (item.GetKind() != LocationKind::kLink || m_bIconForAll)) FillIcon(item, landmark);
    // The category is also filled when the name is wanted without the texts. Name and SearchData
    // make 48, of which the mask 24 leaves 16, so it is filled; Name and Texts make 24, and it is
    // not.
    if ((fields & EField::Category) || (fields & (EField::Name | EField::Texts)) == EField::Name)
        FillCategory(item, landmark);
    if (fields & EField::Texts) FillTexts(item, landmark);
    if (fields & EField::Name) FillName(item, landmark);
    if (fields & EField::Texts) JoinCrossing(item, landmark);
}

void CSearchModelHelper::FillTexts(const CLocationItemView& item, CLandmarkImpl& landmark) const {
    CStringImpl description;
    // The areas are turned round first, as the parser expects. It writes address and contact
    // straight into the landmark, while the description is collected apart and set afterwards.
    ParsePlaceText(ReverseAreaLists(item.GetName()), GetResultKind(item.GetKind()), m_strings,
                   {description.Text(), landmark.GetAddressInfo(), landmark.GetContactInfo()});
    landmark.SetDescription(description.Text());
}

void CSearchModelHelper::JoinCrossing(const CLocationItemView& item, CLandmarkImpl& landmark) {
    using z48Api::IAddressInfo;
    if (item.GetKind() == LocationKind::kChosenStreet) {
        // The street is kept before its coordinates are reset, and it replaces the one from an
        // earlier search.
        m_street = landmark;
        landmark.ResetCoordinates();
    } else if (item.GetKind() == LocationKind::kCrossing) {
        // A copy is needed because the landmark is overwritten by the street. If Rosenweg was kept
        // and this result is Marktgasse, the landmark becomes Rosenweg with Marktgasse as
        // Crossing1, at the position of this result and with its result kind.
        const CLandmarkImpl crossing = landmark;
        const int32_t resultKind = landmark.resultKind;
        landmark = m_street;
        landmark.resultKind = resultKind;
        landmark.GetAddressInfo().SetField(crossing.GetAddressInfo().GetField(IAddressInfo::Street),
                                           IAddressInfo::Crossing1);
        landmark.SetQualifiedCoordinates(crossing.GetQualifiedCoordinates());
    }
}
