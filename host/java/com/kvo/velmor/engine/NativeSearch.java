package com.kvo.velmor.engine;

import android.os.Bundle;

/**
 * The natives of the search. Its results come through the callbacks of {@link Native}, which may begin before the
 * command returns. Each command is a bundle with its number as "commandtype", and these keys:
 *
 * <ul>
 * <li>"lat" and "lon", for all but 4: where the user is, or the place that is asked about.
 * <li>"maxcount", for all but 4, 5 and 13: how many results are wanted. Without it there are none.
 * <li>"categoryarray", for 0, 1 and 14: what is wanted, each as group * 256 + source. Sources are 1 recent searches, 2
 *     saved places, 3 points of interest and 4 addresses. Group 255 stands for all: 65283 is each point of interest.
 *     The groups of these are those of {@link Native#VelmorSetPOICategoryInfo}; those of saved places come from
 *     {@link NativeIndexer#VelmorIndexerInsert}, and only 1 goes by them: 0 finds saved places of all groups. 14 finds
 *     points of interest of all groups. Where none of the groups that are asked for has a kind, 0 and 1 find places of
 *     all kinds, or with "groupingtype" 1 none.
 * <li>"adminareaid", for 1, 4, 9 and 14: the "id" of the area to look in, or -1. Without the key it is 0, an area.
 * <li>"online": true lets a search ask the map server where no map is installed.
 * </ul>
 *
 * <p>The commands:
 *
 * <ul>
 * <li>0 finds what is near, from the nearest on, by a "keyword" that may be empty. With nothing but 65281 (all recent
 *     searches) in the array it tells these, the latest first.
 * <li>1 finds places by a "keyword" that may be empty, in an area or, with -1, in the user's country. "groupingtype" is
 *     0 for one list, 1 for up to ten places of each category, or 2 for the places of each part of the area; "rettype"
 *     1 tells the areas that have such places instead. Recent searches and saved places have a search of their own,
 *     when the array begins with one of these.
 * <li>4 tells the parts of an area, or with -1 the countries.
 * <li>5 tells the areas at the position, from the country to the city.
 * <li>7 tells the address at the position, or the nearest within 200 metres.
 * <li>9 finds an address step by step. "matchlv" tells what the "keyword" names: 0 a country, 1 a state, 2 a county, 3
 *     a city, 4 a street, 5 a postcode. Only a country is found with -1, all else inside an area. With "returnlv" 1
 *     streets are found, else the parts of the area that have them.
 * <li>9 with "enablehsnosearch" true finds a house: "hsno" is its number, and "streetid" the "id" of a street that the
 *     last search has found. Where there is no such number, the next to it is found.
 * <li>13 has no callbacks. It answers 0 where a map is installed, 1 where the map server has one to look at, 2 where
 *     that has one for all, and 3 where there is none.
 * <li>14 finds what the user types as "keyword", in his country or that of the area. He gets the saved places that fit,
 *     too, and for an unknown house number the street, with an empty "house_number".
 * </ul>
 *
 * <p>A place has "id", "name", "latitude", "longitude", "distance" in metres, "category", "street", "house_number",
 * "zip_code", "city", "county", "state", "country" and "country_code", some also "phone_number" and "url". Its
 * "category" is group * 256 + source, and for a point of interest 65536 times its kind, too. The "name" of a house has
 * its number in angle brackets. The "id" holds until the next search.
 *
 * <p>An area has "id", "name", "latitude", "longitude", "adminarea_level" (0 country, 1 state, 2 county, 3 city and
 * what is smaller), "leaf_node" (true when it has no parts), and from "country" to "city" the names of those that it
 * lies in, and its own. The "name" of a country has its code before it, as in "[CHE]Schweiz". The "id" holds as long as
 * the engine runs.
 *
 * <p>A saved place has "id" and "name" as the application has saved it, "distance" and "root_category" (65282, or 65286
 * for a stop of a trip), but no position: the application keeps that itself, by the id. What is among the recent
 * searches has "recent_id" and "create_time" in milliseconds since 1970, too. Of these, a saved place has
 * "data_source", and any other lacks "id", "zip_code" and "country_code".
 *
 * <p>In all these bundles positions are doubles, "create_time" is a long, and other numbers are ints, but for those of
 * houses and postcodes, which are texts.
 *
 * <p>The kinds of points of interest, from 0 to 87. With ".png" these are the names of their symbols, and spelled so:
 * airport, tourist_information, gas_station, train_station, commuter_train_station, subway_station, restaurat,
 * coffee_shop, bar, hotel, guest_house, motorway_restaurant, restarea, parking_lot, parking_garage, park_and_ride,
 * auto_service, automibile_club, rental_car_agency, public_sport_airport, marina, police_station, hospital,
 * medical_service, county_council, city_hall, civic_centre, convention_centre, court_house, post_office, embassy,
 * bus_station, ferry_terminal, atm, bank, tourist_attraction, historical_monument, performing_arts, museum, library,
 * cinema, casino, amusement_park, bowling_centre, nightlife, karaoke, holiday_place, recreation_area, sport_complex,
 * sport_centre, ski_resort, golf_course, ice_skating, winery, grocery, shopping, hairdresser, bookstore, pharmacy,
 * automobil_dealership, used_cars_dealership, motorcycle_dealship, business_facility, high-rise_buliding, insurance,
 * telecom, media_centre, data_archive, science_and_technology, science_and_research, church, mosque, temple, synagogue,
 * cemetery, high_education, school, name_place, residential_area, border_crossing, toll_station, entrance, semaphore,
 * camping, chalet, pension, hostel, motel.
 */
public final class NativeSearch {
    static {
        System.loadLibrary("VelmorEngine");
    }

    private NativeSearch() {}

    /**
     * Starts a search, or goes on with it after {@link Native#callbackContinue}. Another one that still runs ends at
     * once. Answers 0 or 1 when callbacks come, and -1 for a wrong position, an unknown area or street, or no such
     * command. Where the engine has not started it is the negative of {@link Native#VelmorGetEngineStatus}, such as -9
     * or -36.
     */
    public static native int VelmorSearchCmd(Bundle command);
    /**
     * Ends the search at one of the next ticks, with {@link Native#callbackFinal}. One that waits to go on ends when
     * its command is given again. Answers 0, also when there is none. The number is not read.
     */
    public static native int VelmorCancelSearch(int unused);
    /**
     * Lets the search know the present names of the saved places (2) or of the recent searches (1). Before that, new
     * ones are not found by a keyword. Each start does this, too. Answers 1.
     */
    public static native int reBuildIndexTable(int table);
}
