package com.kvo.velmor.host;

import com.kvo.velmor.engine.Native;
import com.kvo.velmor.host.Phone.Position;
import java.io.IOException;
import java.nio.file.Files;
import java.nio.file.Path;
import java.nio.file.StandardOpenOption;

/**
 * BuildingTour STORAGE OUT: shows a route between the houses of the sample town. They stay switched on in that storage,
 * so it wants one of its own.
 */
public final class BuildingTour {
    public static final Position CHURCH_SQUARE = new Position(46.8610, 7.1986);
    public static final int CLOSE = 1;

    private static final Position SOUTH_OF_CHURCH = new Position(46.85874, 7.19829),
                                  NORTH_OF_CHURCH = new Position(46.86306, 7.19924);
    private static final int WIDTH = 960, HEIGHT = 640;

    private BuildingTour() {}

    public static void main(String[] arguments) throws IOException {
        if (arguments.length != 2) throw new IllegalArgumentException("usage: BuildingTour STORAGE OUT");
        try (Phone phone = new Phone(Path.of(arguments[0]))) {
            allowPlainBuildings(phone);
            int status = phone.start();
            if (status != 0) throw new IllegalStateException("the engine does not start: status " + status);
            run(phone, Path.of(arguments[1]).toAbsolutePath());
        }
    }

    /**
     * Before the engine starts. No native reaches the layer of the buildings that are no landmarks: the card decides.
     * Its lines count in the order of the layers, and the sample card has none for a later one.
     */
    public static void allowPlainBuildings(Phone phone) throws IOException {
        Files.writeString(phone.getEngineFolder().resolve("Data/Res/LayersVisibilities.dat"), "3DOL: 98, 103, 103\r\n",
                StandardOpenOption.APPEND);
    }

    private static void run(Phone phone, Path out) throws IOException {
        Native.VelmorSettingsSetBoolean("3dbuilding", true);  // counts from the next surface on
        phone.showMap(WIDTH, HEIGHT);
        phone.setNight(false);

        Routes routes = new Routes(phone);
        int result = routes.drive(SOUTH_OF_CHURCH, NORTH_OF_CHURCH);
        if (result != 0) throw new IllegalStateException("there is no route: " + result);
        routes.show();

        phone.flyTo(CHURCH_SQUARE, CLOSE);
        phone.tilt(true);
        phone.savePicture(out.resolve("buildings-phone.png"));
        phone.setNight(true);
        phone.savePicture(out.resolve("buildings-phone-night.png"));
        Native.VelmorClearRoute();
        phone.hideMap();
    }
}
