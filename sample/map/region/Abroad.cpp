// Small regions for what the search does differently elsewhere.
#include <algorithm>
#include <cstdlib>
#include <iostream>

#include "Engine/MapRes/WorldMap/Data/Z48WwmReader.h"
#include "sample/SampleTables.h"
#include "sample/map/region/RegionTable.h"

namespace {

SampleRegion LoadAbroad(const std::string& name) {
    std::string error;
    std::optional<SampleRegion> region = LoadRegion(GetSampleTablePath("map/abroad/" + name + ".tsv"), &error);
    if (region) return std::move(*region);
    std::cerr << error << std::endl;
    std::abort();
}

}  // namespace

SampleRegion MakeBorderRegion() {
    SampleRegion region = MakeTownAlone();
    region.mapId += 2;
    region.locationFileSize = SampleRegion::kAreaStep / 2;
    const auto france = static_cast<uint8_t>(CZ48WwmReader::FindCountryByIso3("FRA"));
    region.neighbours = {{france, {u"FRA", u"Frankreich", u"France"}}};

    // Parents come before their children: Oberlorn makes room for the one that it gets, and goes to the end.
    const auto isOberlorn = [](const SampleDistrict& district) { return district.name.german == u"Oberlorn"; };
    const auto place =
        static_cast<int32_t>(std::ranges::find_if(region.districts, isOberlorn) - region.districts.begin());
    const auto moved = static_cast<int32_t>(region.districts.size());
    SampleDistrict oberlorn = region.districts[place];
    oberlorn.parent = place;
    oberlorn.postcode = u"25960";
    region.districts[place] = {{u"Hochlorn", u"Haut-Lorne"}, SampleDistrict::Canton, -1, {}, oberlorn.centre, 1};
    region.districts.push_back(oberlorn);
    for (SampleStreet& street : region.streets) street.district = street.district == place ? moved : street.district;
    for (SamplePoint& point : region.points) point.district = point.district == place ? moved : point.district;

    const SampleDistrict namesake{{u"Seewil"}, SampleDistrict::Village, moved, {}, GetTownPlace({2500, 2700})};
    region.districts.push_back(namesake);
    region.streets[region.FindStreet(u"Bachweg")].district = moved + 1;
    region.points.push_back({SamplePoint::Hamlet, 0, namesake.name, namesake.centre, moved + 1});
    return region;
}

SampleRegion MakeTaipei() {
    SampleRegion region = LoadAbroad("taipei");
    region.hasNumberPoints = true;
    return region;
}

SampleRegion MakeHongKong() {
    SampleRegion region = LoadAbroad("hongkong");
    region.drivesOnTheLeft = true;
    return region;
}

SampleRegion MakeLondon() {
    SampleRegion region = LoadAbroad("london");
    region.drivesOnTheLeft = true;
    return region;
}
