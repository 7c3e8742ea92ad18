package com.kvo.velmor.engine;

/** What kind of route the user wants. */
public final class RoutePreferences {
    public int mTransportMode;
    public int mRouteType;
    public boolean mAvoidFerries;
    public boolean mAvoidMotorways;
    public boolean mAvoidTollRoads;
    public boolean mAvoidTurnAroundInstruction;
    public boolean mUseTraffic;
}
