/*
 * Connects one prompt to its player. Start hands over the sources with this object as listener;
 * start and progress go straight on to the prompt's own listener. The end goes to the service,
 * which destroys this object, unless it comes from inside Play or Stop: then it is only noted for
 * the caller.
 */
#include "Sound/Sound_PlayerInfo.h"

#include "Platform/Core/Log.h"
#include "Platform/Core/MainThreadDispatcher.h"
#include "Platform/Core/Platform.h"
#include "Platform/Core/ScopeExit.h"
#include "Platform/IO/FileWindow.h"
#include "Sound/Sound_BundleFile.h"
#include "Sound/Sound_Service.h"

namespace z48Api::Sound {

EApiResult SourceList::AddFile(z48PWTextRef path, uint32_t offset, uint32_t length) {
    auto window = std::make_unique<z48PFileWindow>(ISoundSource::EKind::Ogg);
    if (!window->Open(path, offset, length)) return KNotFound;
    Add(std::move(window));
    return KNoError;
}

PlayerAvatar::PlayerAvatar(CSoundService& service, ISoundPlayer& player, ISoundPlayingListener* listener,
                           const IVolumeSettings& volume)
    : m_service(service), m_player(player), m_listener(listener), m_volume(volume) {}

PlayerAvatar::~PlayerAvatar() {
    if (z48PMainThreadDispatcher* dispatcher = z48Platform::GetMainThreadDispatcher()) dispatcher->Forget(this);
}

template <class Call>
auto PlayerAvatar::CallPlayer(Call call) {
    m_isCalling = true;
    // Cleared however the call ends. Were the flag left set, a later end would only be noted and
    // the service would never free the place.
    const z48PScopeExit end([this] { m_isCalling = false; });
    return call();
}

EApiResult PlayerAvatar::Start(SourceList sources, std::unique_ptr<Bundle> bundle) {
    Z48_LOG(Info, "PlayerAvatar::SetSource - sourceList=%p bundle=%p", static_cast<void*>(&sources),
            static_cast<void*>(bundle.get()));
    // Has to be in place before Play, since the sources read through the bundle. It is null for
    // plain files.
    m_bundle = std::move(bundle);
    return CallPlayer([&] { return m_player.Play(sources.TakeAll(), m_volume, this); });
}

void PlayerAvatar::Stop() {
    CallPlayer([this] { return m_player.Stop(); });
}

void PlayerAvatar::NotifyStart(bool determinate) {
    if (m_listener) m_listener->NotifyStart(determinate);
}

void PlayerAvatar::NotifyProgress(int32_t percent) {
    if (m_listener) m_listener->NotifyProgress(percent);
}

void PlayerAvatar::NotifyComplete(int32_t code, const IString* text) {
    if (m_isCalling) {
        m_wasToldEnd = true;
    } else {
        // Destroys this object, so nothing may touch a member after it.
        m_service.OnSoundEnded(*this, code, text);
    }
}

}  // namespace z48Api::Sound
