// Requests that tell Java about one item.
#pragma once

#include "native/Store/StoreProgressListener.h"

class GetContentStoreItemProgressListener final : public StoreProgressListener {
public:
    using StoreProgressListener::StoreProgressListener;

private:
    void OnNotifyComplete(int32_t reason) override;
};

// The same for a caller who wants a bundle in any case: an empty one when there is no such item.
class GetStoreItemByIdProgressListener final : public StoreProgressListener {
public:
    using StoreProgressListener::StoreProgressListener;
    void Start() override;

private:
    void OnNotifyComplete(int32_t reason) override;
};

// The installed maps that an update of the item concerns.
class GetAffectedMapsProgressListener final : public StoreProgressListener {
public:
    using StoreProgressListener::StoreProgressListener;

private:
    void OnNotifyComplete(int32_t reason) override;
};

// The pixels of its picture, which is downloaded first if need be.
class DownloadImagePreviewProgressListener final : public StoreProgressListener {
public:
    using StoreProgressListener::StoreProgressListener;
    // Java hears of a failure in place of the pixels, when what is under way has ended.
    void Cancel();

private:
    void OnNotifyProgress(int32_t percent) override;
    void OnNotifyComplete(int32_t reason) override;
    void SendImage();
};
