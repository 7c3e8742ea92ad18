package com.kvo.velmor.engine;

/** The lanes before a junction, and where each of them leads. */
public final class LaneInfo {
    public static final class Lanes {
        public LaneItem[] mItems;
    }

    public static final class LaneItem {
        public LaneDirection[] mLaneDirections;
    }

    public static final class LaneDirection {
        public int mSuggestion;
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
