package com.kvo.velmor.tests;

import com.kvo.velmor.engine.Native;
import com.kvo.velmor.host.Phone;
import java.io.IOException;
import java.nio.file.Files;
import java.util.Arrays;
import java.util.List;
import java.util.Locale;

/** The natives that read and change settings, and those that tell of countries. */
class SettingNativesTest extends Suite {
    private record Setting(String name, String key, Object value) {
        Object get() throws Exception {
            return Native.class.getMethod("VelmorSettingsGet" + name).invoke(null);
        }

        void set() throws Exception {
            Class<?> type = value instanceof Boolean ? boolean.class : int.class;
            Native.class.getMethod("VelmorSettingsSet" + name, type).invoke(null, value);
        }
    }

    /** None has its default. */
    private static final Setting[] SAVED = {
        new Setting("NightDayColors", "NIGHT COLORS", false),
        new Setting("Compass", "SHOW COMPASS", false),
        new Setting("MapScale", "MAP SCALE", true),
        new Setting("FollowGPS", "ENABLE FOLLOW GPS", false),
        new Setting("EnableLanguageList", "MAP LANGUAGE", 2),
        new Setting("ApplyPOIFilter", "NAV APPLY POI FILTER", true),
        new Setting("EnableSpeedWarning", "NAV ENABLE SPEED WARNING", false),
        new Setting("UseMetric", "USE METRIC", false),
        new Setting("GuidanceMode", "NAV GUIDANCE MODE", 3),
        new Setting("NavigationMode", "NAV NAVIGATION MODE", 4),
        new Setting("EnableSafetyCamera", "NAV ENABLE SAFETY CAMERA", false),
        new Setting("EnableLaneInfo", "NAV ENABLE LANE INFO", false),
        new Setting("AvoidFerries", "NAV AVOID FERRIES", false),
        new Setting("AvoidTollRoads", "NAV AVOID TOLLROADS", true),
        new Setting("AvoidMotorways", "NAV AVOID MOTORWAYS", true),
    };

    @Override
    void tearDown() {
        Locale.setDefault(Locale.US);
        super.tearDown();
    }

    private void expectSaved(String line) throws IOException {
        check(Files.readAllLines(phone.getSettingsFile()).contains(line), "the file lacks " + line);
    }

    private String takeCalls(String callback) {
        return Arrays.deepToString(phone.takeCalls(callback).toArray());
    }

    private void restart() {
        phone.close();
        start();
    }

    private static List<Boolean> getViewFlags() {
        return List.of(Native.VelmorSettingsGetMapScale(), Native.VelmorSettingsGetFPS(),
                Native.VelmorSettingsGetStreetInfo());
    }

    private static String nameGermany() {
        return Native.VelmorMapDetailsGetCountryNameByCountryCode(new String[] {"DEU"})[0];
    }

    @Test
    void eachIsSavedAtOnceAndOutlastsARestart() throws Exception {
        for (Setting setting : SAVED) {
            setting.set();
            Object none = setting.value instanceof Boolean ? (Object) false : (Object) (-1);
            expect(setting.get(), none, setting.name + " without an engine");
        }
        start();
        for (Setting setting : SAVED) {
            check(!setting.get().equals(setting.value), setting + " holds before it is set");
            setting.set();
            expect(setting.get(), setting.value, setting.name);
            expectSaved(setting.key + "=" + setting.value);
        }
        for (int volume : new int[] {10, 4, 11, -1}) Native.VelmorSettingsSetVolume(volume);
        expect(Native.VelmorSettingsGetVolume(), 4, "the volume");
        expectSaved("NAV VOLUME=4");
        Native.VelmorSettingsSetTrafficPreference(300, 25);
        expectSaved("NAV TRAFFIC INTERVAL=300");
        expectSaved("NAV TRAFFIC RADIUS=25");
        Native.VelmorSet3DMode(true);
        expectSaved("MAP 3D PERSPECTIVE=true");
        check(!Native.VelmorSettingsSetCompassPosition(30, 40), "the compass moved without a surface");

        restart();
        for (Setting setting : SAVED) expect(setting.get(), setting.value, setting.name);
        expect(Native.VelmorSettingsGetTrafficInterval(), 300, "the interval");
        expect(Native.VelmorSettingsGetTrafficRadius(), 25, "the radius");
        check(Native.VelmorSettingsGetCompassPosition(), "no position of the compass");
        expect(takeCalls("SetScreenXY"), "[[30, 40]]", "the compass");
    }

    @Test
    void theViewShowsWhatIsSet() throws IOException {
        start();
        Native.VelmorSettingsSetFPS(true);
        expectLog("VelmorSettingsSetFPS() no rendering surface");
        int[] last = showTown();
        check(!Native.VelmorSettingsGetFPS(), "the rate was kept without a surface");
        Runnable[] changes = {
            () -> Native.VelmorSettingsSetCompassPosition(200, 20),
            () -> Native.VelmorSetCompassRenderingRect(100, 40, 200, 140),
            () -> Native.VelmorSettingsSetCompass(false),
            () -> Native.VelmorSettingsSetMapScale(true),
            () -> Native.VelmorSettingsSetUseMetric(false),
            () -> Native.VelmorSettingsSetDpi(320, 320),
        };
        for (int i = 0; i < changes.length; ++i) {
            changes[i].run();
            int[] picture = phone.settle();
            check(getDifference(picture, last) > 0, "change " + i + " is not seen");
            last = picture;
        }
        Native.VelmorSettingsSetDpi(401, 401);
        expectSamePicture(phone.settle(), last, "the town after a density that there is not");

        Native.VelmorSettingsSetFPS(true);
        Native.VelmorSettingsSetStreetInfo(true);
        expect(getViewFlags(), List.of(true, true, true), "what the view keeps");
        phone.hideMap();
        showTown();
        expect(getViewFlags(), List.of(true, false, false), "what the next surface has");
    }

    @Test
    void theLanguageFollowsTheChoiceAndThePhone() throws IOException {
        Locale.setDefault(new Locale("de", "AT"));
        start();
        String[] names = {"Deutschland", "Germany", "Deutschland", "Deutschland"};
        for (int mode = 0; mode < names.length; ++mode) {
            Native.VelmorSettingsSetEnableLanguageList(mode);
            expect(nameGermany(), names[mode], "in mode " + mode + " the name");
        }
        String[][] locales = {
            {"zh", "TW", "replace language code 0"},  {"zh", "CN", "replace language code 1"},
            {"zh", "HK", "return default language eng"}, {"nb", "NO", "can't find language code nob NOR"},
        };
        for (String[] locale : locales) {
            Locale.setDefault(new Locale(locale[0], locale[1]));
            forgetLog();
            Native.VelmorUpdateCommonSettings();
            expectLog(locale[2]);
            expect(nameGermany(), "Germany", "the name");
        }
        // "German (Europe)": Java has no three letters for what is no country, and throws.
        Locale.setDefault(new Locale("de", "150"));
        Native.VelmorUpdateCommonSettings();
        expect(nameGermany(), "Deutschland", "in Europe the name");
        Locale.setDefault(Locale.US);
        Native.VelmorUpdateCommonSettings();
        whileTheCardIsOut(() -> {
            Locale.setDefault(Locale.GERMANY);
            Native.VelmorUpdateCommonSettings();
        });
        expect(nameGermany(), "Deutschland", "when the card is back the name");

        for (int i = -1; i <= Native.VelmorSettingsGetNumLanguageList(); ++i) {
            Native.VelmorSettingsGetLanguageListByIndex(i);
        }
        Native.VelmorSettingsGetVoiceGuidanceByIndex(Native.VelmorSettingsGetNumVoiceGuidanceList());
        expect(takeCalls("SetCommonData"), "[[Native, 0], [English, 0]]", "the list");
    }

    @Test
    void theNamesOfTheWorldChangeWithTheLanguage() throws IOException {
        Locale.setDefault(Locale.GERMANY);
        start();
        showTown();
        Native.VelmorSettingsSetEnableLanguageList(1);
        phone.flyTo(new Phone.Position(48, 15.3), 13);
        int[] english = phone.settle();
        Native.VelmorSettingsSetEnableLanguageList(2);
        check(getDifference(phone.settle(), english) > 0.003, "the names stay");
        Native.VelmorSettingsSetEnableLanguageList(1);
        expect(getDifference(phone.settle(), english), 0.0, "back in English the difference");
    }

    @Test
    void keysAreReadAndSet() throws IOException {
        final String online = "preferences_mapview_online_mode", zoom = "Enable AutoZoom";
        expect(Native.VelmorSettingsGetString("voiceguidance"), null, "a text without an engine");
        start();
        expect(Native.VelmorSettingsGetInt("maxmaptiles"), 50, "the room for tiles");
        check(Native.VelmorSettingsGetBoolean(online) && !Native.VelmorSettingsGetBoolean(zoom), "the defaults");
        Native.VelmorSettingsSetInt("maxmaptiles", 80);
        expectLog("SetTilesMaxSpace as 81920 ret:0");
        Native.VelmorSettingsSetBoolean(zoom, true);
        Native.VelmorSettingsSetBoolean("3dbuilding", true);
        expectSaved("3DBUILDING=true");
        for (boolean isOnline : new boolean[] {true, false}) {
            Native.VelmorSettingsSetBoolean(online, isOnline);
            expect(Native.VelmorSettingsGetInternet(), isOnline, "online");
        }
        showTown();
        expect(Native.VelmorSettingsGetInternet(), false, "online with the next surface");
        Native.VelmorSettingsSetInternet(false);
        check(Native.VelmorSettingsGetInternet(), "it stays offline");

        for (String key : new String[] {"other", null}) {
            Native.VelmorSettingsSetInt(key, 1);
            Native.VelmorSettingsSetBoolean(key, false);
            Native.VelmorSettingsSetString(key, null);
            expect(Native.VelmorSettingsGetInt(key), 0, "the number of " + key);
            expect(Native.VelmorSettingsGetBoolean(key), key != null, "the flag of " + key);
            expect(Native.VelmorSettingsGetString(key), " ", "the text of " + key);
        }
        restart();
        expect(Native.VelmorSettingsGetInt("maxmaptiles"), 80, "the room for tiles");
        check(!Native.VelmorSettingsGetBoolean(online) && Native.VelmorSettingsGetBoolean(zoom), "the flags");
    }

    @Test
    void theCardNamesTheVoiceOfALocale() throws IOException {
        Files.writeString(phone.getEngineFolder().resolve("default.ini"),
                "[DEFAULT]\nDEU_AUT=Sissi\nDEU=Anna\nVOICEGUIDANCE=Ben");
        start();
        for (String[] row : new String[][] {{"de", "AT", "Sissi"}, {"de", "DE", "Anna"}, {"fr", "FR", "Ben"}}) {
            Locale.setDefault(new Locale(row[0], row[1]));
            Native.VelmorSettingsSetString("getdefaultvoiceguidance", "");
            expectSaved("VOICEGUIDANCE=" + row[2]);
        }
    }

    @Test
    void theDriverChoosesAVoice() throws IOException {
        start();
        int count = Native.VelmorSettingsGetNumVoiceGuidanceList();
        for (int i = 0; i < count; ++i) Native.VelmorSettingsGetVoiceGuidanceByIndex(i);
        expect(takeCalls("SetCommonData"), "[[English - US, 0], [Deutsch, 0]]", "the list");
        for (String voice : new String[] {"Deutsch", "English - US"}) {
            Native.VelmorSettingsSetString("voiceguidance", voice);
            expect(Native.VelmorSettingsGetString("voiceguidance"), voice, "the voice");
            restart();
            expect(Native.VelmorSettingsGetString("voiceguidance"), voice, "the voice after a restart");
        }
    }

    @Test
    void countriesAreNamed() {
        Locale.setDefault(Locale.US);
        String[] codes = {"CHE", null, "", "QQQ", "D"};
        check(Native.VelmorMapDetailsGetCountryNameByCountryCode(codes) == null, "names without an engine");
        expect(Native.VelmorMapDetailsGetCountryCodeByCoordinates(46.86, 7.2), null, "the code without an engine");
        start();
        String[] names = Native.VelmorMapDetailsGetCountryNameByCountryCode(codes);
        expect(String.join("|", names), "Switzerland||||", "the names");
        expect(Native.VelmorMapDetailsGetCountryNameByCountryCode(new String[0]).length, 0, "the number of names");
        expect(Native.VelmorMapDetailsGetCountryCodeByCoordinates(46.86, 7.2), "CHE", "the code");
        expect(Native.VelmorMapDetailsGetCountryNameByCoordinates(46.86, 7.2), "Switzerland", "the name");
        expect(Native.VelmorMapDetailsGetCountryCodeByCoordinates(30, -40), "", "the code at sea");
        expect(Native.VelmorMapDetailsGetCountryNameByCoordinates(Double.NaN, 1e300), "", "the name of nowhere");
    }
}
