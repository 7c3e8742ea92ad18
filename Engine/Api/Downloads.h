// Downloads that the host starts by hand: map tiles of an area, and new versions of the engine's resource files.
#pragma once

#include <cstdint>

#include "Engine/Api/Forward.h"
#include "Platform/Api/ApiResult.h"

namespace z48Api {

// Fetches the tiles of some areas, so that they can be shown later without a connection.
class IMapDownloaderService {
public:
    virtual ~IMapDownloaderService() = default;
    // Square kilometres of all areas of a download together; 20000 when new.
    virtual int32_t GetMaxArea() const = 0;
    virtual void SetMaxArea(int32_t squareKilometres) = 0;

    // The file names of all maps and tiles involved are added to the list, which may be null. It is used until the
    // listener has been told the end.
    virtual EApiResult StartDownload(const IList<IRectangleGeographicArea>& areas, IProgressListener* listener,
                                     IList<IString>* fileNames) = 0;
    virtual void Cancel() = 0;
    virtual const ITransferStatistics& GetTransferStatistics() const = 0;
};

// Works without the services manager: it brings the files that the engine needs to start. It may be released from within
// its listener. Where there is an engine it has to be released before that ends.
class IResourceDownloader {
public:
    // The edition is the low half of the application variant. Null when there is no memory.
    static IResourceDownloader* Produce(ITimerService* timers, uint32_t edition);
    static void Release(IResourceDownloader* downloader);

    virtual ~IResourceDownloader() = default;
    // Either folder may be null. The listener hears of the downloads once the server has told what is new.
    virtual bool StartUpdate(const IString* primaryFolder, const IString* secondaryFolder, bool useSecondary,
                             const IString& deviceModel, const IString& applicationName,
                             IProgressListener* listener) = 0;
};

}  // namespace z48Api
