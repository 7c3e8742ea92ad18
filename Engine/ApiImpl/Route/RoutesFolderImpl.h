// The saved trips of one folder, a file "20120131_0.wpt" for each. The one that was last asked for is kept in memory.
#pragma once

#include <memory>
#include <optional>

#include "Engine/Api/RoutesFolder.h"
#include "Engine/ApiImpl/Values/LandmarkImpl.h"
#include "Engine/ApiImpl/Values/RoutePreferencesImpl.h"
#include "Platform/IO/DirList.h"

namespace z48ApiImpl {

class CRoutesFolderImpl final : public z48Api::IRoutesFolder, public z48PHeapObject {
public:
    explicit CRoutesFolderImpl(const z48Api::IString& folder);

    void SetSortOrder(ESortOrder order) override;
    int32_t GetCount() const override { return m_files.Distance(); }

    const z48Api::IString* GetName(int32_t index) override;
    const z48Api::IRoutePreferences* GetPreferences(int32_t index) override;
    const z48Api::ILandmarkList* GetWaypoints(int32_t index) override;
    const z48Api::IString* GetFilePath(int32_t index) override;
    const z48Api::ITime* GetTimestamp(int32_t index) override;

    z48Api::EApiResult Add(const z48Api::IString& name, const z48Api::ILandmarkList& waypoints,
                           const z48Api::IRoutePreferences* preferences, bool overwrite) override;
    z48Api::EApiResult Update(int32_t index, const z48Api::IString* name, const z48Api::ILandmarkList* waypoints,
                              const z48Api::IRoutePreferences* preferences) override;
    z48Api::EApiResult RemoveItem(int32_t index) override;
    void RemoveAll() override;

    void Release() override { delete this; }

private:
    struct TTrip : z48PHeapObject {
        CStringImpl path;
        CStringImpl name;
        CRoutePreferencesImpl preferences;
        CLandmarkList waypoints;
        CTimeImpl timestamp;
    };

    // Null, after a line in the log under that name, when it can't be read.
    const TTrip* GetTrip(int32_t index, const char* operation);
    std::unique_ptr<TTrip> LoadTrip(int32_t index) const;
    z48Api::EApiResult Save(z48PWTextRef path, const z48Api::IString& name, const z48Api::ILandmarkList& waypoints,
                            const z48Api::IRoutePreferences* preferences, bool overwrite);
    std::optional<z48PWString> GetTripWithName(const z48Api::IString& name) const;
    z48PWString MakeFileName() const;
    z48Api::EApiResult RemoveFile(z48PWTextRef path);
    void Rescan();
    void ApplySortOrder();

    z48PDirList m_files;
    ESortOrder m_order = ESortOrder::NewestFirst;
    std::unique_ptr<TTrip> m_trip;  // stays when the folder changes: the caller may have handed us its parts
    int32_t m_tripIndex = -1;
};

}  // namespace z48ApiImpl
