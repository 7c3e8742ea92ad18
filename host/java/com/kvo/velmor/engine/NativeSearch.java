package com.kvo.velmor.engine;

import android.os.Bundle;

/** The natives of the search. Its results come through the callbacks of {@link Native}. */
public final class NativeSearch {
    static {
        System.loadLibrary("VelmorEngine");
    }

    private NativeSearch() {}

    public static native int VelmorSearchCmd(Bundle command);
    public static native int VelmorCancelSearch(int unused);
    public static native int reBuildIndexTable(int table);
}
