/*
 * Turns lists of landmarks into exchange documents and back. For export, WriteDocument loads the
 * landmarks one after another into a single CLmxLandmark, has CLmxCategorySource fetch its
 * categories from the store it came from, and writes it as an element. For import, CLmxParser
 * reports tags and texts to CLmxDocumentReader, which keeps the open elements on a stack and puts
 * each finished landmark into a list. When the target is a store, CLmxStoreFiller then adds that
 * list to it. Its Begin has to come before the first Add, because it collects the category ids
 * that Add looks up.
 */
#include "Engine/JSR293/Landmarks/LMX/LmxConverter.h"

#include "Engine/Api/LandmarkStore.h"
#include "Engine/Api/TypeImplementation.h"
#include "Engine/ApiImpl/Values/ApiContext.h"
#include "Engine/ApiImpl/Values/OutOfMemory.h"
#include "Engine/JSR293/Landmarks/LMX/LMXElements.h"
#include "Engine/JSR293/Landmarks/LMX/LmxParser.h"
#include "Platform/IO/FileUtils.h"
#include "Platform/IO/MemStream.h"

using namespace z48Api;
using namespace z48ApiImpl;

namespace {

// Makes landmarks of what the parser reports. An element is applied when it ends, so only the open ones take memory.
class CLmxDocumentReader final : public CLmxParser::IHandler {
public:
    CLmxDocumentReader(CLmxLandmarkList& landmarks, const IString* category)
        : m_landmarks(landmarks), m_category(category) {}

    // False for a document that is cut.
    bool IsComplete() const { return m_hasRootEnded && m_open.size() == 1; }

    bool OnStartElement(const z48PWString& name) override {
        std::optional<CLmxElement> element = CreateLmxElement(name);
        if (!element) return Z48_ASSERT(false);
        const ELmxType type = element->GetType();
        // The two sides of the comparison differ when the first element is not the root, or when a
        // root tag comes inside another element; both end the reading. The size check limits the
        // nesting to 16 open elements, the root included.
        if (m_open.size() == kMaxOpen || m_open.empty() != (type == ELmxType::Lmx)) return false;
        m_open.push_back(std::move(*element));
        if (type != ELmxType::Landmark) return true;
        // One landmark serves for the whole document. Clear leaves its categories alone, so
        // without the reset those of the landmark before would pass to this one.
        m_landmark.Clear();
        m_landmark.ResetCategories(m_category);
        return true;
    }

    // Text belongs to the innermost open element. In front of the root there is none, so text
    // there ends the reading.
    bool OnText(const z48PWString& text) override { return !m_open.empty() && m_open.back().SetText(text); }

    bool OnEndElement(const z48PWString& name) override {
        const std::optional<CLmxElement> named = CreateLmxElement(name);
        // An end tag has to close the innermost element. Types are compared, so the stack needs to
        // keep no names.
        if (!named || m_open.empty() || named->GetType() != m_open.back().GetType()) return false;
        // The root is not popped. IsComplete expects it to be the one element left, and a second
        // root tag is refused because the stack is not empty.
        if (m_open.size() == 1) {
            m_hasRootEnded = true;
            return true;
        }
        // The element leaves the stack before it is applied, so that back() is then its parent,
        // whose type Apply needs. There is one in any case, since the root has been dealt with
        // above.
        const CLmxElement element = std::move(m_open.back());
        m_open.pop_back();
        if (!element.Apply(m_open.back().GetType(), m_landmark)) return false;
        return element.GetType() != ELmxType::Landmark || KeepLandmark();
    }

private:
    static constexpr size_t kMaxOpen = 16;

    bool KeepLandmark() {
        // With 250,000 landmarks in the list the next one is refused, and the false goes back
        // through OnEndElement and ends the parsing.
        if (m_landmarks.GetCount() >= CLmxConverter::kMaxLandmarks || m_landmarks.Add(m_landmark)) return false;
        // Assigning a landmark leaves out its categories, so they are copied in a second step to
        // the landmark that the list now holds. The cast holds because this kind of list makes its
        // items as CLmxLandmark.
        auto& kept = static_cast<CLmxLandmark&>(*m_landmarks.Get(m_landmarks.GetCount() - 1));
        return kept.GetCategories().Assign(m_landmark.GetCategories()) == KNoError;
    }

    CLmxLandmarkList& m_landmarks;
    const IString* const m_category;
    z48std::vector<CLmxElement> m_open;  // the innermost last; the root stays
    bool m_hasRootEnded = false;
    CLmxLandmark m_landmark;
};

// Asks the stores for the categories of their landmarks. They stay open meanwhile: opening one reads its file.
class CLmxCategorySource {
public:
    explicit CLmxCategorySource(ILandmarkStoreManager* manager) : m_manager(manager) {}
    CLmxCategorySource(const CLmxCategorySource&) = delete;
    CLmxCategorySource& operator=(const CLmxCategorySource&) = delete;
    ~CLmxCategorySource() {
        for (const auto& [id, store] : m_stores) {
            // Each store that was obtained is given back once. Null entries stand for ids without
            // a store.
            if (store) m_manager->ReleaseLandmarkStore(store);
        }
    }

    // A landmark of no store, or of one without categories, keeps those that it has.
    bool Fill(CLmxLandmark& landmark) {
        // A null is remembered as well, so an id without a store is asked for once only. For 1000
        // landmarks of the same store the manager is called a single time.
        const auto [entry, isNew] = m_stores.try_emplace(landmark.GetStoreId(), nullptr);
        ILandmarkStore*& store = entry->second;
        if (isNew && m_manager) store = m_manager->GetLandmarkStore(landmark.GetStoreId());
        // A store such as CLandmarkStore clears the list before it fills it. The category name
        // given to an export therefore remains only on landmarks whose store can't be asked or has
        // no categories.
        const EApiResult code = store ? store->GetCategories(landmark.GetCategories(), landmark.GetId()) : KNoError;
        return code == KNoError || code == KNotSupported;
    }

private:
    ILandmarkStoreManager* const m_manager;
    z48std::map<int32_t, ILandmarkStore*> m_stores;
};

// Puts landmarks into a store, in the categories that have the names of theirs.
class CLmxStoreFiller {
public:
    explicit CLmxStoreFiller(ILandmarkStore& store) : m_store(store) {}

    EApiResult Begin() {
        // Nothing is added to a store that can't be read.
        CLandmarkList present;
        // Only the code matters here; the list is dropped. CLandmarkStore passes over single
        // landmarks that it can't read, and fails when it can't list their ids.
        if (const EApiResult code = m_store.FillLandmarks(present, kNone)) return code;
        CLandmarkCategoryList categories;
        const EApiResult code = m_store.EnumerateCategories(categories);
        // The user's own come last, and win over a default category whose translated name is the same.
        for (const ILandmarkCategory& category : categories) m_ids[CStringImpl(category.GetName())] = category.GetId();
        // A store without categories can still take landmarks, so this code does not stop the
        // import.
        return code == KNotSupported ? KNoError : code;
    }

    // The first call of AddLandmark gives it the ids by which the further ones know it.
    EApiResult Add(CLmxLandmark& landmark) {
        bool isAdded = false;
        for (int32_t i = 0; i < landmark.GetCategoryCount(); ++i) {
            int32_t id = kNone;
            if (const EApiResult code = FindOrAddCategory(landmark.GetCategory(i), id)) return code;
            // An empty name yields no id. The landmark is then filed under its other names only.
            if (id == kNone) continue;
            if (const EApiResult code = m_store.AddLandmark(landmark, id)) return code;
            isAdded = true;
        }
        // A landmark for which no name led to a category is still stored, outside the categories.
        // With the names "" and "Home" it is added once, under "Home"; with "" alone it is added
        // here.
        return isAdded ? KNoError : m_store.AddLandmark(landmark, kNone);
    }

private:
    static constexpr int32_t kNone = -1;

    // As a store tells names apart: without regard to case and accents.
    struct TNameOrder {
        bool operator()(const CStringImpl& a, const CStringImpl& b) const { return a.CompareCaseInsensitive(b) < 0; }
    };

    EApiResult FindOrAddCategory(const IString& name, int32_t& id) {
        if (name.GetLength() == 0) return KNoError;
        // Looks the name up and reserves its entry in one step. "Home" and "HOME" are the same
        // key, so the store is asked to create the category for the first of them only.
        const auto [entry, isNew] = m_ids.try_emplace(CStringImpl(name), kNone);
        if (isNew) {
            CLandmarkCategoryImpl category;
            category.SetName(name);
            const EApiResult code = m_store.AddCategory(category);
            if (code && code != KAlreadyExists) return code;
            // AddCategory writes the new id into the category that it was given, which is where
            // the id comes from.
            entry->second = category.GetId();
        }
        id = entry->second;
        return KNoError;
    }

    ILandmarkStore& m_store;
    z48std::map<CStringImpl, int32_t, TNameOrder> m_ids;  // of the categories
};

// The caller gets the list only when it has been filled.
template <class List, class Fill>
EApiResult HandOutList(ILandmarkList*& landmarks, Fill fill) {
    // Set before anything can fail, so the caller has null after an error or when memory runs out.
    // Until the release the unique_ptr owns the list and deletes it on those ways out.
    landmarks = nullptr;
    return CatchOutOfMemory([&] {
        auto list = std::make_unique<List>();
        const EApiResult code = fill(*list);
        if (!code) landmarks = list.release();
        return code;
    });
}

}  // namespace

// ---- Export

EApiResult CLmxConverter::WriteDocument(z48PStream& stream, const ILandmarkList& landmarks, const IString* category) {
    if (landmarks.GetCount() == 0) return KBadArgument;
    const CLmxElement root(ELmxType::Lmx), collection(ELmxType::LandmarkCollection);
    // A single landmark stands directly in the root; from two on they are wrapped in a collection.
    const bool isCollection = landmarks.GetCount() > 1;
    if (!root.WriteOpen(stream) || (isCollection && !collection.WriteOpen(stream))) return KFailed;

    // Lives as long as the loop, so that a store opened for one landmark is still open for the
    // next one from it.
    CLmxCategorySource categories(m_stores);
    CLmxLandmark landmark;
    CLmxElement element(ELmxType::Landmark);
    for (int32_t i = 0; i < landmarks.GetCount(); ++i) {
        // The order counts: the reset removes the categories of the landmark before, Get brings in
        // the ids, and Fill uses those ids to find the store and ask it.
        landmark.ResetCategories(category);
        if (landmarks.Get(landmark, i) || !categories.Fill(landmark) || !element.Build(landmark) ||
            !element.Write(stream)) {
            return KFailed;
        }
    }
    // Closes the inner element first. Without a collection only the root is closed.
    return (!isCollection || collection.WriteClose(stream)) && root.WriteClose(stream) ? KNoError : KFailed;
}

EApiResult CLmxConverter::ExportToString(IString& document, const ILandmarkList& landmarks) {
    return CatchOutOfMemory([&] {
        constexpr uint32_t kRoomForOne = 4096;
        z48PBinMem stream;
        if (!stream.Create(kRoomForOne, true)) return KOutOfMemory;
        if (const EApiResult code = WriteDocument(stream, landmarks, nullptr)) return code;
        // The stream counts bytes and the string UTF-16 units, hence the half: 200 bytes are 100
        // units.
        return document.Assign(reinterpret_cast<const char16_t*>(stream.GetData()),
                               static_cast<int32_t>(stream.GetSize() / 2));
    });
}

EApiResult CLmxConverter::ExportToFile(const IString& path, const ILandmarkList& landmarks, const IString* category) {
    // Tested before the file is opened, so that an empty list does not touch the path.
    if (landmarks.GetCount() == 0) return KBadArgument;
    return CatchOutOfMemory([&] {
        z48PFileReplacement file(TextOf(path));
        if (!file.IsOpen()) return z48GetLastErrorCode();
        // Returning here skips Commit, and a file that was at the path before stays.
        if (const EApiResult code = WriteDocument(file.GetFile(), landmarks, category)) return code;
        return file.Commit() ? KNoError : KFailed;
    });
}

EApiResult CLmxConverter::ExportStoreToFile(const IString& path, ILandmarkStore& store, const IString* category) {
    CApiPtr<ILandmarkList> landmarks;
    if (const EApiResult code = store.GetLandmarks(landmarks.Out(), -1)) return code;
    // The list leaves out what can't be read. That must not pass for the whole store, and replace an older export.
    int32_t count = 0;
    // If the store counts 100 landmarks and the list has 98, the export fails before a file is
    // opened. When the count itself can't be had, the list is taken as it is.
    const bool isShort = store.GetCount(count, -1) == KNoError && landmarks->GetCount() < count;
    return isShort ? KFailed : ExportToFile(path, *landmarks, category);
}

// ---- Import

bool CLmxConverter::Parse(CLmxLandmarkList& landmarks, z48PStream& stream, const IString* category) {
    CLmxDocumentReader reader(landmarks, category);
    // Both tests are needed: the parser is content with a stream that ends while elements are
    // open, and only the reader knows whether the root was closed. After a false, landmarks read
    // up to then are still in the list.
    return CLmxParser(reader).Parse(stream) && reader.IsComplete();
}

EApiResult CLmxConverter::ImportFromString(ILandmarkList*& landmarks, const IString& document) {
    return HandOutList<CLmxLandmarkList>(landmarks, [&](CLmxLandmarkList& list) {
        const z48PWTextRef text = TextOf(document);
        // The parser gets the raw bytes of the UTF-16 text, so the text has to start with a byte
        // order mark. Without one they are read as ASCII, and the zero byte after the first '<'
        // ends the parsing.
        z48PBinMem stream(text.data(), static_cast<uint32_t>(text.size() * sizeof(char16_t)));
        return Parse(list, stream, nullptr) ? KNoError : z48GetLastErrorCode();
    });
}

EApiResult CLmxConverter::ImportFromFile(const IString& path, ILandmarkStore& store, const IString* category) {
    return CatchOutOfMemory([&] {
        z48PBinFile file(TextOf(path), z48PBinFile::ReadOnly);
        if (!file.IsOpen()) return KIoError;
        CLmxLandmarkList landmarks;
        if (!Parse(landmarks, file, category)) return z48GetLastErrorCode();

        CLmxStoreFiller filler(store);
        if (const EApiResult code = filler.Begin()) return code;
        for (ILandmark& landmark : landmarks) {
            // Add writes the ids of the store into this landmark, which is why the list is passed
            // by non-const reference.
            if (const EApiResult code = filler.Add(static_cast<CLmxLandmark&>(landmark))) return code;
        }
        return KNoError;
    });
}

// ---- Lists

EApiResult CLmxConverter::LoadList(ILandmarkList*& landmarks, const IString& path) {
    // ReadListFile may have added some landmarks when it returns an error. HandOutList then drops
    // the list with them, so the caller gets a whole list or null.
    return HandOutList<CLandmarkList>(landmarks, [&](CLandmarkList& list) { return ReadListFile(list, TextOf(path)); });
}

EApiResult CLmxConverter::SaveList(const IString& path, const ILandmarkList& landmarks, bool overwrite) {
    return WriteListFile(TextOf(path), landmarks, overwrite);
}
