// Brings the full world map and globe to an engine that has started with the smaller ones, and shows them. Engine
// thread only.
#pragma once

#include "Engine/DynamicMapContent/ResourceDownloader.h"

class CWorldMap;

class CResourceUpdate final : public z48PHeapObject, private z48Api::IProgressListener {
public:
    static bool IsNeeded(const CWorldMap& world);

    CResourceUpdate(CWorldMap& world, z48PATextRef url) : m_world(world), m_downloader(url) {}
    bool Start(bool onCard);
    bool HasSucceeded() const { return m_hasSucceeded; }

private:
    void NotifyStart(bool) override {}
    void NotifyProgress(int32_t) override {}
    void NotifyComplete(int32_t code, const z48Api::IString* text) override;

    CWorldMap& m_world;
    bool m_hasSucceeded = false;
    CResourceDownloader m_downloader;
};
