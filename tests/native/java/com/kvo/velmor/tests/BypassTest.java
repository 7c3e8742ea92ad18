package com.kvo.velmor.tests;

import android.os.Bundle;
import com.kvo.velmor.engine.Native;
import com.kvo.velmor.engine.RoutePreferences;
import com.kvo.velmor.host.Phone.Position;
import com.kvo.velmor.host.Routes;
import com.kvo.velmor.host.Searches;
import java.nio.file.Path;
import java.util.List;
import java.util.stream.Stream;

/** The choices that the sample town does not offer, on the few roads of bypass.tsv. */
class BypassTest extends Suite {
    private static final Position WEST = new Position(46.86, 7.155), EAST = new Position(46.86, 7.245),
                                  ON_THE_MOTORWAY = new Position(46.867, 7.2), DEAD_END = new Position(46.856, 7.24);

    private final RoutePreferences preferences = new RoutePreferences();

    @Override
    Path chooseCard(Path sample) {
        return sample.resolveSibling("card_bypass");
    }

    @Override
    void setUp() {
        super.setUp();
        start();
        phone.showMap(WIDTH, HEIGHT);
    }

    /** A line for each turn. */
    private List<String> drive(Position from, Position... to) {
        Native.VelmorNavigationSetRoutePreferences(preferences);
        expect(new Routes(phone).drive(from, to), 0, "the result");
        Native.VelmorStartAnimation(0, Routes.TO_WHOLE_ROUTE);
        Native.VelmorStopAnimation();
        return Stream.of(Native.VelmorGetRouteItineraries()).map(turn -> turn.mTurn + " " + turn.mFollowRoad).toList();
    }

    private static void expectWords(List<String> turns, String words, boolean areThere) {
        check(turns.toString().contains(words) == areThere, words + (areThere ? " is not in " : " is in ") + turns);
    }

    @Test
    void anAvoidedMotorwayIsTakenOnlyWhereThereIsNoOtherWay() {
        expectWords(drive(WEST, EAST), "A24", true);
        preferences.mAvoidMotorways = true;
        expectWords(drive(WEST, EAST), "A24", false);
        expectWords(drive(WEST, ON_THE_MOTORWAY), "A24", true);
        preferences.mAvoidMotorways = false;
        expectWords(drive(WEST, EAST), "A24", true);
    }

    /** That choice is about what guidance says to a driver who has left the route. */
    @Test
    void whoeverAvoidsTurningAroundStillGetsOutOfADeadEnd() {
        preferences.mAvoidTurnAroundInstruction = true;
        List<String> turns = drive(WEST, DEAD_END, EAST);
        expectWords(turns, "U-turn", true);
        drive(EAST, WEST);  // the last route is remembered
        preferences.mAvoidTurnAroundInstruction = false;
        expect(drive(WEST, DEAD_END, EAST), turns, "the way of whoever does not mind");
    }

    @Test
    void aVillageWithANameOfOneLetterIsListedBesideTheOthers() {
        Searches searches = new Searches(phone);
        List<Bundle> around = searches.ask(Searches.areasAt(EAST)).items();
        int town = around.get(around.size() - 1).getInt("id");
        List<String> parts = searches.ask(Searches.subAreas(town)).items().stream().map(area -> area.getString("name")).sorted().toList();
        expect(parts, List.of("Au, Wallern", "Å, Wallern"), "the villages");
    }
}
