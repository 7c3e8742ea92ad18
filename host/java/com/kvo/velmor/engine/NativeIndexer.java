package com.kvo.velmor.engine;

/** The natives of the local store of places. Each place has an id of its own, also those of different sources. */
public final class NativeIndexer {
    static {
        System.loadLibrary("VelmorEngine");
    }

    private NativeIndexer() {}

    public static native int VelmorIndexerInsert(int id, int source, String name, double latitude, double longitude,
            int categories);
    public static native int VelmorIndexerUpdate(int id, int source, String name, double latitude, double longitude,
            int categories);
    public static native int VelmorIndexerDelete(int id, int source);
    public static native int VelmorIndexerFlush();
    public static native int VelmorIndexerCheckStatus(int count, int source);
    public static native int VelmorIndexerResetDb();
    public static native int VelmorTmpWMDBInsert(int id, int source, String name, double latitude, double longitude,
            String imagePath);
    public static native int VelmorTmpWMDBUpdate(int id, int source, String name, double latitude, double longitude,
            String imagePath);
    public static native int VelmorTmpWMDBDelete(int id, int source);
    public static native int VelmorTmpWMDBFlush();
    public static native int VelmorTmpWMDBCheckStatus(int count, int source);
    public static native int VelmorTmpWMDBResetDb();
}
