package com.kvo.velmor.tests;

import android.os.Bundle;
import com.kvo.velmor.engine.Native;
import com.kvo.velmor.engine.NativeIndexer;
import java.io.IOException;
import java.nio.ByteBuffer;
import java.nio.ByteOrder;
import java.nio.charset.StandardCharsets;
import java.nio.file.Files;
import java.nio.file.Path;
import java.nio.file.StandardOpenOption;

/** Saved places and recent searches, as the application keeps them. */
class LocalStoreTest extends Suite {
    private static final int ADD_POI = 101, ADD_ADDRESS = 102, ADD_WENDMARK = 103, ADD_WAYPOINT = 104,
            DELETE_WENDMARK = 105, DELETE_WAYPOINT = 106, DELETE_ALL = 107, DELETE_BY_ID = 108;

    @Test
    void savedPlacesOutliveTheEngine() throws IOException {
        start();
        expect(NativeIndexer.VelmorIndexerInsert(7, 0, "Home", 1, 2, 1), 0, "a new place");
        expect(NativeIndexer.VelmorIndexerInsert(7, 1, "Again", 1, 2, 1), -2, "the same number");
        expect(NativeIndexer.VelmorIndexerInsert(8, 0, null, Double.NaN, 1e300, 1), 0, "a wild place");
        expect(NativeIndexer.VelmorIndexerUpdate(9, 0, "None", 1, 2, 1), -1, "the change of no place");
        expect(NativeIndexer.VelmorIndexerUpdate(7, 0, "Höme", 52.123456789, -0.000019, 6), 0, "a change");
        expect(read("LdbDataWm.ldb").getInt(28), 0, "the count in the file before the flush");
        expect(NativeIndexer.VelmorIndexerFlush(), 0, "the flush");
        ByteBuffer file = read("LdbDataWm.ldb");
        expect(file.getInt(1060) + " " + file.getInt(5060) + " " + file.getInt(5064) + " " + file.getInt(13060) + " "
                + getText(file, 21086, 4), "7 5212345 -1 6 Höme", "the first place");

        expect(NativeIndexer.VelmorIndexerDelete(8, 0) | NativeIndexer.VelmorIndexerDelete(8, 0), 0, "two deletions");
        phone.close();
        expect(read("LdbDataWm.ldb").getInt(28), 1, "the count in the file after the stop");
        expect(NativeIndexer.VelmorIndexerInsert(8, 0, "Work", 1, 2, 1), 0, "a place without an engine");
        start();
        expect(NativeIndexer.VelmorIndexerCheckStatus(2, 0), 0, "the right count");
        expect(NativeIndexer.VelmorIndexerResetDb(), 0, "the reset");
        expect(NativeIndexer.VelmorIndexerCheckStatus(2, 0), 1, "the wrong count");
        expect(read("LdbDataWm.ldb").getInt(28), 0, "the count in the file after the reset");
    }

    @Test
    void changesForTheMapWaitInTheirFile() throws IOException {
        start();
        Path path = phone.getEngineFolder().resolve("Data/kvo/WendmarkTable_add.db");
        expect(NativeIndexer.VelmorTmpWMDBInsert(7, 3, "n".repeat(300), 46.5, 7.25, "/a.png"), 0, "a new place");
        Files.write(path, new byte[100], StandardOpenOption.APPEND);  // what a full card has left
        NativeIndexer.VelmorTmpWMDBUpdate(7, 3, null, 1, 2, null);
        NativeIndexer.VelmorTmpWMDBDelete(7, 3);
        NativeIndexer.VelmorTmpWMDBResetDb();

        ByteBuffer expected = ByteBuffer.allocate(4 * 1064).order(ByteOrder.LITTLE_ENDIAN);
        for (int i = 0; i < 3; ++i) expected.putInt(1064 * i, i).putInt(1064 * i + 4, 7).putInt(1064 * i + 8, 3);
        expected.put(12, "n".repeat(256).getBytes(StandardCharsets.UTF_16LE)).putDouble(528, 46.5).putDouble(536, 7.25);
        expected.put(552, "/a.png".getBytes(StandardCharsets.UTF_16LE));
        expected.putDouble(1064 + 528, 1).putDouble(1064 + 536, 2).putInt(3 * 1064, 3);
        expect(read("Data/kvo/WendmarkTable_add.db").mismatch(expected), -1, "the first wrong byte");

        Files.delete(path);
        Files.createDirectory(path);
        expect(NativeIndexer.VelmorTmpWMDBDelete(7, 3), -1, "a change that can't be written");
    }

    @Test
    void recentSearchesOutliveTheEngine() throws IOException {
        start();
        Bundle place = new Bundle();
        String[] keys = {"country", "state", "county", "city", "street", "house_number", "name", "phone_number", "url",
                "icon_path", "full_address"};
        for (int i = 0; i < keys.length; ++i) place.putString(keys[i], Character.toString('a' + i));
        place.putInt("category", 0x103);
        place.putInt("id", 7);
        place.putInt("data_source", 9);
        place.putDouble("latitude", 46.5);
        place.putDouble("longitude", 7.25);
        command(ADD_POI, place, "0:1");
        ByteBuffer file = read("recentdb.bin");
        expect(file.getInt(20) + " " + file.getInt(24) + " " + file.getDouble(64) + " " + file.getDouble(72) + " "
                + getText(file, 80, 22).replace("\0", ""), "259 0 46.5 7.25 abcdefghijk", "the record");

        command(ADD_WENDMARK, place, "0:1 1:2");
        command(ADD_WAYPOINT, place, "0:1 1:2 2:4");
        phone.close();
        start();
        command(ADD_POI, place, "1:2 2:4 0:1");
        command(ADD_ADDRESS, null, "1:2 2:4 0:1 3:3");
        command(DELETE_WENDMARK, place, "2:4 0:1 3:3");
        command(DELETE_WAYPOINT, place, "0:1 3:3");
        command(DELETE_BY_ID, new Bundle(), "0:1 3:3");
        place.putIntArray("id", new int[] {0, 99});
        command(DELETE_BY_ID, place, "3:3");
        command(DELETE_ALL, null, "");
        expect(Native.VelmorRecentCmd(109, place), -1, "an unknown command");
        expectLog("++AddPOI", "_AddPOI u32UniqID=(0)", "--AddPOI", "Can't find ID 99", "Incorrect cmdId:109");
    }

    /** The entries are the id and the type of each record that the file has afterwards. */
    private void command(int number, Bundle bundle, String entries) throws IOException {
        expect(Native.VelmorRecentCmd(number, bundle), 0, "the answer to " + number);
        ByteBuffer file = read("recentdb.bin");
        StringBuilder found = new StringBuilder();
        for (int at = 16; at < file.limit(); at += file.getShort(at + 20)) {
            found.append(file.getInt(at)).append(':').append(file.getInt(at + 16)).append(' ');
        }
        expect(found.toString().trim(), entries, "the file after " + number);
    }

    private ByteBuffer read(String name) throws IOException {
        byte[] bytes = Files.readAllBytes(phone.getEngineFolder().resolve(name));
        return ByteBuffer.wrap(bytes).order(ByteOrder.LITTLE_ENDIAN);
    }

    private static String getText(ByteBuffer file, int offset, int units) {
        return new String(file.array(), offset, 2 * units, StandardCharsets.UTF_16LE);
    }
}
