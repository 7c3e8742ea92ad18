// What the online services ask of the engine around them. Engine thread only.
#pragma once

#include <optional>

#include "Engine/Api/Types.h"
#include "Platform/Geometry/Vector2.h"
#include "Platform/Text/DString.h"

class CInstalledMapsList;

namespace z48Api {
class ICommonSettings;
}

class IOnlineEngine {
public:
    // Of the script that answers the store's requests and those of the weather. Always https.
    virtual z48PAString GetServicesUrl() const = 0;
    // The host's network provider, the name of the application and its time-outs are there.
    virtual z48Api::ICommonSettings& GetSettings() const = 0;
    // Where new content goes.
    virtual z48Api::TDataSavePolicy GetSavePolicy() const = 0;
    // Null while the engine starts or ends.
    virtual CInstalledMapsList* GetInstalledMaps() const = 0;

    // Whether the file is what the engine takes for content of that type. To be asked before anything is replaced.
    virtual bool CanUse(int32_t contentType, z48PWTextRef path) const = 0;
    // Files of maps have come or changed: takes all of them up anew. Views that show no map there take the new one.
    virtual bool ReloadMaps() = 0;
    // Puts the file where it belongs among the datasets of the map's extensions, and shows it.
    virtual bool ImportExtras(z48PWTextRef path) = 0;
    // With its file. False when the engine doesn't show it.
    virtual bool RemoveDataset(int32_t contentType, z48PWTextRef path) = 0;
    // Those that cover the place, by their zone. Nothing when there are none.
    virtual std::optional<int32_t> FindSafetyCameras(const vec2i& place) const = 0;
    // No command of the API reads maps afterwards, until the next one is given.
    virtual bool DrainCommands() = 0;
    // Files that are open on the source go on at the target, which is a copy of it; the source is deleted.
    virtual bool RelocateFile(z48PWTextRef source, z48PWTextRef target) = 0;

protected:
    ~IOnlineEngine() = default;
};
