package com.kvo.velmor.host;

import com.kvo.velmor.engine.Native;
import com.kvo.velmor.host.Phone.Position;
import java.io.IOException;
import java.nio.file.Path;
import java.util.Arrays;

/** OnlineTour STORAGE OUT SERVER: goes online without a map on the card, and keeps pictures of how the town appears. */
public final class OnlineTour {
    private static final Position MARKET_PLACE = new Position(46.86, 7.2), OBERLORN = new Position(46.87998, 7.23367);
    private static final int WIDTH = 960, HEIGHT = 640, TOWN_LEVEL = 5;
    private static final int PATIENT_TICKS = 100;

    public static void main(String[] arguments) throws IOException {
        if (arguments.length != 3) throw new IllegalArgumentException("usage: OnlineTour STORAGE OUT SERVER");
        Path out = Path.of(arguments[1]).toAbsolutePath();
        try (Server server = Server.ofMaps(Path.of(arguments[2]), "delay=100");
                Phone phone = new Phone(Path.of(arguments[0]))) {
            server.serve(phone);
            int status = phone.start();
            if (status != 0) throw new IllegalStateException("the engine does not start: status " + status);
            Native.VelmorSetMapCenter(MARKET_PLACE.latitude(), MARKET_PLACE.longitude(), 0, TOWN_LEVEL);
            long start = System.nanoTime();
            phone.showMap(WIDTH, HEIGHT);
            phone.setNight(false);
            phone.savePicture(out.resolve("online-before.png"));
            waitForTiles(phone);
            System.out.printf("the town after %d ms, with 100 ms to the server%n", (System.nanoTime() - start) / 1000000);
            phone.savePicture(out.resolve("online-town.png"));
            phone.flyTo(OBERLORN, TOWN_LEVEL);
            waitForTiles(phone);
            phone.savePicture(out.resolve("online-oberlorn.png"));
            phone.hideMap();
            System.out.println(server.stop());
        }
    }

    /** Until nothing has come for two seconds. */
    private static void waitForTiles(Phone phone) {
        int[] before;
        do {
            before = phone.settle();
            for (int i = 0; i < PATIENT_TICKS; ++i) phone.tick();
        } while (!Arrays.equals(before, phone.settle()));
    }
}
