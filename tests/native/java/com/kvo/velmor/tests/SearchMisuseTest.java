package com.kvo.velmor.tests;

import static com.kvo.velmor.host.Searches.*;

import android.os.Bundle;
import com.kvo.velmor.engine.Native;
import com.kvo.velmor.engine.NativeSearch;
import com.kvo.velmor.host.Phone.Position;
import java.io.IOException;
import java.nio.file.Files;
import java.nio.file.Path;
import java.util.ArrayList;
import java.util.Arrays;
import java.util.List;
import java.util.Random;
import java.util.function.Function;

/** Searches with wrong values, and with Java doing something else at the worst moment. */
class SearchMisuseTest extends SearchSuite {
    /** One of each kind that needs nothing before it. */
    private List<Bundle> makeCommands(Position here, String text) {
        return List.of(freeText(here, text), nearby(here, text, POINTS_OF_INTEREST, SAVED),
                address(here, text, city, STREET), with(address(here, text, county, STREET), "returnlv", 2),
                address(here, text, country, POSTCODE), address(here, text, country, CITY),
                address(here, text, NO_AREA, COUNTRY), inArea(here, text, NO_AREA, UNGROUPED, POINTS_OF_INTEREST),
                inArea(here, text, city, BY_CATEGORY, POINTS_OF_INTEREST),
                inArea(here, text, county, BY_AREA, POINTS_OF_INTEREST), inArea(here, text, NO_AREA, UNGROUPED, RECENT),
                inArea(here, text, NO_AREA, BY_CATEGORY, SAVED));
    }

    private List<Bundle> makeAllCommands(Position here) {
        List<Bundle> commands = new ArrayList<>(makeCommands(here, "w"));
        commands.addAll(0, List.of(areasAt(here), addressAt(here), subAreas(county)));
        return commands;
    }

    /** It fails, or ends once. */
    private void expectOneEnd(Bundle command) {
        Answer answer = searches.ask(command);
        check(answer.result() == -1 || answer.count("Final") == 1, "the report is " + tell(answer.events()));
    }

    private void expectStillWorking() {
        expectSilence();
        expect(searches.ask(address(MARKET_PLACE, "rosen", city, STREET)).names(), List.of("Rosenweg"), "the streets");
    }

    @Test
    void hostileTextsEndOnce() {
        for (String text : List.of("", " ", "a".repeat(1000), "Rosenweg 1 ".repeat(100), ".,;-()[]", "(*[\\+?{", "%s%n%d",
                     "\ud800", "weg\udc00\ud800", "\0x", "\r\u0007", "<ISO>", "\u5e02".repeat(500), "99999999999999999999")) {
            makeCommands(MARKET_PLACE, text).forEach(this::expectOneEnd);
            searches.ask(address(MARKET_PLACE, "rosen", city, STREET));
            expectOneEnd(house(MARKET_PLACE, text, 0));
        }
        expectStillWorking();
    }

    @Test
    void wildPositionsAndCountsEndOnce() {
        for (Position here : List.of(new Position(0, 0), new Position(-89.99999, 179.99999), new Position(90, 7),
                     new Position(Double.NaN, 1e300))) {
            makeAllCommands(here).forEach(this::expectOneEnd);
        }
        for (int count : new int[] {0, -1, 65536, Integer.MAX_VALUE, Integer.MIN_VALUE}) {
            makeAllCommands(MARKET_PLACE).forEach(command -> expectOneEnd(with(command, "maxcount", count)));
        }
        expectStillWorking();
    }

    @Test
    void idsThatNameNothingFailWithoutACallback() throws IOException {
        List<Function<Integer, Bundle>> commands = List.of(id -> subAreas(id),
                id -> address(MARKET_PLACE, "w", id, STREET), id -> address(MARKET_PLACE, "3", id, POSTCODE),
                id -> address(MARKET_PLACE, "w", id, CITY), id -> house(MARKET_PLACE, "1", id),
                id -> inArea(MARKET_PLACE, "w", Math.abs(id) | 1 << 20, UNGROUPED, POINTS_OF_INTEREST),
                id -> with(freeText(MARKET_PLACE, "w"), "adminareaid", id & Integer.MAX_VALUE | 4));
        for (int id : new int[] {4, 5999, 6000, -2, Integer.MAX_VALUE}) {
            for (var command : commands) expect(searches.ask(command.apply(id)), new Answer(-1, List.of()), "for " + id);
        }
        expectLog("No KeywordResultList");

        searches.ask(address(MARKET_PLACE, "rosen", city, STREET));
        for (int street : new int[] {1, -1}) expect(searches.ask(house(MARKET_PLACE, "1", street)).result(), -1, "for " + street);
        expectLog("KeywordResultList->GetCount() < index");
        searches.ask(subAreas(county));
        expect(searches.ask(house(MARKET_PLACE, "1", 0)).result(), -1, "for a street of the search before the last");
        expectStillWorking();
    }

    @Test
    void bundlesWithoutTheirKeys() throws IOException {
        expect(NativeSearch.VelmorSearchCmd(null), -1, "the answer to null");
        expect(NativeSearch.VelmorSearchCmd(new Bundle()), -1, "the answer to nothing");
        expectLog("no such command -1", "no such command -1");
        for (int type : new int[] {3, 6, 8, 10, 11, 12, 15, -5}) {
            expect(searches.ask(with(new Bundle(), "commandtype", type)), new Answer(-1, List.of()), "for " + type);
            expectLog("no such command " + type);
        }
        for (int type : new int[] {0, 1, 2, 4, 5, 7, 9, 14}) expectOneEnd(with(new Bundle(), "commandtype", type));
        expectStillWorking();
    }

    @Test
    void aCancelEndsEachKindOnce() throws IOException {
        expect(NativeSearch.VelmorCancelSearch(7), 0, "the answer");
        expectLog("SearchManager:: invaild cancel");
        for (Bundle command : makeAllCommands(fromMarketPlace(10, 10))) {
            int result = NativeSearch.VelmorSearchCmd(command);
            NativeSearch.VelmorCancelSearch(0);
            NativeSearch.VelmorCancelSearch(0);
            Answer answer = searches.await(command, result);
            expect(answer.count("Final") + " " + answer.names(), "1 []", "the ends and the results");

            for (String callback : List.of("Start", "Continue", "POIStreet", "Admin", "Final")) {
                searches.listen(event -> {
                    if (event.name().equals(callback)) NativeSearch.VelmorCancelSearch(0);
                });
                answer = searches.ask(command);
                expect(answer.count("Final"), 1L, "the ends after a cancel in " + callback);
                if (callback.equals("Continue")) check(answer.count("Continue") <= 1, "it went on after the cancel");
            }
            searches.listen(event -> {});
        }
        expectStillWorking();
    }

    @Test
    void aNewSearchEndsTheOneBefore() {
        Bundle rose = address(MARKET_PLACE, "rosen", city, STREET);
        for (boolean isCancelled : new boolean[] {false, true}) {
            NativeSearch.VelmorSearchCmd(address(MARKET_PLACE, "", city, STREET));
            if (isCancelled) NativeSearch.VelmorCancelSearch(0);
            int result = NativeSearch.VelmorSearchCmd(rose);
            expect(tell(searches.takeEvents()), "Final", "the end of the first");
            expect(tell(searches.await(rose, result).events()), "Start[1] Rosenweg Final", "the second");
        }

        NativeSearch.VelmorSearchCmd(nearby(fromMarketPlace(5, 5), "", POINTS_OF_INTEREST));
        phone.tickUntil("the first pass", () -> tell(searches.takeEvents()).equals("Continue"));
        expectReport(rose, "Start[1] Rosenweg Final");
        expectSilence();
    }

    @Test
    void aNewSearchFromInsideAnyCallback() {
        Bundle rose = address(MARKET_PLACE, "rosen", city, STREET);
        for (Bundle command : makeAllCommands(MARKET_PLACE)) {
            for (String callback : List.of("Start", "CategoryGroupStart", "POIStreet", "Admin", "Final")) {
                List<Event> heard = new ArrayList<>();
                boolean[] hasAsked = {false};
                searches.listen(event -> {
                    heard.add(event);
                    if (event.name().equals("Continue")) NativeSearch.VelmorSearchCmd(command);
                    if (hasAsked[0] || !(event.name().equals(callback) || event.name().equals("Final"))) return;
                    hasAsked[0] = true;
                    NativeSearch.VelmorSearchCmd(rose);
                });
                NativeSearch.VelmorSearchCmd(command);
                phone.tickUntil("both ends", () -> new Answer(0, heard).count("Final") == 2);
                check(tell(heard).endsWith("Final Start[1] Rosenweg Final"), "from " + callback + ": " + tell(heard));
                searches.takeEvents();
            }
        }
        searches.listen(event -> {});
        expectStillWorking();
    }

    /** Under the running engine, so that Java's areas are those of the sound map; then from the start. */
    @Test
    void aDamagedMapEndsEachKindOnce() throws IOException {
        Path map = phone.getEngineFolder().resolve("Data/Maps/Sample.cmap");
        byte[] whole = Files.readAllBytes(map);
        Random random = new Random(Long.getLong("seed", 1));
        for (int oneIn : new int[] {3000, 300, 30, 0}) {
            byte[] damaged = Arrays.copyOf(whole, oneIn > 0 ? whole.length : whole.length / 2);
            for (int i = 0; oneIn > 0 && i < whole.length / oneIn; ++i) damaged[random.nextInt(whole.length)] = (byte) random.nextInt();
            Files.write(map, damaged);
            askEverything();
            restart();
            askEverything();
            Files.write(map, whole);
            restart();
            searches.ask(areasAt(MARKET_PLACE));
        }
        expectStillWorking();
    }

    private void restart() {
        phone.close();
        start();
    }

    private void askEverything() {
        makeAllCommands(MARKET_PLACE).forEach(this::expectOneEnd);
        expectOneEnd(address(MARKET_PLACE, "rosen", city, STREET));
        expectOneEnd(house(MARKET_PLACE, "5", 0));
    }

    @Test
    void theCardGoesOrTheEngineStopsInMidSearch() {
        Bundle command = address(MARKET_PLACE, "", city, STREET);
        int result = NativeSearch.VelmorSearchCmd(command);
        phone.tick();
        Native.VelmorNotifySDCardStatus(true);
        phone.tick();
        Native.VelmorNotifySDCardStatus(false);
        expect(searches.await(command, result).count("Final"), 1L, "the ends");
        expectStillWorking();

        searches.listen(event -> Native.VelmorUninitializeEngine());
        expect(searches.ask(command).count("Final"), 1L, "the ends");
        expect(Native.VelmorGetEngineStatus(), 1, "the engine's status");
        searches.listen(event -> {});
        for (int ticks = 0; ticks < 3; ++ticks) {
            start();
            NativeSearch.VelmorSearchCmd(freeText(MARKET_PLACE, "w"));
            for (int i = 0; i < ticks; ++i) Native.JNIEngineNotifyObservers();
            Native.VelmorUninitializeEngine();
        }
    }
}
