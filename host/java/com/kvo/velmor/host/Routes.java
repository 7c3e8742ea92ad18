package com.kvo.velmor.host;

import com.kvo.velmor.engine.Native;
import com.kvo.velmor.host.Phone.Position;
import java.util.List;
import java.util.stream.Stream;

/** What the application does to get a route and to show it. */
public final class Routes {
    /** The steps in which a new route is presented. */
    public static final int TO_DESTINATION = 0, TO_WHOLE_ROUTE = 1, ALONG_ROUTE = 2, TO_DEPARTURE = 3;

    private final Phone phone;

    /** For the engine of that phone. */
    public Routes(Phone phone) {
        this.phone = phone;
    }

    /** Names the places of the next routes, the destination last, after the stops on the way. */
    public static void setWay(Position departure, Position... destinations) {
        Native.VelmorSetDeparture(departure.latitude(), departure.longitude(), 0);
        Native.VelmorSetDestinations(Stream.of(destinations).mapToDouble(Position::latitude).toArray(),
                Stream.of(destinations).mapToDouble(Position::longitude).toArray(), null);
    }

    /** Calculates a route for a car. Answers 0, or why there is none: see ShowRoutingResult in {@link Native}. */
    public int drive(Position departure, Position... destinations) {
        setWay(departure, destinations);
        Native.VelmorStartRoutingForDrive();
        return awaitResult();
    }

    /** Like {@link #drive}, on foot. Later drives need route preferences of their own again. */
    public int walk(Position departure, Position... destinations) {
        setWay(departure, destinations);
        Native.VelmorStartRoutingForWalk();
        return awaitResult();
    }

    /** That of one request which the application has made itself. */
    public int awaitResult() {
        List<Integer> results = awaitResults();
        if (results.size() != 1) throw new IllegalStateException("one request had the results " + results);
        return results.get(0);
    }

    /** All that have come since this was last asked, once no calculation runs. */
    public List<Integer> awaitResults() {
        phone.tickUntil("the route", () -> !Native.VelmorIsRoutingActive());
        return phone.takeCalls("ShowRoutingResult").stream()
                .filter(call -> (int) call[0] == 0)  // the others are about guidance
                .map(call -> (int) call[1]).toList();
    }

    /** Puts the last route on the map, which needs a surface. Its summary and itinerary can be read from then on. */
    public void show() {
        animate(TO_WHOLE_ROUTE);
        animate(ALONG_ROUTE);
    }

    /** Presents the route by one step, and waits for its end. */
    public void animate(int step) {
        phone.takeCalls("animationComplete");
        if (!Native.VelmorStartAnimation(0, step)) throw new IllegalStateException("no surface shows the map");
        phone.tickUntil("step " + step + " of the route's animation",
                () -> !phone.takeCalls("animationComplete").isEmpty());
    }
}
