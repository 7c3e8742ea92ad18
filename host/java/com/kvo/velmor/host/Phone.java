package com.kvo.velmor.host;

import com.kvo.velmor.engine.Native;
import java.awt.image.BufferedImage;
import java.io.IOException;
import java.nio.file.Path;
import java.time.Duration;
import java.util.ArrayList;
import java.util.Arrays;
import java.util.HashMap;
import java.util.List;
import java.util.Map;
import java.util.concurrent.locks.LockSupport;
import java.util.function.BooleanSupplier;
import java.util.function.Function;
import javax.imageio.ImageIO;

/**
 * What the application does for the engine: it names the storage, answers the callbacks, makes the drawing surface and
 * keeps the clock ticking. There is one at a time, used by one thread.
 */
public class Phone implements Native.Application, AutoCloseable {
    /** Degrees north and east. */
    public record Position(double latitude, double longitude) {}
    /** A pixel of the surface, from its upper left corner. */
    public record Point(int x, int y) {}

    /** The bits of the animations whose end "sendMapControlNotify" tells. */
    public static final int PERSPECTIVE = 1, FLIGHT = 8, FOLLOWING = 16;

    private static final int ENGINE_LOG_INFO = 3, BRIDGE_LOG_ERRORS = 6;
    private static final Duration TICK = Duration.ofMillis(20);
    private static final int RESTING_TICKS = 12;
    private static final long MILLISECONDS_OF_DAY = 86_400_000;
    /** What a card was slow to refuse is tried again after a minute at the latest. */
    private static final Duration PATIENCE = Duration.ofMinutes(2);

    private final Path storage;
    private final Map<String, Function<Object[], Object>> answers = new HashMap<>();
    private final Map<String, List<Object[]>> calls = new HashMap<>();
    private EglSurface surface;

    /**
     * Gets all callbacks from now on. The engine's files are in .data/navigator below the storage, and its settings
     * beside that, in a folder that this makes.
     */
    public Phone(Path storage) {
        this.storage = storage.toAbsolutePath();
        Native.StoragePath = Native.StoragePath2nd = this.storage.toString();
        Native.application = this;
        getPrivateFolder(this.storage).toFile().mkdirs();
        answer("getDeviceId", arguments -> "004400152020000");
        answer("getSettingFileName", arguments -> getSettingsFile().toString());
        answer("EglInitialize", arguments -> surface != null && surface.makeCurrent());
        answer("EglIsInitialize", arguments -> surface != null);
        answer("EglMakeCurrent", arguments -> surface != null && surface.makeCurrent());
        answer("EglDoneCurrent", arguments -> surface != null && surface.doneCurrent());
    }

    /** Where the engine's files lie. */
    public Path getEngineFolder() { return storage.resolve(".data/navigator"); }
    /** Which no other application may read or write. The card is open to all. */
    public static Path getPrivateFolder(Path storage) {
        return storage.resolveSibling(storage.getFileName() + ".private");
    }
    /** It tells the engine whom to ask, so it must not lie on the card. */
    public Path getSettingsFile() { return getPrivateFolder(storage).resolve("Velmor.ini"); }
    /** Null while no map is shown. */
    public EglSurface getSurface() { return surface; }

    // Callbacks

    /**
     * What is done in a callback of {@link Native} from now on, by its name, and what that answers. {@link Searches}
     * does this for those of the search.
     */
    public void answer(String callback, Function<Object[], Object> answer) {
        answers.put(callback, answer);
    }

    /** Whether the user is on the phone: then no message of guidance begins. */
    public void setInCall(boolean isInCall) {
        answer("GetTelephonyInUse", arguments -> isInCall);
    }

    /** The arguments of each call of that callback since this was last asked, the oldest first. */
    public List<Object[]> takeCalls(String callback) {
        List<Object[]> taken = calls.remove(callback);
        return taken == null ? List.of() : taken;
    }

    @Override
    public Object call(String callback, Object... arguments) {
        if (!callback.startsWith("Egl")) calls.computeIfAbsent(callback, name -> new ArrayList<>()).add(arguments);
        Function<Object[], Object> answer = answers.get(callback);
        return answer == null ? null : answer.apply(arguments);
    }

    // The engine and its surface

    /** Answers the engine's status: 0 when it runs. */
    public int start() {
        Native.VelmorInitializeEngine(false, ENGINE_LOG_INFO, BRIDGE_LOG_ERRORS);
        return Native.VelmorGetEngineStatus();
    }

    /** Stops the engine. {@link #start} begins anew. */
    @Override
    public void close() {
        Native.VelmorUninitializeEngine();
        loseSurface();
    }

    /** Gives the engine a surface, or another size of the one it has. Negative sides ask for still pictures. */
    public void showMap(int width, int height) {
        if (surface == null) {
            surface = new EglSurface(Math.abs(width), Math.abs(height));
        } else {
            surface.resize(Math.abs(width), Math.abs(height));
        }
        Native.VelmorSetEglSurface(width, height);
    }

    /** Guidance and all else go on with the ticks, and {@link #showMap} shows the map again. */
    public void hideMap() {
        Native.VelmorDestoryEglSurface();
        loseSurface();
    }

    /** Closes the surface without a word to the engine, to try what that does. Otherwise {@link #hideMap}. */
    public void loseSurface() {
        if (surface != null) surface.close();
        surface = null;
    }

    // Time

    /** Milliseconds since 1970. */
    public long getTime() {
        return System.currentTimeMillis();
    }

    /** From one tick to the next. */
    protected void rest() {
        LockSupport.parkNanos(TICK.toNanos());
    }

    /** Waits for 20 ms, and lets the engine work. */
    public void tick() {
        rest();
        Native.JNIEngineNotifyObservers();
        Native.JNIEngineNotifyKVO();
    }

    /** Ticks until that is true. After two minutes it throws, and names what was waited for. */
    public void tickUntil(String what, BooleanSupplier isThere) {
        long deadline = System.nanoTime() + PATIENCE.toNanos();
        while (!isThere.getAsBoolean()) {
            if (System.nanoTime() - deadline > 0) throw new IllegalStateException("waited in vain for " + what);
            tick();
        }
    }

    /** Ticks until the picture has stopped changing, and answers it. Needs a map that is shown, as all pictures do. */
    public int[] settle() {
        var watch = new BooleanSupplier() {
            int[] picture;
            long lastLook = System.nanoTime(), restUntil;
            int restingTicks;

            @Override
            public boolean getAsBoolean() {
                int[] before = picture;
                picture = surface.read();
                long now = System.nanoTime();
                if (!Arrays.equals(picture, before)) {
                    restingTicks = 0;
                    restUntil = now + 2 * (now - lastLook);  // after a slow frame the engine leaves some out
                }
                lastLook = now;
                return now - restUntil >= 0 && ++restingTicks > RESTING_TICKS;
            }
        };
        tickUntil("the map to rest", watch);
        return watch.picture;
    }

    /** Writes a PNG file of the map, once that has come to rest. On a drive it doesn't: {@link #saveFrame}. */
    public void savePicture(Path file) throws IOException {
        settle();
        saveFrame(file);
    }

    /** Like {@link #savePicture}, but at once. */
    public void saveFrame(Path file) throws IOException {
        int width = surface.getWidth(), height = surface.getHeight();
        BufferedImage image = new BufferedImage(width, height, BufferedImage.TYPE_INT_RGB);
        image.setRGB(0, 0, width, height, surface.read(), 0, width);
        ImageIO.write(image, "png", file.toFile());
        System.out.println(file.getFileName());
    }

    // Where it is

    /** Its receiver has a fix: as exact as 10 m, heading so many degrees from north, at metres a second. One tick. */
    public void drive(Position place, double heading, double speed) {
        long now = getTime();
        Native.VelmorSetGpsPosition(
                now, now, place.latitude, place.longitude, false, 0, true, 10, true, heading, true, speed, 0);
        tick();
    }

    /** Flies there and stays with it. */
    public void follow() {
        animate(FOLLOWING, () -> Native.VelmorSettingsSetFollowGPS(true));
    }

    // The map

    /** Moves the map that is shown, and waits for the end of the flight. Level 0 is the closest, 15 the world. */
    public void flyTo(Position place, int zoomLevel) {
        animate(FLIGHT, () -> Native.VelmorZoomToCoordinates(place.latitude, place.longitude, 0, zoomLevel));
    }

    /** Holds the button for zooming out until the map gets no wider. No zoom level leads that far. */
    public void zoomOutFully() {
        Native.VelmorStartZoomOutMap();
        settle();
        Native.VelmorStopZoom();
    }

    /** Shows the map in 3-D or flat. */
    public void tilt(boolean is3D) {
        animate(PERSPECTIVE, () -> Native.VelmorSet3DMode(is3D));
    }

    private void animate(int kind, Runnable start) {
        takeCalls("sendMapControlNotify");
        start.run();
        tickUntil("the end of the animation",
                () -> takeCalls("sendMapControlNotify").stream().anyMatch(call -> ((int) call[0] & kind) != 0));
    }

    /** The engine goes by the sun at a place: this names one on the equator where it is midnight or noon now. */
    public void setNight(boolean isNight) {
        double degreesSinceMidnight = getTime() % MILLISECONDS_OF_DAY * 360.0 / MILLISECONDS_OF_DAY;
        Native.VelmorUpdateMapColors(0, Math.IEEEremainder((isNight ? 0 : 180) - degreesSinceMidnight, 360), 0);
    }

    /** Which place the map shows there. */
    public Position toPosition(Point point) {
        Object[] answer = ask("SetPOIGeoCode", () -> Native.VelmorTransformScreenToWgs(point.x, point.y));
        return new Position((double) answer[0], (double) answer[1]);
    }

    /** Where the map shows a place, also if that is out of sight. */
    public Point toPoint(Position place) {
        Object[] answer =
                ask("SetScreenXY", () -> Native.VelmorTransformWgsToScreen(place.latitude, place.longitude, 0));
        return new Point((int) answer[0], (int) answer[1]);
    }

    private Object[] ask(String callback, Runnable question) {
        takeCalls(callback);
        question.run();
        List<Object[]> answer = takeCalls(callback);
        if (answer.size() != 1) throw new IllegalStateException(callback + " came " + answer.size() + " times");
        return answer.get(0);
    }
}
