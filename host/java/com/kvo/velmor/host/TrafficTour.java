package com.kvo.velmor.host;

import com.kvo.velmor.engine.Native;
import com.kvo.velmor.host.Phone.Position;
import java.io.IOException;
import java.io.PrintWriter;
import java.nio.charset.StandardCharsets;
import java.nio.file.Path;
import java.util.List;
import java.util.Locale;

/**
 * TrafficTour STORAGE OUT SERVER: looks at the traffic that the map server reports, has a route led round a closure,
 * and drives towards another one. It keeps pictures, and what it was told.
 */
public final class TrafficTour {
    private static final Position OLD_TOWN = new Position(46.8615, 7.2010), STATION = new Position(46.86585, 7.19204),
                                  SLOPE = new Position(46.85829, 7.21512), OBERLORN = new Position(46.87998, 7.23367);
    /** Where something is the matter. */
    private static final Position BERNER_STRASSE = new Position(46.8660, 7.2075),
                                  RING_ROAD = new Position(46.8620, 7.2070), MARKET = new Position(46.8592, 7.2002),
                                  NEW_BRIDGE = new Position(46.86531, 7.19704);
    /** The street before the station. */
    private static final Position STREET_BEGIN = new Position(46.86660, 7.19185),
                                  STREET_END = new Position(46.86651, 7.19383);
    private static final int WIDTH = 960, HEIGHT = 640, STREETS = 4;
    private static final int PHASE = 10, DRIVE = 3 * PHASE;
    private static final double SPEED = 5;

    private final Phone phone;
    private final Server server;
    private final Traffic traffic;
    private final Path out;
    private final PrintWriter told;
    private boolean isRouteNew;

    private TrafficTour(Phone phone, Server server, Path out, PrintWriter told) {
        this.phone = phone;
        this.server = server;
        this.traffic = new Traffic(phone);
        this.out = out;
        this.told = told;
    }

    public static void main(String[] arguments) throws IOException {
        if (arguments.length != 3) throw new IllegalArgumentException("usage: TrafficTour STORAGE OUT SERVER");
        Path out = Path.of(arguments[1]).toAbsolutePath();
        try (Server server = Server.ofMaps(Path.of(arguments[2]));
                Phone phone = new Phone(Path.of(arguments[0]));
                PrintWriter told = new PrintWriter(out.resolve("traffic.txt").toFile(), StandardCharsets.UTF_8)) {
            server.serve(phone);
            int status = phone.start();
            if (status != 0) throw new IllegalStateException("the engine does not start: status " + status);
            TrafficTour tour = new TrafficTour(phone, server, out, told);
            tour.look();
            tour.plan();
            tour.drive();
            phone.hideMap();
        }
    }

    private void look() throws IOException {
        phone.showMap(WIDTH, HEIGHT);
        phone.setNight(false);
        phone.flyTo(OLD_TOWN, STREETS);
        server.reportTraffic(BERNER_STRASSE, 900, 40, "Stop and go");
        server.reportTraffic(MARKET, 250, 0, "Market day");
        ask();
        savePicture("1-roads");
    }

    private void plan() throws IOException {
        showRoute();
        savePicture("2-route");
        server.reportTraffic(RING_ROAD, 0, 0, "Burst water main");
        ask();
        savePicture("3-closed");
        showRoute();
        savePicture("4-round");
        Native.VelmorClearRoute();
    }

    private void ask() {
        for (Traffic.Event event : traffic.ask(OLD_TOWN)) told.printf("%s: %s%n", event.street(), event.text());
        told.println();
    }

    private void showRoute() {
        Routes routes = new Routes(phone);
        int result = routes.drive(STATION, SLOPE);
        if (result != 0) throw new IllegalStateException("there is no route: " + result);
        routes.show();
        told.println(Native.VelmorGetRouteSummary() + System.lineSeparator());
    }

    /** The bridge ahead is closed after ten seconds, for ten seconds. */
    private void drive() throws IOException {
        phone.hideMap();
        server.endTraffic();
        Native.VelmorCustomizeMap(false); // the driver's view
        phone.showMap(WIDTH, HEIGHT);
        phone.setNight(false);
        phone.drive(STREET_BEGIN, 90, 0);
        phone.flyTo(STREET_BEGIN, STREETS);
        Native.VelmorSetDestination(OBERLORN.latitude(), OBERLORN.longitude(), 0);
        int result = Native.VelmorStartNavigationForDrive();
        if (result != 0) throw new IllegalStateException("guidance does not start: " + result);
        Ride ride = new Ride(phone, SPEED, STREET_BEGIN, STREET_END);
        for (int second = 0; second < DRIVE; ++second) {
            if (second == PHASE) server.reportTraffic(NEW_BRIDGE, 0, 0, "Bridge closed");
            if (second == 2 * PHASE) server.endTraffic();
            if (second % PHASE == 0) traffic.follow();
            driveOneSecond(ride, second);
            if (second % PHASE == PHASE - 1) phone.saveFrame(out.resolve("traffic-drive-%02d.png".formatted(second)));
        }
        Native.VelmorCancelNavigation();
    }

    private void driveOneSecond(Ride ride, int second) {
        ride.driveOneSecond();
        for (Object[] warning : phone.takeCalls("updateNavigationLandmark")) {
            tell(second, "traffic in %.0f m: %s", ((double[]) warning[3])[0], ((String[]) warning[2])[0]);
        }
        for (Object[] ignored : phone.takeCalls("callbackSoundPlayingStart")) tell(second, "(a message)");
        List<Object[]> instructions = phone.takeCalls("updateNavigationInstruction");
        if (isRouteNew && !instructions.isEmpty()) {
            tell(second, "a new route: %.0f m to go", instructions.get(instructions.size() - 1)[8]);
            isRouteNew = false;
        }
        isRouteNew |= !phone.takeCalls("NaviRouteUpdated").isEmpty(); // the next instruction is about it
    }

    private void tell(int second, String line, Object... values) {
        told.printf("%2d s  %s%n", second, String.format(Locale.ROOT, line, values));
    }

    private void savePicture(String name) throws IOException {
        phone.savePicture(out.resolve("traffic-" + name + ".png"));
    }
}
