// The travel guides that are installed: packages of documents, each of which is unpacked into a folder beside it.
#pragma once

#include "Engine/Api/OnlineServices.h"
#include "Engine/Extras/OnlineService.h"
#include "Platform/Core/Thread.h"
#include "Platform/Text/StringImpl.h"

class CContentItems;

class CTravelGuideService final : public COnlineService<z48Api::ITravelGuideService> {
public:
    explicit CTravelGuideService(CContentItems& items) : m_items(items) {}

    void AddItem(CContentStoreItem& item) override;
    void RemoveItem(CContentStoreItem& item) override;

    z48Api::EApiResult CheckRunning(z48Api::IProgressListener* listener) const override;
    z48Api::EApiResult DeleteGuide() override;
    // It is there once the package is unpacked, which takes a while.
    const z48Api::IString& GetGuidePath() override;

private:
    class CUnpacking final : public z48PThread {
    public:
        ~CUnpacking() override { Join(); }
        // Not while it is busy with another one: that package waits until the engine starts again.
        void Unpack(const z48PWString& package);

    private:
        void Run() override;

        z48PWString m_package;
    };

    CContentItems& m_items;
    z48std::map<const z48Api::IExtrasItem*, z48PWString> m_folders;  // of their documents
    z48ApiImpl::CStringImpl m_path;
    CUnpacking m_unpacking;
};
