package com.kvo.velmor.host;

import com.kvo.velmor.engine.Native;
import com.kvo.velmor.host.Phone.Position;
import java.io.IOException;
import java.nio.file.Path;

/** DriveTour STORAGE OUT: drives through the sample town with the map following, and keeps pictures of it. */
public final class DriveTour {
    private static final Position STATION = new Position(46.86585, 7.19204), HARBOUR = new Position(46.85596, 7.20342);
    private static final double SOUTH_EAST = 142, TOWN_SPEED = 12;
    private static final int WIDTH = 960, HEIGHT = 640, FIXES = 20, STREET_LEVEL = 3;

    public static void main(String[] arguments) throws IOException {
        if (arguments.length != 2) throw new IllegalArgumentException("usage: DriveTour STORAGE OUT");
        Path out = Path.of(arguments[1]).toAbsolutePath();
        try (Phone phone = new Phone(Path.of(arguments[0]))) {
            int status = phone.start();
            if (status != 0) throw new IllegalStateException("the engine does not start: status " + status);
            phone.showMap(WIDTH, HEIGHT);
            phone.setNight(false);
            phone.drive(STATION, SOUTH_EAST, TOWN_SPEED);
            phone.flyTo(STATION, STREET_LEVEL);
            phone.savePicture(out.resolve("drive-station.png"));

            phone.follow();
            for (int i = 1; i <= FIXES; ++i) drive(phone, (double) i / FIXES / 2);
            phone.savePicture(out.resolve("drive-half-way.png"));
            phone.tilt(true);
            Native.VelmorRotateMap((int) SOUTH_EAST);
            for (int i = 1; i <= FIXES; ++i) drive(phone, 0.5 + (double) i / FIXES / 2);
            phone.savePicture(out.resolve("drive-harbour.png"));
        }
    }

    private static void drive(Phone phone, double way) {
        phone.drive(new Position(STATION.latitude() + way * (HARBOUR.latitude() - STATION.latitude()),
                            STATION.longitude() + way * (HARBOUR.longitude() - STATION.longitude())),
                SOUTH_EAST, TOWN_SPEED);
    }
}
