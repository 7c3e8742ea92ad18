package com.kvo.velmor.tests;

import com.kvo.velmor.host.Phone.Position;
import java.io.IOException;
import java.nio.file.Files;
import java.nio.file.Path;
import java.util.ArrayList;
import java.util.List;
import java.util.stream.Stream;

/** Where somebody is, second by second, who goes along a line at a usual pace. */
record Track(boolean isWalk, Position destination, List<Fix> fixes) {
    record Fix(Position place, double heading, double speed) {}

    private static final double WALK = 1.3, DRIVE = 13, SLOWEST = 1, BEND = 6, BRAKING = 2;  // m/s, m/s²
    private static final double SHARP = 30;  // degrees
    private static final double DEGREE = 111195;  // metres

    static Track along(List<Position> line, boolean isWalk, Position destination) {
        List<Fix> fixes = new ArrayList<>();
        double[] ends = new double[line.size()];  // metres from the start
        for (int i = 1; i < ends.length; ++i) ends[i] = ends[i - 1] + getLength(line.get(i - 1), line.get(i));
        double at = 0;
        for (int leg = 1; leg < ends.length; ) {
            Position from = line.get(leg - 1), to = line.get(leg);
            double share = (at - ends[leg - 1]) / (ends[leg] - ends[leg - 1]);
            double speed = isWalk ? WALK : getSpeed(line, ends, at);
            fixes.add(new Fix(new Position(from.latitude() + share * (to.latitude() - from.latitude()),
                    from.longitude() + share * (to.longitude() - from.longitude())), getHeading(from, to), speed));
            at += speed;
            while (leg < ends.length && ends[leg] <= at) ++leg;
        }
        fixes.add(new Fix(line.get(line.size() - 1), fixes.get(fixes.size() - 1).heading, 0));
        return new Track(isWalk, destination, fixes);
    }

    /** Bends are taken slowly, and he stops at the end. */
    private static double getSpeed(List<Position> line, double[] ends, double at) {
        double speed = Math.min(DRIVE, Math.max(SLOWEST, Math.sqrt(2 * BRAKING * (ends[ends.length - 1] - at))));
        for (int i = 1; i + 1 < ends.length; ++i) {
            double before = getHeading(line.get(i - 1), line.get(i)), after = getHeading(line.get(i), line.get(i + 1));
            if (Math.abs(Math.IEEEremainder(after - before, 360)) < SHARP) continue;
            speed = Math.min(speed, Math.sqrt(BEND * BEND + 2 * BRAKING * Math.abs(at - ends[i])));
        }
        return speed;
    }

    private static double getEast(Position from, Position to) {
        return (to.longitude() - from.longitude()) * Math.cos(Math.toRadians(from.latitude()));
    }

    static double getLength(Position from, Position to) {
        return Math.hypot(getEast(from, to), to.latitude() - from.latitude()) * DEGREE;
    }

    private static double getHeading(Position from, Position to) {
        return (Math.toDegrees(Math.atan2(getEast(from, to), to.latitude() - from.latitude())) + 360) % 360;
    }

    // In a file

    void write(Path file) throws IOException {
        Stream<String> lines = fixes.stream().map(fix ->
                fix.place.latitude() + " " + fix.place.longitude() + " " + fix.heading + " " + fix.speed);
        String first = (isWalk ? "walk " : "drive ") + destination.latitude() + " " + destination.longitude();
        Files.write(file, Stream.concat(Stream.of(first), lines).toList());
    }

    static Track read(Path file) throws IOException {
        List<String> lines = Files.readAllLines(file);
        String[] first = lines.get(0).split(" ");
        Position destination = new Position(Double.parseDouble(first[1]), Double.parseDouble(first[2]));
        return new Track(first[0].equals("walk"), destination, lines.stream().skip(1).map(line -> {
            double[] numbers = Stream.of(line.split(" ")).mapToDouble(Double::parseDouble).toArray();
            return new Fix(new Position(numbers[0], numbers[1]), numbers[2], numbers[3]);
        }).toList());
    }
}
