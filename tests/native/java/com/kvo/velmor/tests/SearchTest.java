package com.kvo.velmor.tests;

import static com.kvo.velmor.host.Searches.*;

import android.os.Bundle;
import com.kvo.velmor.engine.Native;
import com.kvo.velmor.engine.NativeSearch;
import com.kvo.velmor.host.Phone.Position;
import com.kvo.velmor.host.Routes;
import java.io.IOException;
import java.util.List;

/** What each kind of search finds in the town, and how Java hears it. */
class SearchTest extends SearchSuite {
    private static final Position STATION = fromMarketPlace(-620, 748), FAR_AWAY = new Position(52.5, 13.4);

    @Test
    void freeTextFindsANameFirstHoweverItIsWritten() {
        record Case(String text, String name, double east, double north, double metres) {}
        for (Case wanted : List.of(new Case("Münzgasse Wallern", "Münzgasse", -160, 185, 120),
                     new Case("munzgasse", "Münzgasse", -160, 185, 120),
                     new Case("WALLERN, ROSENWEG", "Rosenweg", -720, 235, 500),
                     new Case("dorfs oberl", "Dorfstrasse", 2680, 2230, 500),
                     new Case("rue de la monnaie", "Rue de la Monnaie", -160, 185, 120),
                     new Case("Seewil", "Seewil", 1250, -3380, 5), new Case("rebw", "Rebwil", -3300, 560, 5),
                     new Case("3296", "3296", 2750, 2450, 5), new Case("Hotel Krone Wallern", "Hotel Krone", -190, 108, 5),
                     new Case("mus seefisch", "Museum für Seefischerei", -20, -220, 5),
                     new Case("landgasthof baren", "Landgasthof Bären", 2600, 2240, 5),
                     new Case("münzgasse 3", "<3> Münzgasse", -245, 201, 15))) {
            List<Bundle> found = searches.ask(freeText(STATION, wanted.text)).items();
            check(!found.isEmpty(), "nothing for " + wanted.text);
            expect(found.get(0).getString("name"), wanted.name, "the first for " + wanted.text);
            expectNear(getMetres(getPosition(found.get(0)), fromMarketPlace(wanted.east, wanted.north)), 0, wanted.metres,
                    "how far off " + wanted.name + " is");
        }
    }

    @Test
    void freeTextLooksUpItsCountryOnceAndKeepsToItsSources() {
        expectReport(freeText(STATION, "hotel kro"), "Continue Start[100] Hotel Krone Final");
        Bundle command = freeText(STATION, "hotel kro");
        expectValues(searches.ask(command).items().get(0),
            "id=0 street=Marktgasse zip_code=3294 city=Altstadt,_Wallern county=Seebezirk state=Lorngau "
                + "country=Schweiz country_code=CHE phone_number=026_555_06_01 url=krone.example category="
                + (9 << 16 | HOTELS));
        command.putIntArray("categoryarray", new int[] {ADDRESSES});
        expectReport(command, "Start[100] Final");
        expectValues(searches.ask(freeText(STATION, "rosenweg")).items().get(0), "url=none category=" + ADDRESSES);
        expectReport(with(freeText(MARKET_PLACE, "rosenweg"), "adminareaid", city), "Start[100] Rosenweg Final");
    }

    @Test
    void aChineseTextIsAskedTwiceAndReportedOnce() throws IOException {
        Answer answer = searches.ask(freeText(MARKET_PLACE, "Wallern市Rosenweg"));
        expectLog("getChineseQuery new keyword: Wallern市 Rosenweg", "mergeCurrentItems enter");
        expect(answer.count("Start") + " " + answer.count("Final"), "1 1", "the starts and the ends");
    }

    @Test
    void areasComeWithThoseAroundThem() {
        expectReport(areasAt(MARKET_PLACE), "Start[4] [CHE]Schweiz Lorngau Seebezirk Wallern Final");
        expectReport(subAreas(NO_AREA), "Start[1] [CHE]Schweiz Final");
        expectReport(subAreas(county), "Start[3] Wallern Seewil Oberlorn Final");
        expectReport(address(MARKET_PLACE, "schw", NO_AREA, COUNTRY), "Start[1] [CHE]Schweiz Final");
        expectReport(address(MARKET_PLACE, "frank", NO_AREA, COUNTRY), "Start[1] Final");

        expectValues(searches.ask(address(MARKET_PLACE, "reb", country, CITY)).items().get(0),
                "name=Rebwil,_Wallern adminarea_level=3 city=Wallern county=Seebezirk state=Lorngau country=Schweiz "
                        + "country_code=CHE continent_code=EU");
        expectValues(searches.ask(address(MARKET_PLACE, "seebez", country, COUNTY)).items().get(0),
                "id=" + county + " adminarea_level=2 city=none state=Lorngau");
    }

    @Test
    void aCityIsFollowedByItsSettlements() {
        expectReport(with(address(MARKET_PLACE, "wall", country, CITY), "maxcount", 3),
                "Continue Start[3] Wallern Altstadt, Wallern Neustadt, Wallern Final");
        expectReport(with(address(MARKET_PLACE, "wall", country, CITY), "maxcount", 1), "Start[1] Wallern Final");
    }

    @Test
    void streetsAndPostcodesInAnArea() {
        expectReport(address(MARKET_PLACE, "nowhere", city, STREET), "Final");
        expectReport(address(MARKET_PLACE, "MUNZ", country, STREET), "Start[1] Münzgasse Final");
        expectReport(address(MARKET_PLACE, "dorfstr", city, STREET), "Start[0] Final");
        expectReport(with(address(MARKET_PLACE, "dorfstr", county, STREET), "returnlv", 2), "Start[1] Oberlorn Final");
        expectReport(address(MARKET_PLACE, "329", city, POSTCODE), "Start[2] 3294 3295 Final");
    }

    @Test
    void housesLieAlongTheirStreetAndAreFoundAgainFromThere() {
        // The Münzgasse runs east.
        double lastLongitude = 0;
        for (String number : List.of("5", "8", "11", "14")) {
            int street = searches.ask(address(STATION, "münzgasse", city, STREET)).items().get(0).getInt("id");
            Bundle house = searches.ask(house(STATION, number, street)).items().get(0);
            expectValues(house, "street=Münzgasse house_number=" + number);
            Position place = getPosition(house);
            expectNear(house.getInt("distance"), getMetres(STATION, place), 3, "the distance");
            check(place.longitude() > lastLongitude, number + " lies before the last house");
            lastLongitude = place.longitude();
            expectValues(searches.ask(addressAt(place)).items().get(0), "street=Münzgasse");
        }
    }

    @Test
    void theAddressAtAPointIsThatOfItsStreet() {
        record Case(double east, double north, String values) {}
        for (Case point : List.of(new Case(-742, 450, "street=Rosenweg city=Neustadt,_Wallern"),
                     new Case(1020, -200, "street=Lindenstrasse"), new Case(2440, 2220, "street=Dorfstrasse city=Oberlorn"))) {
            expectValues(searches.ask(addressAt(fromMarketPlace(point.east, point.north))).items().get(0), point.values);
        }
        expectReport(addressAt(FAR_AWAY), "Final");
    }

    @Test
    void whatIsNearbyComesNearestFirst() {
        expectReport(with(nearby(MARKET_PLACE, "", POINTS_OF_INTEREST), "maxcount", 5),
                "Start[5] Rathaus Café Marktplatz Tourismusbüro Geldautomat Apotheke zum Engel Final");
        expectReport(nearby(STATION, "", HOTELS),
                "Continue Start[5] Hotel Terminus Hotel Krone Parkhaus Altstadt Parkplatz See Seehotel Final");
        expectReport(with(nearby(STATION, "tankst", POINTS_OF_INTEREST), "commandtype", 2),
                "Continue Start[3] Tankstelle Ring Tankstelle A24 Tankstelle Rebwil Final");
        expectReport(nearby(STATION, ""), "Start[0] Final");
    }

    @Test
    void pointsOfInterestInOneListByCategoryAndByArea() {
        expectReport(inArea(STATION, "krone", NO_AREA, UNGROUPED, POINTS_OF_INTEREST),
                "Continue Start[1] CategoryGroupStart[1, 0] Hotel Krone CategoryGroupFinal[1] Final");
        expectReport(with(inArea(MARKET_PLACE, "", city, BY_CATEGORY, HOTELS, 0x0503, 0x0C03), "maxcount", 2),
                "Start[-1] CategoryGroupStart[2, 259] Hotel Krone Parkhaus Altstadt CategoryGroupFinal[259] "
                        + "CategoryGroupStart[1, 1283] Kino Apollo CategoryGroupFinal[1283] Final");

        Bundle byArea = inArea(MARKET_PLACE, "bären", county, BY_AREA, POINTS_OF_INTEREST);
        expectReport(byArea, "Start[-1] Continue Start[-1] AdminGroupStart[1, 3, 4, Oberlorn] Landgasthof Bären "
                + "AdminGroupFinal[1, 3, 4, Oberlorn] Final");
        expectReport(with(with(byArea, "groupingtype", UNGROUPED), "rettype", 1),
                "Start[1] AdminGroupStart[1, 2, 2, Seebezirk] Oberlorn AdminGroupFinal[1, 2, 2, Seebezirk] Final");
        expect(searches.ask(with(byArea, "groupingtype", 3)), new Answer(-1, List.of()), "for no such grouping");
    }

    @Test
    void pointsOfInterestAreFoundByWhoeverMovesBetweenThePasses() {
        NativeSearch.VelmorSearchCmd(inArea(STATION, "krone", NO_AREA, UNGROUPED, POINTS_OF_INTEREST));
        phone.tickUntil("the first pass", () -> tell(searches.takeEvents()).equals("Continue"));
        expectReport(inArea(fromMarketPlace(-600, 740), "krone", NO_AREA, UNGROUPED, POINTS_OF_INTEREST),
                "Start[1] CategoryGroupStart[1, 0] Hotel Krone CategoryGroupFinal[1] Final");
    }

    private static Bundle online(Bundle command) {
        command.putBoolean("online", true);
        return command;
    }

    @Test
    void whatMayGoOnlineUsesTheInstalledMap() {
        expectReport(online(areasAt(STATION)), "Start[4] [CHE]Schweiz Lorngau Seebezirk Wallern Final");
        expectReport(online(freeText(STATION, "hotel kro")), "Start[100] Hotel Krone Final");
        for (int area : new int[] {city, country}) {
            expectReport(online(with(freeText(STATION, "rosenweg"), "adminareaid", area)), "Start[100] Rosenweg Final");
        }
        expectReport(online(with(nearby(MARKET_PLACE, "", POINTS_OF_INTEREST), "maxcount", 1)), "Continue Start[1] Rathaus Final");
        expectValues(searches.ask(online(addressAt(fromMarketPlace(-742, 450)))).items().get(0), "street=Rosenweg");
    }

    @Test
    void theCoverageTellsWhereAMapIsInstalled() {
        record Case(Position place, int coverage) {}
        for (Case wanted : List.of(new Case(MARKET_PLACE, 0), new Case(FAR_AWAY, 3), new Case(new Position(90, 0), 3))) {
            expect(NativeSearch.VelmorSearchCmd(coverageAt(wanted.place)), wanted.coverage, "the coverage at " + wanted.place);
        }
        expectSilence();
    }

    @Test
    void aSearchAtTheServerWaitsForTheConnection() {
        // The middle of the country is not on the map of the town.
        for (Bundle abroad : List.of(addressAt(FAR_AWAY), with(freeText(FAR_AWAY, "bern"), "adminareaid", country))) {
            expect(NativeSearch.VelmorSearchCmd(online(abroad)), 1, "the answer without a connection");
            NativeSearch.VelmorCancelSearch(0);
            expect(NativeSearch.VelmorSearchCmd(abroad), 1, "the answer after the cancel");
            expect(tell(searches.takeEvents()), "Continue Final", "the report");
        }
    }

    @Test
    void aRouteAndFramesBesideItChangeNothing() {
        Bundle command = freeText(MARKET_PLACE, "gasse");
        String alone = tell(searches.ask(command).events());
        showTown();
        Routes.setWay(STATION, fromMarketPlace(2600, 2240));
        Native.VelmorStartRoutingForDrive();
        Native.VelmorRotateMap(50);
        expectReport(command, alone);
        expect(new Routes(phone).awaitResult(), 0, "the route");
    }
}
