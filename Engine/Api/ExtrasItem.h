// Things that can be installed beside the engine: maps, voices, guides and services.
#pragma once

#include <cstdint>

#include "Engine/Api/Forward.h"
#include "Engine/Api/Types.h"
#include "Platform/Api/ApiResult.h"

namespace z48Api {

// The kinds of items, and the catalogues that list them.
enum EExtrasType : int32_t {
    ERoadMap = 0,
    ESafetyCamera = 1,
    ETravelGuide = 2,
    EBuilding = 3,
    ETraffic = 4,
    EWeather = 5,
    EHumanVoice = 6,
    EComputerVoice = 7,
    EColorScheme = 8,
    EDriveAndWalk = 9,
    EWalk = 10,
    EAdvanceGuidance = 11,
    ESatelliteImagery = 12,
    EAll = 13,
    EUnknownExtras = 14,
};

class IExtrasParamValue {
public:
    enum class EKind : int32_t { None = 0, Boolean = 1, Integer = 2, Integer64 = 3, Double = 4, String = 5 };

    virtual ~IExtrasParamValue() = default;
    virtual EKind GetKind() const = 0;
    // KNotFound for a value of another kind, which is converted as well as it can be.
    virtual EApiResult GetBool(bool& value) const = 0;
    virtual EApiResult GetInt(int32_t& value) const = 0;
    virtual EApiResult GetInt64(int64_t& value) const = 0;
    virtual EApiResult GetDouble(double& value) const = 0;
    virtual EApiResult GetString(IString& value) const = 0;
};

// Named values in the order of their names.
class IExtrasParams {
public:
    virtual ~IExtrasParams() = default;
    virtual int32_t GetCount() const = 0;
    virtual const IString* GetNameAt(int32_t index) const = 0;
    virtual const IExtrasParamValue* GetValueAt(int32_t index) const = 0;
    // Valid until the next call; null for an unknown name.
    virtual const IExtrasParamValue* GetValue(const IString& name) = 0;

    virtual EApiResult SetBool(const IString& name, bool value) = 0;
    virtual EApiResult SetInt(const IString& name, int32_t value) = 0;
    virtual EApiResult SetInt64(const IString& name, int64_t value) = 0;
    virtual EApiResult SetDouble(const IString& name, double value) = 0;
    virtual EApiResult SetString(const IString& name, const IString& value) = 0;
    virtual EApiResult RemoveAt(int32_t index) = 0;
    virtual void Clear() = 0;

    virtual void Release() = 0;
};

class IExtrasItem {
public:
    enum class EStorage : int32_t { Only = 0, Primary = 1, Secondary = 2 };

    virtual ~IExtrasItem() = default;
    // Names the content, also across versions: the number of the store in the upper half, that of the zone in the
    // lower.
    virtual int64_t GetId() const = 0;
    virtual EExtrasType GetType() const = 0;
    // Weather or satellite imagery, which are used online.
    virtual bool IsService() const = 0;
    virtual const IString& GetName() const = 0;
    virtual const IString& GetInfo() const = 0;
    virtual const IString& GetCoverage() const = 0;
    virtual const IString& GetCountryCode() const = 0;
    virtual const ILanguage& GetLanguage() const = 0;
    virtual IExtrasParams& GetParams() = 0;

    // What is on the device. Sizes are bytes.
    virtual bool IsContentAvailable() const = 0;  // and complete
    virtual int64_t GetAvailableSize() const = 0;
    virtual int64_t GetTotalSize() const = 0;
    virtual TVersion GetClientVersion() const = 0;
    virtual const IString& GetInstalledPath() const = 0;
    virtual EStorage GetStorage() const = 0;
    // The complete older version that stays in use while a new one arrives; else null.
    virtual const IExtrasItem* GetCompleteContent() const = 0;

    virtual bool CanDownload() const = 0;
    virtual EApiResult Download(IProgressListener* listener) = 0;
    virtual EApiResult DeleteContent() = 0;
    virtual EApiResult MoveContent(EStorage storage, IProgressListener* listener) = 0;
    virtual EApiResult CancelMove(IProgressListener* listener) = 0;

    // A preview that has been downloaded. The caller releases what it gets.
    virtual bool IsAudioPreviewAvailable() const = 0;
    virtual bool IsImagePreviewAvailable() const = 0;
    virtual EApiResult GetAudioPreview(ISound*& sound) = 0;
    virtual EApiResult GetImagePreview(IIcon*& image) = 0;
};

class IExtrasListListener {
public:
    virtual ~IExtrasListListener() = default;
    virtual void ExtrasListChanged() = 0;
};

// The items of one type. Lists that the services manager's online services keep are not released.
class IExtrasList {
public:
    virtual ~IExtrasList() = default;
    virtual int32_t GetCount() const = 0;
    virtual IExtrasItem* GetAt(int32_t index) const = 0;

    virtual EApiResult SetListener(IExtrasListListener*) { return KNotSupported; }
    virtual EApiResult ClearListener() { return KNotSupported; }
    virtual void Release() {}
};

}  // namespace z48Api
