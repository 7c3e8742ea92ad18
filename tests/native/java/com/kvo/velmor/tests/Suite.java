package com.kvo.velmor.tests;

import com.kvo.velmor.engine.Native;
import com.kvo.velmor.host.Phone;
import com.kvo.velmor.host.Phone.Point;
import com.kvo.velmor.host.Phone.Position;
import java.io.IOException;
import java.io.InputStream;
import java.lang.reflect.InvocationTargetException;
import java.lang.reflect.Method;
import java.nio.charset.StandardCharsets;
import java.nio.file.Files;
import java.nio.file.Path;
import java.util.Arrays;
import java.util.Comparator;
import java.util.Objects;
import java.util.Optional;
import java.util.concurrent.FutureTask;
import java.util.concurrent.TimeUnit;
import java.util.concurrent.TimeoutException;
import java.util.stream.Stream;

/**
 * Suite CLASS CARD FOLDER [TEST]: runs the tests of a class, each on a phone of its own with a copy of the sample card.
 * The engine's log must go to FOLDER/log.
 */
class Suite {
    static final Position MARKET_PLACE = new Position(46.86, 7.2);
    static final int WIDTH = 320, HEIGHT = 240, TOWN_LEVEL = 6;
    static final Point CENTER = new Point(WIDTH / 2, HEIGHT / 2);

    /** Where the test servers lie. */
    Path programs;
    Path card;
    Path storage;
    Phone phone;
    private Path log;
    private long logPosition;

    public static void main(String[] arguments) throws Exception {
        Class<?> type = Class.forName(Suite.class.getPackageName() + "." + arguments[0]);
        Method[] tests = Stream.of(type.getDeclaredMethods())
                .filter(method -> method.isAnnotationPresent(Test.class))
                .filter(method -> arguments.length < 4 || method.getName().equals(arguments[3]))
                .sorted(Comparator.comparing(Method::getName))
                .toArray(Method[]::new);
        boolean isWell = tests.length > 0;
        for (Method test : tests) {
            System.out.println(arguments[0] + "." + test.getName());
            Suite suite = (Suite) type.getDeclaredConstructor().newInstance();
            isWell &= suite.run(test, Path.of(arguments[1]), Path.of(arguments[2]));
        }
        System.exit(isWell ? 0 : 1);
    }

    private boolean run(Method test, Path sample, Path folder) throws Exception {
        log = folder.resolve("log");
        programs = sample.getParent();
        card = chooseCard(sample);
        storage = folder.resolve(test.getName());
        insert(card, storage);
        try {
            setUp();
            forgetLog();
            test.invoke(this);
            return true;
        } catch (InvocationTargetException failure) {
            failure.getCause().printStackTrace(System.out);
            return false;
        } finally {
            tearDown();
            delete(storage);
            delete(Phone.getPrivateFolder(storage));
        }
    }

    /** Other cards lie beside that of the sample town. */
    Path chooseCard(Path sample) {
        return sample;
    }

    void setUp() {
        phone = new Phone(storage);
    }

    void tearDown() {
        do {
            phone.close();
        } while (Native.VelmorGetEngineStatus() == 0);
    }

    /** A copy of the card. */
    static void insert(Path card, Path storage) throws IOException {
        Path to = storage.resolve(".data/navigator");
        Files.createDirectories(to.getParent());
        try (Stream<Path> files = Files.walk(card)) {
            for (Path file : files.toList()) Files.copy(file, to.resolve(card.relativize(file)));
        }
    }

    /** What the environment says, for a test that can do more by hand. */
    static String ask(String name, Object byDefault) {
        return Optional.ofNullable(System.getenv(name)).orElse(byDefault.toString());
    }

    static Path askCard(Path sample) {
        return Path.of(ask("CARD", sample));
    }

    static Position askHome() {
        String[] place = ask("HOME_AT", MARKET_PLACE.latitude() + "," + MARKET_PLACE.longitude()).split(",");
        return new Position(Double.parseDouble(place[0]), Double.parseDouble(place[1]));
    }

    private static void delete(Path folder) throws IOException {
        try (Stream<Path> files = Files.walk(folder)) {
            for (Path file : files.sorted(Comparator.reverseOrder()).toList()) Files.deleteIfExists(file);
        }
    }

    void start() {
        expect(phone.start(), 0, "the engine's status");
    }

    /** As an application does that is started anew. A call that does not return is seen here. */
    static void onThreadOfItsOwn(int longestMinutes, Runnable work) throws Exception {
        FutureTask<Void> task = new FutureTask<>(work, null);
        Thread thread = new Thread(task);
        thread.start();
        try {
            task.get(longestMinutes, TimeUnit.MINUTES);
        } catch (TimeoutException failure) {
            throw new AssertionError("it hangs in " + Arrays.toString(thread.getStackTrace()));
        }
    }

    /** Gives the running engine a surface with the town on it, by day, and answers the picture. */
    int[] showTown() {
        Native.VelmorSetMapCenter(MARKET_PLACE.latitude(), MARKET_PLACE.longitude(), 0, TOWN_LEVEL);
        phone.showMap(WIDTH, HEIGHT);
        phone.setNight(false);
        return phone.settle();
    }

    void whileTheCardIsOut(Runnable action) throws IOException {
        Native.VelmorNotifySDCardStatus(true);
        Path away = storage.resolveSibling("away");
        Files.move(storage, away);
        action.run();
        for (int i = 0; i < 5; ++i) phone.tick();
        Files.move(away, storage);
        Native.VelmorNotifySDCardStatus(false);
    }

    // Checks

    static void check(boolean condition, String what) {
        if (!condition) throw new AssertionError(what);
    }

    static void expect(Object actual, Object expected, String what) {
        check(Objects.equals(actual, expected), what + " is " + actual + ", not " + expected);
    }

    static void expectNear(double actual, double expected, double tolerance, String what) {
        check(Math.abs(actual - expected) <= tolerance, what + " is " + actual + ", not " + expected);
    }

    /** Within two pixels. */
    void expectAt(Position place, Point expected) {
        Point point = phone.toPoint(place);
        check(Math.hypot(point.x() - expected.x(), point.y() - expected.y()) <= 2,
                place + " is at " + point + ", not " + expected);
    }

    /** But for a few pixels at edges. */
    static void expectSamePicture(int[] actual, int[] expected, String what) {
        check(getDifference(actual, expected) < 0.02, what + ": " + getDifference(actual, expected) + " of it differs");
    }

    /** The part of the pixels that differ, above the watermark that a new surface shows for some seconds. */
    static double getDifference(int[] a, int[] b) {
        int length = a.length * 3 / 4, count = 0;
        for (int i = 0; i < length; ++i) count += a[i] != b[i] ? 1 : 0;
        return (double) count / length;
    }

    static long countColours(int[] picture) {
        return Arrays.stream(picture).distinct().count();
    }

    void forgetLog() throws IOException {
        logPosition = Files.size(log);
    }

    /** What has come since the log was last looked at. */
    String takeLog() throws IOException {
        try (InputStream stream = Files.newInputStream(log)) {
            stream.skipNBytes(logPosition);
            byte[] news = stream.readAllBytes();
            logPosition += news.length;
            return new String(news, StandardCharsets.UTF_8);
        }
    }

    /** These texts came in this order since the log was last looked at. */
    void expectLog(String... texts) throws IOException {
        String lines = takeLog();
        int position = 0;
        for (String text : texts) {
            position = lines.indexOf(text, position);
            check(position >= 0, "the log lacks \"" + text + "\"");
        }
    }
}
