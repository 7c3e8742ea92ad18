package com.kvo.velmor.tests;

import com.kvo.velmor.engine.LandmarkInfo;
import com.kvo.velmor.engine.Native;
import com.kvo.velmor.engine.NativeIndexer;
import com.kvo.velmor.host.Phone.Point;
import com.kvo.velmor.host.Phone.Position;
import java.awt.image.BufferedImage;
import java.nio.file.Path;
import java.util.Arrays;
import javax.imageio.ImageIO;

/** Taps on the map. */
class PickTest extends TownSuite {
    private static final Position GARAGE = new Position(46.875198, 7.222358), LAKE = new Position(46.8519, 7.2066);
    private static final Position NEAR_GARAGE = new Position(46.8754, 7.2223);
    private static final int POI = 0, WENDMARK = 1, GREEN_PIN = 3, INDICATOR = 5, GARAGES = 2, CLOSE = 2;

    /** The types of what lies a little above the place, where its symbol is. */
    private String tap(Position place, int above) {
        Point point = phone.toPoint(place);
        expect(Native.VelmorGetLandmarks(point.x(), point.y() - above), null, "the answer");
        int[] types = Native.LandmarkPack.getIntArray("LandmarkType");
        expect(Native.VelmorGetLandmarkDetailByIndex(point.x(), point.y() - above, 7), types.length, "the count");
        return Arrays.toString(types);
    }

    private static String getText(String key) { return Native.LandmarkPack.getStringArray("Landmark" + key)[0]; }
    private static int getNumber(String key) { return Native.LandmarkPack.getIntArray("Landmark" + key)[0]; }

    private void inEveryView(Position place, Runnable test) {
        phone.flyTo(place, CLOSE);
        test.run();
        Native.VelmorRotateMap(130);
        phone.settle();
        test.run();
        phone.tilt(true);
        test.run();
    }

    @Test
    void tellsOfAPointOfInterest() {
        boolean[] categories = new boolean[Native.VelmorGetLandmarkCategoryNum()];
        Arrays.fill(categories, true);
        Native.VelmorSetLandmarkFilter(categories);
        inEveryView(NEAR_GARAGE, () -> {
            expect(tap(GARAGE, 3), "[" + POI + "]", "the types");
            expect(String.join("|", getText("Name"), getText("Telephone"), getText("URL"), getText("AddressStreetName"),
                           getText("AddressCountryCode"), getText("Description")),
                    "Tankstelle A24|026 555 03 24|null|Berner Strasse|CHE|null", "the texts");
            expect(getNumber("Category") & 0xFFFF00FF, GARAGES << 16 | 3, "the category");
            expectNear(Native.LandmarkPack.getDoubleArray("LandmarkLatitude")[0], GARAGE.latitude(), 1e-4, "the latitude");
        });
        Native.VelmorGetLandmarkDone();
        Point point = phone.toPoint(GARAGE);
        expect(Native.VelmorGetLandmark(point.x(), point.y()), 0, "the count without a cursor");
    }

    @Test
    void onlyPointsOfInterestWithTheWantedNameAreShown() {
        boolean[] categories = new boolean[Native.VelmorGetLandmarkCategoryNum()];
        Arrays.fill(categories, true);
        Native.VelmorSetLandmarkFilter(categories);
        phone.flyTo(NEAR_GARAGE, CLOSE);
        int[] all = phone.settle();
        Native.VelmorSetLandmarkFilterByName(true, "hotel");
        check(Native.VelmorGetLandmarkFilterByName(), "no filter");
        check(getDifference(phone.settle(), all) > 0.01, "the garage is no hotel");
        for (boolean isOn : new boolean[] {true, false}) {
            Native.VelmorSetLandmarkFilterByName(isOn, isOn ? "tankst" : "hotel");
            expectSamePicture(phone.settle(), all, "the garage");
        }
    }

    @Test
    void tellsOfAPinUntilItIsRemoved() {
        check(Native.GreenPinCapturePath.endsWith("/greenpin.png"), Native.GreenPinCapturePath);
        Native.VelmorSetLandmarkFilterByType(5, true);
        int pin = Native.VelmorAddTemporaryLandmarkCoord(LAKE.latitude(), LAKE.longitude(), 0);
        inEveryView(LAKE, () -> {
            expect(tap(LAKE, 12), "[" + GREEN_PIN + "]", "the types");
            expect(getNumber("Category"), pin, "the pin");
            expect(getText("IconPath"), null, "its icon");
        });
        Native.VelmorRemoveTemporaryLandmark(pin);
        expect(tap(LAKE, 12), "[]", "what is left before the next frame");
        expect(Native.VelmorGetLandmark(-5, 9999), 0, "the count off the screen");
    }

    @Test
    void tellsOfAnIndicator() throws Exception {
        Path picture = phone.getEngineFolder().resolve("indicator.png");
        ImageIO.write(new BufferedImage(32, 32, BufferedImage.TYPE_INT_RGB), "png", picture.toFile());
        LandmarkInfo info = new LandmarkInfo();
        info.mLandmarkID = info.mNumber = 41;
        info.mLatitude = LAKE.latitude();
        info.mLongitude = LAKE.longitude();
        info.mLandmarkIconPath = picture.toString();
        Native.VelmorAddIndicatorLandmarksCoord(new LandmarkInfo[] {info});
        phone.flyTo(LAKE, CLOSE);
        expect(tap(LAKE, 12), "[" + INDICATOR + "]", "the types");
        expect(getNumber("ID"), 41, "the id");
        expect(getText("IconPath"), picture.toString(), "its icon");
    }

    @Test
    void tellsOfAWendmarkPlaceUnlessItIsHidden() {
        Native.VelmorSetLandmarkFilterByType(1, true);
        NativeIndexer.VelmorTmpWMDBInsert(7, 3, "Home", LAKE.latitude(), LAKE.longitude(), null);
        NativeIndexer.VelmorTmpWMDBFlush();
        inEveryView(LAKE, () -> {
            expect(tap(LAKE, 12), "[" + WENDMARK + "]", "the types");
            expect(getText("Name") + " " + getNumber("Category") + " " + getNumber("Rating"), "Home 7 3", "the place");
        });
        Native.VelmorSetLandmarkFilterByType(1, false);
        expect(tap(LAKE, 12), "[]", "what the filter lets through");
    }
}
