// Moves the content of an item to the other storage: a copy is made on a thread of its own, and takes the place of the
// old file when it is complete.
#pragma once

#include "Engine/Api/ExtrasItem.h"
#include "Platform/IO/FileCopyJob.h"

class CContentStoreItem;

class CItemMove final : public z48PHeapObject, private z48Api::IProgressListener {
public:
    explicit CItemMove(CContentStoreItem& item) : m_item(item) {}

    z48Api::EApiResult Start(z48Api::IExtrasItem::EStorage storage, z48Api::IProgressListener* listener);
    z48Api::EApiResult Cancel(const z48Api::IProgressListener* listener);
    bool IsRunning() const { return m_listener != nullptr; }

private:
    void NotifyStart(bool determinate) override { m_listener->NotifyStart(determinate); }
    void NotifyProgress(int32_t percent) override { m_listener->NotifyProgress(percent); }
    void NotifyComplete(int32_t code, const z48Api::IString* text) override;
    int32_t TakeCopy();

    CContentStoreItem& m_item;
    z48Api::IProgressListener* m_listener = nullptr;  // while it runs
    z48PWString m_target;
    z48PFileCopyJob m_copy;
};
