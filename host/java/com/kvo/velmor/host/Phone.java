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
    public record Position(double latitude, double longitude) {}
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

    public Path getEngineFolder() { return storage.resolve(".data/navigator"); }
    /** Which no other application may read or write. The card is open to all. */
    public static Path getPrivateFolder(Path storage) {
        return storage.resolveSibling(storage.getFileName() + ".private");
    }
    /** It tells the engine whom to ask, so it must not lie on the card. */
    public Path getSettingsFile() { return getPrivateFolder(storage).resolve("Velmor.ini"); }
    /** Or null. */
    public EglSurface getSurface() { return surface; }

    // Callbacks

    /** What is done in a callback from now on. */
    public void answer(String callback, Function<Object[], Object> answer) {
        answers.put(callback, answer);
    }

    public void setInCall(boolean isInCall) {
        answer("GetTelephonyInUse", arguments -> isInCall);
    }

    /** The arguments of each call that has come since this was last asked. */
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

    public void hideMap() {
        Native.VelmorDestoryEglSurface();
        loseSurface();
    }

    /** The surface and its context go without a word to the engine. */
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

    public void tick() {
        rest();
        Native.JNIEngineNotifyObservers();
        Native.JNIEngineNotifyKVO();
    }

    public void tickUntil(String what, BooleanSupplier isThere) {
        long deadline = System.nanoTime() + PATIENCE.toNanos();
        while (!isThere.getAsBoolean()) {
            if (System.nanoTime() - deadline > 0) throw new IllegalStateException("waited in vain for " + what);
            tick();
        }
    }

    /** Ticks until the picture has stopped changing, and answers it. */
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

    /** The surface as the user would see it, once it has come to rest. */
    public void savePicture(Path file) throws IOException {
        settle();
        saveFrame(file);
    }

    /** The surface as it is now. */
    public void saveFrame(Path file) throws IOException {
        int width = surface.getWidth(), height = surface.getHeight();
        BufferedImage image = new BufferedImage(width, height, BufferedImage.TYPE_INT_RGB);
        image.setRGB(0, 0, width, height, surface.read(), 0, width);
        ImageIO.write(image, "png", file.toFile());
        System.out.println(file.getFileName());
    }

    // Where it is

    /** Its receiver has a fix: as exact as 10 m, heading so many degrees from north, at metres a second. */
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

    public void flyTo(Position place, int zoomLevel) {
        animate(FLIGHT, () -> Native.VelmorZoomToCoordinates(place.latitude, place.longitude, 0, zoomLevel));
    }

    /** Holds the button for zooming out until the map gets no wider. No zoom level leads that far. */
    public void zoomOutFully() {
        Native.VelmorStartZoomOutMap();
        settle();
        Native.VelmorStopZoom();
    }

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

    public Position toPosition(Point point) {
        Object[] answer = ask("SetPOIGeoCode", () -> Native.VelmorTransformScreenToWgs(point.x, point.y));
        return new Position((double) answer[0], (double) answer[1]);
    }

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
