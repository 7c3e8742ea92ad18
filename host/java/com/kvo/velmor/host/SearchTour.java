package com.kvo.velmor.host;

import android.os.Bundle;
import com.kvo.velmor.engine.Native;
import com.kvo.velmor.host.Phone.Position;
import com.kvo.velmor.host.Searches.Answer;
import java.io.IOException;
import java.io.PrintWriter;
import java.nio.charset.StandardCharsets;
import java.nio.file.Path;
import java.util.Locale;
import java.util.stream.Collectors;
import java.util.stream.Stream;

/** SearchTour STORAGE OUT: looks things up in the sample town, drives to an address and writes it all down. */
public final class SearchTour {
    private static final Position STATION = new Position(46.86585, 7.19204);
    private static final int WIDTH = 960, HEIGHT = 640;
    private static final int SHOWN = 5;

    private final Phone phone;
    private final Searches searches;
    private final PrintWriter text;

    private SearchTour(Phone phone, PrintWriter text) {
        this.phone = phone;
        this.searches = new Searches(phone);
        this.text = text;
    }

    public static void main(String[] arguments) throws IOException {
        if (arguments.length != 2) throw new IllegalArgumentException("usage: SearchTour STORAGE OUT");
        Path out = Path.of(arguments[1]).toAbsolutePath();
        try (Phone phone = new Phone(Path.of(arguments[0]));
                PrintWriter text = new PrintWriter(out.resolve("search.txt").toFile(), StandardCharsets.UTF_8)) {
            int status = phone.start();
            if (status != 0) throw new IllegalStateException("the engine does not start: status " + status);
            new SearchTour(phone, text).run(out);
        }
    }

    private void run(Path out) throws IOException {
        ask("What is near the station?", Searches.nearby(STATION, "", Searches.POINTS_OF_INTEREST));
        ask("The address of the station", Searches.addressAt(STATION));
        ask("\"hotel kro\"", Searches.freeText(STATION, "hotel kro"));
        ask("\"munzgasse 3 wallern\"", Searches.freeText(STATION, "munzgasse 3 wallern"));

        int country = ask("The countries", Searches.subAreas(Searches.NO_AREA)).getInt("id");
        int city = ask("The city \"wall\"", Searches.address(STATION, "wall", country, Searches.CITY)).getInt("id");
        int street = ask("The street \"linden\"", Searches.address(STATION, "linden", city, Searches.STREET)).getInt("id");
        driveTo(ask("The house \"12\"", Searches.house(STATION, "12", street)), out);
    }

    /** Answers the first result. */
    private Bundle ask(String question, Bundle command) {
        long start = System.nanoTime();
        Answer answer = searches.ask(command);
        text.printf("%s  (%d found after %d ms, with a tick every 20 ms)%n", question, answer.items().size(),
                (System.nanoTime() - start) / 1000000);
        if (answer.items().isEmpty()) throw new IllegalStateException("nothing was found: " + question);
        answer.items().stream().limit(SHOWN).forEach(this::write);
        text.println();
        return answer.items().get(0);
    }

    private void write(Bundle item) {
        String address = Stream.of("street", "house_number", "zip_code", "city", "country_code", "phone_number")
                .map(item::getString)
                .filter(part -> part != null && !part.isEmpty())
                .collect(Collectors.joining(" | "));
        text.printf(Locale.ROOT, "%9.5f %9.5f %8s  %-32s %s%n", item.getDouble("latitude"), item.getDouble("longitude"),
                item.containsKey("distance") ? item.getInt("distance") + " m" : "", item.getString("name"), address);
    }

    private void driveTo(Bundle house, Path out) throws IOException {
        phone.showMap(WIDTH, HEIGHT);
        phone.setNight(false);
        Routes routes = new Routes(phone);
        int result = routes.drive(STATION, Searches.getPosition(house));
        if (result != 0) throw new IllegalStateException("there is no route: " + result);
        routes.show();
        text.println("The drive there");
        text.println(Native.VelmorGetRouteSummary());
        Stream.of(Native.VelmorGetRouteItineraries()).forEach(turn -> text.println("    " + turn.mTurn));
        phone.savePicture(out.resolve("search-route.png"));
        phone.hideMap();
    }
}
