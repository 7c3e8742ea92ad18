package com.kvo.velmor.tests;

import static com.kvo.velmor.host.Searches.*;

import android.os.Bundle;
import com.kvo.velmor.engine.Native;
import com.kvo.velmor.engine.NativeIndexer;
import com.kvo.velmor.engine.NativeSearch;
import com.kvo.velmor.host.Phone.Position;

/** Saved places and recent searches among the results. */
class LocalSearchTest extends SearchSuite {
    private static final int FRIENDS = 0x0102, WORK = 0x0302, ADD_ADDRESS = 102;

    @Override
    void setUp() {
        super.setUp();
        save(7, "Büro Krone", 900, 1 << 3);
        save(8, "Oma Rosa", 50, 1 << 1);
        save(9, "Rosas Büro", 300, 1 << 1 | 1 << 3);
        expect(NativeSearch.reBuildIndexTable(2), 1, "the answer");
    }

    private static void save(int id, String name, double metresNorth, int categories) {
        Position place = fromMarketPlace(0, metresNorth);
        expect(NativeIndexer.VelmorIndexerInsert(id, 0, name, place.latitude(), place.longitude(), categories), 0, name);
    }

    @Test
    void savedPlacesByKeywordAndCategory() {
        expectReport(inArea(MARKET_PLACE, "buro", NO_AREA, UNGROUPED, SAVED),
                "Start[2] CategoryGroupStart[2, 2] Rosas Büro Büro Krone CategoryGroupFinal[2] Final");
        expectReport(inArea(MARKET_PLACE, "buro", NO_AREA, UNGROUPED, FRIENDS),
                "Start[1] CategoryGroupStart[1, 2] Rosas Büro CategoryGroupFinal[2] Final");
        expectReport(inArea(MARKET_PLACE, "orub", NO_AREA, UNGROUPED, SAVED),
                "Start[2] CategoryGroupStart[2, 2] CategoryGroupFinal[2] Final");
        expectReport(with(inArea(MARKET_PLACE, "", NO_AREA, BY_CATEGORY, FRIENDS, WORK), "maxcount", 1),
                "Start[0] CategoryGroupStart[1, 258] Oma Rosa CategoryGroupFinal[258] "
                        + "CategoryGroupStart[1, 770] Rosas Büro CategoryGroupFinal[770] Final");
    }

    @Test
    void savedPlacesMingleWithThoseOfTheMap() {
        expectReport(with(nearby(MARKET_PLACE, "", SAVED, POINTS_OF_INTEREST), "maxcount", 4),
                "Start[4] Rathaus Café Marktplatz Oma Rosa Tourismusbüro Final");
        expectReport(nearby(MARKET_PLACE, "", SAVED), "Start[3] Oma Rosa Rosas Büro Büro Krone Final");
        expectReport(nearby(new Position(52.5, 13.4), "oma", SAVED, POINTS_OF_INTEREST), "Start[1] Oma Rosa Final");

        Answer answer = searches.ask(freeText(MARKET_PLACE, "krone"));
        expect(tell(answer.events()), "Continue Start[100] Büro Krone Hotel Krone Final", "the report");
        expectValues(answer.items().get(0), "id=7 data_source=0 root_category=" + SAVED);
        expectNear(answer.items().get(0).getInt("distance"), 900, 10, "the distance");
        expectReport(with(freeText(MARKET_PLACE, "krone"), "maxcount", 1), "Start[100] Büro Krone Final");
    }

    @Test
    void recentSearchesComeNewestFirst() {
        double latitude = 46;
        for (String name : new String[] {"Rosenweg 5", "Seestrasse 1", "Rosenweg 7"}) {
            Bundle address = new Bundle();
            address.putString("name", name);
            address.putDouble("latitude", latitude += 0.1);
            Native.VelmorRecentCmd(ADD_ADDRESS, address);
        }
        NativeSearch.reBuildIndexTable(1);
        expectReport(nearby(MARKET_PLACE, "", RECENT), "Start[100] Rosenweg 7 Seestrasse 1 Rosenweg 5 Final");
        expectReport(inArea(MARKET_PLACE, "ROSEN", NO_AREA, UNGROUPED, RECENT),
                "Start[2] CategoryGroupStart[2, 0] Rosenweg 7 Rosenweg 5 CategoryGroupFinal[0] Final");
    }
}
