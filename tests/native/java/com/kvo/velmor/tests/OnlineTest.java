package com.kvo.velmor.tests;

import android.os.Bundle;
import com.kvo.velmor.engine.ItineraryData;
import com.kvo.velmor.engine.Native;
import com.kvo.velmor.host.Phone;
import com.kvo.velmor.host.Phone.Position;
import com.kvo.velmor.host.Routes;
import com.kvo.velmor.host.Searches;
import com.kvo.velmor.host.Server;
import java.io.IOException;
import java.nio.file.Files;
import java.nio.file.Path;
import java.util.List;

/** A phone that has no map goes online. */
class OnlineTest extends Suite {
    private static final Path INSTALLED_MAP = Path.of("Data/Maps/Sample.cmap");

    private int[] town;
    private String answers;

    /** With the map as it is installed, for comparison; then the map goes. */
    @Override
    void setUp() {
        super.setUp();
        start();
        town = showTown();
        answers = askTheWayAndPlaces();
        phone.close();
        try {
            Files.delete(phone.getEngineFolder().resolve(INSTALLED_MAP));
            Files.delete(phone.getSettingsFile());
        } catch (IOException failure) {
            throw new IllegalStateException(failure);
        }
        phone = new Phone(storage);
    }

    /** The turns to a street on the slope, and what a text finds. */
    private String askTheWayAndPlaces() {
        Position station = new Position(46.86585, 7.19204), slope = new Position(46.85829, 7.21512);
        StringBuilder told = new StringBuilder("way: " + new Routes(phone).drive(station, slope));
        Native.VelmorStartAnimation(0, Routes.TO_WHOLE_ROUTE);
        Native.VelmorStopAnimation();
        for (ItineraryData turn : Native.VelmorGetRouteItineraries()) {
            told.append("; %s %.0f m".formatted(turn.mFollowRoad, turn.mDistanceToNextTurn));
        }
        Searches searches = new Searches(phone);
        for (String text : List.of("rosenweg", "seewil")) {
            Bundle command = Searches.freeText(MARKET_PLACE, text);
            command.putBoolean("online", true);
            told.append("; ").append(searches.ask(command).names());
        }
        return told.toString();
    }

    private void waitForTown() {
        phone.tickUntil("the town", () -> getDifference(phone.getSurface().read(), town) < 0.02);
        expectSamePicture(phone.settle(), town, "the town from the server");
    }

    @Test
    void theTownComesAndStays() throws IOException {
        try (Server server = Server.ofMaps(programs.resolve("serve_map"))) {
            server.serve(phone);
            start();
            showTown();
            waitForTown();
            expect(phone.takeCalls("NetworkConnectionStatusUpdate").isEmpty(), false, "no news of the download");
        }
        phone.close();
        phone = new Phone(storage);
        start();
        expectSamePicture(showTown(), town, "the town without a network");
    }

    @Test
    void theServerKnowsTheWayAndThePlacesAsTheDeviceDoes() throws IOException {
        try (Server server = Server.ofMaps(programs.resolve("serve_map"))) {
            server.serve(phone);
            start();
            showTown();
            waitForTown();
            expect(askTheWayAndPlaces(), answers, "what the server knows");
        }
    }

    /** Not even the country is known then: that nothing is found would be no answer. */
    @Test
    void aSearchWithoutAConnectionWaitsForOne() {
        start();
        Bundle command = Searches.freeText(MARKET_PLACE, "rosenweg");
        command.putBoolean("online", true);
        String answer;
        try {
            answer = "found " + new Searches(phone).ask(command).names();
        } catch (IllegalStateException failure) {
            answer = failure.getMessage();
        }
        expect(answer, "the search waits for a connection", "the answer");
    }

    /** It has asked for a network in vain, and would only ask again after a pause. */
    @Test
    void usesTheNetworkAsSoonAsItIsBack() throws IOException {
        try (Server server = Server.ofMaps(programs.resolve("serve_map"))) {
            server.serve(phone);
            phone.answer("isConnectionAvailable", arguments -> false);
            start();
            showTown();
            expectLog("connectivity is not available");
            phone.answer("isConnectionAvailable", arguments -> true);
            Native.VelmorNotifyConnectivityChange(true);
            waitForTown();
            check(!takeLog().contains("connectivity available"), "the engine has waited");
        }
    }

    @Test
    void losesTheNetworkInMidTransfer() throws IOException {
        try (Server server = Server.ofMaps(programs.resolve("serve_map"), "piece=3000")) {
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
