package com.kvo.velmor.tests;

import java.io.IOException;
import java.nio.file.Files;
import java.nio.file.Path;
import java.util.ArrayList;
import java.util.EnumSet;
import java.util.LinkedHashMap;
import java.util.List;
import java.util.Map;
import java.util.Set;
import java.util.function.Function;
import java.util.regex.Pattern;
import java.util.stream.Collectors;
import java.util.stream.IntStream;
import java.util.stream.Stream;

/** What somebody notices of his guidance, second by second, and how it ends. */
final class Diary {
    /** How he notices it: he hears the voice, reads of the next turn, is warned, and sees his route on the map. */
    enum Sense { HEARS, READS, WARNED, SEES }

    /** What must be so at the end, and what is told where it is not. */
    enum End {
        ARRIVES("does not arrive"),
        CAN_GO_ON("can't begin the next journey"),
        STOPS("the engine crashes or hangs");

        private final String failure;

        End(String failure) {
            this.failure = failure;
        }
    }

    /** One second. Distances are metres. */
    record Moment(Set<Sense> excused, List<String> heard, String turn, int toTurn, int toDestination, int travelled,
            List<String> warnings, int turnsLeft, int routePixels) {
        @Override
        public String toString() {
            return Stream.of(excused.stream().map(Sense::name).collect(Collectors.joining(SEPARATOR)),
                    String.join(SEPARATOR, heard), turn, toTurn, toDestination, travelled,
                    String.join(SEPARATOR, warnings), turnsLeft, routePixels)
                    .map(Object::toString).collect(Collectors.joining("\t"));
        }

        private static Moment read(String line) {
            String[] cells = line.split("\t");
            int[] numbers = Stream.of(3, 4, 5, 7, 8).mapToInt(i -> Integer.parseInt(cells[i])).toArray();
            Set<Sense> excused = EnumSet.noneOf(Sense.class);
            split(cells[0]).forEach(name -> excused.add(Sense.valueOf(name)));
            return new Moment(excused, split(cells[1]), cells[2], numbers[0], numbers[1], numbers[2],
                    split(cells[6]), numbers[3], numbers[4]);
        }

        private static List<String> split(String text) {
            return text.isEmpty() ? List.of() : List.of(text.split(Pattern.quote(SEPARATOR)));
        }

        /** The last words of a message tell what to do; those before hang on the distance. */
        private List<String> getOrders() { return heard.stream().filter(words -> words.endsWith(".")).toList(); }

        /** Without the street that he is on. */
        private String getNextTurn() { return turn.replaceFirst(", on [^,]*$", ""); }

        private boolean reads(Moment other) {
            boolean isSame = turn.equals(other.turn) ? Math.abs(toTurn - other.toTurn) < NEAR
                    : endsAtTurn() && !other.turn.isEmpty() || other.endsAtTurn() && !turn.isEmpty();
            return isSame && Math.abs(toDestination - other.toDestination) < NEAR;
        }

        /** Who stands there may read of this turn or of the destination: few metres decide. */
        private boolean endsAtTurn() { return !turn.isEmpty() && toTurn < AT_TURN && toDestination < NEAR; }
    }

    static final int NOT_SEEN = -1;
    private static final String SEPARATOR = "|";
    /** The same may come so many seconds earlier or later: calls take their time, and a sentence may wait for another. */
    private static final int SOON = 2, EVENTUALLY = 8;
    private static final int AT_TURN = 5, NEAR = 40, FAR = 100;  // metres

    private final List<Moment> moments = new ArrayList<>();
    private final Set<End> ends = EnumSet.noneOf(End.class);

    /** There is none of a journey that did not begin. */
    static Diary read(Path file) throws IOException {
        Diary diary = new Diary();
        for (String line : Files.exists(file) ? Files.readAllLines(file) : List.<String>of()) {
            int start = line.indexOf('\t') + 1;  // behind the second
            if (start > 0) diary.moments.add(Moment.read(line.substring(start))); else diary.ends.add(End.valueOf(line));
        }
        return diary;
    }

    int getLength() { return moments.size(); }

    /** Of what must be so on each journey. */
    List<String> getFailures() {
        return EnumSet.complementOf(EnumSet.copyOf(ends)).stream().map(end -> end.failure).toList();
    }

    private List<Moment> around(int second, int reach) {
        return moments.subList(Math.min(Math.max(second - reach, 0), moments.size()),
                Math.min(second + reach + 1, moments.size()));
    }

    /** What is not as on the undisturbed journey from a second on, and when. */
    List<String> compare(Diary undisturbed, int start) {
        Map<String, List<Integer>> found = new LinkedHashMap<>();
        for (int second = start; second < Math.min(moments.size(), undisturbed.moments.size()); ++second) {
            if (IntStream.rangeClosed(second - EVENTUALLY, second).anyMatch(undisturbed::isAstray)) continue;
            Set<Sense> senses = EnumSet.allOf(Sense.class);
            around(second, SOON).forEach(moment -> senses.removeAll(moment.excused));
            for (Sense sense : senses) {
                for (String what : compare(undisturbed, second, sense)) {
                    found.computeIfAbsent(what, key -> new ArrayList<>()).add(second);
                }
            }
        }
        List<String> differences = new ArrayList<>();
        found.forEach((what, seconds) -> {
            int first = seconds.get(0), last = seconds.get(seconds.size() - 1);
            differences.add(what + " (" + first + (last > first ? " to " + last : "") + " s)");
        });
        getFailures().stream().filter(failure -> !undisturbed.getFailures().contains(failure)).forEach(differences::add);
        return differences;
    }

    /** He goes another way than he is told. What he is told next hangs on the second at which the new route begins. */
    private boolean isAstray(int second) {
        List<Moment> near = around(Math.max(second, 0), SOON);
        Moment first = near.get(0), last = near.get(near.size() - 1);
        return first.toDestination - last.toDestination < (last.travelled - first.travelled) / 2;
    }

    /** What he was told of the next turn while that was excused. It need not be told again. */
    private List<String> getOrdersMeanwhile(int second) {
        List<String> orders = new ArrayList<>();
        String turn = moments.get(second).getNextTurn();
        for (int i = second; i >= 0 && moments.get(i).getNextTurn().equals(turn); --i) {
            if (moments.get(i).excused.contains(Sense.HEARS)) orders.addAll(moments.get(i).getOrders());
        }
        return orders;
    }

    private List<String> compare(Diary undisturbed, int second, Sense sense) {
        Moment now = moments.get(second), then = undisturbed.moments.get(second);
        List<Moment> near = undisturbed.around(second, SOON);
        List<String> found = new ArrayList<>();
        switch (sense) {
            case HEARS -> {
                found.addAll(compare(undisturbed, second, EVENTUALLY, Moment::getOrders, "does not hear ", "hears "));
                getOrdersMeanwhile(second).forEach(order -> found.remove("does not hear \"" + order + '"'));
            }
            case READS -> {
                if (near.stream().noneMatch(now::reads)) found.add("reads something else");
                if (second > 0 && now.travelled - moments.get(second - 1).travelled > FAR) {
                    found.add("has travelled too far");
                }
            }
            case WARNED -> found.addAll(
                    compare(undisturbed, second, SOON, Moment::warnings, "is not warned of ", "is warned of "));
            case SEES -> {
                // A route that is calculated anew has no part behind him.
                if (now.routePixels != NOT_SEEN
                        && near.stream().allMatch(moment -> moment.routePixels > 8 * now.routePixels + 100)) {
                    found.add("does not see his route");
                }
                // How many there are hangs on where the route began.
                if (now.turnsLeft == 0 && near.stream().allMatch(moment -> moment.turnsLeft > 0)) {
                    found.add("has no list of turns");
                }
            }
        }
        return found;
    }

    /** What only one of the two tells at a second and so many around it. */
    private List<String> compare(Diary undisturbed, int second, int reach, Function<Moment, List<String>> what,
            String onlyThen, String onlyNow) {
        return Stream.concat(undisturbed.findMissing(what, this, second, reach).map(onlyThen::concat),
                findMissing(what, undisturbed, second, reach).map(onlyNow::concat)).toList();
    }

    /** What it tells at a second, and the other one does not tell around it. */
    private Stream<String> findMissing(Function<Moment, List<String>> what, Diary other, int second, int reach) {
        return what.apply(moments.get(second)).stream()
                .filter(text -> other.around(second, reach).stream().noneMatch(moment -> what.apply(moment).contains(text)))
                .map(text -> '"' + text + '"');
    }
}
