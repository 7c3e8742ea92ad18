package com.kvo.velmor.tests;

import com.kvo.velmor.engine.Native;
import com.kvo.velmor.host.Phone.Point;
import com.kvo.velmor.host.Phone.Position;
import java.io.IOException;
import java.nio.file.Files;
import java.nio.file.Path;
import java.util.Arrays;
import java.util.List;

/** The phone tells where it is. */
class GpsTest extends TownSuite {
    private static final Position CHURCH = new Position(46.8608, 7.2012), CROSSROADS = new Position(46.86512, 7.20105);

    /** Of the pixels that differ from the town without an arrow. */
    private Point findArrow(int[] picture) {
        long x = 0, y = 0, count = 0;
        for (int i = 0; i < picture.length * 3 / 4; ++i) {
            if (picture[i] == town[i]) continue;
            x += i % WIDTH;
            y += i / WIDTH;
            ++count;
        }
        check(count > 100, "no arrow");
        return new Point((int) (x / count), (int) (y / count));
    }

    private void expectArrow(Position place) {
        expectNear(place, findArrow(phone.settle()));
    }

    /** The engine moves the vehicle to the road beside it. */
    private void expectNear(Position place, Point point) {
        Point expected = phone.toPoint(place);
        check(Math.hypot(point.x() - expected.x(), point.y() - expected.y()) < 12,
                place + " is at " + expected + ", not " + point);
    }

    @Test
    void anArrowStandsWhereThePhoneIs() {
        for (Position place : List.of(MARKET_PLACE, CHURCH)) {
            phone.drive(place, 0, 0);
            expectArrow(place);
        }
        phone.drive(new Position(-30, 100), 0, 10);
        expectSamePicture(phone.settle(), town, "the town that the phone has left");
    }

    @Test
    void theArrowIsAsLargeAsItIsWanted() {
        phone.drive(MARKET_PLACE, 0, 0);
        double last = 0;
        for (int size : new int[] {20, 60, 120}) {
            Native.VelmorSetGpsArrowSize(size, size);
            double share = getDifference(phone.settle(), town);
            check(share > 2 * last, "an arrow of " + size + " pixels covers " + share + " of the map");
            last = share;
        }
    }

    @Test
    void theMapFollows() {
        phone.drive(MARKET_PLACE, 0, 0);
        phone.settle();
        phone.follow();
        for (Position place : List.of(CHURCH, MARKET_PLACE, new Position(-30, 100), CHURCH)) {
            phone.drive(place, 90, 0);
            phone.settle();
            expectNear(place, CENTER);
        }
        phone.tilt(true);
        phone.drive(MARKET_PLACE, 90, 0);
        phone.settle();
        expectNear(MARKET_PLACE, new Point(WIDTH / 2, 3 * HEIGHT / 4));

        Native.VelmorSetFocusArea(0, 0, WIDTH, HEIGHT / 2);
        phone.settle();
        expectNear(MARKET_PLACE, new Point(WIDTH / 2, 3 * HEIGHT / 8));
        Native.VelmorSettingsSetFollowGPS(false);
        phone.drive(CHURCH, 90, 0);
        phone.settle();
        expectNear(MARKET_PLACE, new Point(WIDTH / 2, 3 * HEIGHT / 8));
    }

    /** He has asked for guidance only, and not for a map that follows. */
    @Test
    void aGuidedDriverSeesHisWayAlsoAfterACall() {
        phone.hideMap();
        Native.VelmorSetMapCenter(0, 0, 0, 15);
        Native.VelmorCustomizeMap(false);
        phone.showMap(WIDTH, HEIGHT);
        Native.VelmorSetDestination(CHURCH.latitude(), CHURCH.longitude(), 0);
        expect(Native.VelmorStartNavigationForDrive(), 0, "the start of guidance");
        Runnable call = () -> {
            phone.hideMap();
            phone.showMap(WIDTH, HEIGHT);
        };
        for (Runnable change : List.<Runnable>of(() -> {}, call, () -> phone.showMap(HEIGHT, WIDTH), call)) {
            change.run();
            phone.drive(CROSSROADS, 0, 0);
            phone.settle();
            int width = phone.getSurface().getWidth(), height = phone.getSurface().getHeight();
            expectNear(CROSSROADS, new Point(width / 2, 3 * height / 4));
            check(Native.VelmorGetZoomLevel() < TOWN_LEVEL, "seen from afar");
        }
    }

    @Test
    void senselessPositionsMoveNothing() {
        phone.drive(MARKET_PLACE, 0, 10);
        int[] before = phone.settle();
        double[] numbers = {Double.NaN, Double.POSITIVE_INFINITY, 1e300, -1e300, 181, -181};
        for (double number : numbers) {
            phone.drive(new Position(number, 7.2), number, number);
            phone.drive(new Position(46.86, number), number, number);
            Native.VelmorSetGpsPosition(Long.MAX_VALUE, Long.MIN_VALUE, number, number, true, number, true, number,
                    true, number, true, number, 0);
            phone.tick();
        }
        expectSamePicture(phone.settle(), before, "the map after senseless positions");
    }

    @Test
    void manySatellitesAreReported() {
        Native.VelmorStartGpsSatellite();
        for (int number = -5; number < 40; ++number) Native.VelmorSetGpsSatellite(number, 359.9, Double.NaN, 1e9, true);
        Native.VelmorFinishGpsSatellite(Integer.MAX_VALUE);
        Native.VelmorSetGpsStatus(1);
        phone.drive(MARKET_PLACE, 0, 0);
        expectArrow(MARKET_PLACE);
        Native.VelmorUninitializeGps();
    }

    @Test
    void aRecordedDriveIsPlayedAgain() throws IOException {
        Path record = phone.getEngineFolder().resolve("gps_record_w.txt");
        Files.createFile(record);
        phone.drive(CHURCH, 0, 10);
        expect(Files.size(record), 0L, "what any application may have recorded");
        phone.close();
        Files.writeString(phone.getSettingsFile(), "[DEFAULT]\r\nPOSITIONLOGS=true\r\n");
        start();
        town = showTown();
        phone.drive(MARKET_PLACE, 45, 10);
        phone.drive(CHURCH, 45, 10);
        List<String> lines = Files.readAllLines(record);
        expect(lines.size(), 2, "the number of lines");
        expect(Arrays.copyOfRange(lines.get(0).split("\t"), 0, 10),
                "0 0.000000 0.000000 10.0000 46.860000 7.200000 10.0000 0.0000 45.0000 10.0000");

        Path replay = phone.getEngineFolder().resolve("gps_record_r.txt");
        Files.write(replay, List.of(
                lines.get(1),
                "0.1\t5\t46.86\t7.2\t5\t0\t0\t0",
                "3\t0\t0.15\t5\t0\t0\t5\t0\t0\t0\t-1\t-1\t-1\t-1\t-1",
                "0\t0\t0.2\t5\t46.86\t7.201\t5\t0\t0\t0\t-1\t-1\t-1\t-1\t-1",
                "and so on"));
        phone.drive(new Position(-30, 100), 0, 10);
        Native.VelmorInitializeGps();
        phone.drive(new Position(-30, 100), 0, 10);
        expectArrow(new Position(46.86, 7.201));
        phone.drive(CHURCH, 0, 0);
        expectArrow(CHURCH);
    }

    private static void expect(String[] fields, String expected) {
        expect(String.join(" ", fields), expected, "the line");
    }
}
