package com.kvo.velmor.tests;

import com.kvo.velmor.engine.Native;
import java.io.IOException;
import java.nio.file.Files;
import java.nio.file.Path;
import java.util.ArrayList;
import java.util.Arrays;
import java.util.List;

/** The start and the stop. */
class LifeTest extends Suite {
    @Test
    void startsAndStopsAgainAndAgain() throws IOException {
        Native.StoragePath2nd = "/elsewhere";
        List<Integer> memory = new ArrayList<>();
        for (int round = 0; round < 3; ++round) {
            expect(Native.VelmorGetEngineStatus(), 1, "the status before");
            start();
            String path = "####(" + phone.getEngineFolder() + ")";
            expectLog(path, path, "Z48Log: ", "#####Z48 SDK code base", "VelmorInitializeEngine() called finish");
            expect(phone.takeCalls("SetNumOfZoomLevel").get(0)[0], 16, "the number of zoom levels");
            expect(phone.takeCalls("SetNumOfLandmarkCategory").get(0)[0], 12, "the number of categories");
            memory.add(Native.DebugGetUsedMemory());
            phone.tick();
            Native.VelmorUninitializeEngine();
            expectLog("saveMapSettings", "VelmorUninitializeEngine() called finish");
        }
        expect(memory.get(2), memory.get(1), "the memory after a later start");
    }

    @Test
    void runsUntilEachStartHasItsStop() {
        Native.VelmorUninitializeEngine();
        start();
        start();
        expect(phone.takeCalls("getDeviceId").size(), 1, "the number of real starts");
        Native.VelmorUninitializeEngine();
        expect(Native.VelmorGetEngineStatus(), 0, "the status after one stop");
        Native.VelmorUninitializeEngine();
        expect(Native.VelmorGetEngineStatus(), 1, "the status after both");
    }

    @Test
    void tellsVersionAndMemory() {
        start();
        String version = Native.VelmorSupportGetSummary()[0];
        check(version.matches("\\d+\\.\\d+\\.\\d+\\..+"), version);
        expect(Native.VelmorGetSDKVersion(), "Z48-SDK-KVO-android-" + version, "the version");
        expect(Native.DebugResetMaxUsedMemory(), 1, "the answer");
        int used = Native.DebugGetUsedMemory();
        expect(Native.DebugGetMaxUsedMemory(), used, "the peak");
        int[] usage = Native.VelmorSupportGetMemoryUsage();
        check(used > 0 && usage[0] >= used && usage[1] > 0 && usage[2] == used, Arrays.toString(usage));
    }

    @Test
    void refusesAStorageThatIsNoUse() throws IOException {
        Object[][] cases = {
            {"/proc", "not enough free space in storage path"},
            {"/no/such/folder", "statfs() return < 0"},
            {null, "(jstrStoragePath)"},
        };
        for (Object[] row : cases) {
            Native.StoragePath = (String) row[0];
            expect(phone.start(), 9, "the status for " + row[0]);
            expectLog((String) row[1], "InitEngine() fail, nEngineStatus=(9)");
            expect(Native.VelmorRunPostCmd(1, null), -9, "the answer to a posted call");
        }
        expect(phone.takeCalls("getDeviceId").size(), 0, "the number of questions for the device id");
        Native.StoragePath = storage.toString();
        start();
    }

    @Test
    void needsADeviceId() throws IOException {
        Object[][] cases = {
            {"", 1, "deviceId is empty, can't init engine yet"},
            {null, 1, "ASSERT FAILED at native/JNIEngine:"},
            {"12345678901", 15, "CreateServicesManager() error=(-15)"},
        };
        for (Object[] row : cases) {
            phone.answer("getDeviceId", arguments -> row[0]);
            expect(phone.start(), row[1], "the status for " + row[0]);
            expectLog((String) row[2]);
        }
        check(!Files.exists(phone.getSettingsFile()), "a start that failed wrote settings");
    }

    @Test
    void tellsOfMissingAndDamagedResources() throws IOException {
        for (String name : List.of("Data/Res/WWM.mmd", "Data/Res/Icon.db")) {
            Path file = phone.getEngineFolder().resolve(name);
            byte[] bytes = Files.readAllBytes(file);
            Files.delete(file);
            expect(phone.start(), 36, "the status without " + name);
            expectLog("Z48Log: ", "CreateServicesManager() error=(-36)");

            Files.write(file, Arrays.copyOf(bytes, 40));
            int status = phone.start();
            check(status > 1, "the status with a piece of " + name + " is " + status);
            expectLog("Z48Log: ", "InitEngine() fail, nEngineStatus=(" + status + ")");
            Files.write(file, bytes);
        }
        start();
    }

    @Test
    void outlivesCallbacksThatThrow() throws IOException {
        for (String callback : List.of("SetNumOfZoomLevel", "getSettingFileName")) {
            phone.answer(callback, arguments -> { throw new IllegalStateException("thrown by " + callback); });
        }
        start();
        expectLog("thrown by SetNumOfZoomLevel", "thrown by getSettingFileName", "(objPath)");
    }

    @Test
    void anyNativeMayBeCalledFromTheCallbacksOfTheStart() {
        phone.answer("getDeviceId", arguments -> {
            Natives.expectNeutralAnswers();
            return "123456789012";
        });
        phone.answer("SetNumOfZoomLevel", arguments -> {
            Natives.callAll();
            return null;
        });
        start();
        expect(phone.takeCalls("SetNumOfLandmarkCategory").size(), 1, "the number of starts that went on");
    }

    @Test
    void aStopFromACallbackWaitsForTheNative() {
        int[] statusInside = {-1};
        phone.answer("SetScreenXY", arguments -> {
            Native.VelmorUninitializeEngine();
            statusInside[0] = Native.VelmorGetEngineStatus();
            return null;
        });
        start();
        phone.showMap(WIDTH, HEIGHT);
        phone.toPoint(MARKET_PLACE);
        expect(statusInside[0], 0, "the status in the callback");
        expect(Native.VelmorGetEngineStatus(), 1, "the status afterwards");
    }

    /** A new phone begins with the globe. */
    @Test
    void theFirstDriverSeesWhereHeIsParked() {
        start();
        Native.VelmorCustomizeMap(false);
        phone.showMap(WIDTH, HEIGHT);
        phone.settle();
        phone.drive(MARKET_PLACE, 0, 0);
        int[] picture = phone.settle();
        long bare = Arrays.stream(picture).filter(pixel -> pixel == picture[0]).count();
        check(bare < picture.length / 2, "the ground is bare on " + bare + " of " + picture.length + " pixels");
    }
}
