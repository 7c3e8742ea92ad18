package com.kvo.velmor.host;

import android.os.Bundle;
import com.kvo.velmor.engine.Native;
import com.kvo.velmor.host.Phone.Position;
import com.kvo.velmor.host.Shop.Answer;
import java.io.IOException;
import java.io.PrintWriter;
import java.nio.charset.StandardCharsets;
import java.nio.file.Path;

/**
 * StoreTour STORAGE OUT SERVER: on a phone without a map, finds that of the town in the store, gets it in two parts
 * with a restart between them, and deletes it again. OUT/store.txt tells how that went.
 */
public final class StoreTour {
    private static final Position MARKET_PLACE = new Position(46.86, 7.2);
    private static final int WIDTH = 960, HEIGHT = 640, TOWN_LEVEL = 5;
    private static final int PAUSE_AT = 40;  // percent

    private final Path storage;
    private final Path out;
    private final PrintWriter text;
    private Phone phone;
    private Shop shop;

    private StoreTour(Path storage, Path out, PrintWriter text) {
        this.storage = storage;
        this.out = out;
        this.text = text;
    }

    public static void main(String[] arguments) throws IOException {
        if (arguments.length != 3) throw new IllegalArgumentException("usage: StoreTour STORAGE OUT SERVER");
        Path out = Path.of(arguments[1]).toAbsolutePath();
        try (Server server = Server.ofContent(Path.of(arguments[2]), "piece=10000", "delay=20");
                PrintWriter text = new PrintWriter(out.resolve("store.txt").toFile(), StandardCharsets.UTF_8)) {
            new StoreTour(Path.of(arguments[0]), out, text).run(server);
        }
    }

    private void run(Server server) throws IOException {
        start(server);
        phone.savePicture(out.resolve("store-1-no-map.png"));
        tell("The store is open", shop.await(shop.open()));
        Answer maps = tell("Its maps", shop.await(shop.browse(Shop.MAPS)));
        maps.items.forEach(this::write);
        long map = maps.items.stream().filter(item -> !item.getBoolean("iscatalog")).findFirst().orElseThrow().getLong("id");
        Answer related = tell("What goes with the map", shop.await(shop.findRelated(map)));
        related.items.forEach(this::write);
        Answer preview = tell("A picture of it", shop.await(shop.preview(map)));
        text.printf("    %d bytes%n", preview.items.get(0).getInt("length"));

        Answer first = shop.download(map);
        phone.tickUntil("a part of the map", () -> first.progress.stream().anyMatch(percent -> percent >= PAUSE_AT));
        tell("Paused", shop.await(shop.pause()));
        text.println("    " + first.progress + " percent");
        phone.close();
        start(server);
        Answer second = tell("After a restart, the rest of it", shop.await(shop.download(map)));
        text.println("    " + second.progress + " percent");
        phone.savePicture(out.resolve("store-2-map.png"));

        tell("Installed", shop.listInstalled(Shop.INSTALLED_MAPS)).items.forEach(this::write);
        tell("Deleted while it is shown", shop.delete(Shop.MAP_CATALOG, map));
        phone.savePicture(out.resolve("store-3-deleted.png"));
        phone.close();
    }

    private void start(Server server) throws IOException {
        phone = new Phone(storage);
        shop = new Shop(phone);
        server.serve(phone);
        int status = phone.start();
        if (status != 0) throw new IllegalStateException("the engine does not start: status " + status);
        Native.VelmorSetMapCenter(MARKET_PLACE.latitude(), MARKET_PLACE.longitude(), 0, TOWN_LEVEL);
        phone.showMap(WIDTH, HEIGHT);
        phone.setNight(false);
    }

    private Answer tell(String what, Answer answer) {
        if (answer.getError() != 0) throw new IllegalStateException(what + ": error " + answer.getError());
        text.println(what);
        return answer;
    }

    private void write(Bundle item) {
        String side = item.containsKey("storeversionmajor") ? "store" : "client";
        text.printf("    %s%s", "    ".repeat(item.getInt("level")), item.getString("name"));
        if (!item.getBoolean("iscatalog")) {
            text.printf(", version %d.%d, %d bytes", item.getInt(side + "versionmajor"), item.getInt(side + "versionminor"),
                    item.getInt("totalsize"));
        }
        text.println();
    }
}
