package com.kvo.velmor.host;

import java.io.BufferedReader;
import java.io.IOException;
import java.io.InputStreamReader;
import java.nio.charset.StandardCharsets;
import java.nio.file.Files;
import java.nio.file.Path;
import java.nio.file.StandardOpenOption;
import java.util.ArrayList;
import java.util.List;

/** A map server in a process of its own, which has the sample town. */
public final class MapServer implements AutoCloseable {
    private final Process process;
    private final BufferedReader output;
    private final String address;

    /** The options are those of the program, such as "delay=100". */
    public MapServer(Path program, String... options) throws IOException {
        List<String> command = new ArrayList<>(List.of(program.toString()));
        command.addAll(List.of(options));
        ProcessBuilder builder = new ProcessBuilder(command).redirectError(ProcessBuilder.Redirect.INHERIT);
        builder.environment().remove("LD_PRELOAD");
        process = builder.start();
        output = new BufferedReader(new InputStreamReader(process.getInputStream(), StandardCharsets.UTF_8));
        address = output.readLine();
        if (address == null) throw new IOException("the map server does not start");
    }

    /** Before the engine starts. */
    public void serve(Phone phone) throws IOException {
        Path settings = phone.getSettingsFile();
        String section = Files.exists(settings) ? "" : "[DEFAULT]\n";
        Files.writeString(settings, section + "MAPSERVER=" + address + "\n", StandardOpenOption.CREATE,
                StandardOpenOption.APPEND);
        phone.answer("isConnectionAvailable", arguments -> true);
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
