package com.kvo.velmor.host;

import com.kvo.velmor.engine.ItineraryData;
import com.kvo.velmor.engine.Native;
import com.kvo.velmor.host.Phone.Position;
import java.io.IOException;
import java.io.PrintWriter;
import java.nio.charset.StandardCharsets;
import java.nio.file.Path;
import java.util.Locale;

/** RouteTour STORAGE OUT: asks for a drive and a walk through the sample town, and keeps their pictures and turns. */
public final class RouteTour {
    private static final Position STATION = new Position(46.86585, 7.19204), SLOPE = new Position(46.85829, 7.21512),
                                  OBERLORN = new Position(46.87998, 7.23367), HARBOUR = new Position(46.85596, 7.20342);
    private static final int WIDTH = 960, HEIGHT = 640;
    private static final int SHOWN_TURN = 3, CLOSE = 2;

    private final Phone phone;
    private final Routes routes;
    private final Path out;
    private final PrintWriter itinerary;

    private RouteTour(Phone phone, Path out, PrintWriter itinerary) {
        this.phone = phone;
        this.routes = new Routes(phone);
        this.out = out;
        this.itinerary = itinerary;
    }

    public static void main(String[] arguments) throws IOException {
        if (arguments.length != 2) throw new IllegalArgumentException("usage: RouteTour STORAGE OUT");
        Path out = Path.of(arguments[1]).toAbsolutePath();
        try (Phone phone = new Phone(Path.of(arguments[0]));
                PrintWriter itinerary =
                        new PrintWriter(out.resolve("route-itinerary.txt").toFile(), StandardCharsets.UTF_8)) {
            int status = phone.start();
            if (status != 0) throw new IllegalStateException("the engine does not start: status " + status);
            new RouteTour(phone, out, itinerary).run();
        }
    }

    private void run() throws IOException {
        phone.showMap(WIDTH, HEIGHT);
        phone.setNight(false);

        long start = System.nanoTime();
        present(routes.drive(STATION, SLOPE, OBERLORN), start);
        takePicture("whole");
        ItineraryData turn = Native.VelmorGetRouteItineraries()[SHOWN_TURN];
        phone.flyTo(new Position(turn.mLatitude, turn.mLongitude), CLOSE);
        takePicture("turn");
        phone.tilt(true);
        takePicture("tilted");
        phone.tilt(false);

        start = System.nanoTime();
        present(routes.walk(STATION, HARBOUR), start);
        takePicture("on-foot");
        Native.VelmorClearRoute();
        phone.hideMap();
    }

    private void present(int result, long start) {
        if (result != 0) throw new IllegalStateException("there is no route: " + result);
        System.out.printf("a route after %d ms, with a tick every 20 ms%n", (System.nanoTime() - start) / 1000000);
        routes.show();
        itinerary.println(Native.VelmorGetRouteSummary());
        for (ItineraryData turn : Native.VelmorGetRouteItineraries()) {
            itinerary.printf(Locale.ROOT, "%9.5f %9.5f  icon %d/%-2d %6.0f m  %s%s%n", turn.mLatitude, turn.mLongitude,
                    turn.mTurnInfo, turn.mTurnEvent, turn.mDistanceToNextTurn, turn.mTurn,
                    turn.mFollowRoad.isEmpty() ? "" : " | " + turn.mFollowRoad);
        }
        itinerary.println();
    }

    private void takePicture(String name) throws IOException {
        phone.savePicture(out.resolve("route-" + name + ".png"));
    }
}
