package com.kvo.velmor.tests;

import com.kvo.velmor.engine.ItineraryData;
import com.kvo.velmor.engine.Native;
import com.kvo.velmor.host.Phone.Position;
import com.kvo.velmor.tests.Diary.End;
import com.kvo.velmor.tests.Diary.Moment;
import com.kvo.velmor.tests.Diary.Sense;
import com.kvo.velmor.tests.Track.Fix;
import java.io.IOException;
import java.io.PrintWriter;
import java.nio.charset.StandardCharsets;
import java.nio.file.Files;
import java.nio.file.Path;
import java.util.ArrayList;
import java.util.EnumMap;
import java.util.EnumSet;
import java.util.List;
import java.util.Locale;
import java.util.Map;
import java.util.Set;
import java.util.TreeMap;

/**
 * Journey STORAGE TRACK DIARY [DISTURBANCE@SECOND ...]: somebody is guided along a track while his phone does other things,
 * and writes down what he notices. Afterwards he must be able to begin the next journey. With PICTURES=1 in the environment,
 * the map of each second is saved in a folder beside the diary.
 */
final class Journey {
    static final int WIDTH = 200, HEIGHT = 300;
    private static final int SECOND = 1000;
    private static final int ZOOM_LEVEL = 2;
    private static final int LONGEST_REST = 30;  // seconds at the destination, until guidance has noticed
    private static final int LAST_WORDS = 6;  // seconds after that
    private static final int FOR_GOOD = 1_000_000;

    final TimedPhone phone;
    boolean hasGps = true;
    boolean looksElsewhere;  // than at his own way, until the map follows him again
    boolean mayFail;  // from now on guidance may end with an error
    private final Track track;
    private int second;
    private boolean hasArrived;
    private String turn = "";
    private int toTurn, toDestination, travelled;
    private List<String> places = List.of();  // of which he is warned
    private int speedAlarm;
    private final Map<Sense, Integer> excusedUntil = new EnumMap<>(Sense.class);
    private final TreeMap<Integer, List<Runnable>> plan = new TreeMap<>();

    private Journey(TimedPhone phone, Track track) {
        this.phone = phone;
        this.track = track;
        phone.answer("updateNavigationLandmark", arguments -> places = List.of((String[]) arguments[2]));
        phone.answer("updateNavigationLandmarkZero", arguments -> places = List.of());
        phone.answer("updateNavigationSpeedAlarm", arguments -> speedAlarm = (int) arguments[0]);
    }

    public static void main(String[] arguments) throws IOException {
        Locale.setDefault(Locale.US);
        Journey journey = new Journey(new TimedPhone(Path.of(arguments[0])), Track.read(Path.of(arguments[1])));
        for (String argument : List.of(arguments).subList(3, arguments.length)) {
            String[] words = argument.split("@");
            Disturbance.valueOf(words[0]).plan(journey, Integer.parseInt(words[1]));
        }
        Path pictures = Path.of(arguments[2] + ".pictures");
        if (System.getenv("PICTURES") != null) Files.createDirectories(pictures);
        try (PrintWriter diary = new PrintWriter(arguments[2], StandardCharsets.UTF_8)) {
            journey.travel(diary, pictures);
        } catch (RuntimeException failure) {
            failure.printStackTrace();
            System.exit(1);
        }
        System.exit(0);
    }

    // For what disturbs it

    void later(int seconds, Runnable action) {
        plan.computeIfAbsent(second + seconds, key -> new ArrayList<>()).add(action);
    }

    /** For so many seconds this may rightly be otherwise than on the undisturbed journey. */
    void excuse(int seconds, Sense... senses) {
        for (Sense sense : senses) excusedUntil.merge(sense, second + seconds, Math::max);
    }

    Position getPlace() { return getFix().place(); }
    /** Where he has been, and could go again. */
    Position getOtherPlace() { return track.fixes().get(0).place(); }

    void startEngine() {
        places = List.of();
        speedAlarm = 0;
        int status = phone.start();
        if (status != 0) throw new IllegalStateException("the engine does not start: status " + status);
        Native.VelmorCustomizeMap(false);  // the driver's view
        show();
        Native.VelmorSet3DMode(true);  // before the flight: a map that was hidden comes back as near as that has ended
        phone.tickFor(2 * SECOND);
        flyHere();
        phone.tickFor(3 * SECOND);
        follow();
    }

    void show() {
        phone.showMap(WIDTH, HEIGHT);
        follow();
    }

    void follow() {
        Native.VelmorSettingsSetFollowGPS(true);
        looksElsewhere = false;
        excuse(3, Sense.SEES);
    }

    void flyHere() {
        tellPlace();
        Native.VelmorZoomToCoordinates(getPlace().latitude(), getPlace().longitude(), 0, ZOOM_LEVEL);
    }

    /** What he has looked at may have been larger than his street. */
    void comeNear() { Native.VelmorSetMeZoomLevel(ZOOM_LEVEL, false); }

    int begin() { return begin(track.destination()); }

    private int begin(Position destination) {
        Native.VelmorSetDestination(destination.latitude(), destination.longitude(), 0);
        return track.isWalk() ? Native.VelmorStartNavigationForWalk() : Native.VelmorStartNavigationForDrive();
    }

    // On the way

    private void travel(PrintWriter diary, Path pictures) throws IOException {
        startEngine();
        phone.tickFor(5 * SECOND);
        begin();
        for (int left = LAST_WORDS; left > 0 && second < track.fixes().size() + LONGEST_REST; ++second) {
            while (!plan.isEmpty() && plan.firstKey() <= second) plan.pollFirstEntry().getValue().forEach(Runnable::run);
            if (hasGps) tellPlace(); else phone.tick();
            phone.tickFor(SECOND - TimedPhone.TICK);
            diary.println(second + "\t" + look());
            diary.flush();
            if (Files.exists(pictures) && phone.getSurface() != null) phone.saveFrame(pictures.resolve(second + ".png"));
            if (hasEnded()) --left;
        }
        if (hasEnded()) diary.println(End.ARRIVES);
        if (mayFail || canBeginNext()) diary.println(End.CAN_GO_ON);
        phone.close();
        diary.println(End.STOPS);
    }

    private Fix getFix() { return track.fixes().get(Math.min(second, track.fixes().size() - 1)); }

    /** Takes a tick. */
    private void tellPlace() {
        phone.drive(getPlace(), getFix().heading(), getFix().speed());
    }

    private boolean hasEnded() {
        if (!phone.takeCalls("NaviDestinationReach").isEmpty()) {
            hasArrived = true;
            turn = "";  // the application takes it away
            toTurn = toDestination = 0;
        }
        if (mayFail && !phone.takeCalls("NaviError").isEmpty()) {
            hasArrived = true;  // as far as he can
            excuse(FOR_GOOD, Sense.values());
        }
        return hasArrived && !Native.VelmorIsNavigationActive();
    }

    private boolean canBeginNext() {
        Native.VelmorCancelNavigation();
        phone.tickFor(3 * SECOND);
        phone.takeCalls("NaviRouteUpdated");
        if (begin(getOtherPlace()) != 0) return false;
        tellPlace();
        phone.tickFor(5 * SECOND);
        return !phone.takeCalls("NaviRouteUpdated").isEmpty();
    }

    // What he notices

    private Moment look() {
        for (Object[] told : phone.takeCalls("updateNavigationInstruction")) {
            turn = told[3] + ", " + told[4] + ", icon " + told[5] + "/" + told[6] + ", on " + told[11];
            toTurn = toMetres(told[7]);
            toDestination = toMetres(told[8]);
            travelled = toMetres(told[10]);
        }
        List<String> warnings = new ArrayList<>(places);
        if (speedAlarm != 0) warnings.add("his speed");
        ItineraryData[] turns = Native.VelmorGetRouteItineraries();
        boolean isShown = phone.getSurface() != null;
        return new Moment(getExcused(), phone.takeSpoken(), turn, toTurn, toDestination, travelled,
                warnings, isShown ? turns.length : Diary.NOT_SEEN,
                isShown && !looksElsewhere ? countRoutePixels() : Diary.NOT_SEEN);
    }

    private static int toMetres(Object distance) { return (int) Math.round((double) distance); }

    private Set<Sense> getExcused() {
        Set<Sense> excused = EnumSet.noneOf(Sense.class);
        excusedUntil.forEach((sense, end) -> { if (second < end) excused.add(sense); });
        return excused;
    }

    private int countRoutePixels() {
        int count = 0;
        for (int pixel : phone.getSurface().read()) {
            int red = pixel >> 16 & 255, green = pixel >> 8 & 255, blue = pixel & 255;
            boolean isLine = red > 70 && red < 115 && green < 70 && blue > 115 && blue < 180;
            boolean isTurn = red < 115 && green > 220 && blue < 20;  // the arrow that lies on it
            if (isLine || isTurn) ++count;
        }
        return count;
    }
}
