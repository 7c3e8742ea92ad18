// The travel guide that is installed: a folder of documents.
#pragma once

#include "Engine/Api/OnlineServices.h"
#include "Engine/Extras/OnlineService.h"
#include "Platform/Text/StringImpl.h"

class CContentItems;

class CTravelGuideService final : public COnlineService<z48Api::ITravelGuideService> {
public:
    explicit CTravelGuideService(CContentItems& items) : m_items(items) {}

    z48Api::EApiResult CheckRunning(z48Api::IProgressListener* listener) const override;
    z48Api::EApiResult DeleteGuide() override;
    const z48Api::IString& GetGuidePath() override;

private:
    z48PWString GetFolder() const;

    CContentItems& m_items;
    z48ApiImpl::CStringImpl m_path;
};
