/*
 * Sorts the points of the region into the tiles of each level that shows them, and writes them
 * there with names and categories. While a finest tile is written, the place of each record is
 * noted; the location file is built from these places, so the nodes have to be written before it.
 * The record of a district, with all that lies above it, is made here too, and needs the tree
 * offsets to be known.
 */
#include "Engine/MapRes/NodTileData.h"
#include "sample/map/SampleMap.h"

namespace {

// Villages don't fill the map of a country.
bool IsShownAbove(const SamplePoint& point, uint32_t levelsBelow) {
    if (point.type == SamplePoint::Simple) return levelsBelow == 0;
    if (point.type == SamplePoint::Important) return levelsBelow <= 1;
    if (point.type == SamplePoint::WeatherStation) return levelsBelow <= 3;
    // Types up to City show on every level. Beyond that, two more in the type's number cost one
    // level, so type 6 goes out one level sooner than type 4.
    return point.type <= SamplePoint::City || levelsBelow + point.type / 2 <= SampleRegion::kLeastDepth;
}

// "Marktgasse<12>(3294)", and below it how to call the place.
SampleName GetDescription(const SampleRegion& region, const SamplePoint& point) {
    std::u16string more;
    if (point.houseNumber) {
        const std::string number = std::to_string(point.houseNumber);
        more += u"<" + std::u16string(number.begin(), number.end()) + u">";
    }
    more += u"(" + region.GetPostcode(point.district) + u")";
    if (!point.phone.empty()) more += u"\rTel:" + point.phone;
    if (!point.web.empty()) more += u"\rWeb:" + point.web;
    // The street is looked up by name and the result used as an index at once, so a point may only
    // name a street that the region has.
    const SampleName street =
        point.street.empty() ? SampleName() : region.streets[region.FindStreet(point.street)].name;
    return {street.german + more, street.french.empty() ? u"" : street.french + more};
}

// The name always comes first. At most two more follow, and WriteNode has two bits for their
// number.
std::vector<SampleName> GetTexts(const SampleRegion& region, const SamplePoint& point) {
    constexpr uint8_t kHotel = 9;
    std::vector<SampleName> texts = {point.name};
    if (point.type == SamplePoint::Simple && point.category == kHotel) texts.push_back({u"[Zimmer]", u"[Chambres]"});
    if (!point.street.empty() || !point.phone.empty() || !point.web.empty())
        texts.push_back(GetDescription(region, point));
    return texts;
}

void WriteNode(SampleMap& map, TTileId id, const SamplePoint& point, ByteWriter& to) {
    const bool isFinest = id.GetLevel() == map.region.finestLevel;
    const bool isPoi = point.type == SamplePoint::Important || point.type == SamplePoint::Simple;
    // Upper levels are coarser: with one level below, the step is 4, and an offset of 103 is
    // stored as 25.
    const int32_t step = isFinest ? 1 : 2 << map.GetLevelsBelow(id.GetLevel());
    const recti rect = map.GetTileRect(id);
    vec2i place(point.position.x - rect.minX, rect.maxY - point.position.y);

    // Some are stored beside their place, with what takes them there.
    const bool isCorrected = isFinest && isPoi && point.houseNumber % 4 == 1 && place.x > 3 && place.y > 2;
    if (isCorrected) place -= vec2i(3, 2);

    // Restaurants may be told by what they offer alone.
    const uint8_t subCategory = GetSubCategory(point);
    const bool hasSubCategory = subCategory != 0;
    const bool hasCategory = point.category != 0 && !hasSubCategory;
    // The lowest bit of x says that a category byte follows, that of y a subcategory byte. A
    // subcategory takes the place of the category, so both are never set together.
    to.WriteCompact16(static_cast<uint32_t>(place.x / step * 2 + hasCategory));
    to.WriteCompact16(static_cast<uint32_t>(place.y / step * 2 + hasSubCategory));
    if (hasCategory) to.Write<uint8_t>(point.category);
    if (hasSubCategory) to.Write<uint8_t>(subCategory);
    if (point.type == SamplePoint::WeatherStation) to.Write<uint8_t>(point.category);

    SampleTile& names = map.GetNameTile(id);
    const std::vector<SampleName> texts = GetTexts(map.region, point);
    to.WriteCompact(map.AddName(names, texts[0]) << 2 | static_cast<uint32_t>(texts.size() - 1));
    for (size_t i = 1; i < texts.size(); ++i) to.WriteCompact(map.AddName(names, texts[i]));
    // Upper levels end the record here, without a district.
    if (!isFinest) return;

    const uint32_t district = map.AddDistrict(names, point.district);
    if (!isPoi) {
        to.WriteCompact16(district);
        return;
    }
    const bool hasExtra = !point.phone.empty();
    // The two lowest bits announce the correction and the extra value, which must follow in this
    // order.
    to.WriteCompact16(district << 2 | (isCorrected ? 2 : 0) | hasExtra);
    if (isCorrected) to.Write<uint8_t>(3 << 1).Write<uint8_t>(2 << 1 | 1);  // to the east and to the south
    if (hasExtra) to.WriteCompact16(500);
}

}  // namespace

// That of a numbered street tells a later step of the search where its houses are.
uint8_t GetSubCategory(const SamplePoint& point) {
    constexpr uint8_t kRestaurant = 6, kCuisine = 3, kWeather = 16;
    if (point.type == SamplePoint::WeatherStation) return kWeather;
    if (point.type == SamplePoint::Numbered) return 1;
    return point.type >= SamplePoint::Important && point.category == kRestaurant ? kCuisine : 0;
}

void WriteNodes(SampleMap& map) {
    struct Node {
        const SamplePoint* point;
        SampleMap::LinkPlace* place;  // receives where it lies on the finest level
    };
    const SampleRegion& region = map.region;
    std::map<TTileId, std::array<std::vector<Node>, CNodTileData::m_nbNodeTypes>> tiles;
    // Sized before the loop, since the nodes keep pointers to its elements, which growing later
    // would leave dangling.
    map.pointPlaces.resize(region.points.size());
    for (size_t i = 0; i < region.points.size(); ++i) {
        const SamplePoint& point = region.points[i];
        for (uint32_t level = 0; level <= region.finestLevel; ++level) {
            if (!IsShownAbove(point, map.GetLevelsBelow(level))) continue;
            tiles[map.GetTileAt(point.position, level)][point.type].push_back({&point, &map.pointPlaces[i]});
        }
    }
    // Neither group is drawn, and nobody walks through the last one.
    for (SampleMap::SearchNode& node : map.searchNodes) {
        // Whatever is not a postcode joins the numbered streets, whatever its own type says.
        const size_t group = node.point.type == SamplePoint::Postcode ? SamplePoint::Postcode : SamplePoint::Numbered;
        tiles[map.GetTileAt(node.point.position, region.finestLevel)][group].push_back({&node.point, &node.place});
    }
    for (const auto& [id, groups] : tiles) {
        ByteWriter section;
        for (const std::vector<Node>& nodes : groups) {
            // Empty groups are written as well, with a count of 0, because only the order tells
            // which type a group has.
            section.WriteCompact16(static_cast<uint32_t>(nodes.size()));
            for (const auto& [point, place] : nodes) {
                // Noted before the record is written, so that it is the offset of its first byte
                // within the section.
                if (id.GetLevel() == region.finestLevel) *place = {id, static_cast<uint32_t>(section.bytes.size())};
                WriteNode(map, id, *point, section);
            }
        }
        map.tiles[id].nodes = section.bytes;
    }
}

std::string WriteDistrict(SampleMap& map, SampleTile& tile, int32_t district) {
    const SampleRegion& region = map.region;
    std::vector<int32_t> above;  // from the canton down
    // Climbs until a district has no parent, which a negative index marks.
    for (int32_t i = region.districts[district].parent; i >= 0; i = region.districts[i].parent) {
        above.insert(above.begin(), i);
    }
    // Bit 0 stands for the country, and each district in the chain sets the bit of its own level.
    uint32_t levels = 1 | 1u << GetAdminLevel(region.districts[district].level);
    ByteWriter parents;
    const SampleCountry country = region.GetCountryOf(district);
    parents.WriteCompact(map.AddName(tile, country.GetName()));
    for (const int32_t parent : above) {
        parents.WriteCompact(map.AddName(tile, region.districts[parent].name));
        levels |= 1u << GetAdminLevel(region.districts[parent].level);
    }

    // A byte that nobody reads may come first.
    const bool hasExtra = district % 2 == 1;
    ByteWriter to;
    to.WriteCompact(map.AddName(tile, region.districts[district].name) << 1 | hasExtra);
    if (hasExtra) to.Write<uint8_t>(0xAB);
    // The upper five bits hold the levels and the lower three the number of names above, the
    // country included. A district of level 3 under one of level 1 gives 11 << 3 | 2, which is 90.
    // Levels above 4 or more than seven names would not fit.
    to.Write<uint8_t>(country.id).Write<uint8_t>(static_cast<uint8_t>(levels << 3 | (above.size() + 1)));
    return to.WriteBytes(parents.bytes).WriteCompact(map.treeOffsets[district]).bytes;
}
