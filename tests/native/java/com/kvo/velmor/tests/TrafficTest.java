package com.kvo.velmor.tests;

import com.kvo.velmor.engine.AlarmPreferences;
import com.kvo.velmor.engine.Native;
import com.kvo.velmor.host.Phone.Position;
import com.kvo.velmor.host.Server;
import com.kvo.velmor.host.Traffic;
import java.io.IOException;
import java.nio.file.Files;
import java.util.Arrays;
import java.util.List;
import java.util.function.BooleanSupplier;
import java.util.function.IntPredicate;

/** What the map server reports of the roads is on the map, and the driver hears of it and is led round it. */
class TrafficTest extends Suite {
    private static final Position STATION = new Position(46.86660, 7.19185), OBERLORN = new Position(46.87998, 7.23367),
                                  NEW_BRIDGE = new Position(46.86531, 7.19704);
    private static final int TRAFFIC = 3, IDLE = 0, QUERYING = 2, CANCELLED = -3;
    private static final int STREETS = 4, FIX_EVERY = 40, CLOSED = 0xF80000;

    private Server server;
    private Traffic traffic;
    private int ticks;
    private double metresToGo;

    /** On a card that leaves the layer of traffic out, as most do. */
    @Override
    void setUp() {
        super.setUp();
        try {
            Files.delete(phone.getEngineFolder().resolve("Data/Res/LayersVisibilities.dat"));
            server = Server.ofMaps(programs.resolve("serve_map"));
            server.serve(phone);
        } catch (IOException failure) {
            throw new IllegalStateException(failure);
        }
        start();
        traffic = new Traffic(phone);
        showTown();
    }

    @Override
    void tearDown() {
        super.tearDown();
        server.close();
    }

    private void expectClosedRoad(boolean isShown, String when) {
        long pixels = Arrays.stream(phone.settle()).filter(colour -> (colour & 0xFFFFFF) == CLOSED).count();
        check(isShown ? pixels > 200 : pixels == 0, when + ": a closed road on " + pixels + " pixels");
    }

    @Test
    void aClosedRoadIsListedAndShownUntilItIsOpen() throws IOException {
        phone.flyTo(MARKET_PLACE, STREETS);
        server.reportTraffic(MARKET_PLACE, 300, 0, "Market day");
        expect(traffic.ask(MARKET_PLACE), List.of(new Traffic.Event(4, "Seegasse", "Market day")), "the traffic");
        expect(Native.VelmorGetNumTrafficList(), 1, "the number of events");
        Native.VelmorGetTrafficEventByIndex(0);
        expect(phone.takeCalls("UpdateTrafficEvent").get(0)[3], "Market day", "the event");

        expectClosedRoad(true, "at once");
        Native.VelmorSetLandmarkFilterByType(TRAFFIC, false);
        expectClosedRoad(false, "without traffic");
        Native.VelmorSetLandmarkFilterByType(TRAFFIC, true);
        expectClosedRoad(true, "with traffic again");
        server.endTraffic();
        expect(traffic.ask(MARKET_PLACE), List.of(), "the traffic at the end");
        expectClosedRoad(false, "at the end");
    }

    @Test
    void aCancelledQuestionMayBeAskedAnewInItsCallback() {
        traffic.ask(MARKET_PLACE);
        int[] results = {0, 0};
        phone.answer("updateTrafficQueryResult", arguments -> {
            if ((int) arguments[0] == CANCELLED) results[0] = Native.VelmorTrafficQueryInMapCenter(1000);
            return results[1]++;
        });
        expect(Native.VelmorTrafficQueryInMapCenter(1000), 0, "the question");
        expect(Native.VelmorTrafficCancel(), 0, "its end");
        expect(results[0], 0, "the second question");
        expect(Native.VelmorTrafficGetTrafficUpdateMode(), QUERYING, "the state");
        phone.tickUntil("the second answer", () -> results[1] == 2);
        expect(Native.VelmorTrafficGetTrafficUpdateMode(), IDLE, "the state at the end");
    }

    /** The vehicle rolls away from the station meanwhile. */
    private void driveUntil(String what, BooleanSupplier isSo) {
        phone.tickUntil(what, () -> {
            if (ticks++ % FIX_EVERY == 0) {
                double driven = 0.00007 * ticks / FIX_EVERY;
                phone.drive(new Position(STATION.latitude(), STATION.longitude() + driven), 90, 5);
            }
            for (Object[] call : phone.takeCalls("updateNavigationInstruction")) metresToGo = (double) call[8];
            return isSo.getAsBoolean();
        });
    }

    @Test
    void theDriverIsWarnedOfAClosureAndLedRoundItUntilItEnds() throws IOException {
        AlarmPreferences warnings = new AlarmPreferences();
        Native.VelmorNavigationGetAlarmPreferences(warnings);
        warnings.mMonitorTrafficOnRoute = false; // or there might be a new route before the warning
        Native.VelmorNavigationSetAlarmPreferences(warnings);
        Native.VelmorSetDestination(OBERLORN.latitude(), OBERLORN.longitude(), 0);
        expect(Native.VelmorStartNavigationForDrive(), 0, "the start of guidance");
        driveUntil("the way", () -> metresToGo > 0);
        double direct = metresToGo;

        server.reportTraffic(NEW_BRIDGE, 0, 0, "Bridge closed");
        traffic.follow();
        driveUntil("a warning", () -> phone.takeCalls("updateNavigationLandmark").stream().anyMatch(
                call -> ((String[]) call[2])[0].equals("Neue Brücke")));
        driveUntil("the way round", () -> metresToGo > direct + 300);
        server.endTraffic();
        traffic.follow();
        driveUntil("the direct way", () -> metresToGo < direct + 50);
    }

    private boolean isWarned(IntPredicate seconds) {
        return phone.takeCalls("updateNavigationLandmark").stream().anyMatch(
                call -> ((String[]) call[2])[0].equals("Neue Brücke") && seconds.test(((int[]) call[4])[0]));
    }

    @Test
    void theDriverIsToldWhatASlowRoadCostsHimOnHisWay() throws IOException {
        Native.VelmorCustomizeMap(false);
        showTown();
        server.reportTraffic(NEW_BRIDGE, 60, 40, "Road works");
        traffic.follow();
        Native.VelmorSetDestination(OBERLORN.latitude(), OBERLORN.longitude(), 0);
        expect(Native.VelmorStartNavigationForDrive(), 0, "the start of guidance");
        driveUntil("the seconds", () -> isWarned(seconds -> seconds > 0));
        Native.VelmorCancelNavigation();
        driveUntil("a warning without guidance", () -> isWarned(seconds -> seconds == -1));
    }
}
