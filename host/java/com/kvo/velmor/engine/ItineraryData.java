package com.kvo.velmor.engine;

/** One instruction of a route. */
public final class ItineraryData {
    public double mLatitude;
    public double mLongitude;
    public double mAltitude;
    public String mTurn;
    public String mFollowRoad;
    public int mTurnInfo;
    public int mTurnEvent;
    public double mDistanceToNextTurn;
}
