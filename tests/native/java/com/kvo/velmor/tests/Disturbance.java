package com.kvo.velmor.tests;

import android.os.Bundle;
import com.kvo.velmor.engine.Native;
import com.kvo.velmor.engine.NativeIndexer;
import com.kvo.velmor.engine.NativeSearch;
import com.kvo.velmor.host.Phone.Position;
import com.kvo.velmor.host.Routes;
import com.kvo.velmor.host.Searches;
import com.kvo.velmor.host.Shop;
import com.kvo.velmor.tests.Diary.Sense;
import java.io.IOException;
import java.io.UncheckedIOException;
import java.nio.file.Files;
import java.nio.file.Path;
import java.util.Locale;
import java.util.function.Consumer;

/** What may happen to a phone that guides somebody. Each one tells what it may rightly change, and for how long. */
enum Disturbance {
    // The map is hidden, or has another size
    HIDE(journey -> hide(journey, 5)),
    HIDE_LONG(journey -> hide(journey, 60)),
    HIDE_INSIDE(journey -> {
        boolean[] isHidden = {false};
        journey.phone.answer("updateNavigationInstruction", arguments -> {
            if (!isHidden[0]) hide(journey, 3);
            isHidden[0] = true;
            return null;
        });
    }),
    LOSE_SURFACE(journey -> {
        journey.phone.loseSurface();
        journey.later(1, journey::show);
    }),
    TURN_PHONE(journey -> {
        journey.phone.showMap(Journey.HEIGHT, Journey.WIDTH);
        journey.follow();
        journey.later(20, journey::show);
    }),
    BACKGROUND(journey -> {
        journey.phone.hideMap();
        Native.VelmorSetBackgroundSurface(Journey.WIDTH, Journey.HEIGHT);
        journey.later(10, () -> {
            Native.VelmorDestoryBackgroundSurface();
            journey.show();
        });
    }),
    /** There his route looks otherwise. */
    MAP_VIEW(journey -> {
        changeView(journey, true);
        journey.excuse(13, Sense.SEES);
        journey.later(10, () -> changeView(journey, false));
    }),

    // Sounds and language
    CALL(journey -> call(journey)),
    CALL_AND_HIDE(journey -> {
        call(journey);
        hide(journey, 20);
    }),
    MUTE(journey -> {
        Native.VelmorSetMuteInNavigation(true);
        journey.excuse(15, Sense.HEARS);
        journey.later(10, () -> Native.VelmorSetMuteInNavigation(false));
    }),
    OTHER_VOICE(journey -> {
        String voice = Native.VelmorSettingsGetString("voiceguidance");
        Native.VelmorSettingsSetString("voiceguidance", "German");
        journey.excuse(15, Sense.HEARS);
        journey.later(10, () -> Native.VelmorSettingsSetString("voiceguidance", voice));
    }),
    /** Until then it is German. */
    TO_ENGLISH(journey -> {
        Locale.setDefault(Locale.US);
        Native.VelmorUpdateCommonSettings();
        journey.excuse(5, Sense.HEARS, Sense.READS);
    }),

    // He touches the map
    TO_NORTH(journey -> turn(journey, Native::VelmorRotateMapToNorth)),
    COMPASS(journey -> turn(journey, () -> Native.VelmorRotateMap(90))),
    TWO_FINGERS(journey -> turn(journey,
            () -> Native.VelmorRotateMapCoord(1, 90, Journey.WIDTH / 2, Journey.HEIGHT / 2))),
    PAN_AWAY(journey -> pan(journey)),
    PAN_AND_BACK(journey -> {
        pan(journey);
        journey.later(8, journey::follow);
    }),
    STAY(journey -> {
        Native.VelmorSettingsSetFollowGPS(false);
        journey.looksElsewhere = true;
    }),
    FLAT(journey -> {
        Native.VelmorSet3DMode(false);
        journey.excuse(13, Sense.SEES);
        journey.later(10, () -> Native.VelmorSet3DMode(true));
    }),
    GLOBE(journey -> {
        Native.VelmorStartZoomOutMap();
        journey.looksElsewhere = true;
        journey.later(15, () -> {
            Native.VelmorStopZoom();
            journey.flyHere();
        });
        journey.later(18, journey::follow);
    }),
    TAP(journey -> {
        for (int y = 40; y < Journey.HEIGHT; y += 60) {
            Native.VelmorGetLandmarks(Journey.WIDTH / 2, y);
            if (Native.VelmorGetLandmark(Journey.WIDTH / 2, y) == 0) continue;
            Native.VelmorGetLandmarkDetailByIndex(Journey.WIDTH / 2, y, 0);
        }
        journey.looksElsewhere = true;
        journey.later(5, () -> {
            Native.VelmorGetLandmarkDone();
            journey.follow();
        });
    }),
    PICTURE(journey -> {
        Position place = journey.getOtherPlace();
        Native.VelmorSaveScreenshot(journey.phone.getEngineFolder() + "/picture.jpg", 100, 100, place.latitude(),
                place.longitude(), 0, 5);
    }),

    // He looks at other places and ways, or begins anew
    SEARCH(journey -> NativeSearch.VelmorSearchCmd(Searches.freeText(journey.getPlace(), "st"))),
    SAVE_PLACE(journey -> {
        Position place = journey.getPlace();
        NativeIndexer.VelmorIndexerInsert(1, 0, "Here", place.latitude(), place.longitude(), 1);
        NativeIndexer.VelmorIndexerFlush();
        Native.VelmorAddTemporaryLandmarkCoord(place.latitude(), place.longitude(), 0);
    }),
    OTHER_WAY(journey -> {
        calculate(journey);
        journey.excuse(3, Sense.SEES);
        journey.later(1, Native::VelmorClearRoute);
    }),
    PREVIEW(journey -> preview(journey, 8)),
    LONG_PREVIEW(journey -> preview(journey, 20)),
    BROKEN_PREVIEW(journey -> {
        calculate(journey);
        Native.VelmorCancelRouting();
        journey.excuse(3, Sense.SEES);
    }),
    CLEAR_ROUTE(journey -> Native.VelmorClearRoute()),
    OTHER_PLACE(journey -> {
        Position place = journey.getOtherPlace();
        Native.VelmorSetDestination(place.latitude(), place.longitude(), 0);
    }),
    AGAIN(journey -> {
        Native.VelmorCancelNavigation();
        beginAgain(journey);
    }),

    // The phone
    CARD(journey -> takeCard(journey)),
    CARD_AND_HIDE(journey -> {
        journey.phone.hideMap();
        takeCard(journey);
        journey.later(15, journey::show);
    }),
    /** He stands meanwhile. Afterwards he may be told once more what comes next. */
    SLEEP(journey -> {
        TimedPhone.pass(600_000);
        journey.excuse(15, Sense.HEARS);
    }),
    CLOCK_ON(journey -> TimedPhone.setClock(journey.phone.getTime() + 3_600_000)),
    CLOCK_BACK(journey -> TimedPhone.setClock(journey.phone.getTime() - 3_600_000)),
    TUNNEL(journey -> {
        journey.hasGps = false;
        journey.excuse(30, Sense.values());
        journey.later(25, () -> journey.hasGps = true);
    }),
    NETWORK(journey -> {
        connect(journey, true);
        journey.later(10, () -> connect(journey, false));
    }),
    RESTART(journey -> onceCardIsThere(journey, () -> {
        journey.phone.close();
        journey.startEngine();
        beginAgain(journey);
    })),
    DELETE_MAP(journey -> onceCardIsThere(journey, () -> {
        journey.mayFail = true;
        Shop shop = new Shop(journey.phone);
        for (Bundle map : shop.await(shop.listInstalled(Shop.INSTALLED_MAPS)).items) {
            if (!map.getBoolean("iscatalog")) shop.await(shop.delete(Shop.MAP_CATALOG, map.getLong("id")));
        }
    }));

    private final Consumer<Journey> act;

    Disturbance(Consumer<Journey> act) {
        this.act = act;
    }

    /** Before the journey begins. */
    void plan(Journey journey, int second) {
        journey.later(second, () -> act.accept(journey));
        if (this != TO_ENGLISH) return;
        Locale.setDefault(Locale.GERMANY);
        journey.excuse(second, Sense.HEARS, Sense.READS, Sense.WARNED);
    }

    private static void hide(Journey journey, int seconds) {
        journey.phone.hideMap();
        journey.later(seconds, journey::show);
    }

    private static void changeView(Journey journey, boolean isMapView) {
        journey.phone.hideMap();
        Native.VelmorCustomizeMap(isMapView);
        journey.show();
    }

    private static void call(Journey journey) {
        journey.phone.setInCall(true);
        journey.excuse(25, Sense.HEARS);
        journey.later(20, () -> journey.phone.setInCall(false));
    }

    /** What lies ahead may be behind the edge then. */
    private static void turn(Journey journey, Runnable action) {
        action.run();
        journey.looksElsewhere = true;
    }

    private static void pan(Journey journey) {
        Native.VelmorStartPanning();
        for (int i = 0; i < 10; ++i) Native.VelmorPanMap(60, 80);
        Native.VelmorStopPanning(true);
        journey.looksElsewhere = true;
    }

    private static void calculate(Journey journey) {
        Routes.setWay(journey.getPlace(), journey.getOtherPlace());
        Native.VelmorStartRoutingForDrive();
    }

    private static void preview(Journey journey, int seconds) {
        calculate(journey);
        journey.looksElsewhere = true;
        journey.later(1, () -> Native.VelmorStartAnimation(0, Routes.TO_WHOLE_ROUTE));
        journey.later(4, () -> Native.VelmorStartAnimation(0, Routes.ALONG_ROUTE));
        journey.later(seconds, () -> {
            Native.VelmorClearRoute();
            journey.comeNear();
            journey.follow();
        });
        journey.excuse(seconds, Sense.SEES);
    }

    private static void beginAgain(Journey journey) {
        journey.begin();
        journey.excuse(15, Sense.READS);
        journey.excuse(20, Sense.HEARS);  // what he is told at the start is not repeated soon
        journey.excuse(8, Sense.WARNED, Sense.SEES);  // the new route may begin with a turn that he has just missed
    }

    private static void connect(Journey journey, boolean isConnected) {
        journey.phone.answer("isConnectionAvailable", arguments -> isConnected);
        Native.VelmorNotifyConnectivityChange(isConnected);
    }

    private static void takeCard(Journey journey) {
        Path card = journey.phone.getEngineFolder(), away = card.resolveSibling("away");
        if (Files.exists(away)) return;  // another disturbance has it
        Native.VelmorNotifySDCardStatus(true);
        move(card, away);
        journey.excuse(20, Sense.values());
        journey.later(15, () -> {
            move(away, card);
            Native.VelmorNotifySDCardStatus(false);
        });
    }

    private static void onceCardIsThere(Journey journey, Runnable action) {
        if (Files.exists(journey.phone.getEngineFolder())) {
            action.run();
        } else {
            journey.later(1, () -> onceCardIsThere(journey, action));
        }
    }

    private static void move(Path from, Path to) {
        try {
            Files.move(from, to);
        } catch (IOException failure) {
            throw new UncheckedIOException(failure);
        }
    }
}
