/*
 * Opens the input as a landmark store and, if that works, lists its landmarks and categories,
 * searches it by area and by name, and then changes it. The ids to change come partly from those
 * lists, so that the changes also meet entries the damaged file really has.
 */
#include "Engine/ApiImpl/Values/LandmarkCategoryImpl.h"
#include "Engine/JSR293/Landmarks/LandmarkStore.h"
#include "Engine/JSR293/Landmarks/LandmarkStoreMgr.h"
#include "Platform/Core/Platform.h"
#include "tests/fuzz/MemoryFile.h"

using namespace z48Api;
using namespace z48ApiImpl;

// The file of a landmark store with damaged insides: reading, searching and changing it must end and stay inside it.
extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    static const bool started = z48Platform::Init();
    static CLandmarkStoreMgr manager;
    const MemoryFile file(data, size);
    // Declared after file, so the store is gone before the descriptor behind its path is closed.
    CLandmarkStore store(manager, z48PWString(file.Path().c_str()));
    if (!started || store.Open()) return 0;

    CLandmarkList landmarks;
    store.FillLandmarks(landmarks, -1);
    CLandmarkCategoryList categories;
    store.EnumerateCategories(categories);
    const CStringImpl name(u"a");
    const CRectangleGeographicArea area(CCoordinatesImpl(90, -180), CCoordinatesImpl(-90, 180));
    for (const ILandmarkStore::TSearch& search : {ILandmarkStore::TSearch{.area = &area}, {.name = &name}}) {
        ILandmarkList* found = nullptr;
        store.Search(found, search);
        // Search hands over a list that has to be released; the pointer stays null if there is
        // none.
        if (found) found->Release();
    }
    int32_t id = 2;
    // Here other serves as a category id and, modulo 5, as an index: 1 picks landmark 1 and 30
    // picks landmark 0. Where Get gives none, id keeps its last value, at first 2.
    for (const int32_t other : {categories.GetCount() ? categories.Get(0)->GetId() : 3, 1, 30}) {
        if (const ILandmark* landmark = landmarks.Get(other % 5)) id = landmark->GetId();
        CLandmarkImpl landmark;
        if (store.GetLandmark(landmark, id) == KNoError) store.UpdateLandmark(landmark);
        landmark.GetQualifiedCoordinates().GetCoordinates().Set(48, 11, 0);
        store.AddLandmark(landmark, other);
        // This may overwrite categories, since the ids of the loop were taken before its first
        // round.
        store.GetCategories(categories, id);
        store.RemoveLandmarkFromCategory(id, other);
        store.DeleteLandmark(id);
        CLandmarkCategoryImpl category(other, u"some name", 1);
        store.UpdateCategory(category);
        store.AddCategory(category);
        store.DeleteCategory(other);
    }
    store.MakePublic();
    return 0;
}
