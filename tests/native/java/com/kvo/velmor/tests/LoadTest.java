package com.kvo.velmor.tests;

import com.kvo.velmor.host.Phone;
import java.net.URL;
import java.net.URLClassLoader;
import java.nio.file.Path;

/** An application that lacks some classes. A process loads the library once, so this needs one of its own. */
class LoadTest extends Suite {
    @Override
    void setUp() {}

    @Override
    void tearDown() {}

    @Test
    void theOtherTablesWorkAndTheProcessMayEndWhileTheEngineRuns() throws Exception {
        URL[] jar = {Phone.class.getProtectionDomain().getCodeSource().getLocation()};
        ClassLoader loader = new URLClassLoader(jar, null) {
            @Override
            protected Class<?> findClass(String name) throws ClassNotFoundException {
                if (name.matches(".*\\.(NativeIndexer|Util)")) throw new ClassNotFoundException(name);
                return super.findClass(name);
            }
        };
        Class<?> type = loader.loadClass(Phone.class.getName());
        Object incomplete = type.getConstructor(Path.class).newInstance(storage);
        expectLog("z48-start-load", "registration unable to find class 'com/kvo/velmor/engine/NativeIndexer'",
                "Failed to register native methods, table 1 of 12.", "RegisterNatives_NativeMapRender()");
        expect(type.getMethod("start").invoke(incomplete), 0, "the engine's status");
        expectLog("(s_UtilClazz)");
        type.getMethod("showMap", int.class, int.class).invoke(incomplete, WIDTH, HEIGHT);
    }
}
