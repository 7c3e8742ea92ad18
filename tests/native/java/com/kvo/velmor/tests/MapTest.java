package com.kvo.velmor.tests;

import com.kvo.velmor.engine.Native;
import com.kvo.velmor.host.Phone;
import com.kvo.velmor.host.Phone.Point;
import com.kvo.velmor.host.Phone.Position;
import java.util.Arrays;
import java.util.List;

/** Moving about in the town. */
class MapTest extends TownSuite {
    private static final Position NORTH_OF_MARKET = new Position(46.862, 7.2);
    private static final Point AHEAD = new Point(WIDTH / 2, 3 * HEIGHT / 4);

    /** Degrees clockwise from the top of the surface. */
    private double getNorth() {
        Point from = phone.toPoint(MARKET_PLACE), to = phone.toPoint(NORTH_OF_MARKET);
        return Math.toDegrees(Math.atan2(to.x() - from.x(), from.y() - to.y()));
    }

    @Test
    void theMapFollowsTheFinger() {
        Native.VelmorStartPanning();
        Native.VelmorPanMap(40, 0);
        Native.VelmorFlipMap(0, -25);
        phone.settle();  // the finger rests, so the map does not fly on
        Native.VelmorStopPanning(true);
        Point moved = phone.toPoint(MARKET_PLACE);
        expect(Math.abs(moved.x() - CENTER.x()) + " " + Math.abs(moved.y() - CENTER.y()), "40 25", "the way");

        phone.hideMap();
        phone.showMap(WIDTH, HEIGHT);
        expectAt(MARKET_PLACE, moved);
    }

    @Test
    void turnsButNotForATremble() {
        int[][] headings = {{9, 0}, {90, 90}, {81, 90}, {80, 80}, {-360, 0}, {200, 200}};
        for (int[] heading : headings) {
            Native.VelmorRotateMap(heading[0]);
            phone.settle();
            expectNear(Math.IEEEremainder(getNorth() + heading[1], 360), 0, 3, "the error after " + heading[0]);
            expectAt(MARKET_PLACE, CENTER);
        }
        Native.VelmorRotateMapToNorth();
        expectSamePicture(phone.settle(), town, "the town with north up again");

        Point finger = new Point(100, 60);
        Position place = phone.toPosition(finger);
        Native.VelmorRotateMapCoord(1, 45, finger.x(), finger.y());
        phone.settle();
        expectNear(getNorth(), -45, 3, "north");
        expectAt(place, finger);
    }

    @Test
    void tiltsAndComesBack() {
        phone.flyTo(MARKET_PLACE, 3);
        phone.tilt(true);
        check(Native.VelmorGet3DMode(), "not in 3-D");
        phone.flyTo(MARKET_PLACE, 3);
        expectAt(MARKET_PLACE, AHEAD);
        double far = phone.toPosition(new Point(WIDTH, HEIGHT / 2)).longitude() - MARKET_PLACE.longitude();
        double near = phone.toPosition(new Point(WIDTH, HEIGHT)).longitude() - MARKET_PLACE.longitude();
        check(far > 1.2 * near && near > 0, "no perspective: " + far + " and " + near);

        phone.tilt(false);
        check(!Native.VelmorGet3DMode(), "still in 3-D");
        phone.flyTo(MARKET_PLACE, TOWN_LEVEL);
        expectSamePicture(phone.settle(), town, "the flat town");
    }

    @Test
    void theFilterAnimationLeavesThePerspectiveAsItWas() {
        for (boolean is3D : new boolean[] {false, true}) {
            if (is3D) phone.tilt(true);
            Native.VelmorEnterFilterAnimation();
            phone.settle();
            check(Native.VelmorGet3DMode(), "not tilted");
            Native.VelmorExitFilterAnimation();
            phone.settle();
            expect(Native.VelmorGet3DMode(), is3D, "3-D");
        }
    }

    @Test
    void pointsBecomeCoordinatesAndPointsAgain() {
        expectAt(MARKET_PLACE, CENTER);
        expectNear(getNorth(), 0, 1, "north");
        Native.VelmorRotateMap(130);
        phone.settle();
        for (boolean is3D : new boolean[] {false, true}) {
            if (is3D) phone.tilt(true);
            for (Point point : List.of(CENTER, new Point(0, HEIGHT - 1), new Point(WIDTH - 1, HEIGHT / 2))) {
                expectAt(phone.toPosition(point), point);
            }
        }
    }

    @Test
    void fliesIntoTheFocusAreaAndTellsWhereItEnded() {
        check(Native.VelmorSetFocusArea(100, 0, WIDTH, 100), "the focus area was refused");
        phone.takeCalls("sendMapControlNotify");
        Native.VelmorZoomToCoordinates(NORTH_OF_MARKET.latitude(), NORTH_OF_MARKET.longitude(), 0, 4);
        Object[][] told = {null};
        phone.answer("sendMapControlNotify", arguments -> told[0] = arguments);
        phone.tickUntil("the end of the flight", () -> told[0] != null);
        expectAt(NORTH_OF_MARKET, new Point(210, 50));
        expect(told[0][0] + " " + told[0][1], Phone.FLIGHT + " 83", "animation and detail level");
        expectAt(new Position((double) told[0][2], (double) told[0][3]), CENTER);
    }

    @Test
    void theNightIsDark() {
        phone.setNight(true);
        check(getBrightness(phone.settle()) < getBrightness(town) / 2, "the night is bright");
        phone.setNight(false);
        expectSamePicture(phone.settle(), town, "the next day");
    }

    private static double getBrightness(int[] picture) {
        return Arrays.stream(picture).map(pixel -> pixel >> 8 & 0xFF).average().orElseThrow();
    }
}
