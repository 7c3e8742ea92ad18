package com.kvo.velmor.tests;

import com.kvo.velmor.engine.Native;
import com.kvo.velmor.engine.NativeIndexer;
import com.kvo.velmor.engine.NativeSearch;
import java.lang.reflect.Array;
import java.lang.reflect.Method;
import java.lang.reflect.Modifier;
import java.util.Comparator;
import java.util.List;
import java.util.Map;
import java.util.function.Function;
import java.util.stream.Stream;

/** All natives but the start and the stop. One that the library did not register throws. */
final class Natives {
    static final List<Method> ALL = Stream.of(Native.class, NativeIndexer.class, NativeSearch.class)
            .flatMap(type -> Stream.of(type.getDeclaredMethods()))
            .filter(method -> Modifier.isNative(method.getModifiers()))
            .filter(method -> !method.getName().matches("Velmor(I|Uni)nitializeEngine"))
            .sorted(Comparator.comparing(Method::getName))
            .toList();

    /** Without an engine all others answer false, -1 or null. */
    private static final Map<String, Object> OTHER_ANSWERS = Map.ofEntries(
            Map.entry("VelmorGetNumZoomLevel", 16),
            Map.entry("VelmorGetZoomLevel", 0),
            Map.entry("VelmorGetLandmark", 0),
            Map.entry("VelmorGetLandmarkDetailByIndex", 0),
            Map.entry("VelmorGetLandmarkCategoryNum", 0),
            Map.entry("VelmorGetTrafficEventByIndex", true),
            Map.entry("VelmorGetAddress", true),
            Map.entry("VelmorRemoveTemporaryLandmark", 0),
            Map.entry("VelmorAddIndicatorLandmarksCoord", 0),
            Map.entry("VelmorSettingsGetEnableVoiceGuidance", 0),
            Map.entry("VelmorSetLanguage", true));

    private Natives() {}

    /** 0, false or null. */
    static Object getZero(Class<?> type) {
        return Array.get(Array.newInstance(type, 1), 0);
    }

    static Object call(Method method, Function<Class<?>, Object> makeArgument) {
        try {
            return method.invoke(null, Stream.of(method.getParameterTypes()).map(makeArgument).toArray());
        } catch (ReflectiveOperationException failure) {
            throw new AssertionError(method.getName(), failure);
        }
    }

    static void callAll() {
        for (Method method : ALL) call(method, Natives::getZero);
    }

    static void expectNeutralAnswers() {
        for (Method method : ALL) {
            if (method.getDeclaringClass() == NativeIndexer.class) continue;  // they work without an engine
            if (method.getName().equals("VelmorGetEngineStatus")) continue;
            Class<?> type = method.getReturnType();
            Object usual = type == int.class ? (Object) (-1) : type == boolean.class ? (Object) false : null;
            Suite.expect(call(method, Natives::getZero), OTHER_ANSWERS.getOrDefault(method.getName(), usual),
                    "the answer of " + method.getName());
        }
    }
}
