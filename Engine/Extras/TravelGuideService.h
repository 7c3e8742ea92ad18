// The travel guides that are installed: packages of documents, each of which is unpacked into a folder beside it.
#pragma once

#include "Engine/Api/OnlineServices.h"
#include "Engine/Extras/OnlineService.h"
#include "Platform/Core/Thread.h"
#include "Platform/Text/StringImpl.h"
#include "Platform/Time/Timers.h"

class CContentItems;

class CTravelGuideService final : public COnlineService<z48Api::ITravelGuideService>, private z48PTimerObserver {
public:
    explicit CTravelGuideService(CContentItems& items) : m_items(items) { m_timer.AddObserver(this); }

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
        // False while it is busy with another one.
        bool Unpack(const z48PWString& package);
        const z48PWString& GetPackage() const { return m_package; }

    private:
        void Run() override;

        z48PWString m_package;
    };

    void TimerEvent() override { UnpackNext(); }
    void UnpackNext();
    void DeleteDocuments(const z48PWString& package);

    CContentItems& m_items;
    z48std::map<const z48Api::IExtrasItem*, z48PWString> m_packages;
    z48ApiImpl::CStringImpl m_path;
    z48std::deque<z48PWString> m_toUnpack;
    z48PTimer m_timer;  // while there are any
    CUnpacking m_unpacking;
};
