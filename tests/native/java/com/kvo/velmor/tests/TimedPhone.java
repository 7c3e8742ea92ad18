package com.kvo.velmor.tests;

import com.kvo.velmor.host.Phone;
import java.nio.file.Path;
import java.util.ArrayList;
import java.util.List;

/**
 * A phone on which time passes from tick to tick only, while nobody is at work: what the engine does hangs neither on the
 * machine nor on the hour. Only the library of JourneyTest has these natives.
 */
final class TimedPhone extends Phone {
    static final int TICK = 200;  // milliseconds

    TimedPhone(Path storage) {
        super(storage);
    }

    @Override public long getTime() { return getClock(); }
    @Override protected void rest() { pass(TICK); }

    void tickFor(int milliseconds) {
        for (int passed = 0; passed < milliseconds; passed += TICK) tick();
    }

    /** The sounds that have been spoken to their ends since this was last asked, as the card's voices name them. */
    List<String> takeSpoken() {
        return takeWords().lines().toList();
    }

    /** The line of the route that was calculated last. */
    List<Position> getRouteLine() {
        double[] numbers = getWay();
        List<Position> line = new ArrayList<>();
        for (int i = 0; i < numbers.length; i += 2) {
            Position next = new Position(numbers[i], numbers[i + 1]);
            if (line.isEmpty() || !next.equals(line.get(line.size() - 1))) line.add(next);
        }
        return line;
    }

    /** As the network or the user does it, in milliseconds since 1970. */
    static native void setClock(long time);
    private static native long getClock();
    /** Returns when all threads have done what there was to do then. */
    static native void pass(long milliseconds);
    /** Latitude, longitude and the heading of who is to be warned. False when the file can't be written. */
    static native boolean writeCameras(String file, double[] cameras);
    private static native String takeWords();
    private static native double[] getWay();
}
