package com.kvo.velmor.host;

import com.kvo.velmor.engine.Native;
import com.kvo.velmor.host.Phone.Position;
import java.io.IOException;
import java.io.PrintWriter;
import java.nio.charset.StandardCharsets;
import java.nio.file.Path;
import java.util.List;
import java.util.Locale;

/**
 * DriveTour STORAGE OUT: lets itself be guided through the sample town, and keeps what the driver saw and was told. The
 * messages are spoken as they would be in the car, so it takes as long as the drive.
 */
public final class DriveTour {
    /** The streets that the driver takes. */
    private static final Position[] WAY = {
            new Position(46.86585, 7.19206),
            new Position(46.86660, 7.19185),
            new Position(46.86651, 7.19383),
            new Position(46.86527, 7.19474),
            new Position(46.86512, 7.20105),
            new Position(46.86471, 7.20369),
            new Position(46.86467, 7.20368),
            new Position(46.86458, 7.20371),
            new Position(46.86452, 7.20381),
            new Position(46.86449, 7.20394),
            new Position(46.86452, 7.20407),
            new Position(46.86456, 7.20415),
            new Position(46.86393, 7.20532),
            new Position(46.86359, 7.20578),
    };
    private static final double TOWN_SPEED = 15, DEGREE = 111195;
    private static final int WIDTH = 640, HEIGHT = 960, LONGEST = 150, PICTURE_EVERY = 20;
    private static final long SECOND = 1_000_000_000;

    private final Phone phone;
    private final Path out;
    private final PrintWriter told;
    private long start;
    private long seconds;
    private String lastLine = "";

    private DriveTour(Phone phone, Path out, PrintWriter told) {
        this.phone = phone;
        this.out = out;
        this.told = told;
    }

    public static void main(String[] arguments) throws IOException {
        if (arguments.length != 2) throw new IllegalArgumentException("usage: DriveTour STORAGE OUT");
        Path out = Path.of(arguments[1]).toAbsolutePath();
        try (Phone phone = new Phone(Path.of(arguments[0]));
                PrintWriter told = new PrintWriter(out.resolve("drive.txt").toFile(), StandardCharsets.UTF_8)) {
            int status = phone.start();
            if (status != 0) throw new IllegalStateException("the engine does not start: status " + status);
            new DriveTour(phone, out, told).run();
        }
    }

    private void run() throws IOException {
        Native.VelmorCustomizeMap(false);  // the driver's view
        phone.showMap(WIDTH, HEIGHT);
        phone.setNight(false);
        phone.drive(WAY[0], getHeading(0), 0);
        phone.flyTo(WAY[0], 3);
        phone.follow();
        phone.tilt(true);
        Position destination = WAY[WAY.length - 1];
        Native.VelmorSetDestination(destination.latitude(), destination.longitude(), 0);
        int result = Native.VelmorStartNavigationForDrive();
        if (result != 0) throw new IllegalStateException("guidance does not start: " + result);

        start = System.nanoTime();
        long nextPicture = PICTURE_EVERY / 2;
        while (Native.VelmorIsNavigationActive() && seconds < LONGEST) {
            driveOneSecond();
            if (phone.takeCalls("NaviRouteUpdated").size() > 0) tell("a new route");
            if (seconds < nextPicture) continue;
            phone.saveFrame(out.resolve("drive-%03d.png".formatted(seconds)));
            nextPicture += PICTURE_EVERY;
        }
        for (Object[] error : phone.takeCalls("NaviError")) tell("guidance ends: " + error[0]);
        if (phone.takeCalls("NaviDestinationReach").isEmpty()) throw new IllegalStateException("the drive has not arrived");
        tell("the destination");
        phone.savePicture(out.resolve("drive-arrived.png"));
    }

    /** On a slow computer the vehicle goes as far, with fewer fixes: the engine looks at the clock. */
    private void driveOneSecond() {
        long now = System.nanoTime();
        double driven = TOWN_SPEED * (now - start) / SECOND, left = driven;
        int leg = 0;
        while (leg + 2 < WAY.length && left > getLength(leg)) left -= getLength(leg++);
        double share = Math.min(left / getLength(leg), 1);
        Position from = WAY[leg], to = WAY[leg + 1];
        Position place = new Position(from.latitude() + share * (to.latitude() - from.latitude()),
                from.longitude() + share * (to.longitude() - from.longitude()));
        phone.drive(place, getHeading(leg), driven > 0 && share < 1 ? TOWN_SPEED : 0);
        phone.tickUntil("the next second", () -> System.nanoTime() - now >= SECOND);
        seconds = (System.nanoTime() - start) / SECOND;
        for (Object[] ignored : phone.takeCalls("callbackSoundPlayingStart")) tell("(a message)");
        List<Object[]> instructions = phone.takeCalls("updateNavigationInstruction");
        if (!instructions.isEmpty()) tell(instructions.get(instructions.size() - 1));
    }

    private void tell(Object[] instruction) {
        String turn = "icon %s/%s %s%s".formatted(instruction[5], instruction[6], instruction[3],
                instruction[4].toString().isEmpty() ? "" : " | " + instruction[4]);
        String line = "%s, on %s".formatted(turn, instruction[11]);
        if (line.equals(lastLine)) return;
        lastLine = line;
        tell(String.format(Locale.ROOT, "in %.0f m: %s; %.0f m to go", instruction[7], line, instruction[8]));
    }

    private void tell(String line) {
        told.printf("%3d s  %s%n", seconds, line);
        told.flush();
    }

    private static double getEast(int leg) {
        return (WAY[leg + 1].longitude() - WAY[leg].longitude()) * Math.cos(Math.toRadians(WAY[leg].latitude()));
    }

    private static double getLength(int leg) {
        return Math.hypot(getEast(leg), WAY[leg + 1].latitude() - WAY[leg].latitude()) * DEGREE;
    }

    private static double getHeading(int leg) {
        return (Math.toDegrees(Math.atan2(getEast(leg), WAY[leg + 1].latitude() - WAY[leg].latitude())) + 360) % 360;
    }
}
