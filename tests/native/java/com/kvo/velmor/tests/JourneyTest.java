package com.kvo.velmor.tests;

import com.kvo.velmor.engine.Native;
import com.kvo.velmor.engine.RoutePreferences;
import com.kvo.velmor.host.Phone.Position;
import com.kvo.velmor.host.Routes;
import com.kvo.velmor.tests.Track.Fix;
import java.io.IOException;
import java.nio.file.Files;
import java.nio.file.Path;
import java.util.ArrayList;
import java.util.Arrays;
import java.util.Collections;
import java.util.Comparator;
import java.util.List;
import java.util.Random;
import java.util.SplittableRandom;
import java.util.concurrent.ExecutorService;
import java.util.concurrent.Executors;
import java.util.concurrent.Future;
import java.util.concurrent.TimeUnit;
import java.util.stream.DoubleStream;
import java.util.stream.IntStream;
import java.util.stream.Stream;

/**
 * Guidance goes on as it was while the phone goes on with its life. The test finds some journeys, one in three on foot,
 * and repeats each of them with a {@link Disturbance} or two: the traveller must hear, read, see and be warned of the same.
 * By hand there are more of them, also elsewhere, and one can be repeated:
 *
 *     build/dev/sample/make_card /tmp/card TABLE && build/dev/sample/make_voices /tmp/card
 *     SEED=5 JOURNEYS=10 CASES=300 CARD=/tmp/card HOME_AT=43.737,7.424 ./test.sh java JourneyTest
 *     CASE="2 HIDE@80 TO_NORTH@95" DIARIES=/tmp/diaries PICTURES=1 ./test.sh java JourneyTest
 */
class JourneyTest extends Suite {
    private static final long SEED = Long.parseLong(ask("SEED", 1));
    private static final int JOURNEYS = Integer.parseInt(ask("JOURNEYS", 3));
    private static final int CASES = Integer.parseInt(ask("CASES", Disturbance.values().length));
    private static final int SHORTEST = 80, LONGEST = 160;  // seconds
    private static final double DRIVE = 0.015, WALK = 0.002, IN_TOWN = 0.006;  // degrees
    private static final int PATIENCE = 5;  // minutes for a journey
    private static final int CAMERA_EVERY = 40;  // seconds

    /** One run of a journey, with events such as "HIDE@80". */
    private record Run(int journey, List<String> events) {
        static Run read(String text) {
            List<String> words = List.of(text.split(" "));
            return new Run(Integer.parseInt(words.get(0)), words.subList(1, words.size()));
        }

        int getStart() {
            return events.stream().mapToInt(event -> Integer.parseInt(event.split("@")[1])).min().orElse(0);
        }

        @Override
        public String toString() {
            return Stream.concat(Stream.of("" + journey), events.stream()).reduce((a, b) -> a + " " + b).get();
        }
    }

    private Path diaries;
    private final List<Track> tracks = new ArrayList<>();
    private final RoutePreferences ofDrives = new RoutePreferences();

    @Override
    Path chooseCard(Path sample) {
        return askCard(sample);
    }

    @Override
    void setUp() {
        phone = new TimedPhone(storage);
    }

    @Test
    void guidanceGoesOnWhateverThePhoneDoes() throws Exception {
        diaries = Files.createDirectories(Path.of(ask("DIARIES", storage.resolve("diaries"))));
        start();
        Native.VelmorNavigationGetRoutePreferences(ofDrives);
        for (int i = 0; i < JOURNEYS; ++i) tracks.add(find(new Random(new SplittableRandom(SEED * 1000 + i).nextLong()), i));
        for (int i = 0; i < JOURNEYS; ++i) write(i);
        phone.close();

        String only = System.getenv("CASE");
        List<Run> runs = only == null ? plan() : List.of(Run.read(only));
        IntStream journeys = only == null ? IntStream.range(0, JOURNEYS) : IntStream.of(runs.get(0).journey);
        List<Run> undisturbed = journeys.mapToObj(i -> new Run(i, List.of())).toList();
        travel(Stream.concat(undisturbed.stream(), runs.stream()).toList());

        int changed = 0;
        for (Run run : undisturbed) changed += tell(run, readDiary(run).getFailures());
        for (Run run : runs) {
            changed += tell(run, readDiary(run).compare(readDiary(new Run(run.journey, List.of())), run.getStart()));
        }
        check(changed == 0, changed + " of " + (undisturbed.size() + runs.size()) + " journeys are not as they should be");
    }

    private static int tell(Run run, List<String> differences) {
        if (differences.isEmpty()) return 0;
        System.out.println("CASE=\"" + run + "\": " + String.join(", ", differences));
        return 1;
    }

    // Where they go

    /** One that takes some minutes: a drive, another on which the driver knows better than the voice, a walk, and so on. */
    private Track find(Random random, int number) {
        boolean isWalk = number % 3 == 2, hasOwnWay = number % 3 == 1;
        Routes routes = new Routes(phone);
        Position home = askHome();
        for (int attempt = 0; attempt < 300; ++attempt) {
            Position from = findPlace(random, home, isWalk ? IN_TOWN : DRIVE);
            Position to = findPlace(random, from, isWalk ? WALK : DRIVE), between = findPlace(random, from, DRIVE);
            Position[] way = hasOwnWay ? new Position[] {between, to} : new Position[] {to};
            if (!hasWay(routes, isWalk, from, way)) continue;
            List<Position> line = ((TimedPhone) phone).getRouteLine();
            if (line.size() < 2) continue;
            Track track = Track.along(line, isWalk, to);
            if (track.fixes().size() <= SHORTEST || track.fixes().size() >= LONGEST) continue;
            // His next journey leads back. At the edge of a map there may be one-way streets that only lead in.
            if (hasWay(routes, isWalk, line.get(line.size() - 1), line.get(0))) return track;
        }
        throw new AssertionError("there is no way for journey " + number);
    }

    private boolean hasWay(Routes routes, boolean isWalk, Position from, Position... way) {
        Native.VelmorNavigationSetRoutePreferences(ofDrives);  // those of a walk stay
        return (isWalk ? routes.walk(from, way) : routes.drive(from, way)) == 0;
    }

    private static Position findPlace(Random random, Position center, double reach) {
        return new Position(center.latitude() + reach * (2 * random.nextDouble() - 1),
                center.longitude() + reach * (2 * random.nextDouble() - 1));
    }

    /** With safety cameras on the way. */
    private void write(int number) throws IOException {
        List<Fix> fixes = tracks.get(number).fixes();
        double[] cameras = IntStream.iterate(CAMERA_EVERY, i -> i < fixes.size(), i -> i + CAMERA_EVERY)
                .mapToObj(fixes::get)
                .flatMapToDouble(fix -> DoubleStream.of(fix.place().latitude(), fix.place().longitude(), fix.heading()))
                .toArray();
        check(TimedPhone.writeCameras(getFile(number + ".safety").toString(), cameras), "can't write the cameras");
        tracks.get(number).write(getFile(number + ".track"));
    }

    // What happens meanwhile

    /** Each disturbance comes about as often as the others, every other time together with a second one. */
    private List<Run> plan() {
        Random random = new Random(SEED);
        List<Disturbance> next = new ArrayList<>();
        List<Run> runs = new ArrayList<>();
        for (int i = 0; i < CASES; ++i) {
            if (next.isEmpty()) {
                next.addAll(Arrays.asList(Disturbance.values()));
                Collections.shuffle(next, random);
            }
            int journey = i % JOURNEYS, length = tracks.get(journey).fixes().size();
            int first = 5 + random.nextInt(length - 30);
            int second = Math.min(first + random.nextInt(30), length - 20);  // a card is back when he arrives
            Disturbance main = next.remove(0), other = Disturbance.values()[random.nextInt(Disturbance.values().length)];
            List<String> events = new ArrayList<>(List.of(main + "@" + first));
            if (random.nextBoolean() && other != main) events.add(other + "@" + second);
            runs.add(new Run(journey, events));
        }
        return runs;
    }

    // On the way, each in a process of its own

    private void travel(List<Run> runs) throws Exception {
        ExecutorService cores = Executors.newFixedThreadPool(Runtime.getRuntime().availableProcessors());
        List<Future<?>> ends = new ArrayList<>();
        for (Run run : runs) ends.add(cores.submit(() -> travel(run)));
        for (Future<?> end : ends) end.get();
        cores.shutdown();
    }

    private Void travel(Run run) throws IOException, InterruptedException {
        Path own = Files.createTempDirectory(storage, "journey");
        insert(card, own);
        Files.createDirectories(own.resolve(".data/navigator/Data/Res/Extras"));
        Files.copy(getFile(run.journey + ".safety"), own.resolve(".data/navigator/Data/Res/Extras/Journey.safety"));
        List<String> command = new ArrayList<>(List.of(programs.resolveSibling("phone").toString(), Journey.class.getName(),
                own.toString(), getFile(run.journey + ".track").toString(), getFile(run + ".tsv").toString()));
        command.addAll(run.events);
        ProcessBuilder builder = new ProcessBuilder(command).redirectErrorStream(true)
                .redirectOutput(getFile(run + ".log").toFile());
        builder.environment().remove("LD_PRELOAD");
        Process process = builder.start();
        if (!process.waitFor(PATIENCE, TimeUnit.MINUTES)) {
            process.descendants().forEach(ProcessHandle::destroyForcibly);
            process.waitFor();
        }
        delete(own);
        return null;
    }

    private static void delete(Path folder) throws IOException {
        try (Stream<Path> files = Files.walk(folder)) {
            for (Path file : files.sorted(Comparator.reverseOrder()).toList()) Files.delete(file);
        }
    }

    private Path getFile(String name) { return diaries.resolve(name); }

    private Diary readDiary(Run run) throws IOException {
        return Diary.read(getFile(run + ".tsv"));
    }
}
