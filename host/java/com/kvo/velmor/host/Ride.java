package com.kvo.velmor.host;

import com.kvo.velmor.host.Phone.Position;

/**
 * Drives along a line of places without a receiver, straight from each to the next. On a slow computer the vehicle goes as
 * far, with fewer fixes: the engine looks at the clock.
 */
public final class Ride {
    private static final double DEGREE = 111195;  // metres
    private static final long SECOND = 1_000_000_000;

    private final Phone phone;
    private final double speed;
    private final Position[] places;
    private final long start = System.nanoTime();

    /** It begins now, at so many metres a second. Where a road bends it needs a place, or it leaves the road. */
    public Ride(Phone phone, double speed, Position... places) {
        this.phone = phone;
        this.speed = speed;
        this.places = places;
    }

    /** Since it began. */
    public long getSeconds() { return (System.nanoTime() - start) / SECOND; }

    /** Tells the engine where the vehicle is now, and ticks until the next fix is due. At the last place it stands. */
    public void driveOneSecond() {
        long now = System.nanoTime();
        double left = speed * (now - start) / SECOND;
        int leg = 0;
        while (leg + 2 < places.length && left > getLength(leg)) left -= getLength(leg++);
        double share = Math.min(left / getLength(leg), 1);
        Position from = places[leg], to = places[leg + 1];
        Position place = new Position(from.latitude() + share * (to.latitude() - from.latitude()),
                from.longitude() + share * (to.longitude() - from.longitude()));
        phone.drive(place, getHeading(leg), share < 1 ? speed : 0);
        phone.tickUntil("the next second", () -> System.nanoTime() - now >= SECOND);
    }

    private double getEast(int leg) {
        return (places[leg + 1].longitude() - places[leg].longitude())
                * Math.cos(Math.toRadians(places[leg].latitude()));
    }

    private double getLength(int leg) {
        return Math.hypot(getEast(leg), places[leg + 1].latitude() - places[leg].latitude()) * DEGREE;
    }

    private double getHeading(int leg) {
        double north = places[leg + 1].latitude() - places[leg].latitude();
        return (Math.toDegrees(Math.atan2(getEast(leg), north)) + 360) % 360;
    }
}
