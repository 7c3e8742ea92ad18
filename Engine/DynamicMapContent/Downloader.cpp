/*
 * Starts HTTP downloads for content requests and makes up names for temporary files. Both starters
 * take their strings from the request and pass them to StartDownload; a failure is raised as well
 * as returned, and 0 means that the job has started.
 */
#include "Engine/DynamicMapContent/Downloader.h"

#include "Platform/Core/Exception.h"

namespace {

int32_t Fail(int32_t code) {
    Z48_RAISE(excExternal, code);
    return code;
}

int32_t StartDownload(z48PHttpDownload& job, const z48PAString& url, const z48PAString& form,
                      IContentDownload& download) {
    constexpr int64_t kMostBytes = 4 * 1024 * 1024;
    z48PHttpDownload::TRequest request;
    request.maxSize = kMostBytes;
    request.url = url;
    request.folder = download.GetFolder();
    request.fileName = download.GetFileName();
    request.form = form;
    const int32_t code = job.Start(&download, request);
    return code ? Fail(code) : code;
}

}  // namespace

int32_t StartDownloadPost(z48PHttpDownload& job, const IContentRequest& request, IContentDownload* download) {
    // A missing download object counts as a failed allocation.
    if (!download) return Fail(httpOutOfMemory);
    z48PAString url, form;
    if (!request.GetUrl(url) || !request.BuildBody(form)) return Fail(httpFailed);
    return StartDownload(job, url, form, *download);
}

int32_t StartDownloadGet(z48PHttpDownload& job, const IContentRequest& request, IContentDownload* download) {
    if (!download) return Fail(httpOutOfMemory);
    z48PAString url;
    // BuildBody gets the string that GetUrl has just filled, so it has to append to it and must
    // come second.
    if (!request.GetUrl(url) || !request.BuildBody(url)) return Fail(httpFailed);
    return StartDownload(job, url, "", *download);
}

z48PWString MakeTempFileName() {
    const auto now = static_cast<uint64_t>(z48PTime::GetCurrentLocalTime().GetMicroseconds());
    z48PWString name;
    // The time is split into its upper and lower 32 bits to suit %u: 2^32 + 5 microseconds give
    // "1_5.tmp".
    name.Format(u"%u_%u.tmp", static_cast<uint32_t>(now >> 32), static_cast<uint32_t>(now));
    return name;
}
