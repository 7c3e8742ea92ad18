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
    /** The picture of a green pin, a PNG file on the storage. The engine names it here when it starts. */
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
     * Where the compass is drawn, and how large. Needs a surface; the next one keeps the size, but puts it back to the
     * place of {@link #VelmorSettingsSetCompassPosition}.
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
     * Presents a calculated route. Step 0 flies to the destination, 1 to the whole route, 2 puts that on the map and
     * draws along it (after step 1), and 3 flies to the departure. {@link #animationComplete} tells the end with the
     * same value and step, but never comes when there is nothing to show. False without a surface.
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
     * already. Without a surface it counts for the next one.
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
