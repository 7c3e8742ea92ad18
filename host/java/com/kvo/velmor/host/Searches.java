package com.kvo.velmor.host;

import android.os.Bundle;
import com.kvo.velmor.engine.NativeSearch;
import com.kvo.velmor.host.Phone.Position;
import java.util.ArrayList;
import java.util.List;
import java.util.function.Consumer;

/** What the application does to find something: it gives a command, and gives it again whenever it is asked to. */
public final class Searches {
    /** Categories: all of a source. */
    public static final int RECENT = 0xFF01, SAVED = 0xFF02, POINTS_OF_INTEREST = 0xFF03, ADDRESSES = 0xFF04;
    /** What the keyword of an address search names. */
    public static final int COUNTRY = 0, STATE = 1, COUNTY = 2, CITY = 3, STREET = 4, POSTCODE = 5;
    /** In place of an area. */
    public static final int NO_AREA = -1;
    /** How {@link #inArea} groups what it finds. */
    public static final int UNGROUPED = 0, BY_CATEGORY = 1, BY_AREA = 2;

    private static final int MAX_COUNT = 20;
    private static final int MAX_PASSES = 250;  // one for each of 200 areas, and some more
    private static final List<String> CALLBACKS = List.of("Start", "Continue", "Final", "Admin", "POIStreet", "Item",
            "CategoryGroupStart", "CategoryGroupFinal", "AdminGroupStart", "AdminGroupFinal");

    /** A callback, without that word in its name. */
    public record Event(String name, List<Object> arguments) {
        /** Or null. */
        public Bundle item() { return !arguments.isEmpty() && arguments.get(0) instanceof Bundle item ? item : null; }
    }

    /** What the command answered in its last pass, and the callbacks of all. */
    public record Answer(int result, List<Event> events) {
        /** What was found. {@link NativeSearch} lists the keys. */
        public List<Bundle> items() { return events.stream().map(Event::item).filter(item -> item != null).toList(); }
        /** The names of that. */
        public List<String> names() { return items().stream().map(item -> item.getString("name")).toList(); }
        /** How often a callback has come. */
        public long count(String callback) { return events.stream().filter(event -> event.name.equals(callback)).count(); }
    }

    private final Phone phone;
    private final List<Event> events = new ArrayList<>();
    private Consumer<Event> listener = event -> {};

    /** Answers the callbacks of the search from now on, in place of any other. */
    public Searches(Phone phone) {
        this.phone = phone;
        for (String name : CALLBACKS) {
            phone.answer("callback" + name, arguments -> {
                phone.takeCalls("callback" + name);
                Event event = new Event(name, List.of(arguments));
                events.add(event);
                listener.accept(event);
                return null;
            });
        }
    }

    /** Is called from inside each callback. */
    public void listen(Consumer<Event> listener) {
        this.listener = listener;
    }

    /** The callbacks that have come since this was last asked. */
    public List<Event> takeEvents() {
        List<Event> taken = List.copyOf(events);
        events.clear();
        return taken;
    }

    /** Gives a command and waits for the end of the search. */
    public Answer ask(Bundle command) {
        return await(command, NativeSearch.VelmorSearchCmd(command));
    }

    /** For a command that has been given, with that result. */
    public Answer await(Bundle command, int result) {
        List<Event> heard = new ArrayList<>();
        for (int pass = 0; pass < MAX_PASSES; ++pass) {
            if (result >= 0) phone.tickUntil("the search", () -> isLast("Final") || isLast("Continue"));
            boolean goesOn = result >= 0 && isLast("Continue");
            heard.addAll(takeEvents());
            if (!goesOn) return new Answer(result, heard);
            result = NativeSearch.VelmorSearchCmd(command);
        }
        throw new IllegalStateException("the search waits for a connection");
    }

    private boolean isLast(String callback) {
        return !events.isEmpty() && events.get(events.size() - 1).name.equals(callback);
    }

    /** Where a place or an area is. It is 0, 0 for a saved place: the search doesn't tell where that is. */
    public static Position getPosition(Bundle item) {
        return new Position(item.getDouble("latitude"), item.getDouble("longitude"));
    }

    // The commands. An area is the "id" of one that a search has reported, a street that of a place of the last search.

    /** What is near, from the nearest on. The keyword may be empty. */
    public static Bundle nearby(Position here, String keyword, int... categories) {
        return command(0, here, keyword, NO_AREA, categories);
    }

    /** Places in an area, or with {@link #NO_AREA} in the user's country. The keyword may be empty. */
    public static Bundle inArea(Position here, String keyword, int area, int grouping, int... categories) {
        Bundle command = command(1, here, keyword, area, categories);
        command.putInt("groupingtype", grouping);
        return command;
    }

    /** The parts of an area, or with {@link #NO_AREA} the countries. */
    public static Bundle subAreas(int area) {
        return command(4, new Position(0, 0), "", area);
    }

    /** From the country to the city. */
    public static Bundle areasAt(Position here) {
        return command(5, here, "", NO_AREA);
    }

    /** Or the nearest one within 200 metres. */
    public static Bundle addressAt(Position here) {
        return command(7, here, "", NO_AREA);
    }

    /** The level tells what the keyword names, from {@link #COUNTRY} to {@link #POSTCODE}. */
    public static Bundle address(Position here, String keyword, int area, int level) {
        Bundle command = command(9, here, keyword, area);
        command.putInt("matchlv", level);
        command.putInt("returnlv", 1);
        return command;
    }

    /** The house with that number, or the next to it, after {@link #address} has found its street. */
    public static Bundle house(Position here, String number, int street) {
        Bundle command = command(9, here, "", NO_AREA);
        command.putBoolean("enablehsnosearch", true);
        command.putString("hsno", number);
        command.putInt("streetid", street);
        return command;
    }

    /** It has no callbacks: the command answers 0 where a map is installed. */
    public static Bundle coverageAt(Position here) {
        return command(13, here, "", NO_AREA);
    }

    /** Addresses and places as the user types them, also those that he has saved. */
    public static Bundle freeText(Position here, String text) {
        return command(14, here, text, NO_AREA, POINTS_OF_INTEREST, ADDRESSES);
    }

    private static Bundle command(int type, Position here, String keyword, int area, int... categories) {
        Bundle command = new Bundle();
        command.putInt("commandtype", type);
        command.putDouble("lat", here.latitude());
        command.putDouble("lon", here.longitude());
        command.putString("keyword", keyword);
        command.putInt("adminareaid", area);
        command.putIntArray("categoryarray", categories);
        command.putInt("maxcount", MAX_COUNT);
        return command;
    }
}
