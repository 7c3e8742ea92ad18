package com.kvo.velmor.engine;

import android.os.Bundle;

/**
 * The natives of the search. Its results come through the callbacks of {@link Native}.
 *
 * <p>A command has a "commandtype" and what it needs of these: "lat" and "lon" of the user; "keyword"; "adminareaid", the
 * "id" of an area or -1 for none; "maxcount" and "categoryarray", without which nothing is found. "online" lets it ask the
 * map server. For an address, "matchlv" tells what the keyword names (0 country, 1 state, 2 county, 3 city, 4 street,
 * 5 postcode), and with "returnlv" 1 streets are found, not the areas that have them. For a house there are
 * "enablehsnosearch", "hsno" for its number, and "streetid", the "id" of the street.
 *
 * <p>A place has "id", "name", "latitude", "longitude", "distance" in metres, "category", "street", "house_number",
 * "zip_code", "city", "county", "state", "country" and "country_code", some also "phone_number" and "url". An area has
 * "id", "name", "latitude", "longitude", "adminarea_level", "leaf_node" and the names of the areas that it lies in.
 */
public final class NativeSearch {
    static {
        System.loadLibrary("VelmorEngine");
    }

    private NativeSearch() {}

    public static native int VelmorSearchCmd(Bundle command);
    public static native int VelmorCancelSearch(int unused);
    public static native int reBuildIndexTable(int table);
}
