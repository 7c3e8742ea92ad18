package com.kvo.velmor.host;

import com.kvo.velmor.engine.Native;
import com.kvo.velmor.host.Phone.Position;
import java.util.ArrayList;
import java.util.List;

/** What the application does to know of the traffic. */
public final class Traffic {
    public record Event(int category, String street, String text) {}

    private static final int METRES = 20000, SHORTEST_INTERVAL = 600;

    private final Phone phone;

    public Traffic(Phone phone) {
        this.phone = phone;
    }

    /** Around a place, as soon as the phone is online. */
    public List<Event> ask(Position place) {
        phone.tickUntil("a connection",
                () -> Native.VelmorTrafficQuery(place.latitude(), place.longitude(), METRES) == 0);
        List<Object[]> answers = new ArrayList<>();
        phone.tickUntil("the traffic", () -> answers.addAll(phone.takeCalls("updateTrafficQueryResult")));
        Object[] answer = answers.get(0);
        if ((int) answer[0] != 0) throw new IllegalStateException("the traffic can't be had: " + answer[0]);
        List<Event> events = new ArrayList<>();
        for (int i = 0; i < ((int[]) answer[3]).length; ++i) {
            events.add(new Event(((int[]) answer[3])[i], ((String[]) answer[5])[i], ((String[]) answer[6])[i]));
        }
        return events;
    }

    /** Around the vehicle, with its next position and then every ten minutes. */
    public void follow() {
        Native.VelmorSettingsSetTrafficPreference(SHORTEST_INTERVAL, METRES);
    }
}
