package com.kvo.velmor.engine;

/**
 * One row of a route's itinerary: what to do at a place, and how it goes on from there. Nothing tells where the road
 * bends between two rows.
 */
public final class ItineraryData {
    /** Where it is to be done, in degrees. */
    public double mLatitude;
    /** Where it is to be done, in degrees. */
    public double mLongitude;
    /** Always 0. */
    public double mAltitude;
    /**
     * What to do, or the address where a leg begins or ends. During guidance the first row is the road that the vehicle
     * is on, with the last turn or nothing here.
     */
    public String mTurn;
    /** How it goes on from there: the road, and how far. Empty at the end of a leg. */
    public String mFollowRoad;
    /** The set of the icon: 1 turns, 2 flags, 0 none. */
    public int mTurnInfo;
    /**
     * The icon in its set. Flags: 0 where a leg begins, 2 where it ends, at a stop on the way as at the destination.
     * Turns: 1 right, 4 left, 7 slightly left, 10 slightly right, 13 sharply right, 16 sharply left, 20 and 33 into a
     * roundabout, 19 out of it, 32 out of it where one drives on the left, 21 turn around to the right, 22 to the left,
     * 23 exit on the right, 29 on the left, 34 go on, 35 ferry, 36 car train, 39 left then right, 40 right then left,
     * 41 keep left, 42 keep right. The first six and the exits are followed by two more each, for the second and the
     * third road on that side.
     */
    public int mTurnEvent;
    /** Metres from here to the next row. */
    public double mDistanceToNextTurn;
}
