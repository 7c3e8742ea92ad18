package com.kvo.velmor.tests;

import com.kvo.velmor.engine.Native;
import com.kvo.velmor.engine.NativeIndexer;
import com.kvo.velmor.engine.NativeSearch;
import com.kvo.velmor.host.Phone;
import com.kvo.velmor.host.Phone.Position;
import com.kvo.velmor.host.Searches;
import com.kvo.velmor.host.Server;
import java.io.File;
import java.io.IOException;
import java.nio.file.Files;
import java.nio.file.NoSuchFileException;
import java.nio.file.Path;
import java.nio.file.StandardCopyOption;
import java.util.List;
import java.util.Set;
import java.util.TreeSet;
import java.util.regex.MatchResult;
import java.util.regex.Pattern;

/**
 * A day's use of all that there is, at random; {@link User} tells of what. By hand it goes on longer, also elsewhere:
 *
 *     build/dev/sample/make_card /tmp/card TABLE
 *     SEED=5 MINUTES=60 CARD=/tmp/card HOME_AT=43.737,7.424 ./test.sh java DayTest
 *
 * With DEEDS=5000 the engine runs for hours without a new start, and the test tells what it allocates meanwhile.
 */
class DayTest extends Suite {
    private static final int DEEDS = Integer.parseInt(ask("DEEDS", 30));  // in a session
    private static final int WARM_UP = 2;  // sessions
    private static final int LONGEST_SESSION = 5 + DEEDS / 50;  // minutes
    private static final long MOST_GROWTH = 1 << 20;
    private static final Pattern ASSERTION = Pattern.compile("(Assert - |ASSERT FAILED at ).*");

    /** The files with their descriptors, such as "12 /etc/hosts". */
    private record Usage(long bytes, Set<String> files) {}

    private Position home;

    @Override
    Path chooseCard(Path sample) {
        return askCard(sample);
    }

    /** Each session has a phone of its own. */
    @Override
    void setUp() {
        home = askHome();
    }

    @Override
    void tearDown() {}

    @Test
    void allIsWellAfterwards() throws Exception {
        int[] before = lookAround();
        forgetLog();
        spendDay(5, User::use);
        List<String> assertions = ASSERTION.matcher(takeLog()).results().map(MatchResult::group).distinct().toList();
        expect(assertions, List.of(), "what was asserted");
        expectSamePicture(lookAround(), before, "the map in the evening");
    }

    @Test
    void failingMemoryAndFilesDoNoLastingHarm() throws Exception {
        int[] before = lookAround();
        spendDay(4, User::useFrail);
        expectSamePicture(lookAround(), before, "the map in the evening");
    }

    @Test
    void aStopNeedsNoMemory() {
        phone = new Phone(storage);
        for (int refuseOneIn : new int[] {1, 2, 5, 20, 100}) {
            start();
            phone.showMap(WIDTH, HEIGHT);
            NativeIndexer.VelmorIndexerInsert(refuseOneIn, 0, "Home", 1, 2, 1);
            phone.drive(home, 90, 10);
            Native.VelmorSetDestination(home.latitude() + 0.003, home.longitude(), 0);
            Native.VelmorStartNavigationForDrive();
            phone.settle();
            NativeSearch.VelmorSearchCmd(Searches.freeText(home, "street"));
            Faults.begin(refuseOneIn, 0);
            phone.close();
            Faults.end();
            expect(Native.VelmorGetEngineStatus(), 1, "the status afterwards");
        }
    }

    private interface Session {
        void spend(User user, int deeds);
    }

    private void spendDay(int sessions, Session session) throws Exception {
        long seed = Long.parseLong(ask("SEED", 1));
        long end = System.nanoTime() + Long.parseLong(ask("MINUTES", 0)) * 60_000_000_000L;
        System.out.println("seed " + seed);
        User user = new User(storage, home, seed);
        Usage first = null, before = null;
        try (Server maps = Server.ofMaps(programs.resolve("serve_map"));
                Server store = Server.ofContent(programs.resolve("serve_store"), "piece=10000", "delay=15")) {
            for (int i = 0; i < sessions || System.nanoTime() < end; ++i) {
                introduce(maps, store);
                onThreadOfItsOwn(LONGEST_SESSION, () -> session.spend(user, DEEDS));
                Usage now = measure();
                if (i > 0 && i % 20 == 0) System.out.println("after " + i + " sessions: " + now.bytes + " bytes");
                if (i == WARM_UP) first = now;
                if (i > WARM_UP) expectNoMore(first, before, now);
                before = now;
            }
        }
    }

    /** Java itself needs more for a while, so what counts is there after two sessions, and stays. */
    private static void expectNoMore(Usage first, Usage before, Usage now) throws Exception {
        Set<String> files = new TreeSet<>(now.files);
        files.retainAll(before.files);
        files.removeAll(first.files);
        expect(files, Set.of(), "what is still open");
        long bytes = Math.min(now.bytes, before.bytes);
        for (int seconds = 0; seconds < 15 && bytes - first.bytes >= MOST_GROWTH; ++seconds) {
            Thread.sleep(1000);
            bytes = measure().bytes;
        }
        check(bytes - first.bytes < MOST_GROWTH, first.bytes + " bytes have become " + bytes);
    }

    /** The settings forget them when the user has new ones. */
    private void introduce(Server... servers) throws IOException {
        Phone phone = new Phone(storage);
        Path settings = phone.getSettingsFile();
        if (Files.exists(settings) && Files.readString(settings).contains("SERVER=")) return;
        for (Server server : servers) server.serve(phone);
    }

    /** Without the engine: what is left of it is lost. */
    private static Usage measure() throws IOException {
        System.gc();
        Set<String> files = new TreeSet<>();
        for (String descriptor : new File("/proc/self/fd").list()) {
            try {
                files.add(descriptor + " " + Files.readSymbolicLink(Path.of("/proc/self/fd", descriptor)));
            } catch (NoSuchFileException closed) {
                continue;  // such as the list itself
            }
        }
        return new Usage(Faults.getAllocatedBytes(), files);
    }

    /** Home, with the settings and the map of the first day and without what the user has put there. */
    private int[] lookAround() throws IOException {
        phone = new Phone(storage);
        Path map = Path.of("Data/Maps/Sample.cmap");
        Files.copy(card.resolve(map), phone.getEngineFolder().resolve(map), StandardCopyOption.REPLACE_EXISTING);
        Files.deleteIfExists(phone.getSettingsFile());
        start();
        Native.VelmorRemoveAllTemporaryLandmark();
        Native.VelmorRemoveIndicatorLandmark();
        NativeIndexer.VelmorTmpWMDBResetDb();
        Native.VelmorSetMapCenter(home.latitude(), home.longitude(), 0, TOWN_LEVEL);
        phone.showMap(WIDTH, HEIGHT);
        NativeIndexer.VelmorTmpWMDBFlush();
        phone.setNight(false);
        int[] picture = phone.settle();
        phone.close();
        return picture;
    }
}
