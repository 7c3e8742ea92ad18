package com.kvo.velmor.tests;

import com.kvo.velmor.engine.Native;
import com.kvo.velmor.host.BuildingTour;
import java.io.IOException;

/** The setting shows buildings at all; the card says whether there are more than the landmarks. */
class BuildingTest extends Suite {
    private int[] lookAtChurch(boolean showsBuildings) {
        Native.VelmorSettingsSetBoolean("3dbuilding", showsBuildings);
        showTown();
        phone.flyTo(BuildingTour.CHURCH_SQUARE, BuildingTour.CLOSE);
        phone.tilt(true);
        int[] picture = phone.settle();
        phone.tilt(false);
        phone.hideMap();
        return picture;
    }

    @Test
    void housesNeedTheCardAndTheSetting() throws IOException {
        start();
        int[] flat = lookAtChurch(false), landmarks = lookAtChurch(true);
        check(getDifference(landmarks, flat) > 0.01, "there is no church");
        tearDown();

        BuildingTour.allowPlainBuildings(phone);
        start();
        int[] houses = lookAtChurch(true);
        check(getDifference(houses, landmarks) > 0.1, "there are no houses");
        expectSamePicture(lookAtChurch(false), flat, "the town with its buildings switched off");
        expectSamePicture(lookAtChurch(true), houses, "the town with its buildings switched on again");
    }
}
