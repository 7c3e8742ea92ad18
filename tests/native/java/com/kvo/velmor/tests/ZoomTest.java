package com.kvo.velmor.tests;

import com.kvo.velmor.engine.Native;
import com.kvo.velmor.host.Phone.Point;
import com.kvo.velmor.host.Phone.Position;
import java.util.Arrays;
import java.util.List;

/** From the market place to the world. */
class ZoomTest extends TownSuite {
    /** Degrees of longitude across the middle of the surface. */
    private double getSpan() {
        return phone.toPosition(new Point(CENTER.x() + 50, CENTER.y())).longitude()
                - phone.toPosition(new Point(CENTER.x() - 50, CENTER.y())).longitude();
    }

    @Test
    void eachZoomLevelShowsMoreThanTheOneBefore() {
        for (boolean is3D : new boolean[] {false, true}) {
            if (is3D) phone.tilt(true);
            double span = 0;
            for (int level = 0; level < Native.VelmorGetNumZoomLevel(); ++level) {
                Native.VelmorSetMeZoomLevel(level, false);
                phone.tick();
                expect(Native.VelmorGetZoomLevel(), level, "the zoom level");
                check(getSpan() > span, "level " + level + " shows " + getSpan() + " degrees after " + span);
                span = getSpan();
                if (!is3D) check(countColours(phone.settle()) >= 3, "level " + level + " shows no map");
            }
            phone.flyTo(MARKET_PLACE, TOWN_LEVEL);
        }
    }

    @Test
    void zoomsAboutAPoint() {
        Point finger = new Point(60, 50);
        Position place = phone.toPosition(finger);
        Native.VelmorSetZoomLevelXY(4, finger.x(), finger.y(), 200);
        phone.settle();
        expect(Native.VelmorGetZoomLevel(), 4, "the zoom level");
        expectAt(place, finger);
        Native.VelmorSetZoomLevel(5, finger.x(), finger.y());
        expect(Native.VelmorGetZoomLevel(), 5, "the zoom level");
    }

    @Test
    void zoomsWhileAButtonIsHeld() {
        Native.VelmorStartZoomOutMap();
        Native.VelmorStartZoomInMap();  // the first goes on
        phone.tickUntil("a wider view", () -> Native.VelmorGetZoomLevel() > TOWN_LEVEL + 1);
        Native.VelmorStopZoom();
        phone.settle();
        Native.VelmorStartZoomInMapXY(CENTER.x(), CENTER.y());
        phone.tickUntil("a closer view", () -> Native.VelmorGetZoomLevel() < TOWN_LEVEL);
        Native.VelmorStopZoom();
        phone.settle();
        check(Native.VelmorGetZoomLevel() > 0, "the zoom went on");
    }

    @Test
    void aHeldButtonLeadsToTheGlobeAndAZoomLevelBack() {
        for (boolean is3D : new boolean[] {false, true}) {
            if (is3D) phone.tilt(true);
            Native.VelmorSetMeZoomLevel(Native.VelmorGetNumZoomLevel() - 1, false);
            phone.zoomOutFully();
            int[] globe = phone.settle();
            expect(globe[0] & 0xFFFFFF, 0, "the colour of space");
            check(countColours(globe) >= 3, "there is no globe");

            Native.VelmorStartPanning();
            Native.VelmorPanMap(20, 0);
            Native.VelmorStopPanning(false);
            check(!Arrays.equals(phone.settle(), globe), "the globe does not turn");

            phone.flyTo(MARKET_PLACE, TOWN_LEVEL);
            check((phone.settle()[0] & 0xFFFFFF) != 0, "the map is not back");
            expect(Native.VelmorGetZoomLevel(), TOWN_LEVEL, "the zoom level");
            check(Native.VelmorGet3DMode() == is3D, "the view is not tilted as before");
        }
    }

    @Test
    void zoomLevelsThatDoNotExistDoNothing() {
        for (int level : List.of(-1, 16, Integer.MIN_VALUE)) {
            Native.VelmorSetZoomLevel(level, 0, 0);
            Native.VelmorSetZoomLevelXY(level, 0, 0, 0);
            Native.VelmorSetMeZoomLevel(level, false);
            expect(Native.VelmorGetZoomLevel(), TOWN_LEVEL, "the zoom level");
        }
    }
}
