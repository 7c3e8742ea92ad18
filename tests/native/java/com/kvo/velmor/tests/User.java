package com.kvo.velmor.tests;

import android.os.Bundle;
import com.kvo.velmor.engine.LandmarkInfo;
import com.kvo.velmor.engine.Native;
import com.kvo.velmor.engine.NativeIndexer;
import com.kvo.velmor.engine.NativeSearch;
import com.kvo.velmor.engine.RoutePreferences;
import com.kvo.velmor.host.Phone;
import com.kvo.velmor.host.Phone.Point;
import com.kvo.velmor.host.Phone.Position;
import com.kvo.velmor.host.Routes;
import com.kvo.velmor.host.Searches;
import com.kvo.velmor.host.Searches.Event;
import com.kvo.velmor.host.Shop;
import java.io.IOException;
import java.io.UncheckedIOException;
import java.nio.file.Files;
import java.nio.file.Path;
import java.util.ArrayList;
import java.util.List;
import java.util.Random;
import java.util.Set;
import java.util.TreeSet;
import java.util.function.BooleanSupplier;

/**
 * Somebody who uses the application all day long, and does some of it from inside the engine's callbacks. What he does
 * hangs on the seed and the number of the deed alone, so that a day can be repeated.
 */
final class User {
    private record Deed(String name, Runnable act) {}

    /** The application hears of it, sooner or later. */
    private record Awaited(String what, long deadline, int lastTick, BooleanSupplier isThere) {}

    private static final long PATIENCE = 60_000_000_000L;
    private static final int PATIENT_TICKS = 1000;  // on a busy machine they take longer
    private static final int MANY_DEEDS = 100;
    private static final int MOST_PLACES = 15, NO_PIN = -5, UNKNOWN = -1;
    private static final double AROUND_HOME = 0.015;  // degrees
    /** Not those that answer, nor those in which the engine draws. */
    private static final String NEWS = "update.*|Navi.*|ShowRoutingResult|SetPOIGeoCode|SetScreenXY|Network.*"
            + "|animationComplete|send.*|callback.*|notifyMap.*|UpdateAddress";

    private final Path storage, away;
    private final Position home;
    private final long seed;
    private final List<Deed> deeds = new ArrayList<>();
    private final List<Awaited> awaited = new ArrayList<>();
    private final List<String> words = new ArrayList<>(List.of("a", "b", "st", "bahn", "rue", "1", "Hotel"));
    private final TreeSet<Integer> places = new TreeSet<>();
    private int lastPlace, pins = UNKNOWN;

    private Random random;
    /** In callbacks, deeds have numbers of their own: how many callbacks come hangs on the machine. */
    private final Random moments;
    private int number, innerNumber, tick, depth;
    private Phone phone;
    private Shop shop;
    private Searches searches;
    private Bundle lastCommand, continued;
    private int searchesBegun, searchesEnded, routesAsked, routesHeard;
    private boolean isOnline = true, isCardAway, hasWay, hasTraffic;
    /** Anything may fail just now. */
    private boolean isFrail;
    /** He will need the map of his home. */
    private boolean isCareful;
    /** He does not leave before the end of the session. */
    private boolean isStaying;
    private Position here;
    private final List<Position> way = new ArrayList<>();
    private final List<Position> found = new ArrayList<>();
    private final List<Long> products = new ArrayList<>();
    private final Set<Integer> areas = new TreeSet<>();

    User(Path storage, Position home, long seed) {
        this.storage = storage;
        this.away = storage.resolveSibling("away");
        this.home = here = home;
        this.seed = seed;
        random = new Random(seed);
        moments = new Random(seed);

        add("pans", 12, this::pan);
        add("flicks the map", 4, () -> Native.VelmorFlipMap(some(-800, 800), some(-800, 800)));
        add("zooms", 8, () -> Native.VelmorSetMeZoomLevel(some(0, 15), chance(2)));
        add("zooms where he points", 4, () -> Native.VelmorSetZoomLevelXY(some(0, 15), someX(), someY(), some(0, 500)));
        add("holds a zoom button", 4, this::holdZoom);
        add("flies", 6, () -> fly(somewhere()));
        add("turns the map", 4, () -> Native.VelmorRotateMap(some(0, 359)));
        add("turns the map to north", 2, Native::VelmorRotateMapToNorth);
        add("tilts", 4, () -> Native.VelmorSet3DMode(chance(2)));
        add("taps", 8, this::tap);
        add("filters the map", 3, this::filter);
        add("takes a picture", 1, this::takePicture);
        add("sees day or night", 2, () -> phone.setNight(chance(2)));

        add("searches", 14, this::search);
        add("cancels the search", 2, () -> NativeSearch.VelmorCancelSearch(0));
        add("asks for a route", 8, this::askRoute);
        add("cancels the route", 1, Native::VelmorCancelRouting);
        add("looks at the route", 5, this::showRoute);
        add("clears the route", 2, Native::VelmorClearRoute);
        add("starts guidance", 5, this::startGuidance);
        add("ends guidance", 2, Native::VelmorCancelNavigation);
        add("drives", 20, this::drive);
        add("follows", 3, () -> Native.VelmorSettingsSetFollowGPS(chance(2)));
        add("asks for traffic", 2, this::askTraffic);

        add("saves a place", 5, this::savePlace);
        add("deletes a place", 3, this::deletePlace);
        add("drops a pin", 3, this::dropPin);
        add("marks places", 3, this::markPlaces);
        add("changes a setting", 8, this::changeSetting);
        add("changes the language", 2, this::changeLanguage);

        add("browses the store", 3, this::browse);
        add("downloads", 3, this::download);
        add("stops the download", 1, () -> expectEnd(chance(2) ? shop.pause() : shop.cancelDownload()));
        add("deletes content", 1, this::deleteContent);
        add("loses or finds the network", 4, this::switchNetwork);
        add("hides the map for a while", 4, this::hideMap);
        add("goes to another application", 2, this::showInBackground);
        add("turns the phone", 2, () -> phone.showMap(phone.getSurface().getHeight(), phone.getSurface().getWidth()));
        add("takes or puts back the card", 3, this::moveCard);
        add("leaves the application", 1, this::leave);
        add("waits", 10, () -> tick(some(5, 40)));
    }

    private void add(String name, int weight, Runnable act) {
        for (int i = 0; i < weight; ++i) deeds.add(new Deed(name, act));
    }

    // The day

    /** From a start of the engine to its end. */
    void use(int count) {
        isStaying = count > MANY_DEEDS;
        start();
        for (int i = 1; i <= count && isRunning(); ++i) {
            next(++number);
            tick(some(0, 4));
            if (i % MANY_DEEDS == 0) {
                System.out.println("after " + i + " deeds: " + Faults.getAllocatedBytes() + " bytes");
            }
        }
        stop();
    }

    /** The same, while memory and the card fail now and then. Each time, all is well again afterwards. */
    void useFrail(int count) {
        isCareful = true;
        start();
        while (count > 0 && isRunning()) {
            isFrail = true;
            Faults.begin(some(1, 3) == 1 ? 0 : 1 << some(9, 14), some(1, 3) == 1 ? 0 : 1 << some(1, 8));
            for (int i = some(1, 15); i > 0 && isRunning(); --i, --count) {
                next(++number);
                tick(some(0, 4));
            }
            tell(Faults.end() + " faults");
            isFrail = false;
            awaited.clear();
            searchesEnded = searchesBegun;
            routesHeard = routesAsked;
            if (isRunning()) expectAllWorks();
        }
        stop();
    }

    private static boolean isRunning() { return Native.VelmorGetEngineStatus() == 0; }

    private void start() {
        phone = new Phone(storage);
        Native.application = this::hear;
        phone.answer("isConnectionAvailable", arguments -> isOnline);
        searches = new Searches(phone);
        searches.listen(this::hearSearch);
        shop = new Shop(phone);
        Suite.expect(phone.start(), 0, "the engine's status");
        phone.showMap(Suite.WIDTH, Suite.HEIGHT);
        expectPlaces();
    }

    private void stop() {
        if (isCardAway) moveCard();
        phone.close();
        awaited.clear();
    }

    private void expectAllWorks() {
        ++depth;  // he only looks
        if (isCardAway) moveCard();
        phone.showMap(Suite.WIDTH, Suite.HEIGHT);
        expectPlaces();
        fly(home);
        for (int i = 0; i < 60; ++i) phone.tick();
        // A file that was slow to fail is left alone for a while, the longer the slower it was.
        phone.tickUntil("the map", () -> Suite.countColours(phone.getSurface().read()) >= 4);
        phone.tickUntil("the places", () -> {
            NativeSearch.VelmorCancelSearch(0);  // or its end would be taken for that of the next one
            searches.takeEvents();
            return !searches.ask(Searches.areasAt(home)).items().isEmpty();
        });
        searchesEnded = searchesBegun;
        Native.VelmorCancelRouting();
        phone.takeCalls("ShowRoutingResult");
        Position neighbour = new Position(home.latitude() + 0.003, home.longitude());
        Suite.expect(new Routes(phone).drive(home, neighbour), 0, "the result of a short route");
        routesHeard = routesAsked;
        --depth;
    }

    private void next(int index) {
        random = new Random(seed * 1_000_003 + index);
        random.nextInt();
        Deed deed = some(deeds);
        tell(deed.name);
        deed.act.run();
    }

    /** In the log. The last of it is shown after a failure. */
    private void tell(String what) {
        System.err.println("User: " + number + " " + what);
    }

    private Object hear(String callback, Object... arguments) {
        Object answer = phone.call(callback, arguments);
        if (callback.equals("ShowRoutingResult") && (int) arguments[0] == 0) ++routesHeard;
        if (callback.startsWith("Navi")) hasWay = true;
        if (callback.equals("updateTrafficQueryResult")) hasTraffic = true;
        if (depth == 0 && callback.matches(NEWS) && moments.nextInt(40) == 0 && isRunning()) {
            ++depth;
            Random before = random;
            tell("in " + callback);
            next(--innerNumber);
            random = before;
            --depth;
        }
        return answer;
    }

    private void tick(int count) {
        if (depth > 0) return;  // the engine is at work further up
        for (int i = 0; i < count && isRunning(); ++i) {
            phone.tick();
            ++tick;
            if (continued != null) goOnSearching();
            for (Awaited one : List.copyOf(awaited)) {
                if (one.isThere.getAsBoolean()) {
                    awaited.remove(one);
                } else if (tick > one.lastTick && System.nanoTime() - one.deadline > 0) {
                    throw new IllegalStateException("waited in vain for " + one.what);
                }
            }
        }
    }

    private void await(String what, BooleanSupplier isThere) {
        awaited.removeIf(one -> one.what.equals(what));
        awaited.add(new Awaited(what, System.nanoTime() + PATIENCE, tick + PATIENT_TICKS, isThere));
    }

    // Chance

    private boolean chance(int oneIn) { return random.nextInt(oneIn) == 0; }
    private int some(int least, int most) { return least + random.nextInt(most - least + 1); }
    private int someX() { return some(0, Suite.WIDTH - 1); }
    private int someY() { return some(0, Suite.HEIGHT - 1); }
    private <T> T some(List<T> list) { return list.get(random.nextInt(list.size())); }

    private Position somewhere() {
        if (chance(25)) return new Position(some(-80, 80), some(-179, 179));
        if (chance(3) && !found.isEmpty()) return some(found);
        return new Position(home.latitude() + AROUND_HOME * random.nextGaussian(),
                home.longitude() + AROUND_HOME * random.nextGaussian());
    }

    private String someWord() {
        String word = some(words);
        return word.substring(0, some(1, word.length()));
    }

    // The map

    private void pan() {
        Native.VelmorStartPanning();
        for (int i = some(1, 5); i > 0; --i) {
            Native.VelmorPanMap(some(-60, 60), some(-60, 60));
            tick(1);
        }
        Native.VelmorStopPanning(chance(2));
    }

    private void holdZoom() {
        if (chance(2)) {
            Native.VelmorStartZoomInMap();
        } else {
            Native.VelmorStartZoomOutMap();
        }
        tick(some(1, 20));
        Native.VelmorStopZoom();
    }

    private void fly(Position place) {
        Native.VelmorZoomToCoordinates(place.latitude(), place.longitude(), 0, some(1, 9));
    }

    private void tap() {
        int x = someX(), y = someY();
        Native.VelmorGetLandmarks(x, y);
        int count = Native.VelmorGetLandmark(x, y);
        for (int i = 0; i < Math.min(count, 3); ++i) Native.VelmorGetLandmarkDetailByIndex(x, y, i);
        if (chance(2)) Native.VelmorGetLandmarkDone();
        Position place = somewhere();
        Native.VelmorGetAddress(place.latitude(), place.longitude(), 0);
        Native.VelmorTransformScreenToWgs(x, y);
        Native.VelmorTransformWgsToScreen(place.latitude(), place.longitude(), 0);
    }

    private void filter() {
        Native.VelmorSetLandmarkFilterByType(some(0, 5), !chance(3));
        Native.VelmorSetLandmarkFilterByIndex(some(0, Native.VelmorGetLandmarkCategoryNum()), !chance(3));
    }

    private void takePicture() {
        Position place = somewhere();
        Native.VelmorSaveScreenshot(storage + "/picture.jpg", Suite.WIDTH, Suite.HEIGHT, place.latitude(),
                place.longitude(), 0, some(1, 9));
    }

    // Searches

    private void search() {
        Position place = somewhere();
        int area = areas.isEmpty() ? Searches.NO_AREA : some(List.copyOf(areas));
        Bundle command = switch (some(0, 8)) {
            case 0 -> Searches.nearby(place, chance(2) ? "" : someWord(), Searches.POINTS_OF_INTEREST, Searches.SAVED);
            case 1 -> Searches.inArea(place, someWord(), area, some(0, 2), Searches.POINTS_OF_INTEREST);
            case 2 -> Searches.inArea(place, someWord(), Searches.NO_AREA, some(0, 1),
                    chance(2) ? Searches.SAVED : Searches.RECENT);
            case 3 -> Searches.areasAt(place);
            case 4 -> Searches.subAreas(area);
            case 5 -> Searches.addressAt(place);
            case 6 -> Searches.address(place, someWord(), area, some(0, 5));
            case 7 -> Searches.house(place, "" + some(1, 20), 0);
            default -> Searches.freeText(place, someWord());
        };
        if (chance(4)) command.putBoolean("online", true);
        lastCommand = command;
        ++searchesBegun;
        if (NativeSearch.VelmorSearchCmd(command) < 0) --searchesBegun;
        await("the search", () -> searchesEnded >= searchesBegun);
    }

    private void hearSearch(Event event) {
        if (event.name().equals("Final")) ++searchesEnded;
        if (event.name().equals("Continue")) continued = lastCommand;
        Bundle item = event.item();
        if (item == null) return;
        String name = item.getString("name");
        if (name != null && !name.isEmpty()) keep(words, name);
        if (item.containsKey("latitude")) keep(found, Searches.getPosition(item));
        if (event.name().equals("Admin")) areas.add(item.getInt("id"));
    }

    /** The newest hundred. */
    private static <T> void keep(List<T> list, T one) {
        list.add(one);
        if (list.size() > 100) list.remove(0);
    }

    private void goOnSearching() {
        Bundle command = continued;
        continued = null;
        if (NativeSearch.VelmorSearchCmd(command) < 0) searchesEnded = searchesBegun;
        searches.takeEvents();
    }

    // Routes and guidance

    private void askRoute() {
        Position[] destinations = new Position[chance(4) ? some(2, 4) : 1];
        for (int i = 0; i < destinations.length; ++i) destinations[i] = somewhere();
        Routes.setWay(chance(3) ? here : somewhere(), destinations);
        RoutePreferences preferences = new RoutePreferences();
        preferences.mRouteType = some(0, 1);
        preferences.mAvoidMotorways = chance(4);
        preferences.mUseTraffic = chance(2);
        Native.VelmorNavigationSetRoutePreferences(preferences);
        ++routesAsked;
        if (chance(4)) {
            Native.VelmorStartRoutingForWalk();
        } else {
            Native.VelmorStartRoutingForDrive();
        }
        await("the route", () -> routesHeard >= routesAsked);
    }

    private void showRoute() {
        Native.VelmorStartAnimation(0, some(0, 3));
        way.clear();
        var turns = Native.VelmorGetRouteItineraries();
        if (turns != null) for (var turn : turns) way.add(new Position(turn.mLatitude, turn.mLongitude));
        Native.VelmorGetRouteSummary();
        Native.VelmorZoomToRouteListByIndex(some(0, way.size()), chance(2));
    }

    private void startGuidance() {
        Position destination = somewhere();
        Native.VelmorSetDestination(destination.latitude(), destination.longitude(), 0);
        hasWay = false;
        if (chance(4)) {
            Native.VelmorStartNavigationForWalk();
        } else {
            Native.VelmorStartNavigationForDrive();
        }
    }

    /** Along the last route, or anywhere. */
    private void drive() {
        Position next = way.isEmpty() || chance(10) ? somewhere() : way.remove(0);
        if (Math.hypot(next.latitude() - here.latitude(), next.longitude() - here.longitude()) > 0.1) here = next;
        double north = next.latitude() - here.latitude();
        double east = (next.longitude() - here.longitude()) * Math.cos(Math.toRadians(here.latitude()));
        double heading = (Math.toDegrees(Math.atan2(east, north)) + 360) % 360;
        Position from = here;
        int steps = some(2, 12);
        for (int i = 1; i <= steps; ++i) {
            double share = (double) i / steps;
            here = new Position(from.latitude() + share * (next.latitude() - from.latitude()),
                    from.longitude() + share * (next.longitude() - from.longitude()));
            long now = System.currentTimeMillis();
            Native.VelmorSetGpsPosition(now, now, here.latitude(), here.longitude(), false, 0, true, some(3, 60), true,
                    heading, true, 15, 0);
            tick(some(1, 5));
        }
        await("the way from here", () -> hasWay || !Native.VelmorIsNavigationActive());
    }

    private void askTraffic() {
        Position place = somewhere();
        if (chance(3)) Native.VelmorTrafficCancel();
        hasTraffic = false;
        if (Native.VelmorTrafficQuery(place.latitude(), place.longitude(), some(1, 50)) == 0) {
            await("the traffic", () -> hasTraffic);
        }
        int count = Native.VelmorGetNumTrafficList();
        if (count > 0) Native.VelmorGetTrafficEventByIndex(some(0, count - 1));
    }

    // What he keeps

    private void savePlace() {
        if (isCardAway || places.size() >= MOST_PLACES) return;
        Position place = somewhere();
        int id = ++lastPlace;
        String name = "Place " + id;
        int answer = NativeIndexer.VelmorIndexerInsert(id, 0, name, place.latitude(), place.longitude(), some(1, 255));
        if (answer == 0) places.add(id);
        expectDone(answer, "the answer to a new place");
        if (chance(2)) expectDone(NativeIndexer.VelmorIndexerFlush(), "the flush");
        NativeSearch.reBuildIndexTable(2);
        Bundle recent = new Bundle();
        recent.putInt("id", id);
        recent.putString("name", name);
        Native.VelmorRecentCmd(some(101, 108), recent);
    }

    private void deletePlace() {
        if (isCardAway || places.isEmpty()) return;
        int id = some(List.copyOf(places));
        int answer = NativeIndexer.VelmorIndexerDelete(id, 0);
        if (answer == 0) places.remove(id);
        expectDone(answer, "the answer to a deletion");
        NativeSearch.reBuildIndexTable(2);
    }

    private void expectDone(int answer, String what) {
        if (!isFrail) Suite.expect(answer, 0, what);
    }

    private void expectPlaces() {
        int answer = NativeIndexer.VelmorIndexerCheckStatus(places.size(), 0);
        Suite.expect(answer, 0, "the answer to a count of " + places.size() + " saved places");
        int left = Native.VelmorRemoveTemporaryLandmark(NO_PIN);
        if (pins == UNKNOWN) pins = left;
        Suite.expect(left, pins, "the number of pins");
    }

    private void dropPin() {
        int pin = Native.VelmorAddTemporaryLandmark(someX(), someY());
        Native.VelmorUpdateTemporaryLandmarkAddress(pin, "a", null, "c", "d", "e", "f", "g");
        int left = Native.VelmorRemoveTemporaryLandmark(chance(3) ? pin : NO_PIN);
        pins = isFrail || isCardAway ? UNKNOWN : left;
    }

    private void markPlaces() {
        LandmarkInfo[] marks = new LandmarkInfo[some(1, 5)];
        for (int i = 0; i < marks.length; ++i) {
            Position place = somewhere();
            marks[i] = new LandmarkInfo();
            marks[i].mLandmarkID = marks[i].mNumber = i + 1;
            marks[i].mLatitude = place.latitude();
            marks[i].mLongitude = place.longitude();
        }
        Native.VelmorAddIndicatorLandmarksCoord(marks);
        if (chance(3)) Native.VelmorRemoveIndicatorLandmarkbyID(some(1, 5));
        if (chance(8)) Native.VelmorRemoveIndicatorLandmark();
        Position place = somewhere();
        int id = some(1, 20);
        if (chance(2)) {
            NativeIndexer.VelmorTmpWMDBInsert(id, 3, "Mark " + id, place.latitude(), place.longitude(), null);
        } else {
            NativeIndexer.VelmorTmpWMDBDelete(id, 3);
        }
        if (chance(3)) NativeIndexer.VelmorTmpWMDBFlush();
    }

    private void changeSetting() {
        boolean isOn = chance(2);
        switch (some(0, 13)) {
            case 0 -> Native.VelmorSettingsSetNightDayColors(isOn);
            case 1 -> Native.VelmorSettingsSetCompass(isOn);
            case 2 -> Native.VelmorSettingsSetVolume(some(0, 10));
            case 3 -> Native.VelmorSettingsSetUseMetric(isOn);
            case 4 -> Native.VelmorSettingsSetGuidanceMode(some(0, 3));
            case 5 -> Native.VelmorSettingsSetEnableSafetyCamera(isOn);
            case 6 -> Native.VelmorSettingsSetMapScale(isOn);
            case 7 -> Native.VelmorSettingsSetFPS(isOn);
            case 8 -> Native.VelmorSettingsSetDpi(some(1, 3) * 160, 160);
            case 9 -> Native.VelmorSettingsSetTrafficPreference(600, some(1, 50));
            case 10 -> Native.VelmorSettingsSetEnableVoiceGuidance(some(0, 2));
            case 11 -> Native.VelmorSettingsSetBoolean("3dbuilding", isOn);
            case 12 -> Native.VelmorSettingsSetInt("maxmaptiles", some(1, 50));
            default -> Native.VelmorSetMuteInNavigation(isOn);
        }
    }

    /** Whatever reads the maps must end before, which can't be waited for inside a callback. */
    private void changeLanguage() {
        if (depth > 0) return;
        Native.VelmorSettingsSetEnableLanguageList(some(0, Native.VelmorSettingsGetNumLanguageList()));
        Native.VelmorUpdateCommonSettings();
    }

    // Network, store and card

    private void browse() {
        Shop.Answer answer =
                chance(3) ? shop.listInstalled(some(0, 7)) : shop.browse(chance(2) ? Shop.MAPS : Shop.HUMAN_VOICES);
        answer.listen(news -> news.items.forEach(item -> {
            if (item.getLong("id") != 0 && !products.contains(item.getLong("id"))) keep(products, item.getLong("id"));
        }));
        expectEnd(answer);
    }

    /** The store answers the last request only. */
    private void expectEnd(Shop.Answer answer) {
        await("the store", () -> answer.ends > 0);
    }

    private void download() {
        if (!products.isEmpty()) expectEnd(shop.download(some(products)));
    }

    private void deleteContent() {
        if (products.isEmpty()) return;
        boolean isMap = chance(2) && !isCareful && depth == 0;  // perhaps that of his home
        expectEnd(shop.delete(isMap ? Shop.MAP_CATALOG : Shop.VOICE_CATALOG, some(products)));
    }

    private void switchNetwork() {
        isOnline = !isOnline;
        Native.VelmorNotifyConnectivityChange(isOnline);
    }

    private void hideMap() {
        if (depth > 0) return;
        if (chance(3)) {
            phone.loseSurface();
        } else {
            phone.hideMap();
        }
        tick(some(0, 30));
        if (chance(4)) Native.VelmorCustomizeMap(chance(2));
        phone.showMap(Suite.WIDTH, Suite.HEIGHT);
    }

    private void showInBackground() {
        if (depth > 0) return;
        phone.hideMap();
        Native.VelmorSetBackgroundSurface(some(16, 100), some(16, 100));
        tick(some(0, 20));
        Native.VelmorDestoryBackgroundSurface();
        phone.showMap(Suite.WIDTH, Suite.HEIGHT);
    }

    /**
     * Also from inside a callback. What is on a card that has gone can't be saved. The end would save his places, too,
     * but could not tell that it has failed.
     */
    private void leave() {
        if (isCardAway || isStaying) return;
        int answer = NativeIndexer.VelmorIndexerFlush();
        expectDone(answer, "the flush");
        if (answer == 0) Native.VelmorUninitializeEngine();
    }

    /** In its place lies something where nothing can be read or written. */
    private void moveCard() {
        try {
            if (isCardAway) {
                Files.delete(storage);
                Files.move(away, storage);
                Native.VelmorNotifySDCardStatus(false);
            } else {
                if (!chance(4)) Native.VelmorNotifySDCardStatus(true);
                Files.move(storage, away);
                Files.createFile(storage);
            }
            isCardAway = !isCardAway;
        } catch (IOException failure) {
            throw new UncheckedIOException(failure);
        }
    }
}
