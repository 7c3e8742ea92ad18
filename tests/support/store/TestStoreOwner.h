// What stands around the content store in an engine, without one: a storage folder, settings, and lists of what the
// items tell. The platform must run.
//
//     TestStoreOwner owner;
//     CContentStoreSession store(owner);
//     store.Init();
#pragma once

#include <filesystem>
#include <functional>
#include <string>

#include "Engine/Extras/OnlineEngine.h"
#include "Engine/Extras/OnlineService.h"
#include "Engine/Extras/Store/ContentStoreSession.h"
#include "Platform/Core/Retry.h"
#include "Platform/Core/System.h"
#include "tests/support/Engine/TestSettings.h"
#include "tests/support/TempFolder.h"

// Serves as owner and online engine in one object, so the store's questions to either end here.
// The public fields are set by the test and read at each call, so a changed value counts from the
// next question on. Added and removed items are noted in order until Take empties the notes.
class TestStoreOwner final : public IContentOwner, public IOnlineEngine {
public:
    // The second storage is the first one unless the test gives another.
    explicit TestStoreOwner(const std::string& secondary = {}) {
        // Appending an empty name gives the path a separator at its end.
        const z48PWString first{z48PATextRef(folder / "")}, second{z48PATextRef(secondary)};
        EXPECT_TRUE(z48Platform::GetSystem()->SetAppResBasePaths(first, secondary.empty() ? first : second));
        for (const char* name : {"Data/Temporary", "Data/Maps", "Data/AudioRes"}) {
            std::filesystem::create_directories(folder / name);
        }
    }

    // The interface wants a changeable engine from a const method, so the owner itself must not be
    // declared const.
    IOnlineEngine& GetEngine() const override { return const_cast<TestStoreOwner&>(*this); }
    z48Api::IExtrasList* GetRoadMaps() override { return &roadMaps; }
    void OnItemAdded(CContentStoreItem& item) override { Tell("added", item); }
    void OnItemRemoved(CContentStoreItem& item) override {
        // Noted before the callback runs, so a callback that calls Take already finds this
        // removal.
        Tell("removed", item);
        if (onRemoved) onRemoved();
    }

    z48PAString GetServicesUrl() const override { return z48PAString(z48PATextRef(url)); }
    z48Api::ICommonSettings& GetSettings() const override { return settings; }
    z48Api::TDataSavePolicy GetSavePolicy() const override { return policy; }
    CInstalledMapsList* GetInstalledMaps() const override { return nullptr; }
    // Short memory refuses even if canUse is set, and notes the refusal with z48PRetry first. With
    // canUse false alone the answer is no, but nothing is noted there.
    bool CanUse(int32_t, z48PWTextRef) const override {
        if (isMemoryShort) z48PRetry::NoteRefusal();
        return canUse && !isMemoryShort;
    }
    // Succeeds if the test gave no callback, and otherwise the callback decides.
    bool ReloadMaps() override { return !onReload || onReload(); }
    bool ImportExtras(z48PWTextRef) override { return true; }
    bool RemoveDataset(int32_t, z48PWTextRef) override { return false; }
    std::optional<int32_t> FindSafetyCameras(const vec2i&) const override { return cameras; }
    bool DrainCommands() override { return true; }
    bool RelocateFile(z48PWTextRef source, z48PWTextRef target) override {
        return z48Platform::RelocateActiveFile(source, target, false);
    }

    // "added 7; removed 7; "
    std::string Take() { return std::exchange(m_told, ""); }

    TempFolder folder;
    std::string url;
    mutable TestSettings settings;
    z48Api::TDataSavePolicy policy = z48Api::TDataSavePolicy::Primary;
    std::optional<int32_t> cameras;
    COnlineService<> roadMaps;
    bool canUse = true;
    bool isMemoryShort = false;
    std::function<bool()> onReload;
    std::function<void()> onRemoved;

private:
    void Tell(const char* what, const CContentStoreItem& item) {
        // Each entry ends in "; ", so several can follow one another without a check for the
        // first.
        m_told += std::string(what) + ' ' + std::to_string(item.GetStoreId()) + "; ";
    }

    std::string m_told;
};
