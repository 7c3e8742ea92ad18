package com.kvo.velmor.tests;

import com.kvo.velmor.engine.Native;
import com.kvo.velmor.host.Phone.Point;
import com.kvo.velmor.host.Phone.Position;
import com.kvo.velmor.host.Routes;
import java.util.LinkedHashMap;
import java.util.List;
import java.util.Map;

/** The driver is guided from where he is. */
class GuidanceTest extends TownSuite {
    /** In metres from the market place: along the road from the station into the town, and away from it. */
    private static final Position STATION = at(-605, 650), SLOPE = at(1150, -190), OBERLORN = at(2560, 2222);
    private static final int IN_USE = -10, CANCELLED = -3, BAD_ARGUMENT = 15;

    private static Position at(double east, double north) {
        return new Position(46.86 + north / 111195, 7.2 + east / 76035);
    }

    private void standAt(Position place) {
        phone.drive(place, 90, 0);
    }

    private void start(Position destination) {
        Native.VelmorSetDestination(destination.latitude(), destination.longitude(), 0);
        expect(Native.VelmorStartNavigationForDrive(), 0, "the start of guidance");
    }

    private void awaitRoute() {
        phone.tickUntil("the route", () -> !phone.takeCalls("NaviRouteUpdated").isEmpty());
    }

    private Object[] awaitInstruction() {
        phone.tickUntil("an instruction", () -> {
            last = phone.takeCalls("updateNavigationInstruction");
            return !last.isEmpty();
        });
        return last.get(last.size() - 1);
    }
    private List<Object[]> last = List.of();

    @Test
    void guidanceTellsTheWayFromHereAndEndsWhenItIsCancelled() {
        expect(Native.VelmorIsNavigationActive(), false, "guidance before a start");
        Native.VelmorSetDestinations(new double[0], new double[0], null);
        check(Native.VelmorStartNavigationForDrive() < 0, "guidance to nowhere begins");
        expect((int) phone.takeCalls("ShowRoutingResult").get(0)[1], BAD_ARGUMENT, "the result without a destination");

        standAt(STATION);
        start(OBERLORN);
        expect(Native.VelmorStartNavigationForDrive(), IN_USE, "a second start");
        awaitRoute();
        Object[] instruction = awaitInstruction();
        double metres = (double) instruction[8];
        check(metres > 3000 && metres < 8000, "it is " + metres + " m to the destination");
        check(getDifference(phone.settle(), town) > 0.003, "no route is drawn");

        Native.VelmorCancelNavigation();
        expect((int) phone.takeCalls("NaviError").get(0)[0], CANCELLED, "the end");
        expect(Native.VelmorIsNavigationActive(), false, "guidance after its end");
        expect(Native.VelmorGetRouteItineraries().length, 0, "the turns that are left");
    }

    @Test
    void guidanceMayEndOrBeginAnewInEveryCallback() {
        standAt(STATION);
        for (String callback : List.of("NaviRouteUpdated", "updateNavigationInstruction", "NaviError")) {
            for (boolean restarts : new boolean[] {false, true}) {
                boolean[] isDone = {false};
                phone.answer(callback, arguments -> {
                    if (isDone[0]) return null;
                    isDone[0] = true;
                    Native.VelmorCancelNavigation();
                    if (restarts) start(SLOPE);
                    return null;
                });
                start(OBERLORN);
                if (callback.equals("NaviError")) Native.VelmorCancelNavigation();
                phone.tickUntil(callback, () -> isDone[0]);
                expect(Native.VelmorIsNavigationActive(), restarts, "guidance after " + callback);
                if (restarts) awaitInstruction();
                Native.VelmorCancelNavigation();
                phone.answer(callback, arguments -> null);
                phone.takeCalls("updateNavigationInstruction");
            }
        }
    }

    private void startWalk(Position from, Position to) {
        standAt(from);
        Native.VelmorSetDestination(to.latitude(), to.longitude(), 0);
        expect(Native.VelmorStartNavigationForWalk(), 0, "the start of the walk");
        phone.tickUntil("the route", () -> {
            standAt(from);
            return !phone.takeCalls("NaviRouteUpdated").isEmpty();
        });
        standAt(from);  // an instruction comes with a fix on the route
    }

    @Test
    void whoWalksIsGuidedToo() {
        startWalk(at(-590, 568), at(-440, 150));
        double metres = (double) awaitInstruction()[8];
        check(metres > 300 && metres < 700, "it is a walk of " + metres + " m");
        for (int i = 1; i <= 40; i++) phone.drive(at(-590 + i * 0.18, 568 - i), 170, 1.4);
        double left = (double) awaitInstruction()[8];
        check(left < metres - 20, "after 40 m it is still " + left + " of " + metres + " m");
        check(phone.takeCalls("NaviError").isEmpty(), "the walk ends");
        Native.VelmorCancelNavigation();
    }

    private void customizeMap(boolean isMapView) {
        Native.VelmorCustomizeMap(isMapView);
        phone.hideMap();
        showTown();
    }

    /** Drives toward the camera at the Torgasse, and answers how many metres away it is when the driver is warned. */
    private double awaitCamera(String state) {
        phone.takeCalls("updateNavigationLandmark");
        phone.drive(at(550, -170), 0, 10);
        phone.drive(at(550, -150), 0, 10);
        phone.tickUntil("a warning while the map is " + state, () -> {
            last = phone.takeCalls("updateNavigationLandmark");
            return !last.isEmpty();
        });
        Object[] warning = last.get(0);
        expect(((String[]) warning[2])[0], "Red light", "the camera at the Torgasse");
        return ((double[]) warning[3])[0];
    }

    private void passCamera() {
        phone.takeCalls("updateNavigationLandmarkZero");
        phone.drive(at(550, 30), 0, 10);
        phone.tickUntil("the end of the warning", () -> !phone.takeCalls("updateNavigationLandmarkZero").isEmpty());
    }

    @Test
    void theDriverIsWarnedOfACameraAhead() {
        customizeMap(false);
        double metres = awaitCamera("on");
        // It comes with the first of the fixes or with the second.
        check(metres > 140 && metres < 180, "it is " + metres + " m to the camera");
        passCamera();

        Map<String, Runnable> actions = new LinkedHashMap<>();
        actions.put("turned to the north", Native::VelmorRotateMapToNorth);
        actions.put("turned by the compass", () -> Native.VelmorRotateMap(90));
        actions.put("hidden", phone::hideMap);
        actions.forEach((state, action) -> {
            action.run();
            awaitCamera(state);
            passCamera();
        });
    }

    @Test
    void whoLooksAtTheMapOrWalksIsNotWarnedOfCameras() {
        for (boolean walks : new boolean[] {false, true}) {
            customizeMap(!walks);
            if (walks) startWalk(at(550, -170), at(550, 100));
            phone.takeCalls("updateNavigationLandmark");
            for (int i = 0; i < 75; ++i) phone.drive(at(550, -170 + i / 50), 0, 1);
            expect(phone.takeCalls("updateNavigationLandmark").size(), 0, "the number of warnings");
        }
    }

    @Test
    void theFollowedRouteStaysOnTheMap() {
        Routes routes = new Routes(phone);
        expect(routes.drive(STATION, OBERLORN), 0, "the route that is planned");
        routes.show();
        phone.flyTo(MARKET_PLACE, TOWN_LEVEL);
        standAt(STATION);
        start(OBERLORN);
        Native.VelmorStartAnimation(0, Routes.TO_WHOLE_ROUTE);  // still of the planned one
        awaitRoute();
        int turns = Native.VelmorGetRouteItineraries().length;
        check(turns > 3, "there are " + turns + " turns");
        routes.animate(Routes.ALONG_ROUTE);
        expect(Native.VelmorGetRouteItineraries().length, turns, "the number of turns after an overview at the start");
        phone.flyTo(MARKET_PLACE, TOWN_LEVEL);
        int[] guided = phone.settle();
        Map<String, Runnable> actions = new LinkedHashMap<>();
        actions.put("the routes were cleared", Native::VelmorClearRoute);
        actions.put("the map was hidden", () -> {
            phone.hideMap();
            expect(Native.VelmorGetRouteItineraries().length, turns, "the number of turns without a map");
            showTown();
        });
        actions.put("another way was looked at", () -> {
            expect(routes.drive(SLOPE, STATION), 0, "another way");
            routes.show();
            check(Native.VelmorGetRouteItineraries().length > turns, "the other way is not on the map");
            check((int) awaitInstruction()[1] < turns, "the next turn is one of the other way");
            Native.VelmorClearRoute();
            phone.flyTo(MARKET_PLACE, TOWN_LEVEL);
        });
        actions.put("the whole of it was looked at", () -> {
            routes.show();
            phone.flyTo(MARKET_PLACE, TOWN_LEVEL);
        });
        actions.put("an animation was stopped", Native::VelmorStopAnimation);
        actions.forEach((event, action) -> {
            action.run();
            expect(Native.VelmorGetRouteItineraries().length, turns, "the number of turns after " + event);
            check(getDifference(phone.settle(), guided) < 0.02, "the route is not drawn after " + event);
        });

        expect(routes.drive(SLOPE, STATION), 0, "a way that is planned on the drive");
        double[] north = {-570};
        phone.tickUntil("the way after a wrong turn", () -> {
            phone.drive(at(550, north[0] += 2), 0, 10);
            for (int i = 0; i < 9; ++i) phone.tick();
            return !phone.takeCalls("NaviRouteUpdated").isEmpty();
        });
        routes.animate(Routes.TO_WHOLE_ROUTE);
        check(isInView(STATION) && !isInView(OBERLORN), "the planned way is gone after a wrong turn");
        Native.VelmorClearRoute();
        routes.animate(Routes.TO_WHOLE_ROUTE);
        check(isInView(at(550, north[0])) && isInView(OBERLORN), "the old way is shown after a wrong turn");
    }

    @Test
    void whatIsPlannedWhileGuidanceBeginsCanBeLookedAt() {
        Routes routes = new Routes(phone);
        standAt(STATION);
        start(OBERLORN);
        expect(routes.drive(SLOPE, STATION), 0, "another way");
        awaitRoute();
        routes.animate(Routes.TO_WHOLE_ROUTE);
        check(isInView(STATION) && !isInView(OBERLORN), "the other way is gone");
    }

    private boolean isInView(Position place) {
        Point point = phone.toPoint(place);
        return point.x() > 0 && point.x() < WIDTH && point.y() > 0 && point.y() < HEIGHT;
    }

    @Test
    void theDriverIsWarnedWhileHeIsTooFast() {
        final int tooFast = 1, normal = 0;
        double[] north = {-570};
        for (int kind : new int[] {tooFast, normal}) {
            double speed = kind == tooFast ? 30 : 5;
            phone.tickUntil("speed alarm " + kind, () -> {
                phone.drive(at(550, north[0] += speed), 0, speed);
                for (int i = 0; i < 10; ++i) phone.tick();
                last = phone.takeCalls("updateNavigationSpeedAlarm");
                return !last.isEmpty() && (int) last.get(last.size() - 1)[0] == kind;
            });
        }
    }

    @Test
    void theEngineMayStopInMidDrive() {
        standAt(STATION);
        start(OBERLORN);
        awaitRoute();
        phone.hideMap();
        Native.VelmorUninitializeEngine();
        expect(Native.VelmorIsNavigationActive(), false, "guidance without an engine");
        start();
        expect(new Routes(phone).drive(STATION, SLOPE), 0, "a route after a new start");
        town = showTown();
    }
}
