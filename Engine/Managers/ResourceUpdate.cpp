#include "Engine/Managers/ResourceUpdate.h"

#include "Engine/MapRes/WorldMap/Globe/WorldSphere.h"
#include "Engine/MapRes/WorldMap/WorldData.h"
#include "Engine/MapRes/WorldMap/WorldMap.h"
#include "Platform/Core/System.h"
#include "Platform/Text/StringImpl.h"

using z48ApiImpl::CStringImpl;

bool CResourceUpdate::IsNeeded(const CWorldMap& world) {
    return world.GetWorldData().IsLowQuality() || world.GetGlobe().IsLowQuality();
}

bool CResourceUpdate::Start(bool onCard) {
    CStringImpl phone, card;
    z48PSystem::GetAppResBasePath(phone.Text(), z48PSystem::Primary);
    z48PSystem::GetAppResBasePath(card.Text(), z48PSystem::Secondary);
    return m_downloader.StartUpdate(&phone, &card, onCard, CStringImpl(), CStringImpl(), this);
}

// One file that has failed must not keep the others closed.
void CResourceUpdate::NotifyComplete(int32_t code, const z48Api::IString*) {
    m_hasSucceeded = code == 0;
    if (m_world.GetWorldData().IsLowQuality()) m_world.GetWorldData().Reopen();
    if (m_world.GetGlobe().IsLowQuality()) m_world.GetGlobe().ReloadTextures();
}
