package com.kvo.velmor.engine;

import android.os.Bundle;
import android.view.Surface;
import com.kvo.velmor.engine.service.DataTask;

/**
 * Both directions between the application and the engine: its natives, and the static methods and fields that it uses.
 * The library finds all of them by name. The thread that starts the engine makes all calls and gets all callbacks.
 */
public final class Native {
    /** Gets every callback by its name, and answers those that have a result. */
    public interface Application {
        Object call(String name, Object... arguments);
    }

    public static Application application;

    /** Where the storage is mounted. The engine's files lie below the first, in .data/navigator. Both may be the same. */
    public static String StoragePath;
    public static String StoragePath2nd;
    /** What was last picked on the map. */
    public static Bundle LandmarkPack;
    public static String GreenPinCapturePath;

    static {
        System.loadLibrary("VelmorEngine");
    }

    private Native() {}

    // The engine
    /**
     * The engine logs what is as grave as its level, and worse: 0 everything, 3 information, 4 warnings, 5 errors. The
     * bridge logs what happens, and of its details one kind: 2 for tracing, 3 information, 4 warnings, 6 errors. With
     * plainLines borders and streams are drawn as the graphics library's own lines.
     */
    public static native void VelmorInitializeEngine(boolean plainLines, int engineLogLevel, int bridgeLogLevel);
    public static native void VelmorUninitializeEngine();
    public static native int VelmorGetEngineStatus();
    public static native void VelmorSetPOICategoryInfo(int count, int[] categories, int[] filters);
    public static native void JNIEngineNotifyObservers();
    public static native void JNIEngineNotifyKVO();
    public static native void VelmorCustomizeMap(boolean isMapView);
    public static native void VelmorNotifySDCardStatus(boolean isGone);
    public static native String VelmorGetSDKVersion();
    public static native int VelmorRunPostCmd(int handle, Bundle bundle);
    public static native int VelmorNotifyConnectivityChange(boolean isConnected);
    public static native void VelmorSetCompassRenderingRect(int left, int top, int right, int bottom);
    public static native void VelmorSetGpsArrowSize(int width, int height);
    public static native void VelmorUpdateCommonSettings();

    // The map
    public static native void VelmorSetSurface(Surface surface);
    public static native void VelmorDestorySurface();
    public static native void VelmorSetEglSurface(int width, int height);
    public static native void VelmorDestoryEglSurface();
    public static native void VelmorSetBackgroundSurface(int width, int height);
    public static native void VelmorDestoryBackgroundSurface();
    public static native void VelmorUpdateMap();
    public static native void VelmorUpdateMapColors(double latitude, double longitude, double altitude);
    public static native void VelmorSetMapCenter(double latitude, double longitude, double altitude, int level);
    public static native boolean VelmorSetFocusArea(int left, int top, int right, int bottom);
    public static native boolean VelmorSaveScreenshot(String path, int width, int height, double latitude,
            double longitude, double altitude, int level);
    public static native boolean VelmorGet3DMode();
    public static native void VelmorSet3DMode(boolean is3D);
    public static native void VelmorSetGpsAccuracyCircle(boolean isShown);
    public static native void VelmorEnterFilterAnimation();
    public static native void VelmorExitFilterAnimation();
    public static native int VelmorGetNumZoomLevel();
    public static native int VelmorGetZoomLevel();
    public static native void VelmorSetZoomLevel(int level, int x, int y);
    public static native void VelmorSetZoomLevelXY(int level, int x, int y, int durationMs);
    public static native void VelmorSetMeZoomLevel(int level, boolean animate);
    public static native void VelmorStartZoomInMap();
    public static native void VelmorStartZoomOutMap();
    public static native void VelmorStartZoomInMapXY(int x, int y);
    public static native void VelmorStartZoomOutMapXY(int x, int y);
    public static native void VelmorStopZoom();
    public static native void VelmorStartPanning();
    public static native void VelmorPanMap(int dx, int dy);
    public static native void VelmorFlipMap(int dx, int dy);
    public static native void VelmorStopPanning(boolean keepsCenter);
    public static native void VelmorRotateMap(int heading);
    public static native void VelmorRotateMapCoord(int source, int heading, int x, int y);
    public static native void VelmorRotateMapToNorth();
    public static native void VelmorTransformScreenToWgs(int x, int y);
    public static native void VelmorTransformWgsToScreen(double latitude, double longitude, double altitude);
    public static native boolean TransformRealToMapWgs(double latitude, double longitude);
    public static native void VelmorZoomToCoordinates(double latitude, double longitude, double altitude, int level);
    public static native void VelmorZoomToRouteListByIndex(int index, boolean animate);
    public static native boolean VelmorStartAnimation(int value, int step);
    public static native boolean VelmorStopAnimation();
    public static native Bundle VelmorGetLandmarks(int x, int y);
    public static native int VelmorGetLandmark(int x, int y);
    public static native int VelmorGetLandmarkDetailByIndex(int x, int y, int index);
    /** From now on a tap finds nothing, until there is a new surface. */
    public static native void VelmorGetLandmarkDone();
    public static native boolean VelmorDisplayMePinLandmark(boolean isShown);
    public static native boolean VelmorGetLandmarkFilter(boolean[] flags);
    public static native boolean VelmorSetLandmarkFilter(boolean[] flags);
    public static native boolean VelmorGetLandmarkFilterByIndex(int index);
    public static native void VelmorSetLandmarkFilterByIndex(int index, boolean isShown);
    public static native int VelmorGetLandmarkCategoryNum();
    public static native boolean VelmorGetLandmarkFilterByName();
    public static native void VelmorSetLandmarkFilterByName(boolean isOn, String name);
    public static native boolean VelmorGetLandmarkFilterByType(int type);
    public static native void VelmorSetLandmarkFilterByType(int type, boolean isShown);
    public static native int VelmorGetNumTrafficList();
    public static native boolean VelmorGetTrafficEventByIndex(int index);
    public static native boolean VelmorGetAddress(double latitude, double longitude, double altitude);

    // Memory and version
    public static native int[] VelmorSupportGetMemoryUsage();
    public static native String[] VelmorSupportGetSummary();
    public static native int DebugGetMaxUsedMemory();
    public static native int DebugGetUsedMemory();
    public static native int DebugResetMaxUsedMemory();

    // Settings
    public static native boolean VelmorSettingsGetFollowGPS();
    public static native boolean VelmorSettingsGetCompass();
    public static native boolean VelmorSettingsGetNightDayColors();
    public static native int VelmorSettingsGetVolume();
    public static native int VelmorSettingsGetEnableLanguageList();
    public static native boolean VelmorSettingsGetApplyPOIFilter();
    public static native boolean VelmorSettingsGetEnableSpeedWarning();
    public static native boolean VelmorSettingsGetUseMetric();
    public static native int VelmorSettingsGetGuidanceMode();
    public static native int VelmorSettingsGetNavigationMode();
    public static native boolean VelmorSettingsGetEnableSafetyCamera();
    public static native int VelmorSettingsGetTrafficRadius();
    public static native int VelmorSettingsGetTrafficInterval();
    public static native boolean VelmorSettingsGetEnableLaneInfo();
    public static native boolean VelmorSettingsGetAvoidFerries();
    public static native boolean VelmorSettingsGetAvoidTollRoads();
    public static native boolean VelmorSettingsGetAvoidMotorways();
    public static native void VelmorSettingsSetNightDayColors(boolean isOn);
    public static native void VelmorSettingsSetCompass(boolean isOn);
    /** 0 to 10. Each start begins with 10 again. */
    public static native void VelmorSettingsSetVolume(int volume);
    public static native void VelmorSettingsSetEnableLanguageList(int index);
    public static native void VelmorSettingsSetApplyPOIFilter(boolean isOn);
    public static native void VelmorSettingsSetEnableSpeedWarning(boolean isOn);
    public static native void VelmorSettingsSetUseMetric(boolean isOn);
    public static native void VelmorSettingsSetGuidanceMode(int mode);
    public static native void VelmorSettingsSetNavigationMode(int mode);
    public static native void VelmorSettingsSetEnableSafetyCamera(boolean isOn);
    public static native void VelmorSettingsSetEnableLaneInfo(boolean isOn);
    public static native void VelmorSettingsSetAvoidFerries(boolean isOn);
    public static native void VelmorSettingsSetAvoidTollRoads(boolean isOn);
    public static native void VelmorSettingsSetAvoidMotorways(boolean isOn);
    public static native void VelmorSettingsSetMapScale(boolean isOn);
    public static native boolean VelmorSettingsGetMapScale();
    public static native void VelmorSettingsSetFPS(boolean isOn);
    public static native boolean VelmorSettingsGetFPS();
    public static native void VelmorSettingsSetStreetInfo(boolean isOn);
    public static native boolean VelmorSettingsGetStreetInfo();
    public static native void VelmorSettingsSetDpi(int x, int y);
    public static native boolean VelmorSettingsGetInternet();
    /** Allows connections, also with false. The boolean "preferences_mapview_online_mode" forbids them. */
    public static native void VelmorSettingsSetInternet(boolean isOn);
    public static native void VelmorSettingsSetFollowGPS(boolean isOn);
    public static native boolean VelmorSettingsSetCompassPosition(int x, int y);
    public static native boolean VelmorSettingsGetCompassPosition();
    public static native int VelmorSettingsGetNumLanguageList();
    public static native void VelmorSettingsGetLanguageListByIndex(int index);
    public static native int VelmorSettingsGetNumVoiceGuidanceList();
    public static native void VelmorSettingsGetVoiceGuidanceByIndex(int index);
    public static native void VelmorSettingsSetTrafficPreference(int interval, int radius);
    public static native void VelmorSettingsSetEnablePOIWarning(boolean isOn);
    public static native boolean VelmorSettingsGetEnablePOIWarning();
    public static native void VelmorSettingsSetEnableWendmarkWarning(boolean isOn);
    public static native boolean VelmorSettingsGetEnableWendmarkWarning();
    public static native void VelmorSettingsSetEnableVoiceGuidance(int index);
    public static native int VelmorSettingsGetEnableVoiceGuidance();
    /** Changes nothing: the texts are in the phone's language. */
    public static native boolean VelmorSetLanguage(String language, String country);
    public static native String VelmorSettingsGetString(String key);
    public static native void VelmorSettingsSetString(String key, String value);
    public static native int VelmorSettingsGetInt(String key);
    public static native void VelmorSettingsSetInt(String key, int value);
    public static native boolean VelmorSettingsGetBoolean(String key);
    public static native void VelmorSettingsSetBoolean(String key, boolean value);

    // The content store
    public static native boolean VelmorStoreOpenCatalog(int type, DataTask task);
    public static native boolean VelmorStoreCommand(Bundle command, DataTask task);
    public static native boolean VelmorStoreItemAction(Bundle action, DataTask task);
    public static native boolean VelmorStoreGetItemList(int kind, int detail, DataTask task);

    // Routes and guidance
    public static native String VelmorGetRouteSummary();
    public static native ItineraryData[] VelmorGetRouteItineraries();
    public static native int VelmorNavigationSetRoutePreferences(RoutePreferences preferences);
    public static native int VelmorNavigationGetRoutePreferences(RoutePreferences preferences);
    public static native int VelmorNavigationSetAlarmPreferences(AlarmPreferences preferences);
    public static native int VelmorNavigationGetAlarmPreferences(AlarmPreferences preferences);
    public static native void VelmorSetDeparture(double latitude, double longitude, double altitude);
    public static native void VelmorSetDestination(double latitude, double longitude, double altitude);
    public static native void VelmorSetDestinations(double[] latitudes, double[] longitudes, double[] altitudes);
    public static native void VelmorSetMuteInNavigation(boolean isMute);
    public static native boolean VelmorIsMuteInNavigation();
    public static native int VelmorStartRoutingForWalk();
    public static native int VelmorStartRoutingForDrive();
    public static native int VelmorCancelRouting();
    public static native boolean VelmorIsRoutingActive();
    public static native void VelmorClearRoute();
    /** Chooses preferences that stay: before the next drive, set its own again. */
    public static native int VelmorStartNavigationForWalk();
    public static native int VelmorStartNavigationForDrive();
    public static native void VelmorCancelNavigation();
    public static native void VelmorUpdateNavigationSound();
    public static native boolean VelmorIsNavigationActive();

    // Traffic
    public static native int VelmorTrafficGetTrafficUpdateMode();
    public static native int VelmorTrafficQueryInMapCenter(int radius);
    public static native int VelmorTrafficQuery(double latitude, double longitude, int radius);
    public static native int VelmorTrafficCancel();

    // Positions
    public static native void VelmorInitializeGps();
    public static native void VelmorUninitializeGps();
    /** Times are milliseconds since 1970, the speed is metres a second, and the bearing degrees from north. */
    public static native void VelmorSetGpsPosition(long satelliteTime, long fixTime, double latitude, double longitude,
            boolean hasAltitude, double altitude, boolean hasAccuracy, double accuracy, boolean hasBearing,
            double bearing, boolean hasSpeed, double speed, int provider);
    public static native void VelmorStartGpsSatellite();
    public static native void VelmorSetGpsSatellite(int number, double azimuth, double elevation, double signal,
            boolean isUsed);
    public static native void VelmorFinishGpsSatellite(int usedCount);
    public static native void VelmorSetGpsStatus(int status);

    // Pins and places
    public static native int VelmorAddTemporaryLandmark(int x, int y);
    public static native int VelmorAddTemporaryLandmarkCoord(double latitude, double longitude, double altitude);
    public static native int VelmorRemoveTemporaryLandmark(int id);
    public static native boolean VelmorRemoveAllTemporaryLandmark();
    public static native boolean VelmorUpdateTemporaryLandmarkAddress(int id, String country, String state,
            String county, String city, String street, String houseNumber, String countryCode);
    public static native int VelmorAddIndicatorLandmark(int x, int y, String iconPath);
    public static native int VelmorAddIndicatorLandmarkCoord(double latitude, double longitude, double altitude,
            String iconPath);
    public static native int VelmorAddIndicatorLandmarksCoord(LandmarkInfo[] landmarks);
    public static native boolean VelmorRemoveIndicatorLandmark();
    public static native boolean VelmorRemoveIndicatorLandmarkbyID(int id);
    public static native boolean VelmorAddWendmarkLandmark(double latitude, double longitude, double altitude, int id);
    public static native boolean VelmorRemoveWendmarkLandmark(int id);
    public static native void VelmorRemoveAllWenmdrakLandmark();
    public static native boolean VelmorAddContactCLandmark(double latitude, double longitude, double altitude, int id);
    public static native boolean VelmorRemoveContactLandmark(int id);
    public static native void VelmorRemoveAllContactLandmark();

    // Recent searches
    public static native int VelmorRecentCmd(int command, Bundle arguments);

    // Countries
    public static native String[] VelmorMapDetailsGetCountryNameByCountryCode(String[] codes);
    public static native String VelmorMapDetailsGetCountryNameByCoordinates(double latitude, double longitude);
    public static native String VelmorMapDetailsGetCountryCodeByCoordinates(double latitude, double longitude);

    // Callbacks of the start
    static String getDeviceId() { return (String) application.call("getDeviceId"); }
    static String getSettingFileName() { return (String) application.call("getSettingFileName"); }
    static void SetNumOfZoomLevel(int count) { application.call("SetNumOfZoomLevel", count); }
    static void SetNumOfLandmarkCategory(int count) { application.call("SetNumOfLandmarkCategory", count); }

    // Callbacks of the drawing surface
    static boolean EglInitialize() { return Boolean.TRUE.equals(application.call("EglInitialize")); }
    static boolean EglIsInitialize() { return Boolean.TRUE.equals(application.call("EglIsInitialize")); }
    static boolean EglIsSharing() { return Boolean.TRUE.equals(application.call("EglIsSharing")); }
    static boolean EglMakeCurrent() { return Boolean.TRUE.equals(application.call("EglMakeCurrent")); }
    static boolean EglDoneCurrent() { return Boolean.TRUE.equals(application.call("EglDoneCurrent")); }
    static void notifyMapRenderedComplete(int status) { application.call("notifyMapRenderedComplete", status); }

    // Callbacks of the map, guidance, traffic and the phone
    /**
     * The way ahead, in metres and seconds. The index is the place in {@link #VelmorGetRouteItineraries}, followRoad says
     * what to do, and turnFamily and turnIndex are the icon, as in {@link ItineraryData}. The lanes may be null.
     */
    static void updateNavigationInstruction(double speed, int index, boolean hasPosition, String nextStreet,
            String followRoad, int turnFamily, int turnIndex, double toTurn, double toDestination, int seconds,
            double travelled, String street, LaneInfo lanes) {
        application.call("updateNavigationInstruction", speed, index, hasPosition, nextStreet, followRoad, turnFamily,
                turnIndex, toTurn, toDestination, seconds, travelled, street, lanes);
    }
    static void updateNavigationLandmark(int[] types, int[] categories, String[] names, double[] distances,
            int[] delays) {
        application.call("updateNavigationLandmark", types, categories, names, distances, delays);
    }
    static void updateNavigationLandmarkZero() { application.call("updateNavigationLandmarkZero"); }
    /** 1 for faster than the limit, which is the speed, and 0 for no more. */
    static void updateNavigationSpeedAlarm(int kind, double speed) {
        application.call("updateNavigationSpeedAlarm", kind, speed);
    }
    static void NaviRouteUpdated() { application.call("NaviRouteUpdated"); }
    static void NaviDestinationReach() { application.call("NaviDestinationReach"); }
    static void NaviError(int code) { application.call("NaviError", code); }
    static void updateTrafficQueryResult(int reason, double latitude, double longitude, int[] categories, long[] times,
            String[] names, String[] descriptions) {
        application.call("updateTrafficQueryResult", reason, latitude, longitude, categories, times, names,
                descriptions);
    }
    static void ShowRoutingResult(int kind, int result) { application.call("ShowRoutingResult", kind, result); }
    static void SetPOIGeoCode(double latitude, double longitude, double altitude) {
        application.call("SetPOIGeoCode", latitude, longitude, altitude);
    }
    static void SetScreenXY(int x, int y) { application.call("SetScreenXY", x, y); }
    static boolean GetTelephonyInUse() { return Boolean.TRUE.equals(application.call("GetTelephonyInUse")); }
    static void SetCommonData(String text, int value) { application.call("SetCommonData", text, value); }
    static void NetworkConnectionStatusUpdate(boolean isOnline) {
        application.call("NetworkConnectionStatusUpdate", isOnline);
    }
    static void UpdateAddress(String country, String state, String county, String city, String street,
            String houseNumber) {
        application.call("UpdateAddress", country, state, county, city, street, houseNumber);
    }
    static void UpdateTrafficEvent(int code, String name, String date, String description) {
        application.call("UpdateTrafficEvent", code, name, date, description);
    }
    static void animationComplete(int value, int step) { application.call("animationComplete", value, step); }
    static void getLocaleString() { application.call("getLocaleString"); }
    static void sendMapDownloadNotify(int kind, String[] codes, String[] names) {
        application.call("sendMapDownloadNotify", kind, codes, names);
    }
    static void sendMapControlNotify(int animations, int detailLevel, double latitude, double longitude,
            double altitude) {
        application.call("sendMapControlNotify", animations, detailLevel, latitude, longitude, altitude);
    }
    static void updateAutoZoomLevelChange(int level) { application.call("updateAutoZoomLevelChange", level); }
    static boolean CancelAnimation() { return Boolean.TRUE.equals(application.call("CancelAnimation")); }
    static void notifyStorageIOError(int code) { application.call("notifyStorageIOError", code); }
    static void updatetransformLocation(double latitude, double longitude) {
        application.call("updatetransformLocation", latitude, longitude);
    }
    /** Asks for {@link #VelmorRunPostCmd} with the same handle and bundle, after that time. */
    static int postDelay(int handle, Bundle bundle, int milliseconds) {
        return application.call("postDelay", handle, bundle, milliseconds) instanceof Integer answer ? answer : 0;
    }
    static void enableTimerForPeriod(long milliseconds) { application.call("enableTimerForPeriod", milliseconds); }
    static void callbackSoundPlayingStart() { application.call("callbackSoundPlayingStart"); }
    static void callbackSoundPlayingComplete() { application.call("callbackSoundPlayingComplete"); }

    // Callbacks of the search
    static void callbackPOIStreet(Bundle item) { application.call("callbackPOIStreet", item); }
    static void callbackAdmin(Bundle item) { application.call("callbackAdmin", item); }
    static void callbackItem(Bundle item) { application.call("callbackItem", item); }
    static void callbackCategory(String name, int id, int count) {
        application.call("callbackCategory", name, id, count);
    }
    static void callbackNearbyStart(int count) { application.call("callbackNearbyStart", count); }
    static void callbackNearbyFinal() { application.call("callbackNearbyFinal"); }
    static void callbackPOIGroupingSearchStart(int count) { application.call("callbackPOIGroupingSearchStart", count); }
    static void callbackCategoryGroupStart(int count, int group) {
        application.call("callbackCategoryGroupStart", count, group);
    }
    static void callbackCategoryGroupFinal(int group) { application.call("callbackCategoryGroupFinal", group); }
    static void callbackPOIGroupingSearchFinal() { application.call("callbackPOIGroupingSearchFinal"); }
    static void callbackAdminGroupingSearchStart(int count) {
        application.call("callbackAdminGroupingSearchStart", count);
    }
    static void callbackAdminGroupStart(int count, int level, int area, String name) {
        application.call("callbackAdminGroupStart", count, level, area, name);
    }
    static void callbackAdminGroupFinal(int count, int level, int area, String name) {
        application.call("callbackAdminGroupFinal", count, level, area, name);
    }
    static void callbackAdminGroupingSearchFinal() { application.call("callbackAdminGroupingSearchFinal"); }
    static void callbackCategoryEnumStart(int count) { application.call("callbackCategoryEnumStart", count); }
    static void callbackCategoryEnumFinal() { application.call("callbackCategoryEnumFinal"); }
    static void callbackAdminEnumStart(int count) { application.call("callbackAdminEnumStart", count); }
    static void callbackAdminEnumFinal() { application.call("callbackAdminEnumFinal"); }
    static void callbackReverseGeoCodeStart(int count) { application.call("callbackReverseGeoCodeStart", count); }
    static void callbackReverseGeoCodeFinal() { application.call("callbackReverseGeoCodeFinal"); }
    static void callbackExactAddressSearchStart(int count) {
        application.call("callbackExactAddressSearchStart", count);
    }
    static void callbackExactAddressSearchFinal() { application.call("callbackExactAddressSearchFinal"); }
    static void callbackContinue() { application.call("callbackContinue"); }
    static void callbackStart(int count) { application.call("callbackStart", count); }
    static void callbackFinal() { application.call("callbackFinal"); }

    // Callbacks of the content store
    static void callbackStoreOpenCatalogStart(DataTask task) {
        application.call("callbackStoreOpenCatalogStart", task);
    }
    static void callbackAddBundle(Bundle item, DataTask task) { application.call("callbackAddBundle", item, task); }
    static void callbackStoreOpenCatalogResult(DataTask task) {
        application.call("callbackStoreOpenCatalogResult", task);
    }
    static void callbackStoreOpenCatalogFinal(DataTask task) {
        application.call("callbackStoreOpenCatalogFinal", task);
    }
    static void callbackContentStoreUpdateProgress(long id, int progress, DataTask task) {
        application.call("callbackContentStoreUpdateProgress", id, progress, task);
    }
}
