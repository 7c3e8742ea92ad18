package com.kvo.velmor.tests;

import com.kvo.velmor.engine.LandmarkInfo;
import com.kvo.velmor.engine.Native;
import com.kvo.velmor.engine.NativeIndexer;
import com.kvo.velmor.host.Phone.Point;
import com.kvo.velmor.host.Phone.Position;
import java.awt.image.BufferedImage;
import java.io.IOException;
import java.nio.file.Files;
import java.nio.file.Path;
import java.util.HexFormat;
import javax.imageio.ImageIO;

/** The application's pins and the places of its sibling on the map. */
class LandmarkTest extends TownSuite {
    private static final int MAGENTA = 0xFF00FF, CYAN = 0x00FFFF;
    private static final int WENDMARKS = 1, CAMERAS = 4, GREEN_PINS = 5, STREET_LEVEL = 3;
    private static final Point LEFT = new Point(70, 120), RIGHT = new Point(250, 120);

    /** From further up the map shows no landmarks. */
    @Override
    int[] showTown() {
        super.showTown();
        phone.flyTo(MARKET_PLACE, STREET_LEVEL);
        return phone.settle();
    }

    private Path getFile(String name) {
        return phone.getEngineFolder().resolve("Data/kvo").resolve(name);
    }

    private String makeIcon(String name, int colour) throws IOException {
        BufferedImage image = new BufferedImage(32, 32, BufferedImage.TYPE_INT_RGB);
        for (int i = 0; i < 32 * 32; ++i) image.setRGB(i % 32, i / 32, colour);
        ImageIO.write(image, "png", getFile(name).toFile());
        return getFile(name).toString();
    }

    /** The colours of the icons in the left and in the right half of the map: "M-", "-C". */
    private String seeIcons() {
        int[] picture = phone.settle();
        char[] halves = {'-', '-'};
        for (int i = 0; i < picture.length; ++i) {
            int colour = picture[i] & 0xFFFFFF;
            if (colour == MAGENTA || colour == CYAN) halves[2 * (i % WIDTH) / WIDTH] = colour == CYAN ? 'C' : 'M';
        }
        return new String(halves);
    }

    /** The sample card draws the pin without a picture in red. */
    private boolean seesPinAt(Point point) {
        int[] picture = phone.settle();
        int red = 0;
        for (int y = point.y() - 28; y < point.y() - 12; ++y) {
            for (int x = point.x() - 4; x < point.x() + 4; ++x) {
                int colour = picture[y * WIDTH + x];
                if ((colour >> 16 & 0xFF) > 2 * (colour >> 8 & 0xFF)) ++red;
            }
        }
        return red > 32;
    }

    private void restart() {
        phone.close();
        start();
        showTown();
    }

    private LandmarkInfo describe(int id, Point point, String iconPath) {
        Position place = phone.toPosition(point);
        LandmarkInfo info = new LandmarkInfo();
        info.mLandmarkID = info.mNumber = id;
        info.mLatitude = place.latitude();
        info.mLongitude = place.longitude();
        info.mLandmarkDescription = "d".repeat(300);
        info.mLandmarkIconPath = iconPath;
        return info;
    }

    @Test
    void safetyCamerasAreShownWhenTheyAreWanted() {
        phone.flyTo(new Position(46.86, 7.2072), STREET_LEVEL); // a red light of the sample town
        int[] without = phone.settle();
        Native.VelmorSetLandmarkFilterByType(CAMERAS, true);
        check(getDifference(phone.settle(), without) > 0.005, "no camera");
        Native.VelmorSetLandmarkFilterByType(CAMERAS, false);
        expectSamePicture(phone.settle(), without, "the map without cameras");
    }

    @Test
    void greenPinsAreShownFilteredAndKept() {
        Native.VelmorSetLandmarkFilterByType(GREEN_PINS, true);
        int pin = Native.VelmorAddTemporaryLandmark(LEFT.x(), LEFT.y());
        check(seesPinAt(LEFT) && !seesPinAt(RIGHT), "the pin is not where it was dropped");
        check(Native.VelmorUpdateTemporaryLandmarkAddress(pin, "a", null, "c", "d", "e", "f", "g"), "no address");
        check(!Native.VelmorUpdateTemporaryLandmarkAddress(pin + 2, "", "", "", "", "", "", ""), "an address of no pin");
        Native.VelmorSetLandmarkFilterByType(GREEN_PINS, false);
        check(!seesPinAt(LEFT), "the filter hides nothing");
        Native.VelmorSetLandmarkFilterByType(GREEN_PINS, true);
        restart();
        check(seesPinAt(LEFT), "the pin has not come back");

        for (int i = 0; i < 9; ++i) Native.VelmorAddTemporaryLandmarkCoord(10, i, 0);
        expect(Native.VelmorAddTemporaryLandmarkCoord(Double.NaN, 0, 0), -1, "a pin that is nowhere");
        check(seesPinAt(LEFT), "one of ten pins has gone");
        int newest = Native.VelmorAddTemporaryLandmark(RIGHT.x(), RIGHT.y());
        check(!seesPinAt(LEFT) && seesPinAt(RIGHT), "the oldest of eleven has not gone");
        expect(Native.VelmorRemoveTemporaryLandmark(newest), 9, "the pins that are left");
        check(!seesPinAt(RIGHT), "a removed pin is shown");
        check(Native.VelmorRemoveAllTemporaryLandmark(), "not removed");
        expect(Native.VelmorRemoveTemporaryLandmark(newest), 0, "the pins that are left");
    }

    @Test
    void theOldestGreenPinGoesAlsoWhenIdsWereGivenOutAgain() {
        Native.VelmorSetLandmarkFilterByType(GREEN_PINS, true);
        int first = Native.VelmorAddTemporaryLandmarkCoord(10, 10, 0);
        Native.VelmorAddTemporaryLandmark(LEFT.x(), LEFT.y());
        Native.VelmorRemoveTemporaryLandmark(first);
        Native.VelmorAddTemporaryLandmark(RIGHT.x(), RIGHT.y());
        restart();
        for (int i = 0; i < 9; ++i) Native.VelmorAddTemporaryLandmarkCoord(10, i, 0);
        check(!seesPinAt(LEFT) && seesPinAt(RIGHT), "another than the oldest has gone");
    }

    @Test
    void theCardHasPicturesForThoseWithoutOne() throws IOException {
        Position right = phone.toPosition(RIGHT);
        Native.VelmorSetLandmarkFilterByType(WENDMARKS, true);
        check(Native.VelmorAddIndicatorLandmark(LEFT.x(), LEFT.y(), null) > 0, "no pin");
        NativeIndexer.VelmorTmpWMDBInsert(7, 3, "Home", right.latitude(), right.longitude(), null);
        NativeIndexer.VelmorTmpWMDBFlush();
        phone.settle();
        expect(Files.size(getFile("WendmarkTable.db")), 12L, "the size of the table");

        // Places that the map has already keep no other change waiting.
        for (int i = 0; i < 3; ++i) NativeIndexer.VelmorTmpWMDBInsert(7, 3, "Home", 1, 1, null);
        NativeIndexer.VelmorTmpWMDBFlush();
        expect(Files.size(getFile("WendmarkTable_add.db")), 0L, "what still waits");
    }

    @Test
    void indicatorPinsComeSinglyOrThroughTheQueue() throws IOException {
        Files.delete(getFile("indicator.png"));
        expect(Native.VelmorAddIndicatorLandmark(LEFT.x(), LEFT.y(), null), -1, "a pin without a picture");
        makeIcon("indicator.png", MAGENTA);
        String own = makeIcon("own.png", CYAN);
        check(Native.VelmorAddIndicatorLandmark(LEFT.x(), LEFT.y(), null) > 0, "no pin");
        check(Native.VelmorAddIndicatorLandmark(RIGHT.x(), RIGHT.y(), "/no/such/airport.png") > 0, "no airport");
        restart();
        expect(seeIcons(), "M-", "what has come back");
        check(Native.VelmorRemoveIndicatorLandmark(), "not removed");
        expect(seeIcons(), "--", "what is left of all");
        Position right = phone.toPosition(RIGHT);
        check(Native.VelmorAddIndicatorLandmarkCoord(right.latitude(), right.longitude(), 0, own) > 0, "no pin");
        expect(seeIcons(), "-C", "the pin at a position");
        Native.VelmorRemoveIndicatorLandmark();

        expect(Native.VelmorAddIndicatorLandmarksCoord(new LandmarkInfo[0]), -1, "an empty queue");
        LandmarkInfo[] places = {describe(1, LEFT, own), describe(2, RIGHT, "/no/such.png"), describe(3, CENTER, own), null};
        expect(Native.VelmorAddIndicatorLandmarksCoord(places), 3, "the queue");
        expect(Native.VelmorAddIndicatorLandmarksCoord(new LandmarkInfo[] {describe(-1, LEFT, own)}), -1, "a bad id");
        check(Native.VelmorRemoveIndicatorLandmarkbyID(3), "one that waits is not removed");
        expect(seeIcons(), "CM", "the pins of the queue");
        check(Native.VelmorRemoveIndicatorLandmarkbyID(1) && !Native.VelmorRemoveIndicatorLandmarkbyID(1), "not once");
        expect(seeIcons(), "-M", "what is left");
    }

    @Test
    void wendmarkPlacesFollowTheirChangesAndTheFilter() throws IOException {
        makeIcon("wendmark.png", MAGENTA);
        String own = makeIcon("own.png", CYAN);
        Position left = phone.toPosition(LEFT), right = phone.toPosition(RIGHT);
        Native.VelmorSetLandmarkFilterByType(WENDMARKS, true);
        NativeIndexer.VelmorTmpWMDBInsert(7, 3, "Home", left.latitude(), left.longitude(), null);
        NativeIndexer.VelmorTmpWMDBInsert(7, 3, "Twice", right.latitude(), right.longitude(), null);
        NativeIndexer.VelmorTmpWMDBInsert(8, 3, "No picture", right.latitude(), right.longitude(), "/no/such.png");
        expect(seeIcons(), "--", "what is shown before the flush");
        NativeIndexer.VelmorTmpWMDBFlush();
        expect(seeIcons(), "M-", "the first place");
        expect(Files.size(getFile("WendmarkTable_add.db")), 0L, "what still waits");
        expect(HexFormat.of().formatHex(Files.readAllBytes(getFile("WendmarkTable.db"))), "020000000700000003000000",
                "the table");

        Native.VelmorSetLandmarkFilterByType(WENDMARKS, false);
        expect(seeIcons(), "--", "what the filter lets through");
        Native.VelmorSetLandmarkFilterByType(WENDMARKS, true);
        NativeIndexer.VelmorTmpWMDBInsert(8, 3, "Work", right.latitude(), right.longitude(), null);
        NativeIndexer.VelmorTmpWMDBUpdate(7, 3, "Home", left.latitude(), left.longitude(), own);
        restart();
        expect(seeIcons(), "CM", "the places after changes that have waited for the next run");

        NativeIndexer.VelmorTmpWMDBDelete(8, 3);
        NativeIndexer.VelmorTmpWMDBFlush();
        expect(seeIcons(), "C-", "what is left");
        NativeIndexer.VelmorTmpWMDBResetDb();
        NativeIndexer.VelmorTmpWMDBFlush();
        expect(seeIcons(), "--", "what is left of all");
        expect(Files.size(getFile("WendmarkTable.db")), 0L, "the size of the table");
    }
}
