package com.kvo.velmor.tests;

import android.os.Bundle;
import com.kvo.velmor.engine.Native;
import com.kvo.velmor.host.Phone.Point;
import java.awt.image.BufferedImage;
import java.io.IOException;
import java.nio.file.Files;
import java.nio.file.Path;
import java.util.Arrays;
import java.util.stream.IntStream;
import javax.imageio.ImageIO;

/** What happens to the surface while the map is shown. */
class SurfaceTest extends TownSuite {
    @Test
    void theScreenshotIsWhatTheSurfaceShows() throws IOException {
        check(countColours(town) >= 8, "the town has " + countColours(town) + " colours");
        Path file = storage.resolve("Wallern Sued.jpg");
        Native.VelmorSettingsSetCompass(false);  // a screenshot has none, but keeps the names out of its place
        town = phone.settle();
        check(Native.VelmorSaveScreenshot(file.toString(), 1, 1, 0, 0, 0, 0), "not saved");
        BufferedImage image = ImageIO.read(file.toFile());
        int[] pixels = image.getRGB(0, 0, WIDTH, HEIGHT, null, 0, WIDTH);
        for (int shift : new int[] {0, 8, 16}) {
            double error = IntStream.range(0, pixels.length)
                    .map(i -> Math.abs((pixels[i] >> shift & 0xFF) - (town[i] >> shift & 0xFF)))
                    .average().orElseThrow();
            expectNear(error, 0, 10, "the mean error of a colour");
        }

        check(!Native.VelmorSaveScreenshot(null, 0, 0, 0, 0, 0, 0), "saved without a path");
        check(!Native.VelmorSaveScreenshot("/proc/map.jpg", 0, 0, 0, 0, 0, 0), "saved where nothing can be");
    }

    @Test
    void isResized() {
        phone.showMap(HEIGHT, 2 * WIDTH);
        phone.setNight(false);
        expectAt(MARKET_PLACE, new Point(HEIGHT / 2, WIDTH));
        int[] picture = phone.settle();
        check(countColours(Arrays.copyOf(picture, picture.length / 4)) >= 3, "the new part is empty");
        expectSamePicture(showTown(), town, "the town at its old size");
    }

    @Test
    void allowsTheConnectionUntilAMinuteAfterItHasGone() {
        phone.showMap(WIDTH, 2 * HEIGHT);
        phone.hideMap();
        check(Native.VelmorSettingsGetInternet(), "forbidden too early");
        passMinute();
        check(!Native.VelmorSettingsGetInternet(), "allowed without a surface");
        Native.VelmorDestoryEglSurface();
        phone.showMap(WIDTH, HEIGHT);
        passMinute();
        check(Native.VelmorSettingsGetInternet(), "forbidden with a surface");
    }

    /** What the engine has asked to be called back for after a delay happens now. */
    private void passMinute() {
        for (Object[] call : phone.takeCalls("postDelay")) Native.VelmorRunPostCmd((int) call[0], (Bundle) call[1]);
    }

    @Test
    void isTakenAndGivenAgain() {
        phone.hideMap();
        phone.tick();
        expectSamePicture(showTown(), town, "the town after a pause");

        phone.loseSurface();
        Native.VelmorPanMap(10, 10);
        phone.tick();
        Native.VelmorStopPanning(false);
        check(!Native.VelmorSaveScreenshot(storage + "/lost.jpg", 0, 0, 0, 0, 0, 0), "a picture of a lost surface");
        expectSamePicture(showTown(), town, "the town after the context was lost");
    }

    @Test
    void theBackgroundSurfaceComesAndGoes() {
        phone.hideMap();
        Native.VelmorSetBackgroundSurface(64, 64);
        Native.VelmorSetBackgroundSurface(33, 20);
        phone.tick();
        Native.VelmorDestoryBackgroundSurface();
        expectSamePicture(showTown(), town, "the town");
    }

    @Test
    void onlyASurfaceForStillPicturesTellsOfItsFrames() {
        expect(phone.takeCalls("notifyMapRenderedComplete").size(), 0, "the number of frames told");
        phone.showMap(-WIDTH, -HEIGHT);
        phone.settle();
        check(!phone.takeCalls("notifyMapRenderedComplete").isEmpty(), "no frame was told");
        expectAt(MARKET_PLACE, CENTER);

        phone.answer("notifyMapRenderedComplete", arguments -> {
            Native.VelmorDestoryEglSurface();
            Native.VelmorUninitializeEngine();
            return null;
        });
        Native.VelmorPanMap(5, 5);
        phone.tickUntil("the stop", () -> Native.VelmorGetEngineStatus() == 1);
    }

    @Test
    void eachViewLoadsItsOwnColorsWithTheSurface() throws IOException {
        Path schemes = phone.getEngineFolder().resolve("Data/ColorSchemes");
        Files.copy(schemes.resolve("Default.lgd"), schemes.resolve("kvo_navi.lgd"));
        Files.writeString(schemes.resolve("kvo_mapview.lgd"), "no scheme");
        expectSamePicture(showTown(), town, "the town");
        Native.VelmorCustomizeMap(false);
        phone.showMap(WIDTH, HEIGHT);
        expectLog("load color scheme fail", "kvo_mapview.lgd", "load color scheme success", "kvo_navi.lgd");
    }
}
