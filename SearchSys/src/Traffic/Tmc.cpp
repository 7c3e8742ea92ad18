/*
 * Keeps the traffic messages of the server and the road blocks of the user for one map, and tells
 * an observer and the guidance when they change. A download runs from DoTMCDownload to the
 * provider, which calls back with data or single messages; these are gathered apart from what is
 * shown. Only OnExtrasComplete puts them in place of the old ones, while OnExtrasError drops them
 * and leaves the old ones standing. Messages from the server expire by a timer, those of the user
 * do not. SetProvider and Init with a reader have to come before a download.
 */
#include "SearchSys/src/Traffic/Tmc.h"

#include "Engine/Api/Traffic.h"
#include "Engine/MapRes/Data/ListInstalledMaps.h"
#include "Engine/StringRes/UIString.h"
#include "Platform/Api/ProgressListener.h"
#include "Platform/Core/Numbers.h"
#include "Platform/Core/TryStep.h"
#include "Platform/IO/StreamBase.h"
#include "SearchSys/src/Common/3DFile.h"
#include "SearchSys/src/Routing/PRRouting.h"
#include "SearchSys/src/Traffic/TmcMatcher.h"
#include "SearchSys/src/Traffic/TmcStream.h"
#include "SearchSys/src/Traffic/UserRoadBlocks.h"

using TUpdateType = ITmcObserver::TUpdateType;

namespace {

constexpr int32_t kGeneralError = -1;  // of a download

}  // namespace

CTmc::CTmc() {
    m_expiry.AddObserver(this);
}

CTmc::~CTmc() {
    // The provider goes first, because cancelling a download calls back into this object and needs
    // the store and the observer. The map goes last.
    SetProvider(nullptr);
    ClearTmcData();
    ClearUserRoadBlocks();
    ReleaseMap();
}

IReader* CTmc::GetReader() const {
    return m_map ? m_map->GetReader() : nullptr;
}

void CTmc::ReleaseMap() {
    // The member is emptied before the map is given back, so GetReader answers null from then on.
    if (C3DFile* const map = std::exchange(m_map, nullptr)) C3DFile::DeleteInstance(map, map->GetMapId());
}

bool CTmc::Init(ITmcGuidance* guidance, IReader* reader, IUIString* strings) {
    m_guidance = guidance;
    // With the same reader only the guidance changes, and messages and road blocks stay.
    if (reader == GetReader()) return true;
    // The new one first: it may be the same.
    C3DFile* const map = reader ? C3DFile::GetInstance(reader->GetMapId()) : nullptr;
    ReleaseMap();
    m_map = map;
    if (map && map->GetReader() != reader && !map->Init(reader, strings)) return false;
    ClearTmcData();
    ClearUserRoadBlocks();
    // A download that is still running was asked for the map before. The mark makes
    // OnExtrasComplete treat its result as an error, and the next DoTMCDownload takes it away.
    m_isOfOldMap = m_isBusy;
    return true;
}

int32_t CTmc::GetMapId() const {
    return GetReader() ? static_cast<int32_t>(m_map->GetMapId()) : -1;
}

void CTmc::SetProvider(ITrafficDLL* provider) {
    if (provider == m_pTrafficDLL) return;
    // Cancelled while the old provider still has this object as its listener: the error it reports
    // is what ends the busy state here. Only then is it detached.
    if (m_isBusy) CancelDownload();
    if (m_pTrafficDLL) m_pTrafficDLL->Init(nullptr);
    m_pTrafficDLL = provider;
    if (provider) provider->Init(this);
}

void CTmc::SetObserver(ITmcObserver* observer) {
    if (!observer && m_observer) {
        // The leaving observer is told while it is still set, so that it can let go of the items
        // before the store drops them.
        Tell(TUpdateType::Clearing);
        m_store.DropItems();
    }
    m_observer = observer;
}

// Downloads

TTmcRequestArea CTmc::MakeRequestArea(const vec2i& position, int32_t radius) const {
    const double factor = m_map->GetReader()->GetMapBaseValues().distanceFactor;
    // The factor of the map stretches its distances, so the radius is divided by it: 100000 at a
    // factor of 1.25 gives 80000. A factor of 0 or less leaves the radius as it is.
    const int32_t half = factor > 0 ? z48Round<int32_t>(radius / factor) : radius;
    const CWGS84Utils& distances = m_map->GetDistances();
    // The box is spanned in metres and its corners are converted back, which makes it reach
    // equally far to all sides of the position.
    const vec2i metres = distances.ConvertMapToMeters(m_map->ToMapRelative(position));
    const recti box = m_map->ToAbsolute(
        recti(distances.ConvertMetersToMap(metres - half), distances.ConvertMetersToMap(metres + half)));
    const auto scale = [](int32_t value) {
        // Multiplied in 64 bits and then limited, since a scaled coordinate may not fit into 32.
        return z48Saturate<int32_t>(int64_t{value} * TTmcRequestArea::kUnitsPerMapUnit);
    };
    TTmcRequestArea area;
    area.mapId = m_map->GetMapId();
    area.box = {scale(box.minX), scale(box.minY), scale(box.maxX), scale(box.maxY)};
    if (const IUIString* strings = m_map->GetUIString()) area.language = strings->GetLanguage();
    return area;
}

void CTmc::DoTMCDownload(const vec2i& position, bool notify, std::optional<z48Api::IProgressListener*> listener) {
    if (!Z48_LOG_UNLESS(m_pTrafficDLL, "DoTMCDownload(): NULL == m_pTrafficDLL!")) return;
    if (m_isBusy || !GetReader()) return;
    constexpr int32_t kUsualRadius = 100000;
    const int32_t wanted = m_preferences ? m_preferences->GetRadius() : 0;
    // Without preferences, or with a radius below 1, the usual one of 100000 is taken.
    const int32_t radius = wanted >= 1 ? wanted : kUsualRadius;
    m_pTrafficDLL->SetRadius(radius);
    m_pTrafficDLL->SetRequestArea(MakeRequestArea(position, radius));
    // The memory that one download may fill. Read lowers it with each piece, so that many small
    // replies share one limit.
    m_room = TTmcContent::kMostMemory;
    // All state is set before the listener and the provider are called, since Start may report an
    // error before it returns.
    m_isBusy = true;
    m_isOfOldMap = false;
    m_notifies = notify;
    m_ownProgress = listener;
    const bool isAsked = z48PTryStep([&] {
        if (z48Api::IProgressListener* const progress = GetProgressListener()) progress->NotifyStart(false);
        if (notify) Tell(TUpdateType::DownloadStarted);
        m_pTrafficDLL->Start();
    });
    // Where the step broke off after the provider had reported an error itself, the busy state is
    // over already, and the end must not be told twice.
    if (!isAsked && m_isBusy) OnExtrasError(kGeneralError);
}

void CTmc::CancelDownload() {
    if (m_pTrafficDLL) m_pTrafficDLL->Cancel();
}

void CTmc::OnExtrasAttach() {
    Tell(TUpdateType::Attached);
}

void CTmc::OnExtrasMessage(int32_t index) {
    const TTrafficMessage* const received = m_pTrafficDLL->GetMessage(index);
    if (received && m_map) {
        // Each single message becomes an addition of its own. One that could not be processed is
        // gathered too, and only logged; an item and road blocks are made just for a message that
        // has links.
        CTmcStore::TAddition addition;
        TTrafficMessageEx message;
        static_cast<TTrafficMessage&>(message) = *received;
        // Its place among the gathered ones, counting from 0, and not the index that the provider
        // uses.
        message.index = m_store.GetGatheredCount();
        CTmcMatcher matcher(*m_map);
        const bool isProcessed = matcher.ProcessMessage(message, addition.links);
        if (isProcessed && message.HasLinks()) FindArea(message);
        CTmcStore::TEntry entry = {std::move(message), nullptr};
        if (entry.message.HasLinks()) {
            CreateItem(entry);
            // Needs the message in the entry, so it comes before the entry is moved into the
            // addition.
            matcher.BuildTmcBlocks(entry.message, addition.links, addition.blocks);
        }
        addition.entries.push_back(std::move(entry));
        m_store.Gather(std::move(addition));
        Z48_LOG_UNLESS(isProcessed, "OnExtrasMessage(): Failed processing TMC message with inx %i", index);
    } else {
        Z48_LOG(Error, "OnExtrasMessage(): Null pointer for message %i", index);
    }
    constexpr float kShare = 60;  // of the whole progress
    const auto total = static_cast<float>(m_pTrafficDLL->GetTotal());
    z48Api::IProgressListener* const progress = GetProgressListener();
    if (progress && total > 0) {
        // The index counts from 0: message 4 of 10 gives 5 / 10 * 60 = 30, and the last one gives
        // 60.
        progress->NotifyProgress(z48Saturate<int32_t>((static_cast<float>(index) + 1) / total * kShare));
    }
}

template <class Take>
bool CTmc::Read(z48PStream& stream, Take take) try {
    // Reads one piece of content and leaves it to the caller, through take, where the messages go.
    // Until the content has been read, nothing is handed on and the remaining room stays as it
    // was. Running out of memory counts as a failed read.
    TTmcContent content;
    content.room = m_room;
    if (!ReadTmcContent(stream, content)) return false;
    m_room = content.room;
    const auto makeEntries = [&](z48std::vector<TTrafficMessageEx>& messages, bool withItems) {
        z48std::vector<CTmcStore::TEntry> entries;
        entries.reserve(messages.size());
        for (TTrafficMessageEx& message : messages) {
            // An area that came with the message is kept; only one without is looked up.
            if (message.areaKey == TTrafficMessageEx::kNoArea) FindArea(message);
            entries.push_back({std::move(message), nullptr});
            if (withItems) CreateItem(entries.back());
        }
        return entries;
    };
    CTmcStore::TAddition addition = {makeEntries(content.messages, true), std::move(content.links),
                                     std::move(content.blocks)};
    // Messages of the user go straight into their own set, whatever take does with the others, and
    // get no items.
    if (!content.userMessages.empty()) m_store.Add(ESet::User, {makeEntries(content.userMessages, false), {}, {}});
    Z48_LOG(Info, "Tmc download: Tmc data size : %d, Tmc links size : %d, Tmc road blocks : %d",
            static_cast<int32_t>(addition.entries.size()), static_cast<int32_t>(addition.links.size()),
            static_cast<int32_t>(addition.blocks.size()));
    take(std::move(addition));
    return true;
} catch (const std::bad_alloc&) {
    Z48_LOG(Error, "m_dqTmcData.push_back() failed! Stl allocation error!");
    return false;
}

std::optional<int32_t> CTmc::OnExtrasData(z48PStream& data, bool replace) {
    if (replace) {
        // This piece begins the data anew: what was gathered before is dropped, and the full room
        // is available again.
        m_store.DropGathered();
        m_room = TTmcContent::kMostMemory;
    }
    const bool isRead = Read(data, [this](auto addition) { m_store.Gather(std::move(addition)); });
    // The count is that of everything gathered so far, not of this piece alone.
    return isRead ? std::optional(m_store.GetGatheredCount()) : std::nullopt;
}

// The listener of one download may go as soon as it knows.
void CTmc::TellEnd(int32_t code) {
    z48Api::IProgressListener* const progress = GetProgressListener();
    // Emptied before the call, because the listener may begin another download in it, and that
    // one's listener must not be wiped out afterwards.
    m_ownProgress.reset();
    if (progress) progress->NotifyComplete(code, nullptr);
}

void CTmc::OnExtrasError(int32_t code) {
    // The code only chooses the line in the log. After that every code goes the same way, 0
    // included: the download counts as failed.
    switch (code) {
        case 0:
            break;
        case -1:
            Z48_LOG(Error, "OnTrafficError: General error!");
            break;
        case -3:
            Z48_LOG(Error, "OnTrafficError: Canceled by user!");
            break;
        case -9:
            Z48_LOG(Error, "OnTrafficError: Not enough disk space!");
            break;
        case -22:
            Z48_LOG(Error, "OnTrafficError: Connection error!");
            break;
        case -25:
            Z48_LOG(Error, "OnTrafficError: Connection required!");
            break;
        case 389:
        case 390:
            Z48_LOG(Error, "OnTrafficError: Server did not respond a long period of time!");
            break;
        case 400:
            Z48_LOG(Error, "OnTrafficError: Internal server errors!");
            break;
        case 440:
            Z48_LOG(Error, "OnTrafficError: Request errors!");
            break;
        default:
            Z48_LOG(Error, "OnTrafficError: uknown error %i", code);
    }
    // Comes before anyone is told, so that a new download can be begun from within the calls
    // below.
    m_isBusy = false;
    m_store.DropGathered();
    const bool notifies = m_notifies;  // whoever hears of the end may begin another download
    TellEnd(code);
    if (notifies) Tell(TUpdateType::DownloadFailed);
}

void CTmc::OnExtrasComplete(int32_t) {
    // The number of messages is not needed, as the store counts its own. A download for an earlier
    // map, or a swap that fails, ends as a general error.
    if (m_isOfOldMap || !z48PTryStep([this] { m_store.SwapGathered(); })) return OnExtrasError(kGeneralError);
    m_isBusy = false;
    Tell(TUpdateType::Clearing);
    // After the swap the old messages are the gathered ones. They are dropped only now, when the
    // observer has been told to clear, because their items belong to them.
    m_store.DropGathered();
    m_expiry.StartOnce(GetLifetime());
    if (m_guidance) m_guidance->OnTrafficChanged();
    // An empty result needs no more than the clearing above.
    if (m_store.GetMessageCount(ESet::Server) > 0) Tell(TUpdateType::Changed);
    TellEnd(0);
    Tell(TUpdateType::DownloadFinished);
}

// Without a connection, or once the user wants no more of them, nobody would ever hear that a road is open again.
void CTmc::TimerEvent() {
    ClearTmcData();
    if (m_guidance) m_guidance->OnTrafficChanged();
}

// Milliseconds. An update that fails, or comes late, changes nothing.
uint32_t CTmc::GetLifetime() const {
    constexpr int32_t kUsual = 2 * 60 * 60;  // seconds
    const int32_t interval = m_preferences ? m_preferences->GetUpdateInterval() : 0;
    // Twice the interval of the updates, so that one of them may fail, but at least two hours:
    // 1800 seconds give 7200000 milliseconds, 10800 give 21600000. Very long intervals are limited
    // to what the timer's 32 bits hold.
    return z48Saturate<uint32_t>(std::max<int64_t>(kUsual, int64_t{interval} * 2) * 1000);
}

// Messages

void CTmc::FindArea(TTrafficMessageEx& message) const {
    IReader* const reader = GetReader();
    const CInstalledMapsList* const maps = reader ? reader->GetInstalledMapsList() : nullptr;
    // The own map comes first, even where another installed one covers the position as well. A
    // negative id means that none does, and the message is marked as unmatched.
    if (reader && reader->IsPositionInMap(message.position)) {
        message.areaKey = reader->GetMapId();
    } else if (const int64_t id = maps ? maps->GetMapIdAtPosition(message.position) : -1; id >= 0) {
        message.areaKey = static_cast<uint32_t>(id);
    } else {
        message.SetUnmatched();
    }
}

void CTmc::CreateItem(CTmcStore::TEntry& entry) const {
    // Without an observer the entry stays without an item, and its message is shown only if it has
    // links.
    if (!m_observer) return;
    entry.item = m_observer->CreateItem();
    entry.item->SetMessage(entry.message.GetIcon(), entry.message.position, entry.message.GetItemText());
}

int32_t CTmc::GetShownCount(ESet set) const {
    return m_store.GetMessageCount(set);
}

// One that has neither roads nor an item was never meant to be seen.
CTmc::TMessage CTmc::GetShownMessage(ESet set, int32_t index) const {
    const CTmcStore::TEntry* const entry = m_store.Find(set, index);
    if (!entry) return {};
    const TTrafficMessageEx& message = entry->message;
    // The item still belongs to the store, so the pointer is good only until the set changes.
    return {message.isProcessed && (message.HasLinks() || entry->item), message.HasLinks(), message.box,
            entry->item.get()};
}

bool CTmc::GetMessageLinks(ESet set, int32_t index, z48std::vector<TRoadBlockItem>& links) const {
    const CTmcStore::TEntry* const entry = m_store.Find(set, index);
    IReader* const reader = GetReader();
    if (m_store.Get(set).links.empty()) return true;
    if (!entry || !reader) return false;
    const std::span<const TTmcLink> found = m_store.Get(set).GetLinksOf(entry->message);
    for (const TTmcLink& link : found) {
        // Links in tiles that are not at hand are left out, yet the answer stays true, for it
        // tells whether the message has links and not whether any were added.
        if (!reader->IsTileAvailable(link.link.tile)) continue;
        const TTileHeader header = reader->GetSearchSysTileData(link.link.tile).header;
        // Turns the record within the tile into a position in the file: with roads at 1000 and a
        // first record at 20, record 5 gives 1025.
        const uint32_t firstRecord = header.roads.position + TRouteLayout(header.roadInfo).firstRecord;
        links.push_back({firstRecord + link.link.record, link.roadClass, entry->message.speedEffect});
    }
    return !found.empty();
}

std::span<const TTmcLink> CTmc::GetRoads(ESet set, int32_t index) const {
    const CTmcStore::TEntry* const entry = m_store.Find(set, index);
    return entry ? m_store.Get(set).GetLinksOf(entry->message) : std::span<const TTmcLink>();
}

// Where two links meet, the road goes on.
void CTmc::GetRoadEnds(ESet set, int32_t index, z48std::vector<vec2i>& ends) const {
    constexpr int32_t kRounding = 2;
    ends.clear();
    z48std::vector<vec2i> points;
    for (const TTmcLink& link : GetRoads(set, index)) {
        if (!m_map || !m_map->IsTileAvailable(link.link.tile)) continue;
        if (m_map->GetLinkDrawPoints(link.link, points) != IReader::Success || points.empty()) continue;
        for (const vec2i& end : {m_map->ToAbsolute(points.front()), m_map->ToAbsolute(points.back())}) {
            // An end that is met a second time is taken out again. Links A-B and B-C first give A
            // and B, then B goes and C comes, which leaves A and C. A closed ring leaves nothing.
            // Ends up to 2 apart count as one, as the points are rounded.
            const auto met =
                std::ranges::find_if(ends, [&](const vec2i& other) { return other.GetDistance(end) <= kRounding; });
            if (met == ends.end()) {
                ends.push_back(end);
            } else {
                ends.erase(met);
            }
        }
    }
}

void CTmc::ClearTmcData() {
    // Told first, while the items still exist that the observer has to let go.
    Tell(TUpdateType::Clearing);
    m_store.Clear(ESet::Server);
    m_expiry.Stop();
}

void CTmc::SaveToLog() const {
    const auto& entries = m_store.Get(ESet::Server).entries;
    if (entries.empty()) return;
    Z48_LOG(Info, "------------ m_dqTmcData ------------");
    for (size_t i = 0; i < entries.size(); ++i) {
        const TTrafficMessageEx& message = entries[i].message;
        Z48_LOG(P, "%i.------------------------", static_cast<int32_t>(i));
        Z48_LOG(P, "Index\t\t : %i", message.index);
        Z48_LOG(P, "Pos\t\t\t : [%i,%i]", message.position.x, message.position.y);
        Z48_LOG(P, "Draw pointer  : %p", static_cast<const void*>(entries[i].item.get()));
    }
}

// Road blocks of the user

TAffectResults CTmc::AddUserRoadBlock(int32_t distance, int32_t segment, CRoutingEngine* engine) {
    // A caller without an engine of its own gets that of the guidance. The guidance is needed in
    // either case, for the place on the route.
    if (!engine && m_guidance) engine = m_guidance->GetRoutingEngine();
    if (!engine || !m_guidance) return TAffectResults::NothingDone;
    if (!engine->HasRoute(false) || !engine->GetDBReader()) return TAffectResults::NoRoute;
    if (distance < 1 && segment < 0) return TAffectResults::NothingDone;

    CUserRoadBlocks blocks(m_store, *engine->GetDBReader(), *engine);
    const std::optional<ITmcGuidance::TPlace> place = m_guidance->GetPlaceOnRoute();
    CTmcStore::TAddition addition;
    // A distance of 1 or more wins over the segment: 500 with segment 3 blocks the road ahead, 0
    // with segment 3 blocks the segment.
    TAffectResults result = distance >= 1 ? blocks.TakeAhead(distance, place) : blocks.TakeSegment(segment, place);
    if (result != TAffectResults::Added || blocks.IsEmpty()) return result;
    result = blocks.Build(addition);
    if (result != TAffectResults::Added) return result;
    for (CTmcStore::TEntry& entry : addition.entries) CreateItem(entry);
    // Nothing is stored until the blocks are built, so a failure leaves the user's set as it was.
    // The guidance hears of it last, when the store already has the new block.
    m_store.Add(ESet::User, std::move(addition));
    Tell(TUpdateType::Changed);
    m_guidance->OnTrafficChanged();
    return TAffectResults::Added;
}

void CTmc::ClearUserRoadBlocks() {
    Tell(TUpdateType::Clearing);
    m_store.Clear(ESet::User);
}

// Streams

bool CTmc::Load(z48PStream& stream) {
    m_room = TTmcContent::kMostMemory;
    // Goes directly into the server's set, as there is no download whose end would have to be
    // awaited.
    return Read(stream, [this](auto addition) { m_store.Add(ESet::Server, std::move(addition)); });
}

bool CTmc::Save(z48PStream& stream, const TServerForm& form) const {
    TTmcContent content;
    const CTmcStore::TSet& server = m_store.Get(ESet::Server);
    for (const CTmcStore::TEntry& entry : server.entries) content.messages.push_back(entry.message);
    for (const CTmcStore::TEntry& entry : m_store.Get(ESet::User).entries) {
        content.userMessages.push_back(entry.message);
    }
    // Only the links of the server are written here; those of the user have their own stream in
    // SaveUserLinks.
    content.links = server.links;
    content.blocks.assign(m_store.GetTmcBlocks().begin(), m_store.GetTmcBlocks().end());
    return WriteTmcContent(stream, content, form);
}

bool CTmc::SaveUserLinks(z48PStream& stream) const {
    const z48std::vector<TTmcLink>& links = m_store.Get(ESet::User).links;
    // A count, then for each link the record, the road class and the word of the tile.
    // LoadUserLinks reads them in the same order, so both must change together. The first write
    // that fails ends it.
    return stream.Write(static_cast<int32_t>(links.size())) && std::ranges::all_of(links, [&](const TTmcLink& link) {
               return stream.Write(link.link.record) && stream.Write(link.roadClass) &&
                      stream.Write(link.link.tile.GetWord());
           });
}

bool CTmc::LoadUserLinks(z48PStream& stream) {
    // Bytes of one link: 4 for the record, 1 for the road class, 4 for the tile.
    constexpr int64_t kSize = 9;
    int32_t count = 0;
    // Checks the count against what is left before anything is built: 27 bytes can hold 3 links,
    // so a count of 4 is refused.
    if (!stream.Read(count) || count > stream.GetRemaining() / kSize) return false;
    CTmcStore::TAddition addition;
    for (int32_t i = 0; i < count; ++i) {
        uint32_t record = 0, tile = 0;
        uint8_t roadClass = 0;
        if (!stream.Read(record) || !stream.Read(roadClass) || !stream.Read(tile)) return false;
        // Only three values are in the stream; the others are set to none.
        addition.links.push_back(
            {{record, TTileId::FromWord(tile)}, TLinkRef::kNone, TTrafficMessageEx::kNone, roadClass, false});
    }
    // Added in one go after the last link, so a stream that ends early changes nothing.
    m_store.Add(ESet::User, std::move(addition));
    return true;
}
