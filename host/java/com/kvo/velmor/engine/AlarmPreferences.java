package com.kvo.velmor.engine;

/**
 * What the driver is warned of, and how many metres ahead. What is watched on the route only is told everywhere ahead
 * while there is none. See {@link Native#updateNavigationLandmark}. A new object has nothing on:
 * {@link Native#VelmorNavigationGetAlarmPreferences} fills in what holds now.
 */
public final class AlarmPreferences {
    /** Whether {@link Native#updateNavigationSpeedAlarm} comes. On by default. */
    public boolean mSpeedAlarm;
    /** From how many metres on a safety camera is told. 200 by default. */
    public double mAlarmSafetyCameraDistance;
    /** From how many metres on a traffic event is told. 1000 by default. */
    public double mAlarmTrafficDistance;
    /** From how many metres on a rest area is told. 2000 by default. */
    public double mAlarmPOIRestAreaDistance;
    /** From how many metres on a toll station is told. 1000 by default. */
    public double mAlarmPOITollStationDistance;
    /**
     * Whether safety cameras are told: to whoever is guided by car, and else only in the driver's view
     * ({@link Native#VelmorCustomizeMap}). On by default, like all that follow.
     */
    public boolean mMonitorSafetyCamera;
    /** Of the safety cameras, only those on the route of guidance. */
    public boolean mMonitorSafetyCameraOnRoute;
    /** Whether traffic events are told. */
    public boolean mMonitorTraffic;
    /** Of the traffic events, only those on the route of guidance. */
    public boolean mMonitorTrafficOnRoute;
    /** Whether rest areas are told. */
    public boolean mMonitorPOIRestArea;
    /** Of the rest areas, only those on the route of guidance. */
    public boolean mMonitorPOIRestAreaOnRoute;
    /** Whether toll stations are told. */
    public boolean mMonitorPOITollStation;
    /** Of the toll stations, only those on the route of guidance. */
    public boolean mMonitorPOITollStationOnRoute;
}
