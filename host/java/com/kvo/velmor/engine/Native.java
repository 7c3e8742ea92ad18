package com.kvo.velmor.engine;

import android.os.Bundle;
import android.view.Surface;
import com.kvo.velmor.engine.service.DataTask;

/**
 * Both directions between the application and the engine: its natives, and the static methods and fields that it uses.
 * The library finds all of them by name. The thread that starts the engine makes all calls and gets all callbacks.
 *
 * <p>No native throws. Without an engine it writes a line to the log, does nothing and answers false, null, 0 or -1. So
 * do those that move the map or ask it, without the surface of {@link #VelmorSetEglSurface}.
 *
 * <p>Points and sizes are pixels of the surface, from its upper left corner. Positions are degrees north and east,
 * altitudes metres, and headings degrees clockwise from north. Zoom levels lead from 0, the closest, to 15, the world.
 */
public final class Native {
    /** Gets every callback by its name, and answers those that have a result. */
    public interface Application {
        /**
         * The callback of that name in {@link Native}. Null will do where it has no result; exceptions go to the log.
         */
        Object call(String name, Object... arguments);
    }

    /** What gets the callbacks. Set it before the engine starts. */
    public static Application application;

    /**
     * Where the storage is mounted, in 127 bytes at most: the engine's files lie below it, in .data/navigator. Each
     * start reads it.
     */
    public static String StoragePath;
    /** Set it like {@link #StoragePath}, though no file lies there: null is logged as a fault. */
    public static String StoragePath2nd;
    /**
     * What was last picked on the map: arrays with an element for each landmark. "LandmarkType" is 0 for a point of
     * interest, 1 a Wendmark place, 3 a green pin, 4 the vehicle and 5 an indicator pin. "LandmarkCategory" has the
     * kind of a point of interest (65536 * kind + 256 * group + 3), or the id of a place or a green pin; "LandmarkID"
     * that of an indicator pin, and "LandmarkRating" the source of a place. "LandmarkLatitude", "LandmarkLongitude" and
     * "LandmarkAltitude" are doubles. Texts, null or empty where there is none: "LandmarkName", "LandmarkDescription",
     * "LandmarkTelephone", "LandmarkURL", "LandmarkIconPath", and "LandmarkAddress" with "StreetName", "StreetNumber",
     * "PostCode", "City", "County", "State", "Country" or "CountryCode" after it. Two are always null:
     * "LandmarkPromotion" and "LandmarkCoupon".
     */
    public static Bundle LandmarkPack;
    /**
     * Where the application may keep its picture of a green pin, a PNG file on the storage. The engine names the path
     * when it starts, but neither makes the file nor reads it.
     */
    public static String GreenPinCapturePath;

    static {
        System.loadLibrary("VelmorEngine");
    }

    private Native() {}

    // The engine
    /**
     * Starts the engine, which asks {@link #getDeviceId} and {@link #getSettingFileName};
     * {@link #VelmorGetEngineStatus} tells whether it runs. While it does, this only asks for one more
     * {@link #VelmorUninitializeEngine}.
     *
     * <p>The engine logs what is as grave as its level, and worse: 0 everything, 3 information, 4 warnings, 5 errors.
     * The bridge logs what happens, and of its details one kind: 2 for tracing, 3 information, 4 warnings, 6 errors.
     * With plainLines borders and streams are drawn as the graphics library's own lines.
     */
    public static native void VelmorInitializeEngine(boolean plainLines, int engineLogLevel, int bridgeLogLevel);
    /**
     * Saves the settings and stops the engine, once there was a call for each start. From inside a callback it stops as
     * soon as the native returns that has led there.
     */
    public static native void VelmorUninitializeEngine();
    /**
     * 0 when the engine runs, 1 when it was not started or got no device id, 9 with less than 15 MB free or no such
     * path, 14 without memory or with a damaged map of the world, 15 for a device id under 12 characters, and 36 when
     * other files that it needs are missing or damaged. Any thread may ask.
     */
    public static native int VelmorGetEngineStatus();
    /**
     * Puts the 88 kinds of points of interest into groups: filters has a number from 0 to 12 for each, and the other
     * arguments have no effect. The map shows and hides whole groups, from the next surface or
     * {@link #VelmorSetLandmarkFilter} on, and a search asks for them. After each start all kinds are in group 0. An
     * array of another length changes nothing.
     */
    public static native void VelmorSetPOICategoryInfo(int count, int[] categories, int[] filters);
    /**
     * The engine's clock. Call it about every 20 ms while the engine runs: the map moves, guidance speaks and results
     * arrive only during these calls.
     */
    public static native void JNIEngineNotifyObservers();
    /**
     * Call it with each tick, too: it shows the next of the indicator pins and Wendmark places that wait for that,
     * tells by {@link #NetworkConnectionStatusUpdate} that nothing more arrives, and goes online again when a full card
     * has room.
     */
    public static native void JNIEngineNotifyKVO();
    /**
     * What the next surface is for: true for a plain map, as after the start, and false for the driver's view, which
     * follows the vehicle, shows more of what lies ahead and has a larger arrow. A plain map after it stays turned
     * until {@link #VelmorRotateMapToNorth}.
     */
    public static native void VelmorCustomizeMap(boolean isMapView);
    /**
     * Say true before the storage card goes, and false when one is there again, the same or another. Meanwhile the
     * engine leaves its files alone. Each card has pins, places and searches of its own.
     */
    public static native void VelmorNotifySDCardStatus(boolean isGone);
    /** The version with a prefix, such as "Z48-SDK-KVO-android-5.12.23.437899f". */
    public static native String VelmorGetSDKVersion();
    /**
     * What {@link #postDelay} has asked for: hands back its handle and its bundle when the time is over. Answers 1, -11
     * for a handle that is unknown or was handed back already, and without an engine the negative status.
     */
    public static native int VelmorRunPostCmd(int handle, Bundle bundle);
    /**
     * Call it when the phone has found a network (true) or lost it (false): what waits for a connection tries again at
     * once, and what runs ends. Answers 0.
     */
    public static native int VelmorNotifyConnectivityChange(boolean isConnected);
    /**
     * Where the compass is drawn, and how large. Needs a surface, and has to be said again for the next one: that puts
     * it back to the place of {@link #VelmorSettingsSetCompassPosition} and, after {@link #VelmorDestoryEglSurface}, to
     * its usual size.
     */
    public static native void VelmorSetCompassRenderingRect(int left, int top, int right, int bottom);
    /** The size of the vehicle's arrow, until the next surface chooses its own. Needs a surface. */
    public static native void VelmorSetGpsArrowSize(int width, int height);
    /**
     * Call it when the phone's language has changed: the engine's texts are then in that of Java's default Locale, or
     * in English where the card lacks it.
     */
    public static native void VelmorUpdateCommonSettings();

    // The map
    /** Without use: the engine draws into what {@link #VelmorSetEglSurface} attaches, and never into this object. */
    public static native void VelmorSetSurface(Surface surface);
    /** Does nothing, as {@link #VelmorSetSurface} attaches nothing. */
    public static native void VelmorDestorySurface();
    /**
     * Draws the map from now on into the EGL surface that {@link #EglMakeCurrent} selects, which has this size. Call it
     * again for a new size or context. The map shows the vehicle, or the place that {@link #VelmorSetMapCenter},
     * {@link #VelmorZoomToCoordinates} or {@link #VelmorStopPanning} has named last. Two negative sides ask for still
     * pictures, without the vehicle: {@link #notifyMapRenderedComplete} tells of each frame that is complete. A side of
     * 0 attaches nothing.
     */
    public static native void VelmorSetEglSurface(int width, int height);
    /**
     * Call it before the surface goes. A route that was shown leaves the map, unless guidance follows it. A minute
     * later, through {@link #postDelay}, the engine goes offline.
     */
    public static native void VelmorDestoryEglSurface();
    /** Shows nothing: the engine draws through OpenGL only. Leave it alone while there is a surface. */
    public static native void VelmorSetBackgroundSurface(int width, int height);
    /** Ends {@link #VelmorSetBackgroundSurface}, and takes the map off a surface that is there. */
    public static native void VelmorDestoryBackgroundSurface();
    /** Does nothing: the map draws itself anew when something has changed. */
    public static native void VelmorUpdateMap();
    /**
     * Chooses the colours of the map by the sun at a place: those of the night if it is dark there now. After
     * {@link #VelmorSettingsSetNightDayColors} with false they are always those of the day. Needs a surface.
     */
    public static native void VelmorUpdateMapColors(double latitude, double longitude, double altitude);
    /**
     * Names the place and the zoom level that the next surface shows. The map that is there does not move: that is
     * {@link #VelmorZoomToCoordinates}. A driver's view that follows the vehicle shows that. Other levels than 0 to 15
     * keep the last one.
     */
    public static native void VelmorSetMapCenter(double latitude, double longitude, double altitude, int level);
    /**
     * The part of the surface that the application's own buttons leave free. {@link #VelmorZoomToCoordinates} leads to
     * its middle, and the vehicle is followed there: both a quarter of its height lower in 3-D, and the vehicle in the
     * driver's view, too. The next surface is free as a whole again. Answers true.
     */
    public static native boolean VelmorSetFocusArea(int left, int top, int right, int bottom);
    /**
     * Saves what the surface shows now, without compass and scale bar, as a JPEG file of the surface's size. The
     * arguments after the path have no effect. False without a surface, and when the file can't be written.
     */
    public static native boolean VelmorSaveScreenshot(String path, int width, int height, double latitude,
            double longitude, double altitude, int level);
    /** Whether the map is tilted. False without a surface. */
    public static native boolean VelmorGet3DMode();
    /**
     * Tilts the map or lays it flat; {@link #sendMapControlNotify} tells with bit 1 that this is done. It is saved, and
     * without a surface it counts for the next one.
     */
    public static native void VelmorSet3DMode(boolean is3D);
    /**
     * Whether a circle round the vehicle shows how uncertain its position is, as at first. Counts for the next surface.
     */
    public static native void VelmorSetGpsAccuracyCircle(boolean isShown);
    /** Tilts the map while the application shows its filters, until {@link #VelmorExitFilterAnimation}. */
    public static native void VelmorEnterFilterAnimation();
    /** Lays the map flat again, unless it was tilted before {@link #VelmorEnterFilterAnimation}. */
    public static native void VelmorExitFilterAnimation();
    /** Always 16. */
    public static native int VelmorGetNumZoomLevel();
    /** That of the map now, or the next wider one; 15 for the globe, too. 0 without a surface. */
    public static native int VelmorGetZoomLevel();
    /**
     * Jumps to a zoom level, while the place at the point stays there. Other levels than 0 to 15 do nothing. Unlike
     * {@link #VelmorSetZoomLevelXY} it does not count for the next surface.
     */
    public static native void VelmorSetZoomLevel(int level, int x, int y);
    /** Zooms to a level in so many milliseconds, or at once with 0, while the place at the point stays there. */
    public static native void VelmorSetZoomLevelXY(int level, int x, int y, int durationMs);
    /**
     * Zooms to a level, in a flight or at once, about what was tapped last ({@link #VelmorGetLandmark}), or the middle.
     */
    public static native void VelmorSetMeZoomLevel(int level, boolean animate);
    /**
     * Zooms in, about the same place as {@link #VelmorSetMeZoomLevel}, until {@link #VelmorStopZoom}: as long as a
     * button is held. It does nothing while the map still flies or glides.
     */
    public static native void VelmorStartZoomInMap();
    /** Like {@link #VelmorStartZoomInMap}, but out, beyond the widest zoom level and up to the globe. */
    public static native void VelmorStartZoomOutMap();
    /** Like {@link #VelmorStartZoomInMap}, while the place at the point stays there. */
    public static native void VelmorStartZoomInMapXY(int x, int y);
    /** Like {@link #VelmorStartZoomOutMap}, while the place at the point stays there. */
    public static native void VelmorStartZoomOutMapXY(int x, int y);
    /** The button is released. Without this call none of the four begins again. */
    public static native void VelmorStopZoom();
    /** A finger touches the map: a flight is at its goal at once, or the map no longer follows the vehicle. */
    public static native void VelmorStartPanning();
    /** The finger has moved by so many pixels, to the right and down, and the map with it. */
    public static native void VelmorPanMap(int dx, int dy);
    /** Does the same as {@link #VelmorPanMap}. */
    public static native void VelmorFlipMap(int dx, int dy);
    /**
     * The finger leaves the map, which glides on if it was moved just now. With true the next surface shows the present
     * place, else what it would have shown before.
     */
    public static native void VelmorStopPanning(boolean keepsCenter);
    /**
     * The phone's compass: turns the map so that this heading is up, if it has changed by 10 degrees or more. While the
     * map follows the vehicle, the engine turns it by itself.
     */
    public static native void VelmorRotateMap(int heading);
    /**
     * With source 0 like {@link #VelmorRotateMap}. With any other it is the user who turns the map: again only by 10
     * degrees or more, and the place at the point stays there.
     */
    public static native void VelmorRotateMapCoord(int source, int heading, int x, int y);
    /** Turns the map back to north, and forgets the compass. */
    public static native void VelmorRotateMapToNorth();
    /** {@link #SetPOIGeoCode} tells, before this returns, which place is at a point. */
    public static native void VelmorTransformScreenToWgs(int x, int y);
    /** {@link #SetScreenXY} tells, before this returns, where a place is, also if it is out of sight. */
    public static native void VelmorTransformWgsToScreen(double latitude, double longitude, double altitude);
    /**
     * Maps of China are shifted: {@link #updatetransformLocation} tells, before this returns, where they have a place.
     * All other places stay as they are. True if it was told.
     */
    public static native boolean TransformRealToMapWgs(double latitude, double longitude);
    /**
     * Flies to a place, at a zoom level. With -1 the altitude tells from how high it is seen, and 0 shows its streets;
     * else the altitude has no effect. {@link #sendMapControlNotify} tells with bit 8 that the flight has ended, also
     * when it was stopped. The map no longer follows the vehicle.
     */
    public static native void VelmorZoomToCoordinates(double latitude, double longitude, double altitude, int level);
    /**
     * Shows a turn of the route on the map: the index is its row in {@link #VelmorGetRouteItineraries}. The map no
     * longer follows the vehicle. No callback tells the end of the flight.
     */
    public static native void VelmorZoomToRouteListByIndex(int index, boolean animate);
    /**
     * Presents the route that was calculated last. During guidance that is the followed one, until another is
     * calculated, and again after {@link #VelmorClearRoute}. Step 0 flies to the destination, 1 to the whole route, 2
     * puts that on the map and draws along it (after step 1), and 3 flies to the departure. {@link #animationComplete}
     * tells the end with the same value and step, but never comes when there is nothing to show. False without a
     * surface.
     */
    public static native boolean VelmorStartAnimation(int value, int step);
    /** Any flight is at its goal at once, and the route of the last step 1 on the map. False without a surface. */
    public static native boolean VelmorStopAnimation();
    /**
     * Like {@link #VelmorGetLandmark}, but also while a finger moves the map or the map follows the vehicle, which it
     * then no longer does. Answers null: see {@link #LandmarkPack}.
     */
    public static native Bundle VelmorGetLandmarks(int x, int y);
    /**
     * A tap: puts the points of interest, the pins and the vehicle that are drawn at the point into
     * {@link #LandmarkPack}, and answers their number. That is 0 while the map moves or follows the vehicle.
     */
    public static native int VelmorGetLandmark(int x, int y);
    /** Does the same as {@link #VelmorGetLandmark}, whatever the index. */
    public static native int VelmorGetLandmarkDetailByIndex(int x, int y, int index);
    /**
     * From now on {@link #VelmorGetLandmark} finds nothing, until {@link #VelmorGetLandmarks}, a finger that moves the
     * map, or a new surface.
     */
    public static native void VelmorGetLandmarkDone();
    /** Does nothing and answers true: a tap always finds the vehicle. */
    public static native boolean VelmorDisplayMePinLandmark(boolean isShown);
    /** Writes into the array which groups of points of interest the map shows, from group 0 on. Answers true. */
    public static native boolean VelmorGetLandmarkFilter(boolean[] flags);
    /**
     * Which groups of points of interest ({@link #VelmorSetPOICategoryInfo}) the map shows, from group 0 on; those
     * beyond the array stay as they are. An array of more than 13 changes nothing. The first 12 are saved. Answers
     * true.
     */
    public static native boolean VelmorSetLandmarkFilter(boolean[] flags);
    /** Whether the map shows a group of points of interest. False for an index outside 0 to 12. */
    public static native boolean VelmorGetLandmarkFilterByIndex(int index);
    /** Like {@link #VelmorSetLandmarkFilter}, for one group. */
    public static native void VelmorSetLandmarkFilterByIndex(int index, boolean isShown);
    /** How many groups of points of interest are saved: 12. */
    public static native int VelmorGetLandmarkCategoryNum();
    /** Whether {@link #VelmorSetLandmarkFilterByName} is on. */
    public static native boolean VelmorGetLandmarkFilterByName();
    /**
     * Of the points of interest that the map would show, leaves only those with this text anywhere in their names, in
     * capitals or not. False shows all again. It is not saved.
     */
    public static native void VelmorSetLandmarkFilterByName(boolean isOn, String name);
    /** What {@link #VelmorSetLandmarkFilterByType} has said, or true. False for types that there are not. */
    public static native boolean VelmorGetLandmarkFilterByType(int type);
    /**
     * Shows or hides on the map: 1 Wendmark places, 3 traffic events, 4 safety cameras, 5 green pins. All but the
     * cameras are shown at first; these only after a call with true, which each start needs again. Other types do
     * nothing.
     */
    public static native void VelmorSetLandmarkFilterByType(int type, boolean isShown);
    /** How many traffic events the engine knows, from the last query or update. */
    public static native int VelmorGetNumTrafficList();
    /**
     * {@link #UpdateTrafficEvent} tells of one of them before this returns. False if there is no such index, but true
     * without an engine.
     */
    public static native boolean VelmorGetTrafficEventByIndex(int index);
    /**
     * Does nothing and answers false, or true without an engine. Command 7 of {@link NativeSearch#VelmorSearchCmd}
     * tells the address of a place.
     */
    public static native boolean VelmorGetAddress(double latitude, double longitude, double altitude);

    // Memory and version
    /** Bytes, each at most 2147483647: the most that the engine has used, what the phone has free, what is used now. */
    public static native int[] VelmorSupportGetMemoryUsage();
    /** One text, the version, such as "5.12.23.437899f". */
    public static native String[] VelmorSupportGetSummary();
    /** The most bytes that the engine has used since the start or {@link #DebugResetMaxUsedMemory}. */
    public static native int DebugGetMaxUsedMemory();
    /** The bytes that the engine uses now. */
    public static native int DebugGetUsedMemory();
    /** The most begins anew with what is used now. Answers 1. */
    public static native int DebugResetMaxUsedMemory();

    // Settings
    /** What {@link #VelmorSettingsSetFollowGPS} has said, or true. The map may have left the vehicle since. */
    public static native boolean VelmorSettingsGetFollowGPS();
    /** Whether the map has a compass, as at first. */
    public static native boolean VelmorSettingsGetCompass();
    /** Whether the map may have the colours of the night, as at first. */
    public static native boolean VelmorSettingsGetNightDayColors();
    /** What {@link #VelmorSettingsSetVolume} has said since the start, or 10. */
    public static native int VelmorSettingsGetVolume();
    /** The choice of {@link #VelmorSettingsSetEnableLanguageList}, 0 at first. */
    public static native int VelmorSettingsGetEnableLanguageList();
    /** The value of {@link #VelmorSettingsSetApplyPOIFilter}, false at first. */
    public static native boolean VelmorSettingsGetApplyPOIFilter();
    /** The value of {@link #VelmorSettingsSetEnableSpeedWarning}, true at first. */
    public static native boolean VelmorSettingsGetEnableSpeedWarning();
    /** True for kilometres, as at first, and false for miles. */
    public static native boolean VelmorSettingsGetUseMetric();
    /** The value of {@link #VelmorSettingsSetGuidanceMode}, 0 at first. */
    public static native int VelmorSettingsGetGuidanceMode();
    /** The value of {@link #VelmorSettingsSetNavigationMode}, 0 at first. */
    public static native int VelmorSettingsGetNavigationMode();
    /** The value of {@link #VelmorSettingsSetEnableSafetyCamera}, true at first. */
    public static native boolean VelmorSettingsGetEnableSafetyCamera();
    /** The last radius of {@link #VelmorSettingsSetTrafficPreference}, in metres, also after a restart. */
    public static native int VelmorSettingsGetTrafficRadius();
    /** The last interval of {@link #VelmorSettingsSetTrafficPreference}, in seconds, also after a restart. */
    public static native int VelmorSettingsGetTrafficInterval();
    /** The value of {@link #VelmorSettingsSetEnableLaneInfo}, true at first. */
    public static native boolean VelmorSettingsGetEnableLaneInfo();
    /** The value of {@link #VelmorSettingsSetAvoidFerries}, true at first. */
    public static native boolean VelmorSettingsGetAvoidFerries();
    /** The value of {@link #VelmorSettingsSetAvoidTollRoads}, false at first. */
    public static native boolean VelmorSettingsGetAvoidTollRoads();
    /** The value of {@link #VelmorSettingsSetAvoidMotorways}, false at first. */
    public static native boolean VelmorSettingsGetAvoidMotorways();
    /**
     * Whether the map may have the colours of the night: with false it always has those of the day. It shows with the
     * next surface or {@link #VelmorUpdateMapColors}.
     */
    public static native void VelmorSettingsSetNightDayColors(boolean isOn);
    /** Shows or hides the compass on the map, now and on later surfaces. */
    public static native void VelmorSettingsSetCompass(boolean isOn);
    /** 0 to 10, for the application only: speech is as loud as the phone. Each start begins with 10 again. */
    public static native void VelmorSettingsSetVolume(int volume);
    /**
     * The languages of the names on the map and of all texts: 0 the local one and the phone's, 1 English for both, 2
     * the phone's for both.
     */
    public static native void VelmorSettingsSetEnableLanguageList(int index);
    /** Keeps a value for the application. {@link #VelmorSetLandmarkFilter} chooses what the map shows. */
    public static native void VelmorSettingsSetApplyPOIFilter(boolean isOn);
    /** Keeps a value for the application. {@link #VelmorNavigationSetAlarmPreferences} switches the warning. */
    public static native void VelmorSettingsSetEnableSpeedWarning(boolean isOn);
    /** Kilometres or, with false, miles: in what is spoken, in the texts of a route and on the scale bar. */
    public static native void VelmorSettingsSetUseMetric(boolean isOn);
    /** Keeps a number for the application, and has no effect on guidance. */
    public static native void VelmorSettingsSetGuidanceMode(int mode);
    /** Keeps a number for the application, and has no effect on routes: see {@link RoutePreferences}. */
    public static native void VelmorSettingsSetNavigationMode(int mode);
    /** Keeps a value for the application. {@link #VelmorNavigationSetAlarmPreferences} switches the warning. */
    public static native void VelmorSettingsSetEnableSafetyCamera(boolean isOn);
    /** Keeps a value for the application. {@link #updateNavigationInstruction} always tells the lanes. */
    public static native void VelmorSettingsSetEnableLaneInfo(boolean isOn);
    /** Keeps a value for the application. {@link #VelmorNavigationSetRoutePreferences} keeps routes off ferries. */
    public static native void VelmorSettingsSetAvoidFerries(boolean isOn);
    /** Keeps a value for the application. {@link #VelmorNavigationSetRoutePreferences} keeps routes off toll roads. */
    public static native void VelmorSettingsSetAvoidTollRoads(boolean isOn);
    /** Keeps a value for the application. {@link #VelmorNavigationSetRoutePreferences} keeps routes off motorways. */
    public static native void VelmorSettingsSetAvoidMotorways(boolean isOn);
    /** Shows or hides the scale bar, now and on later surfaces. */
    public static native void VelmorSettingsSetMapScale(boolean isOn);
    /** Whether the map has a scale bar, false at first. */
    public static native boolean VelmorSettingsGetMapScale();
    /** Shows or hides the number of frames a second, until the next surface. Needs a surface. */
    public static native void VelmorSettingsSetFPS(boolean isOn);
    /** Whether the surface shows the number of frames a second. */
    public static native boolean VelmorSettingsGetFPS();
    /** Keeps a value for the application until the next surface, and shows nothing. Needs a surface. */
    public static native void VelmorSettingsSetStreetInfo(boolean isOn);
    /** The value of {@link #VelmorSettingsSetStreetInfo}. */
    public static native boolean VelmorSettingsGetStreetInfo();
    /**
     * The dots per inch of the screen, 86 to 400, by which texts, lines and symbols have their sizes. Say it after each
     * start and before the first surface, since the vehicle's arrow changes only with the next one.
     */
    public static native void VelmorSettingsSetDpi(int x, int y);
    /** Whether the engine may connect to its servers now. */
    public static native boolean VelmorSettingsGetInternet();
    /**
     * Allows connections, also with false. The boolean "preferences_mapview_online_mode" forbids them
     * ({@link #VelmorSettingsSetBoolean}). Needs a surface.
     */
    public static native void VelmorSettingsSetInternet(boolean isOn);
    /**
     * Whether the map follows the vehicle. With true it flies there, or jumps if that is far or in the driver's view;
     * {@link #sendMapControlNotify} tells with bit 16 that it has arrived, but not for a plain map that follows
     * already. Without a surface it counts for the next one, but a plain map follows there only if the last one did.
     */
    public static native void VelmorSettingsSetFollowGPS(boolean isOn);
    /**
     * Puts the upper left corner of the compass there, now and on later surfaces. Without a surface it answers false,
     * but keeps the place.
     */
    public static native boolean VelmorSettingsSetCompassPosition(int x, int y);
    /** {@link #SetScreenXY} tells, before this returns, where {@link #VelmorSettingsSetCompassPosition} has put it. */
    public static native boolean VelmorSettingsGetCompassPosition();
    /** 2, for the choices that {@link #VelmorSettingsGetLanguageListByIndex} names. */
    public static native int VelmorSettingsGetNumLanguageList();
    /** {@link #SetCommonData} gets "Native" for 0 and "English" for 1, before this returns; nothing for others. */
    public static native void VelmorSettingsGetLanguageListByIndex(int index);
    /** How many voices are installed. */
    public static native int VelmorSettingsGetNumVoiceGuidanceList();
    /** {@link #SetCommonData} gets the name of a voice, from 0 on, before this returns. */
    public static native void VelmorSettingsGetVoiceGuidanceByIndex(int index);
    /**
     * Fetches the traffic around the vehicle, with its next position and then every so many seconds, 600 or more.
     * Radius: metres, 0 for 20 km. An interval of 0 ends it; one below 600 changes nothing. Each start needs the call
     * again.
     */
    public static native void VelmorSettingsSetTrafficPreference(int interval, int radius);
    /** Does nothing. {@link #VelmorNavigationSetAlarmPreferences} chooses the warnings. */
    public static native void VelmorSettingsSetEnablePOIWarning(boolean isOn);
    /** Always false. */
    public static native boolean VelmorSettingsGetEnablePOIWarning();
    /** Does nothing: nobody is warned of Wendmark places. */
    public static native void VelmorSettingsSetEnableWendmarkWarning(boolean isOn);
    /** Always false, as {@link #VelmorSettingsSetEnableWendmarkWarning} does nothing. */
    public static native boolean VelmorSettingsGetEnableWendmarkWarning();
    /** Does nothing. {@link #VelmorSettingsSetString} chooses a voice. */
    public static native void VelmorSettingsSetEnableVoiceGuidance(int index);
    /** Always 0. {@link #VelmorSettingsGetString} names the voice. */
    public static native int VelmorSettingsGetEnableVoiceGuidance();
    /** Changes nothing and answers true: {@link #VelmorSettingsSetEnableLanguageList} chooses the language. */
    public static native boolean VelmorSetLanguage(String language, String country);
    /** "voiceguidance": the name of the voice that speaks, or an empty text without one. Any other key: " ". */
    public static native String VelmorSettingsGetString(String key);
    /**
     * "voiceguidance": this voice speaks, by its name of {@link #VelmorSettingsGetVoiceGuidanceByIndex}, or the first
     * one if there is none of that name. "engvoiceguidance": the same by its English name, until the engine stops.
     * "getdefaultvoiceguidance": from the next start on the voice that the card has for the phone's language. Any other
     * key does nothing.
     */
    public static native void VelmorSettingsSetString(String key, String value);
    /** "maxmaptiles": see {@link #VelmorSettingsSetInt}. Any other key: 0. */
    public static native int VelmorSettingsGetInt(String key);
    /**
     * "maxmaptiles": the megabytes that maps from the map server may take on the card, 10 or more, 50 at first, and 0
     * for no limit. "Nav traffic interval" is only kept for {@link #VelmorSettingsGetTrafficInterval}. Any other key
     * does nothing.
     */
    public static native void VelmorSettingsSetInt(String key, int value);
    /**
     * "preferences_mapview_online_mode" (true at first) and "Enable AutoZoom" (false at first): see
     * {@link #VelmorSettingsSetBoolean}. Any other key: true, also "3dbuilding".
     */
    public static native boolean VelmorSettingsGetBoolean(String key);
    /**
     * "preferences_mapview_online_mode": whether the engine may connect to its servers. From the next surface on,
     * "3dbuilding": whether the map shows buildings as models, false at first; "Enable AutoZoom": whether the speed
     * chooses the zoom level in the driver's view, after ten seconds without a touch. Any other key does nothing.
     */
    public static native void VelmorSettingsSetBoolean(String key, boolean value);

    // The content store
    /**
     * Tells the task all that the store has of a type, each folder before what is in it: 0 maps, 1 safety cameras, 2
     * travel guides, 3 buildings, 4 traffic, 5 weather, 6 human and 7 computer voices, 8 colours of the map. 9 only
     * opens the store, 10 cancels that, and 11 cancels a list. With 1, 2, 4 and 5 the first level comes twice. See
     * {@link DataTask}.
     */
    public static native boolean VelmorStoreOpenCatalog(int type, DataTask task);
    /**
     * By the command's int "ContentStoreContentTypeParam": 0 opens the store, 1 cancels that, 2 closes it, 3 lists what
     * there is for a "country" (its code of three letters), 5 downloads the first map that a search for the "country"
     * finds, if any, and 14 tells of the item with the long "ContentStoreItemId", or an empty one if there is none. Any
     * other does nothing, and no answer comes. See {@link DataTask}.
     */
    public static native boolean VelmorStoreCommand(Bundle command, DataTask task);
    /**
     * For the item with the long "id", by the int "ContentStoreCommandType": 101 downloads it, or the rest of it; 110
     * pauses the download and 102 cancels it, without an id the latest one; 108 lists what goes with it; 109 tells its
     * picture, as "bitmap" with 16 bits a pixel, but not its size; 121 lists the installed maps that it belongs to.
     * With the int "catalogid" (1 a map, 2 traffic, 3 safety cameras, 4 a voice) 201 deletes what is installed, 204
     * does so without an answer, and 203 tells what the store has. Two booleans go with a download: with
     * "downloadlatest" it is the newest version, as for an "upgradable" map, else one that fits the installed maps;
     * with "setdefault" in the latest action before its end the voice speaks at once. False if there is no such action
     * or installed item.
     */
    public static native boolean VelmorStoreItemAction(Bundle action, DataTask task);
    /**
     * Tells the task, before this returns, what is installed: 1 maps, 3 safety cameras, 7 voices, and 0 all, where an
     * item named "Category" stands before each kind. The detail has no effect. See {@link DataTask}.
     */
    public static native boolean VelmorStoreGetItemList(int kind, int detail, DataTask task);

    // Routes and guidance
    /**
     * Kind, length and time of the route on the map, in words: that of guidance, or the one that
     * {@link #VelmorStartAnimation} has drawn with step 2. Empty without one, and null without an engine.
     */
    public static native String VelmorGetRouteSummary();
    /**
     * What to do on the way, from the beginning of each leg to its end, for all routes on the map: that of guidance
     * comes first. Empty without a route, see {@link #VelmorGetRouteSummary}.
     */
    public static native ItineraryData[] VelmorGetRouteItineraries();
    /**
     * For the next route and the next guidance, until others are set or the engine stops. It begins with the fastest
     * way for a car, with traffic and without ferries. Answers 0, or -1 for null and without an engine.
     */
    public static native int VelmorNavigationSetRoutePreferences(RoutePreferences preferences);
    /** Writes what holds now into the object. Answers 0, or -1 for null and without an engine. */
    public static native int VelmorNavigationGetRoutePreferences(RoutePreferences preferences);
    /**
     * What the driver is warned of from now on, also during guidance. Each start begins with the defaults. Answers 0,
     * or -1 for null and without an engine.
     */
    public static native int VelmorNavigationSetAlarmPreferences(AlarmPreferences preferences);
    /** Writes what holds now into the object. Answers 0, or -1 for null and without an engine. */
    public static native int VelmorNavigationGetAlarmPreferences(AlarmPreferences preferences);
    /**
     * Where the next routes begin, until another place is set. Guidance begins at the vehicle instead. The altitude is
     * not read.
     */
    public static native void VelmorSetDeparture(double latitude, double longitude, double altitude);
    /**
     * Where the next routes and guidance lead, in place of all destinations so far. It stays when guidance has ended.
     * The altitude is not read.
     */
    public static native void VelmorSetDestination(double latitude, double longitude, double altitude);
    /**
     * Like {@link #VelmorSetDestination}, with stops on the way: the last place is the destination. The altitudes may
     * be null. Changes nothing when there are not as many longitudes as latitudes.
     */
    public static native void VelmorSetDestinations(double[] latitudes, double[] longitudes, double[] altitudes);
    /** Silences guidance until false is set or the engine stops. The message that is being spoken ends at once. */
    public static native void VelmorSetMuteInNavigation(boolean isMute);
    /** What {@link #VelmorSetMuteInNavigation} has set last; false after a start. */
    public static native boolean VelmorIsMuteInNavigation();
    /**
     * Like {@link #VelmorStartRoutingForDrive}, on foot. It changes the route preferences for good: they walk, avoid
     * motorways, toll roads and ferries, and do without traffic. Before the next drive, set its own again.
     */
    public static native int VelmorStartRoutingForWalk();
    /**
     * Calculates the way from the departure to the destinations, as the route preferences have it, while the ticks go
     * on. Answers 0 or a negative code; either way {@link #ShowRoutingResult} tells the end. A calculation that still
     * runs is cancelled. {@link #VelmorStartAnimation}, which needs a surface, puts the route on the map.
     */
    public static native int VelmorStartRoutingForDrive();
    /** Ends the calculation; {@link #ShowRoutingResult} tells 3 before this returns. Answers -1 when none runs. */
    public static native int VelmorCancelRouting();
    /** Whether a route is being calculated. That of guidance doesn't count. */
    public static native boolean VelmorIsRoutingActive();
    /** Takes the routes off the map, and with them their summary and itinerary. The one that guidance follows stays. */
    public static native void VelmorClearRoute();
    /**
     * Like {@link #VelmorStartNavigationForDrive}, on foot. It changes the route preferences for good, as
     * {@link #VelmorStartRoutingForWalk} does: before the next drive, set its own again.
     */
    public static native int VelmorStartNavigationForWalk();
    /**
     * Guides to the destinations, from the vehicle's next position on, with or without a surface. Answers 0, or -10
     * while guidance runs; any other code is told by {@link #ShowRoutingResult}, too. {@link #NaviRouteUpdated} comes
     * with the route, and {@link #NaviDestinationReach} or {@link #NaviError} ends it.
     */
    public static native int VelmorStartNavigationForDrive();
    /**
     * Ends guidance and forgets all routes, also the one that was calculated last. {@link #NaviError} tells -3 before
     * this returns.
     */
    public static native void VelmorCancelNavigation();
    /** Says again what comes next. Does nothing without guidance, when it is mute, and while a message is spoken. */
    public static native void VelmorUpdateNavigationSound();
    /** Whether guidance runs, also while it waits for a position or looks for the way. */
    public static native boolean VelmorIsNavigationActive();

    // Traffic
    /**
     * 0 when nothing is fetched, 2 during a query, 1 when {@link #VelmorSettingsSetTrafficPreference} has the traffic
     * fetched at an interval: then no query is taken. -1 without an engine.
     */
    public static native int VelmorTrafficGetTrafficUpdateMode();
    /** Like {@link #VelmorTrafficQuery}, around the middle of the map, which needs a surface. */
    public static native int VelmorTrafficQueryInMapCenter(int radius);
    /**
     * Fetches the traffic messages within a radius of 1000 to 1000000 metres from the map server; a larger one counts
     * as 20000. Answers 0 when {@link #updateTrafficQueryResult} will follow, -25 while there is no connection, -1 when
     * {@link #VelmorTrafficGetTrafficUpdateMode} is not 0, or another negative code.
     */
    public static native int VelmorTrafficQuery(double latitude, double longitude, int radius);
    /** Ends the query. {@link #updateTrafficQueryResult} tells -3. Answers 0, or -1 when there is none. */
    public static native int VelmorTrafficCancel();

    // Positions
    /**
     * Drives a recorded log again: gps_record_r.txt in .data/navigator, if "POSITIONLOGS" is on in the settings file.
     * Positions are taken without this call, too.
     */
    public static native void VelmorInitializeGps();
    /** Does nothing. */
    public static native void VelmorUninitializeGps();
    /**
     * A fix of the phone, for the next tick. Times are milliseconds since 1970; a fix with the satelliteTime of the
     * last one is no new one. Accuracy and altitude are metres, the speed metres a second, the bearing degrees from
     * north. hasAltitude, hasAccuracy and provider are not read: an unknown accuracy is -1, and counts only with 3
     * satellites.
     */
    public static native void VelmorSetGpsPosition(long satelliteTime, long fixTime, double latitude, double longitude,
            boolean hasAltitude, double altitude, boolean hasAccuracy, double accuracy, boolean hasBearing,
            double bearing, boolean hasSpeed, double speed, int provider);
    /**
     * Begins a new report of the satellites: {@link #VelmorSetGpsSatellite} for each, then
     * {@link #VelmorFinishGpsSatellite}. Without reports a fix counts by its accuracy.
     */
    public static native void VelmorStartGpsSatellite();
    /**
     * One satellite, by any number that is its own. Azimuth and elevation are degrees, the signal is 0 to 99. The first
     * 32 of a report count.
     */
    public static native void VelmorSetGpsSatellite(int number, double azimuth, double elevation, double signal,
            boolean isUsed);
    /** How many satellites the next fixes rest on. With 0 they count by their accuracy. */
    public static native void VelmorFinishGpsSatellite(int usedCount);
    /** Does nothing. */
    public static native void VelmorSetGpsStatus(int status);

    // Pins and places
    /**
     * Puts a green pin at a pixel of the map, which needs a surface. Answers its id, or -1. The ten newest pins stay,
     * also over a restart. {@link #notifyStorageIOError} tells when the card refuses one.
     */
    public static native int VelmorAddTemporaryLandmark(int x, int y);
    /** Like {@link #VelmorAddTemporaryLandmark}, at a place, and without a surface, too. The altitude is not read. */
    public static native int VelmorAddTemporaryLandmarkCoord(double latitude, double longitude, double altitude);
    /** Removes the green pin of that id, if there is one. Answers how many are left. */
    public static native int VelmorRemoveTemporaryLandmark(int id);
    /** Removes all green pins. Answers whether none is left. */
    public static native boolean VelmorRemoveAllTemporaryLandmark();
    /**
     * The address that {@link #LandmarkPack} tells when the green pin is picked. It replaces the last one; null is an
     * empty text. Answers false when there is no such pin, or the card refuses it.
     */
    public static native boolean VelmorUpdateTemporaryLandmarkAddress(int id, String country, String state,
            String county, String city, String street, String houseNumber, String countryCode);
    /** Like {@link #VelmorAddIndicatorLandmarkCoord}, at a pixel of the map, which needs a surface. */
    public static native int VelmorAddIndicatorLandmark(int x, int y, String iconPath);
    /**
     * Puts a pin with a picture on the map: that of a file, by its whole path, or Data/kvo/indicator.png for null. A
     * file named like a kind of places ({@link NativeSearch}), such as "hotel.png", need not be there: that is always
     * the kind's own symbol. Answers -1 when there is no such picture. Only {@link #VelmorRemoveIndicatorLandmark}
     * removes the pin again, whatever number this answers. The altitude is not read.
     */
    public static native int VelmorAddIndicatorLandmarkCoord(double latitude, double longitude, double altitude,
            String iconPath);
    /**
     * Queues pins with numbers. Once there is a surface, each {@link #JNIEngineNotifyKVO} shows the next. Answers how
     * many wait, or -1 for an empty array and for a negative mLandmarkID: those before it stay in the queue.
     */
    public static native int VelmorAddIndicatorLandmarksCoord(LandmarkInfo[] landmarks);
    /** Removes all indicator pins, also those that still wait. */
    public static native boolean VelmorRemoveIndicatorLandmark();
    /**
     * Removes the pin that {@link #VelmorAddIndicatorLandmarksCoord} got with that mLandmarkID. Answers false when
     * there is none, and for all pins from before the last start.
     */
    public static native boolean VelmorRemoveIndicatorLandmarkbyID(int id);
    /** Does nothing, and answers true. {@link NativeIndexer#VelmorTmpWMDBInsert} shows a saved place on the map. */
    public static native boolean VelmorAddWendmarkLandmark(double latitude, double longitude, double altitude, int id);
    /** Takes the map's own number of the place, which nothing tells: use {@link NativeIndexer#VelmorTmpWMDBDelete}. */
    public static native boolean VelmorRemoveWendmarkLandmark(int id);
    /** Does nothing. {@link NativeIndexer#VelmorTmpWMDBResetDb} takes all saved places off the map. */
    public static native void VelmorRemoveAllWenmdrakLandmark();
    /** Does nothing, and answers false: the map shows no contacts. */
    public static native boolean VelmorAddContactCLandmark(double latitude, double longitude, double altitude, int id);
    /** Does nothing, and answers false. */
    public static native boolean VelmorRemoveContactLandmark(int id);
    /** Does nothing. */
    public static native void VelmorRemoveAllContactLandmark();

    // Recent searches
    /**
     * Keeps the last 100 places that the user has picked, for commands 0 and 1 of {@link NativeSearch}. 101 adds a
     * place and 102 an address, with the keys of a place that was found there, "icon_path" and "full_address". 103 adds
     * a saved place and 104 a stop of a trip, with "name", "icon_path", "id" and "data_source"; 105 and 106 delete them
     * by the last two. 107 deletes all, 108 the int array "id" of "recent_id". Answers 0, or -1 for another command.
     */
    public static native int VelmorRecentCmd(int command, Bundle arguments);

    // Countries
    /**
     * The names of countries in the language of the engine's texts, by codes of three letters, such as "CHE". Empty for
     * an unknown code. Null without an engine.
     */
    public static native String[] VelmorMapDetailsGetCountryNameByCountryCode(String[] codes);
    /** The name of the country at a place, in the same language. Empty at sea, null without an engine. */
    public static native String VelmorMapDetailsGetCountryNameByCoordinates(double latitude, double longitude);
    /** Like {@link #VelmorMapDetailsGetCountryNameByCoordinates}, as a code of three letters. */
    public static native String VelmorMapDetailsGetCountryCodeByCoordinates(double latitude, double longitude);

    // Callbacks of the start
    /**
     * Asked at each start: what tells this phone from all others, in 12 characters or more. Without it
     * {@link #VelmorGetEngineStatus} is 1, and 15 when it is shorter.
     */
    static String getDeviceId() { return (String) application.call("getDeviceId"); }
    /**
     * Asked at each start: the path of Velmor.ini, in a folder that no other application may write. The folder must
     * exist, or no setting is saved; the file need not.
     */
    static String getSettingFileName() { return (String) application.call("getSettingFileName"); }
    /** Comes at each start, and tells 16: zoom levels go from 0, the closest, to 15. */
    static void SetNumOfZoomLevel(int count) { application.call("SetNumOfZoomLevel", count); }
    /** Comes at each start, and tells 12, which is how many flags {@link #VelmorSetLandmarkFilter} takes. */
    static void SetNumOfLandmarkCategory(int count) { application.call("SetNumOfLandmarkCategory", count); }

    // Callbacks of the drawing surface
    /**
     * Asked where {@link #EglIsInitialize} answers false: makes the surface and its context, and answers whether they
     * are there.
     */
    static boolean EglInitialize() { return Boolean.TRUE.equals(application.call("EglInitialize")); }
    /** Whether there is a context for OpenGL ES 1. Without one {@link #VelmorSetEglSurface} shows nothing. */
    static boolean EglIsInitialize() { return Boolean.TRUE.equals(application.call("EglIsInitialize")); }
    /** Is never asked. */
    static boolean EglIsSharing() { return Boolean.TRUE.equals(application.call("EglIsSharing")); }
    /** Makes the context current on this thread, before each frame. After false nothing is drawn. */
    static boolean EglMakeCurrent() { return Boolean.TRUE.equals(application.call("EglMakeCurrent")); }
    /** Comes after each frame, which it has to show by swapping the buffers. The answer is not read. */
    static boolean EglDoneCurrent() { return Boolean.TRUE.equals(application.call("EglDoneCurrent")); }
    /** A frame lacks nothing. Comes only for a surface with negative sides, as for still pictures, and tells 0. */
    static void notifyMapRenderedComplete(int status) { application.call("notifyMapRenderedComplete", status); }

    // Callbacks of the map, guidance, traffic and the phone
    /**
     * What comes next, with each fix and whenever a value changes, in metres, seconds and metres a second. The index is
     * the row of {@link #VelmorGetRouteItineraries} that is being driven, followRoad says what to do at its end, or
     * the address of the stop or destination there, as mTurn of {@link ItineraryData} does; turnFamily and turnIndex
     * are the icon of that. Until the vehicle has reached the route, nothing is next: toTurn is 0, turnIndex -1, and
     * followRoad empty. The seconds lead to the destination, and travelled counts from the start of guidance. The
     * lanes may be null. When fixes stop, an estimate goes on for 30 seconds; then the speed is 0 until the next fix.
     * hasPosition stays true.
     */
    static void updateNavigationInstruction(double speed, int index, boolean hasPosition, String nextStreet,
            String followRoad, int turnFamily, int turnIndex, double toTurn, double toDestination, int seconds,
            double travelled, String street, LaneInfo lanes) {
        application.call("updateNavigationInstruction", speed, index, hasPosition, nextStreet, followRoad, turnFamily,
                turnIndex, toTurn, toDestination, seconds, travelled, street, lanes);
    }
    /**
     * All that is ahead, again and again: 0 safety cameras, 1 traffic, 2 rest areas, 3 toll stations, each from the
     * nearest on. Categories are numbers within the type, distances are metres. The delay is that of the next traffic
     * event on the route, in seconds, else -1. {@link #VelmorNavigationSetAlarmPreferences} chooses what is told.
     */
    static void updateNavigationLandmark(int[] types, int[] categories, String[] names, double[] distances,
            int[] delays) {
        application.call("updateNavigationLandmark", types, categories, names, distances, delays);
    }
    /** Nothing is ahead any more. Comes also when guidance begins. */
    static void updateNavigationLandmarkZero() { application.call("updateNavigationLandmarkZero"); }
    /**
     * 1, many times a second, while the vehicle is faster than the limit, which speed tells in metres a second; 0 once
     * when that is over. Comes without guidance, too.
     */
    static void updateNavigationSpeedAlarm(int kind, double speed) {
        application.call("updateNavigationSpeedAlarm", kind, speed);
    }
    /**
     * Guidance has a route, which is on the map with its summary and itinerary. Comes again after a wrong turn, for a
     * better way, and when turns that are behind have left the itinerary.
     */
    static void NaviRouteUpdated() { application.call("NaviRouteUpdated"); }
    /** Guidance has ended at the destination, and its route leaves the map. The next ticks speak the last message. */
    static void NaviDestinationReach() { application.call("NaviDestinationReach"); }
    /**
     * Guidance has ended before the destination: -3 by {@link #VelmorCancelNavigation} or with the engine, -13 when its
     * map was deleted or replaced, else the negative of a code of {@link #ShowRoutingResult}.
     */
    static void NaviError(int code) { application.call("NaviError", code); }
    /**
     * Answers {@link #VelmorTrafficQuery} for that place. The reason is 0, or why there is nothing: -3 cancelled, -25
     * no connection, or another code. For each event there are the number of its symbol, milliseconds since 1970, the
     * street and a text.
     */
    static void updateTrafficQueryResult(int reason, double latitude, double longitude, int[] categories, long[] times,
            String[] names, String[] descriptions) {
        application.call("updateTrafficQueryResult", reason, latitude, longitude, categories, times, names,
                descriptions);
    }
    /**
     * The end of a calculated route (kind 0), or why guidance can't begin (1). The result is 0 for a route, 3
     * cancelled, 4 no such way to travel, 14 no memory, 15 no destination, 18 no thread, 19 no way, no departure, a
     * place in no map, or places on different maps, 20 too far for the device, 25 the device lacks a part of the map
     * and there is no connection.
     */
    static void ShowRoutingResult(int kind, int result) { application.call("ShowRoutingResult", kind, result); }
    /** Answers {@link #VelmorTransformScreenToWgs}, before that returns: 0, 0 where the pixel shows no ground. */
    static void SetPOIGeoCode(double latitude, double longitude, double altitude) {
        application.call("SetPOIGeoCode", latitude, longitude, altitude);
    }
    /**
     * Answers {@link #VelmorTransformWgsToScreen} and {@link #VelmorSettingsGetCompassPosition}, before they return.
     * The pixel of a place may lie beyond the surface.
     */
    static void SetScreenXY(int x, int y) { application.call("SetScreenXY", x, y); }
    /** Whether the user is on the phone: then no message begins. */
    static boolean GetTelephonyInUse() { return Boolean.TRUE.equals(application.call("GetTelephonyInUse")); }
    /**
     * Answers {@link #VelmorSettingsGetLanguageListByIndex} and {@link #VelmorSettingsGetVoiceGuidanceByIndex} with a
     * name, before they return. The value is 0.
     */
    static void SetCommonData(String text, int value) { application.call("SetCommonData", text, value); }
    /**
     * Whether data comes from the map server: true when a download takes a while, and false after 1.5 seconds without
     * any, or when the engine can't go online. A short download may go untold, and being online alone is not told.
     * {@link #JNIEngineNotifyKVO} looks.
     */
    static void NetworkConnectionStatusUpdate(boolean isOnline) {
        application.call("NetworkConnectionStatusUpdate", isOnline);
    }
    /** Never comes. Search command 7 tells an address, see {@link NativeSearch}. */
    static void UpdateAddress(String country, String state, String county, String city, String street,
            String houseNumber) {
        application.call("UpdateAddress", country, state, county, city, street, houseNumber);
    }
    /**
     * Answers {@link #VelmorGetTrafficEventByIndex}, before that returns: 0, the street, the day as 2026/1/29, and what
     * has happened.
     */
    static void UpdateTrafficEvent(int code, String name, String date, String description) {
        application.call("UpdateTrafficEvent", code, name, date, description);
    }
    /** The step of {@link #VelmorStartAnimation} has ended or was stopped. The numbers are those it was given. */
    static void animationComplete(int value, int step) { application.call("animationComplete", value, step); }
    /** Never comes: the engine reads Java's default Locale. */
    static void getLocaleString() { application.call("getLocaleString"); }
    /**
     * Countries, by codes of three letters and by name. Kind 1: their installed maps are older than the map server
     * supports, and online maps wait until they are replaced. Kind 2: the user often looks at this country online, so
     * that its map is worth installing; once in each run.
     */
    static void sendMapDownloadNotify(int kind, String[] codes, String[] names) {
        application.call("sendMapDownloadNotify", kind, codes, names);
    }
    /**
     * The map has come to rest after {@link #VelmorSet3DMode} (animations has bit 1), a flight of
     * {@link #VelmorZoomToCoordinates} (8), or on its way back to the vehicle (16), as with a new surface that follows
     * it. The place is its middle or the vehicle, and 2147483647 while that is unknown. A larger detailLevel is closer;
     * it is no zoom level.
     */
    static void sendMapControlNotify(int animations, int detailLevel, double latitude, double longitude,
            double altitude) {
        application.call("sendMapControlNotify", animations, detailLevel, latitude, longitude, altitude);
    }
    /** The map that follows the vehicle has chosen another zoom level, by its speed. */
    static void updateAutoZoomLevelChange(int level) { application.call("updateAutoZoomLevelChange", level); }
    /** Is never asked. */
    static boolean CancelAnimation() { return Boolean.TRUE.equals(application.call("CancelAnimation")); }
    /** The card has refused a green pin or an indicator pin. The code is -6. */
    static void notifyStorageIOError(int code) { application.call("notifyStorageIOError", code); }
    /** Answers {@link #TransformRealToMapWgs}, before that returns. */
    static void updatetransformLocation(double latitude, double longitude) {
        application.call("updatetransformLocation", latitude, longitude);
    }
    /** Asks for {@link #VelmorRunPostCmd} with the same handle and bundle, after that time. The answer is not read. */
    static int postDelay(int handle, Bundle bundle, int milliseconds) {
        return application.call("postDelay", handle, bundle, milliseconds) instanceof Integer answer ? answer : 0;
    }
    /** The engine is going offline, and needs its ticks for so long. Whoever ticks all the time has nothing to do. */
    static void enableTimerForPeriod(long milliseconds) { application.call("enableTimerForPeriod", milliseconds); }
    /** A message of guidance begins: the moment to turn the music down. */
    static void callbackSoundPlayingStart() { application.call("callbackSoundPlayingStart"); }
    /** The message has ended, and none waits. */
    static void callbackSoundPlayingComplete() { application.call("callbackSoundPlayingComplete"); }

    // Callbacks of the search
    /** A place or an address that was found, or one of the recent searches. {@link NativeSearch} lists the keys. */
    static void callbackPOIStreet(Bundle item) { application.call("callbackPOIStreet", item); }
    /** An area that was found. {@link NativeSearch} lists the keys. */
    static void callbackAdmin(Bundle item) { application.call("callbackAdmin", item); }
    /** A saved place that was found, or that is among the recent searches. {@link NativeSearch} lists the keys. */
    static void callbackItem(Bundle item) { application.call("callbackItem", item); }
    /** Never comes. */
    static void callbackCategory(String name, int id, int count) {
        application.call("callbackCategory", name, id, count);
    }
    /** Never comes: {@link #callbackStart} begins each search. */
    static void callbackNearbyStart(int count) { application.call("callbackNearbyStart", count); }
    /** Never comes: {@link #callbackFinal} ends each search. */
    static void callbackNearbyFinal() { application.call("callbackNearbyFinal"); }
    /** Never comes: {@link #callbackStart} begins each search. */
    static void callbackPOIGroupingSearchStart(int count) { application.call("callbackPOIGroupingSearchStart", count); }
    /** At most so many places follow. The group is their category as in "categoryarray", or 0 for places of all. */
    static void callbackCategoryGroupStart(int count, int group) {
        application.call("callbackCategoryGroupStart", count, group);
    }
    /** The end of that group. For points of interest of all categories it tells their number instead. */
    static void callbackCategoryGroupFinal(int group) { application.call("callbackCategoryGroupFinal", group); }
    /** Never comes: {@link #callbackFinal} ends each search. */
    static void callbackPOIGroupingSearchFinal() { application.call("callbackPOIGroupingSearchFinal"); }
    /** Never comes: {@link #callbackStart} begins each search. */
    static void callbackAdminGroupingSearchStart(int count) {
        application.call("callbackAdminGroupingSearchStart", count);
    }
    /**
     * So many places or areas inside this area follow. The level is 0 for a country, 1 for a state, 2 for a county, 3
     * for a city and 4 for its parts; area is the "id".
     */
    static void callbackAdminGroupStart(int count, int level, int area, String name) {
        application.call("callbackAdminGroupStart", count, level, area, name);
    }
    /** The end of that group, with the same values. */
    static void callbackAdminGroupFinal(int count, int level, int area, String name) {
        application.call("callbackAdminGroupFinal", count, level, area, name);
    }
    /** Never comes: {@link #callbackFinal} ends each search. */
    static void callbackAdminGroupingSearchFinal() { application.call("callbackAdminGroupingSearchFinal"); }
    /** Never comes. */
    static void callbackCategoryEnumStart(int count) { application.call("callbackCategoryEnumStart", count); }
    /** Never comes. */
    static void callbackCategoryEnumFinal() { application.call("callbackCategoryEnumFinal"); }
    /** Never comes: {@link #callbackStart} begins each search. */
    static void callbackAdminEnumStart(int count) { application.call("callbackAdminEnumStart", count); }
    /** Never comes: {@link #callbackFinal} ends each search. */
    static void callbackAdminEnumFinal() { application.call("callbackAdminEnumFinal"); }
    /** Never comes: {@link #callbackStart} begins each search. */
    static void callbackReverseGeoCodeStart(int count) { application.call("callbackReverseGeoCodeStart", count); }
    /** Never comes: {@link #callbackFinal} ends each search. */
    static void callbackReverseGeoCodeFinal() { application.call("callbackReverseGeoCodeFinal"); }
    /** Never comes: {@link #callbackStart} begins each search. */
    static void callbackExactAddressSearchStart(int count) {
        application.call("callbackExactAddressSearchStart", count);
    }
    /** Never comes: {@link #callbackFinal} ends each search. */
    static void callbackExactAddressSearchFinal() { application.call("callbackExactAddressSearchFinal"); }
    /**
     * The search goes on when {@link NativeSearch#VelmorSearchCmd} gets the same command again. Without that nothing
     * more comes, {@link #callbackFinal} neither.
     */
    static void callbackContinue() { application.call("callbackContinue"); }
    /**
     * Results follow: at most so many, 100 while nobody knows, -1 when they come in groups, or 0 for groups of saved
     * places. May come twice in a search that goes on, and not at all when nothing is found.
     */
    static void callbackStart(int count) { application.call("callbackStart", count); }
    /** The search has ended. Comes once, but not when the command has answered a negative code. */
    static void callbackFinal() { application.call("callbackFinal"); }

    // Callbacks of the content store
    /**
     * An answer of the content store begins, or goes on after {@link #callbackStoreOpenCatalogResult}. The task is that
     * of the request.
     */
    static void callbackStoreOpenCatalogStart(DataTask task) {
        application.call("callbackStoreOpenCatalogStart", task);
    }
    /** An item of the answer, or the outcome of a command. {@link DataTask} lists the keys. */
    static void callbackAddBundle(Bundle item, DataTask task) { application.call("callbackAddBundle", item, task); }
    /** A part of a catalogue is there, and can be shown. {@link #callbackStoreOpenCatalogStart} begins the next. */
    static void callbackStoreOpenCatalogResult(DataTask task) {
        application.call("callbackStoreOpenCatalogResult", task);
    }
    /** The answer has ended. */
    static void callbackStoreOpenCatalogFinal(DataTask task) {
        application.call("callbackStoreOpenCatalogFinal", task);
    }
    /**
     * How many percent of the item are downloaded: 100 when it is installed, -1 for a failure, -7 for no room. The task
     * is that of the latest request, so go by the id. Once a second download has begun, the first tells its end only
     * here.
     */
    static void callbackContentStoreUpdateProgress(long id, int progress, DataTask task) {
        application.call("callbackContentStoreUpdateProgress", id, progress, task);
    }
}
