/*
 * Keeps one place for each sound type, with the registered player and the avatar of the prompt it
 * plays. Play turns a sound into sources and starts an avatar, which then stays in that place
 * while the prompt runs. The end arrives through OnSoundEnded or Cancel, and both lead to Finish,
 * which empties the place before it tells the listener. A listener also serves as the key to its
 * prompt, so it can have only one at a time.
 */
#include "Sound/Sound_Service.h"

#include <algorithm>

#include "Engine/ApiImpl/Values/OutOfMemory.h"
#include "Platform/Api/String.h"
#include "Platform/Core/Numbers.h"
#include "Platform/IO/FileUtils.h"
#include "Sound/SoundItems.h"
#include "Sound/Sound_BundleFile.h"

using namespace z48Api;
using z48Api::Sound::Bundle;
using z48Api::Sound::PlayerAvatar;
using z48Api::Sound::SourceList;

CSoundService::~CSoundService() {
    for (TPlayer& player : m_players) {
        // The players are held by plain pointer and are not destroyed here, so each has to stop
        // before the avatar it reports to is gone.
        if (player.avatar) player.avatar->Stop();
    }
}

CSoundService::TPlayer* CSoundService::Find(EKind type) {
    const auto index = static_cast<size_t>(type);
    return index < m_players.size() ? &m_players[index] : nullptr;
}

// A null listener matches nothing. Prompts without a listener can therefore not be cancelled one
// by one, and they do not block each other here.
CSoundService::TPlayer* CSoundService::FindPlaying(const ISoundPlayingListener* listener) {
    const auto found = std::ranges::find_if(m_players, [&](const TPlayer& player) {
        return listener && player.avatar && player.avatar->GetListener() == listener;
    });
    return found == m_players.end() ? nullptr : &*found;
}

EApiResult CSoundService::SetPlayer(ISoundPlayer* player, EKind type) {
    if (!player) return KBadArgument;
    TPlayer* const place = Find(type);
    if (!place || !player->SupportsMimeType(type)) return KNotSupported;
    // The avatar keeps a reference to the player it was started with, so a player is not exchanged
    // under a running prompt.
    if (place->IsBusy()) return KInUse;
    place->player = player;
    return KNoError;
}

ISoundPlayer* CSoundService::GetPlayer(EKind type) const {
    const auto index = static_cast<size_t>(type);
    return index < m_players.size() ? m_players[index].player : nullptr;
}

int32_t CSoundService::GetPlayingCount() const {
    return static_cast<int32_t>(std::ranges::count_if(m_players, &TPlayer::IsBusy));
}

EApiResult CSoundService::SetVolume(const IVolumeSettings& volume, ISoundPlayingListener* listener) {
    if (listener) {
        const TPlayer* playing = FindPlaying(listener);
        if (!playing) return KNotFound;
        playing->player->ApplyVolumeSettings(volume);
        return KNoError;
    }
    // Without a listener the settings go to all players in turn, up to the first that fails; those
    // before it keep the new volume. m_usualVolume is not changed.
    for (const TPlayer& one : m_players) {
        const EApiResult result = one.player ? one.player->ApplyVolumeSettings(volume) : KNoError;
        if (result != KNoError) return result;
    }
    return KNoError;
}

// --- Playing

EApiResult CSoundService::PlayFile(const IString& path, EKind type, ISoundPlayingListener* listener,
                                   const IVolumeSettings* volume) {
    return Play(CNamedItem(type, path.GetData()), listener, volume);
}

EApiResult CSoundService::Play(const ISound& sound, ISoundPlayingListener* listener, const IVolumeSettings* volume) {
    // Sounds of a foreign class are refused as well, since only a CNamedItem tells a file.
    const auto* item = dynamic_cast<const CNamedItem*>(&sound);
    if (!item || !item->IsValid()) return KBadArgument;
    return z48ApiImpl::CatchOutOfMemory([&] { return PlayItem(*item, listener, volume); });
}

EApiResult CSoundService::PlayItem(const CNamedItem& sound, ISoundPlayingListener* listener,
                                   const IVolumeSettings* volume) {
    // These checks come before MakeSources, so a prompt that cannot be played opens no file.
    if (FindPlaying(listener)) return KInUse;
    TPlayer* const player = Find(sound.GetMimeType());
    if (!player || !player->player) return KNotSupported;
    if (player->IsBusy()) return KInUse;

    SourceList sources;
    std::unique_ptr<Bundle> bundle;
    if (const EApiResult result = MakeSources(sound, sources, bundle)) return result;
    auto avatar = std::make_unique<PlayerAvatar>(*this, *player->player, listener, volume ? *volume : m_usualVolume);
    const EApiResult result = avatar->Start(std::move(sources), std::move(bundle));
    // Read now, because the avatar is moved away or destroyed in the next two lines.
    const bool wasToldEnd = avatar->WasToldEnd();
    if (result == KNoError) player->avatar = std::move(avatar);
    // After a failure the avatar goes, with its voice file, before the listener is told. After a
    // success the pointer is already empty and this does nothing.
    avatar.reset();
    // Only an end that the player told during Start is passed on. A failure it did not tell
    // reaches the caller by the result alone.
    if (wasToldEnd && listener) listener->NotifyComplete(result, nullptr);
    return result;
}

EApiResult CSoundService::MakeSources(const CNamedItem& sound, SourceList& sources, std::unique_ptr<Bundle>& bundle) {
    if (sound.GetMimeType() == EKind::Tts) return KNotSupported;
    if (!sound.IsBundleSound()) {
        // A size of 0 reaches to the end of the file: 1000 bytes with an offset of 200 give 800.
        // An offset behind the end gives a negative size, which is saturated to 0 instead of
        // wrapping to a huge one.
        const int64_t size =
            sound.GetSize() ? sound.GetSize() : z48PFileUtils::GetFileSize(sound.GetName()) - sound.GetOffset();
        return sources.AddFile(sound.GetName(), static_cast<uint32_t>(sound.GetOffset()), z48Saturate<uint32_t>(size));
    }
    // Handed back beside the sources, which read through it; the avatar then keeps it.
    bundle = std::make_unique<Bundle>();
    if (const EApiResult result = bundle->Open(sound.GetName())) return result;
    if (const EApiResult result = bundle->ReadIndex()) return result;
    return bundle->GetSourceList(sources, static_cast<const CBundleSoundItem&>(sound));
}

void CSoundService::OnSoundEnded(PlayerAvatar& avatar, int32_t code, const IString* text) {
    // The avatar is found because it is in its place by now: an end told during Start is only
    // noted and does not get here.
    const auto player =
        std::ranges::find_if(m_players, [&](const TPlayer& one) { return one.avatar.get() == &avatar; });
    Finish(*player, code, text);
}

EApiResult CSoundService::Cancel(ISoundPlayingListener* listener) {
    TPlayer* const playing = FindPlaying(listener);
    if (!playing) return KNotFound;
    // An end that the player tells during this call is only noted, so Finish runs once, with
    // KCancelled.
    playing->avatar->Stop();
    Finish(*playing, KCancelled, nullptr);
    return KNoError;
}

// The listener may play the next prompt at once.
void CSoundService::Finish(TPlayer& player, int32_t code, const IString* text) {
    // Taken out first, as the avatar that knows it is destroyed next.
    ISoundPlayingListener* const listener = player.avatar->GetListener();
    player.avatar.reset();
    if (listener) listener->NotifyComplete(code, text);
}
