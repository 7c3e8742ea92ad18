package com.kvo.velmor.engine;

/** A place that the application pins on the map. */
public final class LandmarkInfo {
    public int mLandmarkID;
    public double mLatitude;
    public double mLongitude;
    public double mAltitude;
    public String mLandmarkName;
    public int mLandmarkCategory;
    public int mLandmarkType;
    public String mLandmarkDescription;
    public String mLandmarkTelephone;
    public String mLandmarkAddress;
    public String mLandmarkURL;
    public int mLandmarkRating;
    public String mLandmarkPromotion;
    public String mLandmarkCoupon;
    public String mLandmarkIconPath;
    public int mNumber;
}
