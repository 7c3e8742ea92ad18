package com.kvo.velmor.engine;

/** What the driver is warned of, and how many metres ahead. */
public final class AlarmPreferences {
    public boolean mSpeedAlarm;
    public double mAlarmSafetyCameraDistance;
    public double mAlarmTrafficDistance;
    public double mAlarmPOIRestAreaDistance;
    public double mAlarmPOITollStationDistance;
    public boolean mMonitorSafetyCamera;
    public boolean mMonitorSafetyCameraOnRoute;
    public boolean mMonitorTraffic;
    public boolean mMonitorTrafficOnRoute;
    public boolean mMonitorPOIRestArea;
    public boolean mMonitorPOIRestAreaOnRoute;
    public boolean mMonitorPOITollStation;
    public boolean mMonitorPOITollStationOnRoute;
}
