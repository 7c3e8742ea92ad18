package com.kvo.velmor.engine;

/** What the engine asks of the phone's network. */
public final class Util {
    private Util() {}

    /**
     * Whether the phone has a network now. The engine asks before it connects, and stays offline unless this is true.
     */
    static boolean isConnectionAvailable() {
        return Boolean.TRUE.equals(Native.application.call("isConnectionAvailable"));
    }

    /**
     * True when a download begins, and false when the last one has ended: keep the wireless network awake meanwhile.
     */
    static void lockWifiPower(boolean isLocked) {
        Native.application.call("lockWifiPower", isLocked);
    }
}
