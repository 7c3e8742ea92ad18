package com.kvo.velmor.engine;

/**
 * The lanes before a junction from left to right, and where each of them leads. The extended ones begin only before the
 * junction.
 */
public final class LaneInfo {
    /** Lanes that lie side by side. */
    public static final class Lanes {
        /** From left to right; empty without any. */
        public LaneItem[] mItems;
    }

    /** One lane. */
    public static final class LaneItem {
        /** The arrows on it. */
        public LaneDirection[] mLaneDirections;
    }

    /** One arrow on a lane. */
    public static final class LaneDirection {
        /** How its lane suits the route: 0 not, 1 well, 2 best. The same for all arrows of a lane. */
        public int mSuggestion;
        /** 0 straight on, 1 to 5 more and more to the left, 7 to 11 to the right, 6 and 12 turn around on that side. */
        public int mShape;

        /** Is called by the engine. */
        public LaneDirection(int suggestion, int shape) {
            mSuggestion = suggestion;
            mShape = shape;
        }
    }

    /** Those that begin on the left of the others. */
    public Lanes mLeftExtendedLanes = new Lanes();
    /** Those that the road has had before. */
    public Lanes mNormalLanes = new Lanes();
    /** Those that begin on the right of the others. */
    public Lanes mRightExtendedLanes = new Lanes();
}
