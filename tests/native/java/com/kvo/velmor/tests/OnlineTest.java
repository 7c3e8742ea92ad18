package com.kvo.velmor.tests;

import com.kvo.velmor.engine.Native;
import com.kvo.velmor.host.Phone;
import com.kvo.velmor.host.Server;
import java.io.IOException;
import java.nio.file.Files;
import java.nio.file.Path;

/** A phone that has no map goes online. */
class OnlineTest extends Suite {
    private static final Path INSTALLED_MAP = Path.of("Data/Maps/Sample.cmap");

    private Path program;
    private int[] town;

    @Override
    Path chooseCard(Path sample) {
        program = sample.resolveSibling("serve_map");
        return sample;
    }

    /** With the map as it is installed, for comparison; then the map goes. */
    @Override
    void setUp() {
        super.setUp();
        start();
        town = showTown();
        phone.close();
        try {
            Files.delete(phone.getEngineFolder().resolve(INSTALLED_MAP));
            Files.delete(phone.getSettingsFile());
        } catch (IOException failure) {
            throw new IllegalStateException(failure);
        }
        phone = new Phone(storage);
    }

    private void waitForTown() {
        phone.tickUntil("the town", () -> getDifference(phone.getSurface().read(), town) < 0.02);
        expectSamePicture(phone.settle(), town, "the town from the server");
    }

    @Test
    void theTownComesAndStays() throws IOException {
        try (Server server = Server.ofMaps(program)) {
            server.serve(phone);
            start();
            check(getDifference(showTown(), town) > 0.2, "the map is there without a server");
            waitForTown();
            expect(phone.takeCalls("NetworkConnectionStatusUpdate").isEmpty(), false, "no news of the download");
        }
        phone.close();
        phone = new Phone(storage);
        start();
        expectSamePicture(showTown(), town, "the town without a network");
    }

    @Test
    void losesTheNetworkInMidTransfer() throws IOException {
        try (Server server = Server.ofMaps(program, "piece=3000")) {
            server.serve(phone);
            start();
            showTown();
            for (int i = 0; i < 5; ++i) {
                for (int tick = 0; tick < 10 * i; ++tick) phone.tick();
                phone.answer("isConnectionAvailable", arguments -> false);
                Native.VelmorNotifyConnectivityChange(false);
                for (int tick = 0; tick < 5; ++tick) phone.tick();
                phone.answer("isConnectionAvailable", arguments -> true);
                Native.VelmorNotifyConnectivityChange(true);
            }
            waitForTown();
        }
    }
}
