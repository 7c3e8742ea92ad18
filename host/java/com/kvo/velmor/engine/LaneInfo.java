package com.kvo.velmor.engine;

/**
 * The lanes before a junction from left to right, and where each of them leads. The extended ones begin only before the
 * junction.
 */
public final class LaneInfo {
    public static final class Lanes {
        public LaneItem[] mItems;
    }

    public static final class LaneItem {
        public LaneDirection[] mLaneDirections;
    }

    public static final class LaneDirection {
        /** How its lane suits the route: 0 not, 1 well, 2 best. The same for all arrows of a lane. */
        public int mSuggestion;
        /** 0 straight on, 1 to 5 more and more to the left, 7 to 11 to the right, 6 and 12 turn around on that side. */
        public int mShape;

        public LaneDirection(int suggestion, int shape) {
            mSuggestion = suggestion;
            mShape = shape;
        }
    }

    public Lanes mLeftExtendedLanes = new Lanes();
    public Lanes mNormalLanes = new Lanes();
    public Lanes mRightExtendedLanes = new Lanes();
}
