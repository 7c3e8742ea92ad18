package com.kvo.velmor.host;

/** A GL context with a surface that needs no screen. */
public final class EglSurface implements AutoCloseable {
    static {
        System.loadLibrary("VelmorHost");
    }

    private final long context = createContext();
    private long surface;
    private int width;
    private int height;
    private int refusedCalls;

    public EglSurface(int width, int height) {
        resize(width, height);
    }

    /** The context stays, with its textures. */
    public void resize(int newWidth, int newHeight) {
        destroy(0, surface);
        width = newWidth;
        height = newHeight;
        surface = createSurface(width, height);
        if (context == 0 || surface == 0) throw new IllegalStateException("EGL gives no surface");
    }

    @Override
    public void close() {
        destroy(context, surface);
    }

    public int getWidth() { return width; }
    public int getHeight() { return height; }
    /** After how many of the engine's turns GL told of an error. */
    public int getRefusedCalls() { return refusedCalls; }

    public boolean makeCurrent() {
        return makeCurrent(context, surface);
    }

    public boolean doneCurrent() {
        if (hasError()) ++refusedCalls;
        return makeCurrent(0, 0);
    }

    /** What a screen would show now, as 0xRRGGBB in rows from the top. */
    public int[] read() {
        int[] pixels = new int[width * height];
        boolean wasCurrent = isCurrent(context);
        makeCurrent();
        readPixels(width, height, pixels);
        if (!wasCurrent) doneCurrent();
        return pixels;
    }

    private static native long createContext();
    private static native long createSurface(int width, int height);
    private static native void destroy(long context, long surface);
    private static native boolean makeCurrent(long context, long surface);
    private static native boolean isCurrent(long context);
    private static native boolean hasError();
    private static native void readPixels(int width, int height, int[] pixels);
}
