package com.kvo.velmor.tests;

import com.kvo.velmor.engine.Native;
import com.kvo.velmor.host.Phone.Point;
import com.kvo.velmor.host.Phone.Position;
import java.io.IOException;
import java.nio.file.Files;
import java.nio.file.Path;
import java.util.Arrays;
import java.util.List;
import java.util.Random;
import java.util.stream.Stream;

/** A storage card that is taken out, or whose files are damaged. */
class CardTest extends TownSuite {
    @Test
    void theCardGoesAndComesBack() throws IOException {
        Native.VelmorNotifySDCardStatus(true);
        expect(countOpenFiles(), 0L, "the number of open files on the card");
        whileTheCardIsOut(() -> Native.VelmorSetMeZoomLevel(2, false));

        int[] near = phone.settle();
        check(getDifference(near, town) > 0.2 && countColours(near) >= 4, "the map stands still");
        Native.VelmorSetMeZoomLevel(TOWN_LEVEL, false);
        expectSamePicture(phone.settle(), town, "the town");
    }

    @Test
    void aSurfaceMayComeWhileTheCardIsOut() throws IOException {
        expectSamePicture(showWhileTheCardIsOut(() -> {}), town, "the town");
        Position church = new Position(46.8608, 7.2012);
        phone.drive(church, 0, 0);
        showWhileTheCardIsOut(() -> {
            Native.VelmorSetFocusArea(0, 0, WIDTH, HEIGHT / 2);
            Native.VelmorSettingsSetFollowGPS(true);
        });
        Point point = phone.toPoint(church);
        check(Math.hypot(point.x() - WIDTH / 2, point.y() - HEIGHT / 4) < 12, "the vehicle is at " + point);

        Position elsewhere = new Position(46.865, 7.21);
        phone.flyTo(elsewhere, TOWN_LEVEL);
        showWhileTheCardIsOut(() -> {});
        expectAt(elsewhere, CENTER);
    }

    @Test
    void anotherCardHasAMapAndVoicesOfItsOwn() throws IOException {
        Native.VelmorSettingsSetString("voiceguidance", "Deutsch");
        Path first = storage.resolveSibling("first"), second = storage.resolveSibling("second");
        insert(card, second);
        Files.delete(second.resolve(".data/navigator/Data/AudioRes/German.speech"));
        swapCards(first, second);
        expectSamePicture(phone.settle(), town, "the town on the second card");
        expect(Native.VelmorSettingsGetString("voiceguidance"), "English - US", "the voice");
        swapCards(second, first);
        expectSamePicture(phone.settle(), town, "the town on the first card");
        expect(Native.VelmorSettingsGetString("voiceguidance"), "Deutsch", "the voice");
    }

    @Test
    void theMapComesBackAfterACardWithoutOne() throws IOException {
        Path first = storage.resolveSibling("full"), second = storage.resolveSibling("bare");
        insert(card, second);
        Files.delete(second.resolve(".data/navigator/Data/Maps/Sample.cmap"));
        swapCards(first, second);
        check(getDifference(phone.settle(), town) > 0.1, "the town is still there");
        swapCards(second, first);
        expectSamePicture(phone.settle(), town, "the town");
    }

    private void swapCards(Path old, Path next) throws IOException {
        Native.VelmorNotifySDCardStatus(true);
        Files.move(storage, old);
        Files.move(next, storage);
        Native.VelmorNotifySDCardStatus(false);
    }

    private int[] showWhileTheCardIsOut(Runnable arrange) throws IOException {
        whileTheCardIsOut(() -> {
            phone.hideMap();
            phone.showMap(WIDTH, HEIGHT);
            arrange.run();
        });
        phone.setNight(false);  // the new surface goes by the sun
        return phone.settle();
    }

    private long countOpenFiles() throws IOException {
        long count = 0;
        try (Stream<Path> descriptors = Files.list(Path.of("/proc/self/fd"))) {
            for (Path descriptor : descriptors.toList()) {
                if (Files.isSymbolicLink(descriptor) && Files.readSymbolicLink(descriptor).startsWith(storage)) ++count;
            }
        }
        return count;
    }

    @Test
    void aDamagedOrMissingMapLeavesTheWorld() throws IOException {
        phone.close();
        Path map = phone.getEngineFolder().resolve("Data/Maps/Sample.cmap");
        byte[] whole = Files.readAllBytes(map);
        byte[] overwritten = whole.clone();
        Arrays.fill(overwritten, whole.length / 8, whole.length, (byte) 0xA5);
        for (byte[] bytes : new byte[][] {overwritten, Arrays.copyOf(whole, whole.length / 2), new byte[10], null}) {
            Files.deleteIfExists(map);
            if (bytes != null) Files.write(map, bytes);
            start();
            check(getDifference(showTown(), town) > 0.1, "the town is still there");
            if (bytes != null) expectLog("Fail loading region");
            Native.VelmorSetMeZoomLevel(15, false);
            check(countColours(phone.settle()) >= 4, "the world is gone");
            phone.close();
        }
    }

    @Test
    void noDamagedFileEndsTheApplication() throws IOException {
        phone.close();
        List<Path> files;
        try (Stream<Path> all = Files.walk(phone.getEngineFolder())) {
            files = all.filter(Files::isRegularFile).sorted().toList();
        }
        Random random = new Random(Long.getLong("seed", 1));
        for (Path file : files) {
            byte[] whole = Files.readAllBytes(file), damaged = whole.clone();
            for (int i = 0; i < whole.length / 50; ++i) damaged[random.nextInt(whole.length)] = (byte) random.nextInt();
            Files.write(file, damaged);
            int status = phone.start();
            if (status == 0) {
                lookAround();
            } else {
                expectLog("InitEngine() fail, nEngineStatus=(" + status + ")");
            }
            phone.close();
            Files.write(file, whole);
        }
        Files.delete(phone.getSettingsFile());
        start();
        expectSamePicture(showTown(), town, "the town on the mended card");
    }

    private void lookAround() {
        Native.VelmorSetMapCenter(MARKET_PLACE.latitude(), MARKET_PLACE.longitude(), 0, TOWN_LEVEL);
        Native.VelmorSet3DMode(true);
        phone.showMap(WIDTH, HEIGHT);
        for (int level : new int[] {3, 9, 15}) {
            Native.VelmorSetMeZoomLevel(level, false);
            phone.tick();
        }
    }
}
