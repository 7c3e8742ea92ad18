package android.os;

import java.util.HashMap;
import java.util.Map;
import java.util.TreeMap;

/** In place of the phone's class of named values. A key that is missing or of another type gives 0, false or null. */
public final class Bundle {
    private final Map<String, Object> values = new HashMap<>();

    public boolean containsKey(String key) { return values.containsKey(key); }

    public void putBoolean(String key, boolean value) { values.put(key, value); }
    public void putInt(String key, int value) { values.put(key, value); }
    public void putLong(String key, long value) { values.put(key, value); }
    public void putDouble(String key, double value) { values.put(key, value); }
    public void putString(String key, String value) { values.put(key, value); }
    public void putBundle(String key, Bundle value) { values.put(key, value); }
    public void putByteArray(String key, byte[] value) { values.put(key, value); }
    public void putIntArray(String key, int[] value) { values.put(key, value); }
    public void putDoubleArray(String key, double[] value) { values.put(key, value); }
    public void putStringArray(String key, String[] value) { values.put(key, value); }

    public boolean getBoolean(String key) { return get(key, Boolean.class, false); }
    public int getInt(String key) { return get(key, Integer.class, 0); }
    public long getLong(String key) { return get(key, Long.class, 0L); }
    public double getDouble(String key) { return get(key, Double.class, 0.0); }
    public String getString(String key) { return get(key, String.class, null); }
    public Bundle getBundle(String key) { return get(key, Bundle.class, null); }
    public byte[] getByteArray(String key) { return get(key, byte[].class, null); }
    public int[] getIntArray(String key) { return get(key, int[].class, null); }
    public double[] getDoubleArray(String key) { return get(key, double[].class, null); }
    public String[] getStringArray(String key) { return get(key, String[].class, null); }

    @Override
    public String toString() {
        return "Bundle[" + new TreeMap<>(values) + "]";
    }

    private <T> T get(String key, Class<T> type, T absent) {
        Object value = values.get(key);
        return type.isInstance(value) ? type.cast(value) : absent;
    }
}
