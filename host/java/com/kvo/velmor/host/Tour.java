package com.kvo.velmor.host;

import com.kvo.velmor.engine.Native;
import com.kvo.velmor.host.Phone.Position;
import java.io.IOException;
import java.nio.file.Path;
import java.util.Arrays;

/** Tour STORAGE OUT: starts the engine on the sample storage card, moves about in its town and takes pictures. */
public final class Tour {
    private static final Position MARKET_PLACE = new Position(46.86, 7.2);
    private static final Position ONE_WAY_STREET = new Position(46.8589, 7.19987);
    private static final int WIDTH = 960, HEIGHT = 640;
    private static final int CLOSEST = 0, NEAR = 3, MIDDLE = 5, FAR = 8, COUNTRIES = 14, WORLD = 15;

    private final Phone phone;
    private final Path out;
    private int pictureCount;

    private Tour(Phone phone, Path out) {
        this.phone = phone;
        this.out = out;
    }

    public static void main(String[] arguments) throws IOException {
        if (arguments.length != 2) throw new IllegalArgumentException("usage: Tour STORAGE OUT");
        try (Phone phone = new Phone(Path.of(arguments[0]))) {
            int status = phone.start();
            if (status != 0) throw new IllegalStateException("the engine does not start: status " + status);
            System.out.println(Native.VelmorGetSDKVersion());
            new Tour(phone, Path.of(arguments[1]).toAbsolutePath()).run();
        }
    }

    private void run() throws IOException {
        Native.VelmorSetMapCenter(MARKET_PLACE.latitude(), MARKET_PLACE.longitude(), 0, WORLD);
        phone.showMap(WIDTH, HEIGHT);
        phone.setNight(false);
        showPointsOfInterest();
        takePicture("world");
        visit("countries", COUNTRIES);
        visit("far", FAR);
        visit("middle", MIDDLE);
        visit("near", NEAR);
        takeScreenshot();

        Native.VelmorRotateMap(50);
        takePicture("turned");
        phone.tilt(true);
        takePicture("tilted");
        phone.setNight(true);
        takePicture("tilted-night");
        phone.tilt(false);
        Native.VelmorRotateMapToNorth();
        phone.settle();
        visit("middle-night", MIDDLE);
        phone.setNight(false);
        phone.flyTo(ONE_WAY_STREET, CLOSEST);
        takePicture("closest");
        visitGlobe();
        phone.hideMap();
    }

    private void visitGlobe() throws IOException {
        phone.flyTo(MARKET_PLACE, WORLD);
        phone.zoomOutFully();
        phone.savePicture(out.resolve("globe-5-from-afar.png"));
        Native.VelmorStartPanning();
        Native.VelmorPanMap(60, -30);
        phone.settle();  // a finger that has come to rest gives it no push
        Native.VelmorStopPanning(false);
        phone.savePicture(out.resolve("globe-6-turned.png"));
    }

    private static void showPointsOfInterest() {
        boolean[] categories = new boolean[Native.VelmorGetLandmarkCategoryNum()];
        Arrays.fill(categories, true);
        Native.VelmorSetLandmarkFilter(categories);
    }

    private void visit(String name, int zoomLevel) throws IOException {
        phone.flyTo(MARKET_PLACE, zoomLevel);
        takePicture(name);
    }

    private void takePicture(String name) throws IOException {
        phone.savePicture(out.resolve("map-" + ++pictureCount + "-" + name + ".png"));
    }

    /** The engine's own picture. */
    private void takeScreenshot() throws IOException {
        String file = out.resolve("screenshot.jpg").toString();
        if (!Native.VelmorSaveScreenshot(file, 0, 0, 0, 0, 0, 0)) throw new IOException("can't save " + file);
    }
}
