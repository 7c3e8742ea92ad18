package com.kvo.velmor.host;

import android.os.Bundle;
import com.kvo.velmor.engine.Native;
import com.kvo.velmor.host.Phone.Position;
import java.io.IOException;
import java.io.PrintWriter;
import java.io.UncheckedIOException;
import java.nio.charset.StandardCharsets;
import java.nio.file.Files;
import java.nio.file.Path;
import java.util.List;
import java.util.Locale;

/**
 * DriveTour STORAGE OUT: finds an address in the sample town, plans the way there and lets itself be guided. It tells the
 * story as it goes, and keeps what the driver saw and was told. The messages are spoken as they would be in the car, so it
 * takes as long as the drive. What they say is read from the file that the environment names in VELMOR_SUBTITLES.
 */
public final class DriveTour {
    private static final String ADDRESS = "ringstrasse 53";
    /** The streets that the driver takes, from the station to that address. */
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
    private static final double TOWN_SPEED = 15;
    private static final int WIDTH = 640, HEIGHT = 960, LONGEST = 150, PICTURE_EVERY = 20;

    private final Phone phone;
    private final Path out;
    private final PrintWriter told;
    private final Path words;
    private int wordsTold;
    private boolean isSpeaking;
    private long seconds;
    private String lastLine = "";

    private DriveTour(Phone phone, Path out, PrintWriter told, Path words) {
        this.phone = phone;
        this.out = out;
        this.told = told;
        this.words = words;
    }

    public static void main(String[] arguments) throws IOException {
        String words = System.getenv("VELMOR_SUBTITLES");
        if (arguments.length != 2 || words == null) {
            throw new IllegalArgumentException("usage: VELMOR_SUBTITLES=FILE DriveTour STORAGE OUT");
        }
        Path out = Path.of(arguments[1]).toAbsolutePath();
        try (Phone phone = new Phone(Path.of(arguments[0]));
                PrintWriter told = new PrintWriter(out.resolve("drive.txt").toFile(), StandardCharsets.UTF_8)) {
            int status = phone.start();
            if (status != 0) throw new IllegalStateException("the engine does not start: status " + status);
            new DriveTour(phone, out, told, Path.of(words)).run();
        }
    }

    private void run() throws IOException {
        Native.VelmorCustomizeMap(false);  // the driver's view
        phone.showMap(WIDTH, HEIGHT);
        phone.setNight(false);
        Position destination = findAddress();
        planWay(destination);
        drive(destination);
    }

    private Position findAddress() {
        List<Bundle> found = new Searches(phone).ask(Searches.freeText(WAY[0], ADDRESS)).items();
        if (found.isEmpty()) throw new IllegalStateException("there is no " + ADDRESS);
        Bundle address = found.get(0);
        tell("\"%s\" is %s %s in %s", ADDRESS, address.getString("street"), address.getString("house_number"),
                address.getString("city"));
        return Searches.getPosition(address);
    }

    private void planWay(Position destination) throws IOException {
        Routes routes = new Routes(phone);
        int result = routes.drive(WAY[0], destination);
        if (result != 0) throw new IllegalStateException("there is no route: " + result);
        routes.show();
        tell(Native.VelmorGetRouteSummary().strip());
        phone.savePicture(out.resolve("drive-plan.png"));
        Native.VelmorClearRoute();
    }

    private void drive(Position destination) throws IOException {
        phone.answer("callbackSoundPlayingStart", arguments -> isSpeaking = true);
        phone.answer("callbackSoundPlayingComplete", arguments -> {
            tellWords();
            return isSpeaking = false;
        });
        phone.drive(WAY[0], 0, 0);
        phone.flyTo(WAY[0], 3);
        phone.follow();
        phone.tilt(true);
        Native.VelmorSetDestination(destination.latitude(), destination.longitude(), 0);
        int result = Native.VelmorStartNavigationForDrive();
        if (result != 0) throw new IllegalStateException("guidance does not start: " + result);

        Ride ride = new Ride(phone, TOWN_SPEED, WAY);
        long nextPicture = PICTURE_EVERY / 2;
        while (Native.VelmorIsNavigationActive() && seconds < LONGEST) {
            ride.driveOneSecond();
            seconds = ride.getSeconds();
            List<Object[]> instructions = phone.takeCalls("updateNavigationInstruction");
            if (!instructions.isEmpty()) tellTurn(instructions.get(instructions.size() - 1));
            if (seconds < nextPicture) continue;
            phone.saveFrame(out.resolve("drive-%03d.png".formatted(seconds)));
            nextPicture += PICTURE_EVERY;
        }
        for (Object[] error : phone.takeCalls("NaviError")) tell("guidance ends: %s", error[0]);
        if (phone.takeCalls("NaviDestinationReach").isEmpty()) throw new IllegalStateException("the drive has not arrived");
        phone.tickUntil("the end of the last message", () -> !isSpeaking);
        tell("arrived");
        phone.savePicture(out.resolve("drive-arrived.png"));
    }

    /** A message is put together from several sounds. */
    private void tellWords() {
        try {
            List<String> all = Files.readAllLines(words);
            tell("\"%s\"", String.join(" ", all.subList(wordsTold, all.size())));
            wordsTold = all.size();
        } catch (IOException failure) {
            throw new UncheckedIOException(failure);
        }
    }

    private void tellTurn(Object[] instruction) {
        String turn = instruction[4].toString(), street = instruction[3].toString();
        String line = "%s (now on %s)".formatted(turn.contains(street) ? turn : turn + ": " + street, instruction[11]);
        if (line.equals(lastLine)) return;
        lastLine = line;
        tell("in %.0f m: %s", instruction[7], line);
    }

    private void tell(String line, Object... arguments) {
        String text = "%3d s  ".formatted(seconds) + String.format(Locale.ROOT, line, arguments);
        System.out.println(text);
        told.println(text);
    }
}
