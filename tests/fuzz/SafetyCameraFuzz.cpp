/*
 * Puts the input as a camera file into a folder in memory and lets CSafetyCamera load it from
 * there. It is then shown, labelled and searched at a place. If a dataset came of it, alarms are
 * looked for and its categories and landmarks are read. View supplies the folder and calls
 * everything visible, so that nothing is left out for being off the screen.
 */
#include "Engine/ApiImpl/Values/LandmarkCategoryImpl.h"
#include "Engine/JSR293/Map/CategoryFilterSet.h"
#include "Engine/MapResExt/SafetyCameras/SafetyCameraDataset.h"
#include "Platform/Core/Platform.h"
#include "tests/fuzz/FuzzScene.h"
#include "tests/support/Engine/TestAlarmSearch.h"
#include "tests/support/Engine/TestExtensionScene.h"

namespace {

// In hundred-thousandths of a degree, longitude first: 7.2 east and 46.86 north.
constexpr vec2i kHere(720000, 4686000);
constexpr int32_t kSpeed50 = 45;

class View final : public ISafetyCameraScene {
public:
    z48PWString GetExtrasFolder() const override { return z48PWString(z48PATextRef(folder.Path())); }
    const char16_t* FindString(int32_t) const override { return nullptr; }
    TLanguageCode GetTextLanguage() const override { return {TLanguageCode::Pack("eng"), 0, 0, 0}; }
    // Puts the category into the filter under the id of the store that registers, as that id is
    // not known before.
    bool RegisterLandmarkStore(z48Api::ILandmarkStore& store) override {
        shown.Add(store.GetId(), kSpeed50);
        return true;
    }
    bool IsCameraLayerVisible() const override { return true; }
    const z48Api::ICategoryFilter* GetShownCategories() const override { return &shown; }
    bool IsPlaceVisible(const vec2i&) const override { return true; }
    bool IsCellVisible(const z48PEnvelopei&) const override { return true; }

    MemoryFolder folder;
    CCategoryFilterSet shown{nullptr};
};

}  // namespace

// A file of safety cameras with damaged insides: whatever it holds, showing it and looking for alarms must end and stay
// inside it.
extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    static const bool started = z48Platform::Init();
    if (!started) return 0;
    // Kept for all inputs, while the view and the cameras are made anew for each.
    static TestExtensionScene scene;
    View view;
    // Has to be there before Init.
    view.folder.Write("a.safety", {reinterpret_cast<const char*>(data), size});
    CSafetyCamera cameras(scene, view);
    cameras.Init();
    cameras.UpdateVisibility(100);
    // The whole earth, from -180 to 180 and from -90 to 90 degrees.
    cameras.Update({-18000000, -9000000, 18000000, 9000000});
    TOwnedLabels labels;
    cameras.AddLabelObjects(labels);
    cameras.FindDatasetAt(kHere);
    if (cameras.GetDatasetCount() == 0) return 0;

    IMapResExtDataset& file = *cameras.GetDataset(0);
    // Uses the dataset's own id with the category that View shows.
    TestAlarmSearch search(kHere, file.GetId(), kSpeed50);
    cameras.FindAlarms(search);
    z48ApiImpl::CLandmarkCategoryList categories;
    file.EnumerateCategories(categories);
    z48ApiImpl::CLandmarkList landmarks;
    file.FillLandmarks(landmarks, kSpeed50);
    return 0;
}
