package com.kvo.velmor.host;

import com.kvo.velmor.host.Phone.Position;
import java.io.BufferedReader;
import java.io.IOException;
import java.io.InputStreamReader;
import java.nio.charset.StandardCharsets;
import java.nio.file.Files;
import java.nio.file.Path;
import java.nio.file.StandardOpenOption;
import java.util.ArrayList;
import java.util.List;

/** A server in a process of its own, which knows the sample town. */
public final class Server implements AutoCloseable {
    private final String setting;
    private final Process process;
    private final BufferedReader output;
    private final String address;

    /** Has the map. The options are those of the program, such as "delay=100". */
    public static Server ofMaps(Path program, String... options) throws IOException {
        return new Server("MAPSERVER", program, options);
    }

    /** Sells it, and is trusted when the environment names a file for its certificate. */
    public static Server ofContent(Path program, String... options) throws IOException {
        List<String> arguments = new ArrayList<>(List.of(System.getenv("VELMOR_CERTIFICATES")));
        arguments.addAll(List.of(options));
        return new Server("SERVICESSERVER", program, arguments.toArray(String[]::new));
    }

    private Server(String setting, Path program, String... arguments) throws IOException {
        this.setting = setting;
        List<String> command = new ArrayList<>(List.of(program.toString()));
        command.addAll(List.of(arguments));
        ProcessBuilder builder = new ProcessBuilder(command).redirectError(ProcessBuilder.Redirect.INHERIT);
        builder.environment().remove("LD_PRELOAD");
        process = builder.start();
        output = new BufferedReader(new InputStreamReader(process.getInputStream(), StandardCharsets.UTF_8));
        address = output.readLine();
        if (address == null) throw new IOException("the server does not start: " + program);
    }

    /** Before the engine starts. */
    public void serve(Phone phone) throws IOException {
        Path settings = phone.getSettingsFile();
        String section = Files.exists(settings) ? "" : "[DEFAULT]\n";
        Files.writeString(settings, section + setting + "=" + address + "\n", StandardOpenOption.CREATE,
                StandardOpenOption.APPEND);
        phone.answer("isConnectionAvailable", arguments -> true);
    }

    /**
     * The server of maps reports that a street is slow there, or closed with a speed of 0 percent, on as many metres
     * around the place.
     */
    public void reportTraffic(Position place, int metres, int percent, String text) throws IOException {
        say(place.latitude() + " " + place.longitude() + " " + metres + " " + percent + " " + text);
    }

    public void endTraffic() throws IOException {
        say("free");
    }

    private void say(String line) throws IOException {
        process.getOutputStream().write((line + "\n").getBytes(StandardCharsets.UTF_8));
        process.getOutputStream().flush();
        output.readLine();
    }

    /** Answers what the server has to say at its end. */
    public String stop() throws IOException {
        process.getOutputStream().close();
        return output.readLine();
    }

    @Override
    public void close() {
        process.destroy();
    }
}
