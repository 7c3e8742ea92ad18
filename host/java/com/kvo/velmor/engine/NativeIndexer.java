package com.kvo.velmor.engine;

/**
 * The natives for places that the user has saved in the application: those that begin with VelmorIndexer let the search
 * find them, and those with VelmorTmpWMDB show them on the map. Neither knows of the other. Each place has an id of its
 * own, also those of different sources. All of it lies on the card, and is there again after a restart; the engine must
 * have started once to know where.
 */
public final class NativeIndexer {
    static {
        System.loadLibrary("VelmorEngine");
    }

    private NativeIndexer() {}

    /**
     * Adds a place for the search, which finds it after {@link NativeSearch#reBuildIndexTable} with 2. Bit n of
     * categories puts it into group n, for "categoryarray". Answers 0, -2 for a known id, whose place stays as it is,
     * or -1 when the store can't be read. The source is not read.
     */
    public static native int VelmorIndexerInsert(int id, int source, String name, double latitude, double longitude,
            int categories);
    /** Replaces all that was said of the place. Answers 0, or -1 for an unknown id. The source is not read. */
    public static native int VelmorIndexerUpdate(int id, int source, String name, double latitude, double longitude,
            int categories);
    /** Deletes the place. Answers 0, also for an unknown id, or -1 when the store can't be read. */
    public static native int VelmorIndexerDelete(int id, int source);
    /** Writes all changes to the card, as the engine's stop does. Answers 0, or -1 when the card refuses them. */
    public static native int VelmorIndexerFlush();
    /** Answers 0 when there are so many places, 1 when not, and -1 when the store can't be read. */
    public static native int VelmorIndexerCheckStatus(int count, int source);
    /** Deletes all places at once, on the card, too. Answers 0 or -1. */
    public static native int VelmorIndexerResetDb();
    /**
     * Notes that the map is to show a place, with a picture by its whole path, or Data/kvo/wendmark.png for null. After
     * {@link #VelmorTmpWMDBFlush}, or with the next surface, each {@link Native#JNIEngineNotifyKVO} carries out one
     * such note. Nothing happens for a known id. Answers 0, or -1 when the card refuses the note. The vehicle and the
     * flags of a route hide a place below them; {@link Native#VelmorClearRoute} removes the flags.
     */
    public static native int VelmorTmpWMDBInsert(int id, int source, String name, double latitude, double longitude,
            String imagePath);
    /** Like {@link #VelmorTmpWMDBInsert}, in place of what the map shows for that id. */
    public static native int VelmorTmpWMDBUpdate(int id, int source, String name, double latitude, double longitude,
            String imagePath);
    /** Notes that the place is to go from the map. Otherwise like {@link #VelmorTmpWMDBInsert}. */
    public static native int VelmorTmpWMDBDelete(int id, int source);
    /** Carries out the first note, if there is a surface, and lets the next ticks carry out the others. Answers 0. */
    public static native int VelmorTmpWMDBFlush();
    /** Does nothing, and answers 0. */
    public static native int VelmorTmpWMDBCheckStatus(int count, int source);
    /** Notes that all places are to go from the map. Otherwise like {@link #VelmorTmpWMDBInsert}. */
    public static native int VelmorTmpWMDBResetDb();
}
