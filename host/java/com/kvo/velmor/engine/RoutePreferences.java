package com.kvo.velmor.engine;

/** What kind of route the user wants. */
public final class RoutePreferences {
    /** 0 and 1 drive, 2 walks. */
    public int mTransportMode;
    /** 0 for the fastest, 1 for the shortest. */
    public int mRouteType;
    public boolean mAvoidFerries;
    public boolean mAvoidMotorways;
    public boolean mAvoidTollRoads;
    public boolean mAvoidTurnAroundInstruction;
    public boolean mUseTraffic;
}
