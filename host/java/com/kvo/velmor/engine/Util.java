package com.kvo.velmor.engine;

/** What the engine asks of the phone's network. */
public final class Util {
    private Util() {}

    static boolean isConnectionAvailable() {
        return Boolean.TRUE.equals(Native.application.call("isConnectionAvailable"));
    }

    static void lockWifiPower(boolean isLocked) {
        Native.application.call("lockWifiPower", isLocked);
    }
}
