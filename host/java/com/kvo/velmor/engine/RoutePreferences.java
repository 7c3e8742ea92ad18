package com.kvo.velmor.engine;

/**
 * What kind of route the user wants. A new object has nothing on: {@link Native#VelmorNavigationGetRoutePreferences}
 * fills in what holds now.
 */
public final class RoutePreferences {
    /** 0 and 1 drive, 2 walks. With any other there is no route: {@link Native#ShowRoutingResult} tells 4. */
    public int mTransportMode;
    /** 0 for the fastest, 1 for the shortest. */
    public int mRouteType;
    /** Takes a ferry only where no other way leads there. On by default. */
    public boolean mAvoidFerries;
    /** Takes a motorway only where no other way leads there. */
    public boolean mAvoidMotorways;
    /** Takes a toll road only where no other way leads there. */
    public boolean mAvoidTollRoads;
    /** Guidance never asks the driver to turn around. Calculated routes stay the same. */
    public boolean mAvoidTurnAroundInstruction;
    /** Leads round closures and jams that the map server tells. On by default. */
    public boolean mUseTraffic;
}
