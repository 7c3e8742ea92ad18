package com.kvo.velmor.tests;

import android.os.Bundle;
import com.kvo.velmor.engine.Native;
import java.io.IOException;
import java.lang.reflect.Array;
import java.lang.reflect.Method;
import java.nio.file.Files;
import java.util.Random;
import java.util.Set;

/** Natives at the wrong time and with wrong values. */
class MisuseTest extends Suite {
    private static final Set<String> NEED_A_SURFACE = Set.of("VelmorSet3DMode", "VelmorGetZoomLevel",
            "VelmorSetZoomLevelXY", "VelmorStartPanning", "VelmorPanMap", "VelmorStopPanning", "VelmorRotateMap",
            "VelmorRotateMapCoord", "VelmorRotateMapToNorth", "VelmorTransformScreenToWgs",
            "VelmorTransformWgsToScreen", "VelmorZoomToCoordinates", "VelmorZoomToRouteListByIndex",
            "VelmorStartAnimation", "VelmorStopAnimation", "VelmorGetLandmarkDone");
    private static final Set<String> TAKE_THE_SURFACE =
            Set.of("VelmorSetEglSurface", "VelmorDestoryEglSurface", "VelmorDestoryBackgroundSurface");

    private final Random random = new Random(Long.getLong("seed", 1));

    @Test
    void withoutAnEngineAllAnswerNeutrally() {
        expect(Natives.ALL.size() + 2, 208, "the number of natives");
        Natives.expectNeutralAnswers();
        start();
        showTown();
        Native.VelmorUninitializeEngine();
        Natives.expectNeutralAnswers();
    }

    @Test
    void withoutASurfaceTheMapAnswersNeutrally() throws IOException {
        start();
        expectNoSurface();
        phone.showMap(WIDTH, HEIGHT);
        phone.hideMap();
        expectNoSurface();
        Native.VelmorSetEglSurface(0, HEIGHT);
        expectLog("IsAttachedSurface is false");
    }

    private void expectNoSurface() throws IOException {
        for (Method method : Natives.ALL) {
            if (!NEED_A_SURFACE.contains(method.getName())) continue;
            Class<?> type = method.getReturnType();
            expect(Natives.call(method, Natives::getZero), type == void.class ? null : Natives.getZero(type),
                    "the answer of " + method.getName());
            expectLog(method.getName() + "() no rendering surface");
        }
        expect(phone.takeCalls("SetPOIGeoCode").size() + phone.takeCalls("SetScreenXY").size(), 0, "the answers");
        check(!Native.VelmorSaveScreenshot(storage + "/none.png", 0, 0, 0, 0, 0, 0), "a picture without a surface");
    }

    @Test
    void wildValuesDoNoLastingHarm() throws IOException {
        start();
        int[] town = showTown();
        for (int i = 0; i < 3000; ++i) {
            Method method = Natives.ALL.get(random.nextInt(Natives.ALL.size()));
            Natives.call(method, this::makeWild);
            if (i % 10 == 0) Native.JNIEngineNotifyObservers();
            if (TAKE_THE_SURFACE.contains(method.getName()) && random.nextBoolean()) phone.showMap(WIDTH, HEIGHT);
        }
        Native.VelmorUninitializeEngine();
        start();  // with whatever was saved
        phone.showMap(WIDTH, HEIGHT);
        Native.VelmorUninitializeEngine();

        Files.delete(phone.getSettingsFile());
        start();
        expectSamePicture(showTown(), town, "the town");
    }

    private Object makeWild(Class<?> type) {
        if (type == boolean.class) return random.nextBoolean();
        if (type == long.class) return random.nextLong();
        if (type == int.class) {
            return pick(0, 1, -1, 5, 15, 16, 200, -200, 40000, 1 << 30, Integer.MAX_VALUE, Integer.MIN_VALUE);
        }
        if (type == double.class) {
            return pick(0.0, 7.2, 46.86, 90.0, -90.0, 180.0, -180.0, 1e9, -1e300, Double.NaN, Double.POSITIVE_INFINITY);
        }
        if (random.nextBoolean()) return null;
        if (type == String.class) return pick("", "\0", "/no/%s%n\ud800.png", "/no/" + "long".repeat(2000));
        if (type.isArray()) return makeWildArray(type.getComponentType());
        return type == Bundle.class ? new Bundle() : null;
    }

    private Object makeWildArray(Class<?> element) {
        Object array = Array.newInstance(element, pick(0, 1, 13, 14, 88, 1000));
        for (int i = 0; i < Array.getLength(array); ++i) Array.set(array, i, makeWild(element));
        return array;
    }

    @SafeVarargs
    private <T> T pick(T... values) {
        return values[random.nextInt(values.length)];
    }
}
