package com.kvo.velmor.tests;

import com.kvo.velmor.engine.Native;
import com.kvo.velmor.host.Phone.Point;
import com.kvo.velmor.host.Phone.Position;
import java.io.IOException;
import java.nio.file.Files;
import java.util.Arrays;
import java.util.Map;
import java.util.TreeMap;

/** The settings file. */
class SettingsTest extends Suite {
    private static final String DEFAULTS = """
            NIGHT COLORS=true;MAP 3D PERSPECTIVE=false;MAP VIEWING ANGLE=30;3DBUILDING=false;ENABLE STREET INFO=false
            FRAME RATE=400;MAP SCALE=false;SHOW FPS=false;SHOW COMPASS=true;ENABLE FOLLOW GPS=true
            FPS POS X=0;FPS POS Y=0;MAPSCALE POS X=0;MAPSCALE POS Y=0;COMPASS POS X=0;COMPASS POS Y=0
            CURSOR POS X=0;CURSOR POS Y=0
            POS LATITUDE=0.000000;POS LONGITUDE=0.000000;POS ALTITUDE=0.000000;POS ZOOM LEVEL=0
            NAV AVOID MOTORWAYS=false;NAV AVOID TOLLROADS=false;NAV AVOID FERRIES=true;NAV ENABLE LANE INFO=true
            NAV TRAFFIC INTERVAL=0;NAV TRAFFIC RADIUS=0;NAV ENABLE SAFETY CAMERA=true;NAV NAVIGATION MODE=0
            NAV GUIDANCE MODE=0;USE METRIC=true;NAV ENABLE SPEED WARNING=true;NAV APPLY POI FILTER=false
            MAP LANGUAGE=0;FIRSTTIME=false;NAV VOICE TYPE=;POI FILTER=4095
            WENDMARK FILTER=true;CONTACT FILTER=true;GREENPIN FILTER=true;TRAFFIC FILTER=true;SAFETYCAMERA FILTER=true
            """;

    private static Map<String, String> parse(String text) {
        Map<String, String> values = new TreeMap<>();
        for (String line : text.split("[;\r\n]+")) {
            if (line.contains("=")) values.put(line.split("=")[0], line.substring(line.indexOf('=') + 1));
        }
        return values;
    }

    private void write(String text) throws IOException {
        Files.writeString(phone.getSettingsFile(), "[DEFAULT]\r\n" + text.replace(";", "\r\n") + "\r\n");
    }

    private Map<String, String> stopAndRead() throws IOException {
        Native.VelmorUninitializeEngine();
        return parse(Files.readString(phone.getSettingsFile()));
    }

    @Test
    void theFirstRunLeavesTheDefaults() throws IOException {
        start();
        expectLog("first time init, load voice guidance", "SetTilesMaxSpace=(51200)");
        expect(stopAndRead(), parse(DEFAULTS), "the file");
    }

    @Test
    void eachValueComesBackUnderItsKey() throws IOException {
        Map<String, String> values = parse(DEFAULTS);
        int[] number = {0};
        values.replaceAll((key, value) -> switch (value) {
            case "true" -> "false";
            case "false" -> key.equals("FIRSTTIME") ? "false" : "true";
            case "" -> "Anna";
            case "0.000000" -> ++number[0] + ".250000";
            default -> "" + ++number[0];
        });
        values.put("VOICEGUIDANCE", "Anna");
        write(values.toString().replaceAll("[{}]", "").replace(", ", ";"));
        start();
        expect(stopAndRead(), values, "the file");
    }

    @Test
    void theVoiceOfTheCardCountsAtTheFirstStartOnly() throws IOException {
        for (String voice : new String[] {"Anna", "Ben"}) {
            Files.writeString(phone.getEngineFolder().resolve("default.ini"), "[DEFAULT]\nVOICEGUIDANCE=" + voice);
            start();
            expect(stopAndRead().get("VOICEGUIDANCE"), "Anna", "the voice");
        }
    }

    @Test
    void filtersAreReadChangedAndSaved() throws IOException {
        write("POI FILTER=4101;TRAFFIC FILTER=0");
        start();
        boolean[] flags = new boolean[4];
        Native.VelmorGetLandmarkFilter(flags);
        expect(Arrays.toString(flags), "[true, false, true, false]", "the first flags");
        check(!Native.VelmorGetLandmarkFilterByIndex(12), "a bit beyond the categories counts");
        check(!Native.VelmorGetLandmarkFilterByType(3) && Native.VelmorGetLandmarkFilterByType(4), "the layers");

        Native.VelmorSetLandmarkFilter(new boolean[] {false, true});
        Native.VelmorSetLandmarkFilter(new boolean[14]);
        Native.VelmorSetLandmarkFilterByIndex(11, true);
        Native.VelmorSetLandmarkFilterByType(5, false);
        Map<String, String> saved = stopAndRead();
        expect(saved.get("POI FILTER"), "" + (2 + 4 + 2048), "the categories");
        expect(saved.get("GREENPIN FILTER") + " " + saved.get("WENDMARK FILTER"), "false true", "the layers");
    }

    @Test
    void theNextStartShowsTheSameView() throws IOException {
        for (boolean is3D : new boolean[] {false, true}) {
            start();
            showTown();
            Position park = phone.toPosition(new Point(40, 200));
            if (is3D) phone.tilt(true);
            phone.flyTo(park, 4);
            Native.VelmorPanMap(30, -20);
            phone.settle();
            Native.VelmorStopPanning(false);
            phone.settle();
            Point point = phone.toPoint(park);
            phone.close();

            start();
            phone.showMap(WIDTH, HEIGHT);
            expect(Native.VelmorGet3DMode(), is3D, "3-D");
            expect(Native.VelmorGetZoomLevel(), 4, "the zoom level");
            expectAt(park, point);
            phone.close();
        }
    }

    @Test
    void aStopWithoutASurfaceKeepsThePlace() throws IOException {
        start();
        showTown();
        phone.hideMap();
        Map<String, String> saved = stopAndRead();
        expect(saved.get("POS LATITUDE") + " " + saved.get("POS ZOOM LEVEL"), "46.860000 78", "the place");
    }

    @Test
    void nightColorsCanBeSwitchedOff() throws IOException {
        write("NIGHT COLORS=false");
        start();
        int[] day = showTown();
        phone.setNight(true);
        expectLog("night color enabled == 0, isNight == 1");
        expectSamePicture(phone.settle(), day, "the town by night");
    }

    @Test
    void aFileThatCannotBeWrittenDoesNoHarm() throws IOException {
        phone.answer("getSettingFileName", arguments -> "/proc/Velmor.ini");
        start();
        Native.VelmorUninitializeEngine();
        expectLog("Cannot open settings file for writing!", "called finish");
    }
}
