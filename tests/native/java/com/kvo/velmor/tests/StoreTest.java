package com.kvo.velmor.tests;

import android.os.Bundle;
import com.kvo.velmor.engine.Native;
import com.kvo.velmor.host.Phone;
import com.kvo.velmor.host.Phone.Position;
import com.kvo.velmor.host.Server;
import com.kvo.velmor.host.Shop;
import com.kvo.velmor.host.Shop.Answer;
import java.io.IOException;
import java.nio.file.Files;
import java.util.List;
import java.util.function.Consumer;

/** A phone without a map gets it from the content store. */
class StoreTest extends Suite {
    private static final String COUNTRY = "Schweiz", TOWN = "Wallern", VOICE = "Deutsch";

    private Server server;
    private Shop shop;

    @Override
    void setUp() {
        try {
            Files.delete(storage.resolve(".data/navigator/Data/Maps/Sample.cmap"));
            server = Server.ofContent(programs.resolve("serve_store"), "piece=10000", "delay=15");
            restart();
        } catch (IOException failure) {
            throw new IllegalStateException(failure);
        }
    }

    @Override
    void tearDown() {
        super.tearDown();
        server.close();
    }

    private void restart() throws IOException {
        if (phone != null) phone.close();
        phone = new Phone(storage);
        shop = new Shop(phone);
        server.serve(phone);
        start();
    }

    private Answer succeed(Answer answer) {
        expect(shop.await(answer).getError(), 0, "the store's answer");
        return answer;
    }

    private long find(int catalogue, String name) {
        Bundle item = succeed(shop.browse(catalogue)).find(name);
        check(item != null, "the store has no " + name);
        return item.getLong("id");
    }

    private void awaitProgress(Answer download, int percent) {
        phone.tickUntil(percent + " percent", () -> download.progress.stream().anyMatch(part -> part >= percent));
    }

    @Test
    void aMapComesInTwoPartsAndGoes() throws IOException {
        int[] empty = showTown();
        long town = find(Shop.MAPS, TOWN);
        Answer download = shop.download(town);
        awaitProgress(download, 30);
        succeed(shop.pause());
        check(!download.progress.contains(100), "a pause is taken for the end");
        phone.close();

        restart();
        expectSamePicture(showTown(), empty, "the town with a part of its map");
        Answer rest = succeed(shop.download(town));
        check(rest.progress.get(0) >= 30, "it begins again at " + rest.progress.get(0) + " percent");
        expect(rest.progress.get(rest.progress.size() - 1), 100, "the last percentage");
        check(rest.items.get(0).getBoolean("downloadcomplete"), "no word of the end");
        int[] map = phone.settle();
        check(getDifference(map, empty) > 0.2, "the new map is not shown");
        expect(succeed(shop.listInstalled(Shop.INSTALLED_MAPS)).items.size(), 1, "the number of installed maps");

        succeed(shop.delete(Shop.MAP_CATALOG, town));
        check(getDifference(phone.settle(), map) > 0.1, "the streets are still there");
        expect(succeed(shop.listInstalled(Shop.INSTALLED_MAPS)).items.size(), 0, "the number of installed maps");
    }

    /** These open the store by themselves. */
    @Test
    void itemsAreFoundInManyWays() {
        check(succeed(shop.findCountry("CHE")).find(COUNTRY) != null, "the store has no country");
        long town = find(Shop.MAPS, TOWN);
        expect(succeed(shop.getItem(town)).items.get(0).getString("name"), TOWN, "the item");
        expect(succeed(shop.findRelated(town)).items.size(), 1, "the number of related items");
        check(succeed(shop.preview(town)).items.get(0).getByteArray("bitmap").length > 0, "the picture is empty");
        expect(succeed(shop.downloadMapOf(TOWN)).progress, List.of(100), "the progress");
        expect(succeed(shop.getAffectedMaps(town)).items.size(), 0, "the number of other maps");
        Bundle buildings = succeed(shop.browse(Shop.BUILDINGS)).find("Buildings");
        check(buildings.getBoolean("upgradable"), "the map of the buildings has another version");
        Answer affected = succeed(shop.getAffectedMaps(buildings.getLong("id")));
        check(affected.items.size() == 1 && affected.find(TOWN) != null, "the map does not go with its buildings");
        Answer installed = succeed(shop.listInstalled(Shop.ALL_INSTALLED));
        check(installed.find(TOWN).getBoolean("iscontentavailable"), "the map is not complete");
        expect(installed.items.stream().filter(item -> item.getBoolean("iscatalog")).count(), 5L, "the headings");
    }

    /** The user taps on a map, and goes back to the catalogue at once. */
    @Test
    void aDownloadGoesOnBesideTheCatalogue() {
        long town = find(Shop.MAPS, TOWN);
        shop.download(town);
        shop.browse(Shop.MAPS);
        check(succeed(shop.browse(Shop.HUMAN_VOICES)).find(VOICE) != null, "the store has no voice");
        phone.tickUntil("the map", () -> {
            Bundle map = shop.listInstalled(Shop.INSTALLED_MAPS).find(TOWN);
            return map != null && map.getBoolean("iscontentavailable");
        });
    }

    /** The driver has asked for them before there were any. */
    @Test
    void newCamerasAreShownAndWarnedOf() throws IOException {
        final int cameras = 4, streetLevel = 3;
        phone.close();
        Files.delete(storage.resolve(".data/navigator/Data/Res/Extras/Wallern.safety"));
        restart();
        Native.VelmorCustomizeMap(false); // the view for driving
        showTown();
        succeed(shop.download(find(Shop.MAPS, TOWN)));
        Native.VelmorSetLandmarkFilterByType(cameras, true);
        phone.flyTo(new Position(46.86, 7.2072), streetLevel);
        int[] without = phone.settle();
        succeed(shop.download(find(Shop.SAFETY_CAMERAS, TOWN)));
        check(getDifference(phone.settle(), without) > 0.005, "no camera");

        phone.tickUntil("a warning", () -> {
            phone.drive(new Position(46.85865, 7.20723), 0, 10);
            return !phone.takeCalls("updateNavigationLandmark").isEmpty();
        });
    }

    @Test
    void aVoiceIsUsedAtOnce() {
        Answer answer = new Answer();
        Bundle action = new Bundle();
        action.putInt("ContentStoreCommandType", 101);
        action.putLong("id", find(Shop.HUMAN_VOICES, VOICE));
        action.putBoolean("setdefault", true);
        Native.VelmorStoreItemAction(action, answer);
        succeed(answer);
        expect(Native.VelmorSettingsGetString("voiceguidance"), VOICE, "the voice");
        succeed(shop.delete(Shop.VOICE_CATALOG, action.getLong("id")));
        check(!Native.VelmorSettingsGetString("voiceguidance").equals(VOICE), "a voice that has gone is in use");
    }

    @Test
    void aStoreOutOfReachIsAnErrorOnce() {
        server.close();
        Answer answer = shop.await(shop.download(1));
        check(answer.getError() < 0, "a download without a server");
        for (int i = 0; i < 100; ++i) phone.tick();
        expect(answer.ends, 1, "the number of ends");
    }

    /** Each of these comes from inside the first callbacks of a browse, and of a download. */
    @Test
    void javaMayDoAllFromInsideACallback() throws IOException {
        long town = find(Shop.MAPS, TOWN);
        List<Runnable> deeds = List.of(() -> shop.browse(Shop.MAPS), () -> shop.download(town), shop::pause,
                shop::cancelDownload, shop::cancelBrowsing, () -> shop.preview(town), shop::close, shop::open,
                () -> shop.delete(Shop.MAP_CATALOG, town), Native::VelmorUninitializeEngine);
        for (Runnable deed : deeds) {
            for (Consumer<Answer> request : List.<Consumer<Answer>>of(
                         answer -> shop.browse(Shop.MAPS, answer), answer -> shop.download(town, answer))) {
                if (Native.VelmorGetEngineStatus() != 0) restart();
                int[] calls = {0};
                request.accept(new Answer().listen(answer -> {
                    if (calls[0]++ < 3) deed.run();
                }));
                for (int i = 0; i < 25; ++i) phone.tick();
            }
        }
        restart();
        succeed(shop.browse(Shop.MAPS));
        succeed(shop.download(town));
    }
}
