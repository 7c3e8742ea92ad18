// Short downloads of what the map shows beside its tiles, each into a file of its own.
#pragma once

#include "Platform/Internet/HttpDownload.h"

// What to ask for. Both operations append, and answer false when it can't be told.
class IContentRequest {
public:
    virtual bool GetUrl(z48PAString& url) const = 0;
    virtual bool BuildBody(z48PAString& parameters) const = 0;

protected:
    ~IContentRequest() = default;
};

// Where to put it, and who is told.
class IContentDownload : public z48Api::IProgressListener {
public:
    virtual z48PWString GetFolder() const = 0;
    virtual z48PWString GetFileName() const = 0;
};

// With the parameters as a form, or behind the address. 0 when the download has begun; otherwise the code, which is
// also in the thread's error record, and nobody is told anything.
int32_t StartDownloadPost(z48PHttpDownload& job, const IContentRequest& request, IContentDownload* download);
int32_t StartDownloadGet(z48PHttpDownload& job, const IContentRequest& request, IContentDownload* download);

// Made of the present time.
z48PWString MakeTempFileName();
