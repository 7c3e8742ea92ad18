/*
 * Fills API landmarks from decoded map points, either for one point or for the alarms of a whole
 * tile. FillLandmark reads the first name and then goes by the category to an article, a weather
 * station or a point with an address. Such an address is put together from the administrative area
 * and from the description text, which set different fields. CollectAlarmItems takes another way:
 * the search decides which points count and hands out the landmark to fill. Nodes hold only
 * references to their texts, so these are read through the map with the node's stringTile.
 */
#include "Engine/MapRes/NodeLandmark.h"

#include "Engine/Api/CategoryFilter.h"
#include "Engine/ApiImpl/Values/StoreId.h"
#include "Engine/MapRes/AlarmSearch.h"
#include "Engine/MapRes/NodTileData.h"
#include "Engine/MapRes/WeatherExtension.h"
#include "Engine/MapRes/WebLinks.h"
#include "Engine/MapRes/WorldMap/Data/Z48WwmReader.h"
#include "Platform/Core/Edition.h"

using z48Api::IAddressInfo;
using z48Api::IContactInfo;
using z48ApiImpl::CAddressInfoImpl;
using z48ApiImpl::CContactInfoImpl;
using z48ApiImpl::CLandmarkImpl;
using z48ApiImpl::CStringImpl;

namespace {

constexpr int32_t kArticleIcon = 117;
constexpr int32_t kWeatherIcon = 118;

// A part of a text between two marks, which stand at `begin` and `end`.
struct TBracketed {
    static constexpr size_t npos = std::u16string_view::npos;

    size_t begin = npos;
    size_t end = npos;
    std::u16string_view text;

    // In "Marktgasse<12>(3294)" the marks < and > stand at 10 and 13 and the text is "12". Without
    // a closing mark `end` stays npos and the text empty. The text is a view into `in`, which has
    // to outlive it.
    TBracketed(std::u16string_view in, char16_t open, char16_t close, size_t from = 0) : begin(in.find(open, from)) {
        if (begin != npos) end = in.find(close, begin);
        if (end != npos) text = in.substr(begin + 1, end - begin - 1);
    }
    bool HasText() const { return !text.empty(); }
};

void FillFirstLine(std::u16string_view line, CAddressInfoImpl& address) {
    const TBracketed number(line, u'<', u'>'), postcode(line, u'(', u')');
    if (number.HasText()) {
        address.SetField(z48PWTextRef(number.text), IAddressInfo::HouseNumber);
        // The search goes on from the first closing mark, so "Marktgasse<12><3>" gives number 12
        // and floor 3.
        const TBracketed second(line, u'<', u'>', number.end);
        if (second.HasText()) address.SetField(z48PWTextRef(second.text), IAddressInfo::BuildingFloor);
    }
    if (postcode.HasText()) address.SetField(z48PWTextRef(postcode.text), IAddressInfo::PostalCode);

    std::u16string_view rest = line;
    // The street is what stands before the number, or else before the postcode. Only a number at
    // the very start has the street behind it, as in "<12>Marktgasse". Brackets without text still
    // end the street: "Marktgasse<>" gives "Marktgasse".
    if (number.begin == 0 && number.HasText()) {
        rest = line.substr(number.end + 1);
    } else if (number.begin != 0 && number.begin != TBracketed::npos) {
        rest = line.substr(0, number.begin);
    } else if (postcode.HasText()) {
        rest = line.substr(0, postcode.begin);
    }
    z48PWString street{z48PWTextRef(rest)};
    street.Trim();
    // A line without a street leaves the field unset instead of writing an empty one.
    if (!street.IsEmpty()) address.SetField(z48PWTextRef(street), IAddressInfo::Street);
}

// The value runs from the label to the next carriage return or the end of the text. Only the first
// place where the label occurs counts, and without one nothing is added.
void AddContact(std::u16string_view lines, int32_t type, std::u16string_view label, CContactInfoImpl& contact) {
    const size_t at = lines.find(label);
    if (at == lines.npos) return;
    const std::u16string_view value = lines.substr(at + label.size());
    contact.Add(type, z48PWTextRef(value.substr(0, value.find(u'\r'))), z48PWTextRef(label));
}

int32_t GetIcon(const CNodData& node, uint32_t type) {
    // One icon for each type from 0 to LastPlace, so type 3 gets 180. A change of LastPlace needs
    // a change of this table, as the type is the index.
    static constexpr int32_t kPlaceIcons[] = {178, 179, 179, 180, 180, 181, 181, 182};
    return type <= CNodTileData::LastPlace ? kPlaceIcons[type] : node.category;
}

// The second text, or the third where the second is something else in brackets.
z48PWString GetDescription(const CNodData& node, CMapDB& map) {
    z48PWString text;
    for (size_t i = 1; i < node.nameCount; ++i) {
        text = map.ReadString_Offbrd(node.names[i], node.stringTile, CMapDB::EMarkedPart::Only);
        // Only the second text is tested for the bracket; a third is returned whatever it starts
        // with. When the second is in brackets and there is no third, the result is empty.
        if (i > 1 || text[0] != u'[') return text;
    }
    return {};
}

void SetIds(CLandmarkImpl& landmark, int32_t store, int32_t id, int32_t icon) {
    landmark.SetStoreId(store);
    landmark.SetId(id);
    landmark.SetIcon(z48Api::IconImpl(icon));
}

void SetCoordinates(CLandmarkImpl& landmark, const CNodData& node) {
    landmark.SetQualifiedCoordinates(
        z48ApiImpl::CQualifiedCoordinatesImpl(z48ApiImpl::Vec2iToGeoCoordinates(node.position)));
}

// Rest areas and toll stations count only on the route itself, other points also near it. Suppliers number them
// differently.
int32_t GetRouteTolerance(uint8_t category, int32_t dataSupplier) {
    constexpr int32_t kOnRoute = 2, kNearRoute = 100, kOtherSupplier = 13;
    using namespace z48Api::MapPoi;
    const int32_t id = kFirst + category;
    // The number kTollStation itself means a toll station for all suppliers but kOtherSupplier,
    // while the number after it does for every supplier. So with supplier 13 the first gets 100
    // and the second 2.
    const bool isToll = id == kTollStation + 1 || (id == kTollStation && dataSupplier != kOtherSupplier);
    return id == kRestArea || isToll ? kOnRoute : kNearRoute;
}

void SetLink(CLandmarkImpl& landmark, z48PWTextRef label, z48PWTextRef link) {
    landmark.GetContactInfo().Add(IContactInfo::Web, link, label);
}

// The name is taken by value because it is turned into the link here.
void FillArticle(const CNodData& node, z48PWString name, const TInformationSource& source, CLandmarkImpl& landmark) {
    MakeEncyclopediaLink(name, source.articleSite);
    if (!source.articleSite.IsEmpty()) SetLink(landmark, u"Wiki URL", name);
    z48PWText<16> scale;
    scale.Format(u"Scale:%d", node.subCategory);
    CLandmarkImpl::TTexts texts;
    // The texts are fetched, extended and set again, so those that the landmark already has are
    // kept.
    landmark.GetTexts(texts);
    ThrowIfOutOfMemory(texts.Add(CStringImpl(scale)));
    landmark.SetTexts(texts);
    SetIds(landmark, source.articleStore, 0, kArticleIcon);
}

bool FillStation(const CNodData& node, const TInformationSource& source, CLandmarkImpl& landmark) {
    z48PWString code;
    MakeWeatherStationCode(node.stationCode, code);
    SetLink(landmark, u"Weather Station Code", code);
    const TWeatherNode* const weather = source.weather ? source.weather->GetWeatherNode(node) : nullptr;
    // The code has been added by now, so a false answer leaves a landmark with name and code but
    // without ids.
    if (!weather && !z48Platform::GetEdition().showsUnknownWeather) return false;
    SetIds(landmark, source.weatherStore, 0, weather ? weather->GetCurrentIcon() : kWeatherIcon);
    return true;
}

void FillPoi(const CNodData& node, uint32_t type, CMapDB& map, CLandmarkImpl& landmark) {
    const bool hasArea = node.adminArea != CNodData::kNone;
    CAddressInfoImpl address;
    CContactInfoImpl contact;
    // The answer is not needed: when the area cannot be read, the text is still taken apart as one
    // that belongs to an area.
    if (hasArea) FillAddressFromArea(map, node.adminArea, node.stringTile, address);
    FillAddressFromText(GetDescription(node, map), hasArea, address, contact);
    landmark.SetAddressInfo(address);
    // Contact info that the landmark already has is replaced only when the text yields some.
    if (contact.GetCount() > 0) landmark.SetContactInfo(contact);
    SetIds(landmark, StoreId::kMapPois, z48Api::MapPoi::kFirst + node.category, GetIcon(node, type));
}

}  // namespace

bool FillAddressFromArea(CMapDB& map, uint32_t area, TTileId tile, IAddressInfo& address) {
    // The order has to be that of the levels in TAdminNames, because the loop below uses one index
    // for both.
    static constexpr int32_t kFields[kAdminLevels] = {IAddressInfo::Country, IAddressInfo::State, IAddressInfo::County,
                                                      IAddressInfo::City, IAddressInfo::Settlement};
    TAdminNames names;
    if (!map.GetAdminAreaNames(area, tile, names)) return false;
    for (size_t level = 0; level < kAdminLevels; ++level) {
        names.names[level].Trim();
        if (!names.names[level].IsEmpty()) address.SetField(CStringImpl(names.names[level]), kFields[level]);
    }
    // The code comes from names.country and not from a level's name, so it is set even when all
    // names are empty.
    const z48PWString code(z48PATextRef(CZ48WwmReader::GetCountryIso3(names.country)));
    address.SetField(CStringImpl(code), IAddressInfo::CountryCode);
    return true;
}

void FillAddressFromText(z48PWTextRef description, bool hasArea, CAddressInfoImpl& address, CContactInfoImpl& contact) {
    const std::u16string_view text = description.View();
    const size_t end = text.find(u'\r');
    std::u16string_view line = text.substr(0, end);
    std::u16string_view more = end == text.npos ? std::u16string_view() : text.substr(end + 1);
    if (hasArea) {
        // The postcode may stand on a line of its own.
        const bool isBelow = line.find(u')') == line.npos && more.starts_with(u'(') && more.find(u')') != more.npos;
        z48PWString whole{z48PWTextRef(line)};
        if (isBelow) {
            const size_t length = more.find(u')') + 1;
            whole.Append(more.substr(0, length));
            more.remove_prefix(length);
        }
        FillFirstLine(whole, address);
    } else {
        address.SetField(z48PWTextRef(line), IAddressInfo::Street);
    }
    AddContact(more, IContactInfo::Telephone, u"Tel:", contact);
    AddContact(more, IContactInfo::Web, u"Web:", contact);
}

bool FillLandmark(const CNodData& node, uint32_t type, CMapDB& map, const TInformationSource& source,
                  CLandmarkImpl& landmark) {
    if (node.nameCount == 0) return true;
    const z48PWString name(map.ReadString_Offbrd(node.names[0], node.stringTile, CMapDB::EMarkedPart::Only));
    landmark.SetName(name);
    // The category decides here, not the type. An information point that is neither article nor
    // station is therefore filled like a point of interest.
    if (node.category == CNodData::Article) {
        FillArticle(node, name, source, landmark);
    } else if (node.category == CNodData::WeatherStation) {
        // Leaves before the coordinates are set, so the caller must not use the landmark as a
        // complete place.
        if (!FillStation(node, source, landmark)) return false;
    } else {
        FillPoi(node, type, map, landmark);
    }
    SetCoordinates(landmark, node);
    return true;
}

void CollectAlarmItems(CNodTileData& tile, CMapDB& map, int32_t dataSupplier, const IMapResExtScene& scene,
                       IAlarmSearch& search) {
    for (const uint32_t type : {CNodTileData::ImportantPoi, CNodTileData::SimplePoi}) {
        for (CNodData& node : tile.GetNodes(type)) {
            // Asked before Report and before any text is read, so points of unwanted categories
            // cost little.
            if (!search.Accepts(StoreId::kMapPois, z48Api::MapPoi::kFirst + node.category)) continue;
            CLandmarkImpl* const landmark = search.Report(scene, node.position, IAlarmSearch::EKind::PointOfInterest,
                                                          GetRouteTolerance(node.category, dataSupplier));
            // The search may decline a point by giving no landmark; the loop then goes on with the
            // next one.
            if (!landmark) continue;
            z48PWString description;
            node.GetString(map, description, CMapDB::EMarkedPart::Only);
            landmark->SetName(node.GetName(map));
            landmark->SetDescription(description);
            SetCoordinates(*landmark, node);
            SetIds(*landmark, StoreId::kMapPois, z48Api::MapPoi::kFirst + node.category, node.category);
        }
    }
}
