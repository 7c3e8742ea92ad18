package com.kvo.velmor.engine;

/**
 * A pin that {@link Native#VelmorAddIndicatorLandmarksCoord} puts on the map. Texts may be null; of longer ones the
 * first 256 characters count. When the pin is picked, {@link Native#LandmarkPack} tells what is said of it here.
 */
public final class LandmarkInfo {
    /** The application's own number, 0 or more, by which the pin can be removed. */
    public int mLandmarkID;
    /** Where the pin stands, in degrees. */
    public double mLatitude;
    /** Where the pin stands, in degrees. */
    public double mLongitude;
    /** Is not used. */
    public double mAltitude;
    /** What the pick tells as "LandmarkName". */
    public String mLandmarkName;
    /** Is not used. */
    public int mLandmarkCategory;
    /** Is not used. */
    public int mLandmarkType;
    /** Is kept, but no pick tells it. */
    public String mLandmarkDescription;
    /** What the pick tells as "LandmarkTelephone". */
    public String mLandmarkTelephone;
    /** What the pick tells as "LandmarkAddressCountry", whatever it is. */
    public String mLandmarkAddress;
    /** What the pick tells as "LandmarkURL". */
    public String mLandmarkURL;
    /** Is not used. */
    public int mLandmarkRating;
    /** Is not used. */
    public String mLandmarkPromotion;
    /** Is not used. */
    public String mLandmarkCoupon;
    /** The picture, by its whole path. Where it can't be had, it is Data/kvo/indicator.png. */
    public String mLandmarkIconPath;
    /** Stands at the corner of the pin. */
    public int mNumber;
}
