package com.kvo.velmor.tests;

import com.kvo.velmor.engine.AlarmPreferences;
import com.kvo.velmor.engine.ItineraryData;
import com.kvo.velmor.engine.Native;
import com.kvo.velmor.engine.RoutePreferences;
import com.kvo.velmor.host.Phone.Position;
import com.kvo.velmor.host.Routes;
import java.lang.reflect.Field;
import java.util.ArrayList;
import java.util.Arrays;
import java.util.List;
import java.util.function.Consumer;
import java.util.stream.Collectors;
import java.util.stream.Stream;

/** From two places to a line on the map and a list of turns. */
class RouteTest extends TownSuite {
    private static final Position STATION = at(-605, 650), SLOPE = at(1150, -190), OBERLORN = at(2560, 2222),
                                  SEEWIL = at(1190, -3240), HARBOUR = at(260, -450);
    private static final int CANCELLED = 3, NOT_SUPPORTED = 4, BAD_ARGUMENT = 15, NO_ROUTE = 19, OFFLINE = 25;
    private static final int FLAGS = 2, START = 0, ARRIVAL = 2;

    private Routes routes;

    /** In metres from the market place, as the town's table has them. */
    private static Position at(double east, double north) {
        return new Position(46.86 + north / 111195, 7.2 + east / 76035);
    }

    @Override
    void setUp() {
        super.setUp();
        routes = new Routes(phone);
    }

    /** The itinerary of the last route, without the flights that would present it. */
    private List<ItineraryData> readRoute() {
        Native.VelmorStartAnimation(0, Routes.TO_WHOLE_ROUTE);
        Native.VelmorStopAnimation();
        return List.of(Native.VelmorGetRouteItineraries());
    }

    private List<ItineraryData> drive(Consumer<RoutePreferences> choice, Position from, Position... to) {
        RoutePreferences preferences = new RoutePreferences();
        choice.accept(preferences);
        expect(Native.VelmorNavigationSetRoutePreferences(preferences), 0, "the answer to the preferences");
        expect(routes.drive(from, to), 0, "the result");
        return readRoute();
    }

    private static double getLength(List<ItineraryData> turns) {
        return turns.stream().mapToDouble(turn -> turn.mDistanceToNextTurn).sum();
    }

    private static void expectRoad(List<ItineraryData> turns, String road, boolean isTaken) {
        String roads = turns.stream().map(turn -> turn.mFollowRoad).collect(Collectors.joining("; "));
        check(roads.contains(road) == isTaken, road + (isTaken ? " is not in: " : " is in: ") + roads);
    }

    private static void expectFlag(ItineraryData turn, int flag, Position place) {
        expect(List.of(turn.mTurnInfo, turn.mTurnEvent), List.of(FLAGS, flag), "the icon of " + turn.mTurn);
        expectNear(turn.mLatitude, place.latitude(), 0.0003, "the latitude of " + turn.mTurn);
        expectNear(turn.mLongitude, place.longitude(), 0.0003, "the longitude of " + turn.mTurn);
    }

    private void expectThatTheNextRouteWorks() {
        List<ItineraryData> turns = drive(preferences -> {}, STATION, OBERLORN);
        expectFlag(turns.get(turns.size() - 1), ARRIVAL, OBERLORN);
    }

    @Test
    void aRouteIsPresentedStepByStepAndCleared() {
        expect(Native.VelmorGetRouteSummary(), "", "the summary of no route");
        expect(Native.VelmorGetRouteItineraries().length, 0, "the turns of no route");
        for (int step = 0; step <= 5; ++step) Native.VelmorStartAnimation(7, step);
        expectSamePicture(phone.settle(), town, "the town, with nothing to present");
        expect(phone.takeCalls("animationComplete").size(), 0, "the number of moves");

        expect(routes.drive(STATION, SLOPE, OBERLORN), 0, "the result");
        routes.animate(Routes.TO_DESTINATION);
        expectAt(OBERLORN, CENTER);
        routes.animate(Routes.TO_WHOLE_ROUTE);
        int[] bare = phone.settle();
        for (Position place : List.of(STATION, SLOPE, OBERLORN)) {
            var point = phone.toPoint(place);
            check(point.x() > 0 && point.x() < WIDTH && point.y() > 0 && point.y() < HEIGHT, "it is at " + point);
        }
        routes.animate(Routes.ALONG_ROUTE);
        check(getDifference(phone.settle(), bare) > 0.01, "no route is drawn");
        check(Native.VelmorGetRouteSummary().contains(" km "), "the summary is " + Native.VelmorGetRouteSummary());

        Native.VelmorClearRoute();
        check(getDifference(phone.getSurface().read(), bare) < 0.002, "the route is still drawn");
        expect(Native.VelmorGetRouteItineraries().length, 0, "the turns of a cleared route");
        routes.animate(Routes.TO_DEPARTURE);
        expectAt(STATION, CENTER);
        expect(Native.VelmorGetZoomLevel(), 2, "the zoom level at the departure");
    }

    @Test
    void turnsAreLookedAtOneByOne() {
        final int arrow = 0x60E800;
        List<ItineraryData> turns = drive(preferences -> {}, STATION, OBERLORN);
        for (int i = 0; i <= turns.size(); ++i) {
            Native.VelmorZoomToRouteListByIndex(i, i % 2 == 1);
            long green = Arrays.stream(phone.settle()).filter(colour -> (colour & 0xFFFFFF) == arrow).count();
            ItineraryData turn = turns.get(Math.min(i, turns.size() - 1));
            expectAt(new Position(turn.mLatitude, turn.mLongitude), CENTER);
            expect(green > 1000, turn.mTurnInfo != FLAGS, "the arrow of " + turn.mTurn);
        }
    }

    @Test
    void aRouteThatLeadsNowhereIsPresentedToo() {
        expect(routes.drive(STATION, STATION), 0, "the result");
        for (int step = Routes.TO_DESTINATION; step <= Routes.TO_DEPARTURE; ++step) routes.animate(step);
        expectAt(STATION, CENTER);
        expectNear(getLength(readRoute()), 0, 1, "the length");
    }

    @Test
    void anAnimationThatIsInterruptedEndsOnce() {
        record Interruption(String what, Runnable action) {}
        for (Interruption interruption : List.of(new Interruption("a stop", Native::VelmorStopAnimation),
                     new Interruption("a cleared route", Native::VelmorClearRoute),
                     new Interruption("another route", () -> routes.drive(STATION, SLOPE)),
                     new Interruption("a flight", () -> phone.flyTo(HARBOUR, 3)),
                     new Interruption("a new surface", () -> {
                         phone.hideMap();
                         showTown();
                     }))) {
            expect(routes.drive(STATION, OBERLORN), 0, "the result");
            routes.animate(Routes.TO_WHOLE_ROUTE);
            Native.VelmorStartAnimation(0, Routes.ALONG_ROUTE);
            phone.tick();
            interruption.action.run();
            List<Object[]> ends = new ArrayList<>();
            phone.tickUntil("the end after " + interruption.what, () -> ends.addAll(phone.takeCalls("animationComplete")));
            phone.settle();
            expect(ends.size() + phone.takeCalls("animationComplete").size(), 1, "the ends after " + interruption.what);
        }
    }

    @Test
    void destinationsAreVisitedInTheirOrder() {
        Position[] places = {STATION, OBERLORN, SLOPE, SEEWIL};
        List<ItineraryData> flags = drive(preferences -> {}, STATION, OBERLORN, SLOPE, SEEWIL)
                                            .stream()
                                            .filter(turn -> turn.mTurnInfo == FLAGS)
                                            .toList();
        expect(flags.size(), 6, "the number of starts and arrivals");
        for (int i = 0; i < flags.size(); ++i) expectFlag(flags.get(i), i % 2 == 0 ? START : ARRIVAL, places[(i + 1) / 2]);

        Native.VelmorSetDestinations(new double[3], new double[2], new double[3]);
        Native.VelmorStartRoutingForDrive();
        expect(routes.awaitResult(), 0, "the result with the destinations that stay");
        Position next = at(-599, 620);
        Native.VelmorSetDestination(next.latitude(), next.longitude(), 0);
        Native.VelmorStartRoutingForDrive();
        expect(routes.awaitResult(), 0, "the result on one link");
        expect(readRoute().size(), 2, "the number of instructions on one link");
        expectNear(getLength(readRoute()), 30, 4, "the length on one link");
    }

    @Test
    void preferencesChooseTheWay() {
        expectRoad(drive(preferences -> preferences.mRouteType = 1, HARBOUR, SEEWIL), "Autofähre", true);
        expectRoad(drive(preferences -> {
            preferences.mRouteType = 1;
            preferences.mAvoidFerries = true;
        }, HARBOUR, SEEWIL), "Autofähre", false);

        double overTheTollBridge = getLength(drive(preferences -> {}, STATION, OBERLORN));
        check(getLength(drive(preferences -> preferences.mAvoidTollRoads = true, STATION, OBERLORN))
                        > overTheTollBridge + 300,
                "the way without tolls is no longer");

        Position west = at(-700, 40);
        double fastest = getLength(drive(preferences -> {}, west, SLOPE));
        String summary = Native.VelmorGetRouteSummary();
        check(getLength(drive(preferences -> preferences.mRouteType = 1, west, SLOPE)) < fastest, "it is no shorter");
        expectNear(getLength(drive(preferences -> {
            preferences.mTransportMode = 1;
            preferences.mUseTraffic = preferences.mAvoidTurnAroundInstruction = true;
        }, west, SLOPE)), fastest, fastest / 2, "the way of the other vehicle");
        check(!Native.VelmorGetRouteSummary().equals(summary), "the summary does not tell the vehicle");
    }

    @Test
    void aWalkTakesPathsAndItsPreferencesStay() {
        Position promenade = at(-50, -406), market = at(110, 30);
        expect(routes.drive(market, at(-100, 69)), 0, "the result of the drive");
        double drive = getLength(readRoute());
        expect(routes.walk(market, at(-100, 69)), 0, "the result of the walk");
        expectNear(getLength(readRoute()), 215, 10, "the walk against the one-way street");
        check(drive > 400, "the drive of " + drive + " m goes against the one-way street");
        expect(routes.walk(promenade, HARBOUR), 0, "the result of the walk");
        expectRoad(readRoute(), "Seepromenade", true);

        RoutePreferences preferences = new RoutePreferences();
        Native.VelmorNavigationGetRoutePreferences(preferences);
        expect(describe(preferences), "2 0 true true true false false", "the preferences after a walk");
    }

    @Test
    void preferencesComeBackAsTheyWereSet() throws IllegalAccessException {
        RoutePreferences route = new RoutePreferences();
        AlarmPreferences alarms = new AlarmPreferences();
        Runnable read = () -> {
            Native.VelmorNavigationGetRoutePreferences(route);
            Native.VelmorNavigationGetAlarmPreferences(alarms);
        };
        read.run();
        expect(describe(route), "0 0 true false false false true", "the first preferences");
        expect(describe(alarms), "true 200.0 1000.0 2000.0 1000.0" + " true".repeat(8), "the first alarms");
        for (Object object : List.of(route, alarms)) {
            for (Field field : object.getClass().getFields()) {
                Object old = field.get(object);
                field.set(object, old instanceof Boolean isOn ? (Object) !isOn : (Object) 1);
                String changed = describe(object);
                Native.VelmorNavigationSetRoutePreferences(route);
                Native.VelmorNavigationSetAlarmPreferences(alarms);
                field.set(object, old);
                read.run();
                expect(describe(object), changed, "what comes back of " + field.getName());
            }
        }
        expect(Native.VelmorNavigationSetRoutePreferences(null), -1, "the answer to no preferences");
        expect(Native.VelmorNavigationGetAlarmPreferences(null), -1, "the answer to no alarms");
    }

    private static String describe(Object object) {
        return Stream.of(object.getClass().getFields()).map(field -> {
            try {
                return field.get(object).toString();
            } catch (IllegalAccessException failure) {
                throw new AssertionError(failure);
            }
        }).collect(Collectors.joining(" "));
    }

    @Test
    void eachFailureIsHeardOnceAndTheNextRouteWorks() {
        Native.VelmorSetDestination(OBERLORN.latitude(), OBERLORN.longitude(), 0);
        expect(Native.VelmorStartRoutingForDrive(), -NO_ROUTE, "the answer without a departure");
        expect(routes.awaitResult(), NO_ROUTE, "the result without a departure");

        record Failure(String what, int result, Position... destinations) {}
        for (Failure failure : List.of(new Failure("no destination", BAD_ARGUMENT),
                     new Failure("the ocean, where the server may have a map", OFFLINE, new Position(46, -30)),
                     new Failure("no number", NO_ROUTE, new Position(Double.NaN, Double.POSITIVE_INFINITY)),
                     new Failure("a place without tiles", OFFLINE, at(90000, 0)),
                     new Failure("a place far from any road", OFFLINE, at(-18000, 38000)),
                     new Failure("the motorway behind its last exit", NO_ROUTE, at(4700, 1370), OBERLORN))) {
            expect(routes.drive(STATION, failure.destinations), failure.result, "the result of " + failure.what);
            expect(readRoute().size(), 0, "the turns to " + failure.what);
            expectThatTheNextRouteWorks();
        }

        RoutePreferences preferences = new RoutePreferences();
        preferences.mTransportMode = 3;
        Native.VelmorNavigationSetRoutePreferences(preferences);
        expect(routes.drive(STATION, OBERLORN), NOT_SUPPORTED, "the result of no way to travel");
        expectThatTheNextRouteWorks();
    }

    @Test
    void aCancelOrASecondRequestEndsTheFirst() {
        expect(Native.VelmorCancelRouting(), -1, "the answer when nothing runs");
        for (boolean hasBegun : new boolean[] {false, true}) {
            begin(hasBegun);
            expect(Native.VelmorCancelRouting(), 0, "the answer to the cancel");
            check(!Native.VelmorIsRoutingActive(), "it still runs");
            expect(routes.awaitResults(), List.of(CANCELLED), "the results");
            expect(readRoute().size(), 0, "the turns of a cancelled route");

            begin(hasBegun);
            Routes.setWay(STATION, SLOPE);
            expect(Native.VelmorStartRoutingForDrive(), 0, "the answer to the second request");
            expect(routes.awaitResults(), List.of(CANCELLED, 0), "the results");
            List<ItineraryData> turns = readRoute();
            expectFlag(turns.get(turns.size() - 1), ARRIVAL, SLOPE);
        }
    }

    /** A calculation that waits for its turn, or has its thread. */
    private void begin(boolean hasBegun) {
        Routes.setWay(SEEWIL, OBERLORN, STATION);
        expect(Native.VelmorStartRoutingForDrive(), 0, "the answer to the request");
        if (hasBegun) phone.tick();
        check(Native.VelmorIsRoutingActive(), "it does not run");
    }

    @Test
    void theCallbackMayShowTheRouteAndAskForTheNext() {
        int[] turnCount = {0};
        phone.answer("ShowRoutingResult", arguments -> {
            phone.answer("ShowRoutingResult", next -> null);
            turnCount[0] = readRoute().size();
            Routes.setWay(STATION, SLOPE);
            return Native.VelmorStartRoutingForDrive();
        });
        begin(false);
        expect(routes.awaitResults(), List.of(0, 0), "the results");
        check(turnCount[0] > 4, "the callback found " + turnCount[0] + " turns");
        List<ItineraryData> turns = readRoute();
        expectFlag(turns.get(turns.size() - 1), ARRIVAL, SLOPE);
    }

    @Test
    void theSurfaceOrTheEngineMayGoMeanwhile() {
        expectThatTheNextRouteWorks();
        begin(true);
        phone.hideMap();
        expect(routes.awaitResult(), 0, "the result without a surface");
        showTown();

        for (boolean hasBegun : new boolean[] {false, true}) {
            expectThatTheNextRouteWorks();
            Native.VelmorStartAnimation(0, Routes.ALONG_ROUTE);
            begin(hasBegun);
            phone.close();
            expect(routes.awaitResults(), List.of(CANCELLED), "the results at the stop");
            start();
            showTown();
        }

        phone.answer("ShowRoutingResult", arguments -> {
            Native.VelmorUninitializeEngine();
            return null;
        });
        begin(false);
        expect(routes.awaitResult(), 0, "the result that stops the engine");
        expect(Native.VelmorGetEngineStatus(), 1, "the status");
        phone.loseSurface();
    }
}
