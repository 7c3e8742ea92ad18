package com.kvo.velmor.host;

import android.os.Bundle;
import com.kvo.velmor.engine.Native;
import com.kvo.velmor.engine.service.DataTask;
import java.util.ArrayList;
import java.util.List;
import java.util.function.Consumer;

/** What the application does with the content store: each command comes with a task, to which the engine answers. */
public final class Shop {
    /** Catalogues of the store, which are also the types of what is in them. */
    public static final int MAPS = 0, SAFETY_CAMERAS = 1, BUILDINGS = 3, HUMAN_VOICES = 6;
    /** Lists of what is installed. */
    public static final int ALL_INSTALLED = 0, INSTALLED_MAPS = 1, INSTALLED_VOICES = 7;
    /** The same maps and voices in an action on an item that is installed. */
    public static final int MAP_CATALOG = 1, VOICE_CATALOG = 4;
    /** In place of a percentage. */
    public static final int FAILED = -1, STORAGE_FULL = -7;

    private static final int OPEN = 9, CANCEL_OPENING = 10, CANCEL_BROWSING = 11;

    /** One command's answer: items or a result, which have all come once it has ended. */
    public static final class Answer extends DataTask {
        public final List<Bundle> items = new ArrayList<>();
        public final List<Integer> progress = new ArrayList<>();
        public int batches, ends;
        private Consumer<Answer> listener = answer -> {};

        /** Is called from inside each callback. */
        public Answer listen(Consumer<Answer> listener) {
            this.listener = listener;
            return this;
        }

        /** Or 0. */
        public int getError() {
            return items.stream().mapToInt(item -> item.getInt("errorcode")).filter(code -> code != 0).findFirst().orElse(0);
        }

        /** The item of that name, or null. */
        public Bundle find(String name) {
            return items.stream().filter(item -> name.equals(item.getString("name"))).findFirst().orElse(null);
        }

        private void hear(Runnable news) {
            news.run();
            listener.accept(this);
        }
    }

    private final Phone phone;

    public Shop(Phone phone) {
        this.phone = phone;
        hear("callbackStoreOpenCatalogStart", (answer, arguments) -> ++answer.batches);
        hear("callbackAddBundle", (answer, arguments) -> answer.items.add((Bundle) arguments[0]));
        hear("callbackStoreOpenCatalogResult", (answer, arguments) -> {});
        hear("callbackStoreOpenCatalogFinal", (answer, arguments) -> ++answer.ends);
        hear("callbackContentStoreUpdateProgress", (answer, arguments) -> answer.progress.add((int) arguments[1]));
    }

    private interface News {
        void reach(Answer answer, Object[] arguments);
    }

    /** The task is always the last argument. */
    private void hear(String callback, News news) {
        phone.answer(callback, arguments -> {
            phone.takeCalls(callback);
            if (arguments[arguments.length - 1] instanceof Answer answer) answer.hear(() -> news.reach(answer, arguments));
            return null;
        });
    }

    public Answer await(Answer answer) {
        phone.tickUntil("the store", () -> answer.ends > 0);
        return answer;
    }

    // Commands

    public Answer open() { return browse(OPEN, new Answer()); }
    public Answer cancelOpening() { return browse(CANCEL_OPENING, new Answer()); }
    /** All of a catalogue. */
    public Answer browse(int type) { return browse(type, new Answer()); }
    public Answer cancelBrowsing() { return browse(CANCEL_BROWSING, new Answer()); }

    public Answer browse(int type, Answer answer) {
        Native.VelmorStoreOpenCatalog(type, answer);
        return answer;
    }

    public Answer close() { return command(2, new Bundle()); }
    /** By a code of three letters. */
    public Answer findCountry(String code) { return command(3, withCountry(code)); }
    public Answer getItem(long id) {
        Bundle arguments = new Bundle();
        arguments.putLong("ContentStoreItemId", id);
        return command(14, arguments);
    }
    public Answer downloadMapOf(String code) { return command(5, withCountry(code)); }

    private static Bundle withCountry(String code) {
        Bundle arguments = new Bundle();
        arguments.putString("country", code);
        return arguments;
    }

    private static Answer command(int type, Bundle arguments) {
        Answer answer = new Answer();
        arguments.putInt("ContentStoreContentTypeParam", type);
        Native.VelmorStoreCommand(arguments, answer);
        return answer;
    }

    public Answer download(long id) { return act(101, 0, id, new Answer()); }
    public Answer download(long id, Answer answer) { return act(101, 0, id, answer); }
    public Answer pause() { return act(110, 0, 0, new Answer()); }
    public Answer cancelDownload() { return act(102, 0, 0, new Answer()); }
    public Answer findRelated(long id) { return act(108, 0, id, new Answer()); }
    /** 16 bits a pixel. */
    public Answer preview(long id) { return act(109, 0, id, new Answer()); }
    public Answer getAffectedMaps(long id) { return act(121, 0, id, new Answer()); }
    public Answer delete(int catalog, long id) { return act(201, catalog, id, new Answer()); }

    private static Answer act(int type, int catalog, long id, Answer answer) {
        Bundle action = new Bundle();
        action.putInt("ContentStoreCommandType", type);
        action.putInt("catalogid", catalog);
        action.putLong("id", id);
        Native.VelmorStoreItemAction(action, answer);
        return answer;
    }

    public Answer listInstalled(int kind) {
        Answer answer = new Answer();
        Native.VelmorStoreGetItemList(kind, 0, answer);
        return answer;
    }
}
