// Which layers are shown at which altitude, and the file that tells it.
//
// The file has a line for each layer, in the order of the layers: its letters, then the levels of the still, the moving
// and the zooming view, as in "R100: 62, 62, 62". Layers may share their letters, and lines may be missing.
#include <algorithm>
#include <string_view>

#include "Engine/ApiImpl/Values/ApiContext.h"
#include "Engine/ApiImpl/Values/OutOfMemory.h"
#include "Engine/Camera/ZoomLevels.h"
#include "Engine/Layers/LayerMgr.h"
#include "Platform/Core/Log.h"
#include "Platform/Core/Numbers.h"
#include "Platform/Core/System.h"
#include "Platform/IO/FileUtils.h"
#include "Platform/Text/NumberText.h"

using z48Api::EApiResult;
using z48ApiImpl::TextOf;
using enum z48Api::ILayerManager::EGroup;

namespace {

// As the API counts them.
constexpr int32_t kNearestLevel = ZoomLevels::kNearest - ZoomLevels::kFarthest;

z48PWString GetFilePath(const z48Api::IString& path) {
    z48PWString file(TextOf(path));
    if (!file.IsEmpty()) return file;
    z48PSystem::GetAppResBasePath(file, z48PSystem::Primary);
    return file + u"Data/Res/LayersVisibilities.dat";
}

// False also for a file with an erased sector: the levels around it would be taken for others.
bool ReadText(z48PWTextRef path, z48std::vector<char>& text) {
    constexpr auto isErased = [](char unit) { return unit == '\0' || unit == '\xFF'; };
    z48PBinFile file(path, z48PBinFile::ReadOnly);
    // A file that did not open gets -1 and fails the first test below. The upper bound is there
    // because Read counts in 32 bits.
    const int64_t size = file.IsOpen() ? file.GetSize() : -1;
    return size >= 0 && size <= UINT32_MAX && z48std::TryResize(text, static_cast<size_t>(size)) &&
           file.Read(text.data(), static_cast<uint32_t>(size)) == size && std::ranges::none_of(text, isErased);
}

// Reads the levels and leaves the text where the last of them begins. False when their separators are missing.
bool ReadLevels(std::string_view& text, CLayer::TLevels& levels) {
    constexpr std::string_view kEnds[] = {",", ",", "\r\n"};
    // For "62, 50, 40\r\n" the first pass finds the comma at 2, parses "62" and cuts 4 characters,
    // which leaves "50, 40\r\n". The third number is parsed but not cut, so the search for the
    // next layer goes on from "40\r\n".
    for (size_t i = 0; i < levels.size(); ++i) {
        const size_t end = text.find(kEnds[i]);
        if (end == text.npos) return false;
        levels[i] = z48Saturate<int32_t>(z48ParseInteger(text.substr(0, end)));
        if (i + 1 < levels.size()) text.remove_prefix(std::min(end + 2, text.size()));  // and the blank
    }
    return true;
}

}  // namespace

// Numbers in a group run from 0 without gaps: the first one that Find doesn't know ends the group,
// and layers behind a gap would keep their old state.
void CLayerMgr::UpdateVisibility(float altitude, bool topDown) {
    for (uint32_t i = 0; i < kLayerGroups; ++i) {
        const auto group = static_cast<ELayerGroup>(i);
        uint32_t number = 0;
        while (CLayer* const layer = m_layers.Find(group, number)) {
            layer->SetVisibleAtScale(IsVisibleAtScale(group, number, altitude, topDown));
            ++number;
        }
    }
}

// The layer must exist, since Find's answer is used unchecked. A level below 0 in the present view
// mode hides it at any altitude, POIs included, before their size is looked at.
bool CLayerMgr::IsVisibleAtScale(ELayerGroup group, uint32_t layer, float altitude, bool topDown) const {
    // The names of small roads would fill a view that looks ahead.
    constexpr uint32_t kFirstSmallNames = 8, kLastSmallNames = 14;
    constexpr float kSmallNamesAltitude = 380;

    const CLayer::TLevels& levels = m_layers.Find(group, layer)->GetLevels();
    const int32_t level = levels[m_view.GetViewMode()];
    if (level < 0) return false;
    // For POIs the stored number is a size, not a zoom level, and that of the still view decides
    // in all modes.
    if (group == ePois) return IsPoiLayerVisibleAtScale(levels[CLayer::eStill]);
    if (group == eSymbols && layer >= kFirstSmallNames && layer <= kLastSmallNames && !topDown &&
        altitude > kSmallNamesAltitude && m_view.IsFollowingPosition()) {
        return false;
    }
    // A higher level lies nearer to the ground, so the layer appears once the camera has sunk
    // below the altitude of its level; exactly at that altitude it is still hidden.
    return m_view.GetAltitudeOfZoomLevel(level) > altitude;
}

// With size 40 and a scale of 0.5 at the lower edge the product is 20: POIs are shown if their
// icons take 20 pixels, and hidden if they take 21.
bool CLayerMgr::IsPoiLayerVisibleAtScale(int32_t size) const {
    return static_cast<float>(size) * m_view.GetBottomScreenScale() >= static_cast<float>(GetPoiIconPixels());
}

bool CLayerMgr::GetLayerVisibility(ELayerGroup group, uint32_t layer, uint32_t modifier) const {
    if (group == eCities) return IsPlaceVisible(layer, modifier);
    if (group == ePois) return IsPoiVisible(layer, modifier);
    const CLayer* const found = Find(group, layer);
    return found && found->IsVisible();
}

bool CLayerMgr::IsPlaceVisible(uint32_t layer, uint32_t modifier) const {
    // What else a place is.
    enum : uint32_t { Important = 2, Simple = 3, SimpleToo = 4, Always = 5 };
    const CLayer* const found = Find(eCities, layer);
    if (!found) return false;
    if (modifier == Always) return true;
    // 0, 1 and anything above 5 ask for the place's own layer alone. 2 to 4 need a POI layer as
    // well: 2 the very important one, 3 and 4 the simple one, and layer 0 is then never visible.
    if (modifier < Important || modifier > SimpleToo) return found->IsVisible();
    const CLayer* const poi = m_layers.Find(ePois, modifier == Important ? eVeryImportantPoi : eSimplePoi);
    return layer != 0 && poi->IsVisible() && found->IsVisible();
}

bool CLayerMgr::IsPoiVisible(uint32_t layer, uint32_t modifier) const {
    constexpr uint32_t kImportantByType = 1, kWiki = 117;
    const CLayer* const found = Find(ePois, layer);
    if (!found) return false;
    const auto isShown = [this](uint32_t shown) { return m_layers.Find(ePois, shown)->IsVisible(); };
    if (modifier == kNumPoiTypes) return layer != eVeryImportantPoi && isShown(eSimplePoi);
    if (modifier == kNoModifier) return found->IsVisible();
    switch (layer) {
        case eVeryImportantPoi:
            // Layer 1 decides here, not the layer that was asked for, together with the user's
            // choice of categories.
            return isShown(kImportantByType) && m_view.IsPoiTypeShown(modifier);
        case eSimplePoi:
            return found->IsVisible() && m_view.IsPoiTypeShown(modifier);
        case eCustomPoi:
        case eTrafficPoi:
        case eSafetyCameraPoi:
            return found->IsVisible();
        default:
            // The remaining layers do not answer for themselves: 117 follows the wiki layer, other
            // modifiers the weather layer.
            return isShown(modifier == kWiki ? eWikiPoi : eWeatherPoi);
    }
}

// POIs are left out because their numbers are sizes. A missing layer and one switched off both
// give -1 and fall below the range, whose upper end is the level at altitude 0.
bool CLayerMgr::IsLayerInZoomRange(ELayerGroup group, uint32_t layer) const {
    const CLayer* const found = group == ePois ? nullptr : Find(group, layer);
    const int32_t level = found ? found->GetLevels()[CLayer::eStill] : -1;
    return level >= 1 && level <= m_view.GetZoomLevelForAltitude(0);
}

// ---- The levels, as the API counts them

int32_t CLayerMgr::GetStillViewLevel(int32_t group, int32_t item) const {
    return GetLevel(group, item, CLayer::eStill, EVersion::Current);
}
int32_t CLayerMgr::GetMovingLevel(int32_t group, int32_t item) const {
    return GetLevel(group, item, CLayer::eMoving, EVersion::Current);
}
int32_t CLayerMgr::GetZoomingLevel(int32_t group, int32_t item) const {
    return GetLevel(group, item, CLayer::eZooming, EVersion::Current);
}
int32_t CLayerMgr::GetDefaultStillViewLevel(int32_t group, int32_t item) const {
    return GetLevel(group, item, CLayer::eStill, EVersion::Default);
}
int32_t CLayerMgr::GetDefaultMovingLevel(int32_t group, int32_t item) const {
    return GetLevel(group, item, CLayer::eMoving, EVersion::Default);
}
int32_t CLayerMgr::GetDefaultZoomingLevel(int32_t group, int32_t item) const {
    return GetLevel(group, item, CLayer::eZooming, EVersion::Default);
}
EApiResult CLayerMgr::SetStillViewLevel(int32_t group, int32_t item, int32_t level) {
    return SetLevel(group, item, CLayer::eStill, level);
}
EApiResult CLayerMgr::SetMovingLevel(int32_t group, int32_t item, int32_t level) {
    return SetLevel(group, item, CLayer::eMoving, level);
}
EApiResult CLayerMgr::SetZoomingLevel(int32_t group, int32_t item, int32_t level) {
    return SetLevel(group, item, CLayer::eZooming, level);
}

int32_t CLayerMgr::GetLevel(int32_t group, int32_t item, CLayer::EViewMode mode, EVersion version) const {
    if (group < 0 || group >= static_cast<int32_t>(kLayerGroups)) return z48Api::KNotSupported;
    // The item is not the layer's number: the table translates it, and a negative answer means
    // that it lists no such item.
    const int32_t layer = CLayerTable::FindListed(group, item);
    if (layer < 0) return z48Api::KNotFound;
    const int32_t level = m_layers.Find(group, static_cast<uint32_t>(layer))->GetLevels(version)[mode];
    // Camera level 62 goes out as 45, since the farthest level is 17. Off (-1) and the sizes of
    // POIs are no zoom levels and pass unshifted.
    return level == -1 || group == ePois ? level : level - ZoomLevels::kFarthest;
}

EApiResult CLayerMgr::SetLevel(int32_t group, int32_t item, CLayer::EViewMode mode, int32_t level) {
    if (group < 0 || group >= static_cast<int32_t>(kLayerGroups)) return z48Api::KNotSupported;
    const int32_t number = CLayerTable::FindListed(group, item);
    if (number < 0) return z48Api::KNotFound;
    // 45 becomes 62, and 200 is first cut to 104 and becomes 121, the nearest level. Cutting
    // before adding also keeps very large numbers from overflowing. -1 stays as it is, because it
    // means off.
    if (group != ePois && level != -1) level = std::min(level, kNearestLevel) + ZoomLevels::kFarthest;

    const auto layer = static_cast<uint32_t>(number);
    for (CLayer* const changed : {m_layers.Find(group, layer), m_layers.FindFollower(group, layer)}) {
        if (changed) changed->SetLevel(mode, level);
    }
    // The level of the still view doubles as the layer's switch; setting the moving or zooming
    // level leaves the switch alone.
    if (mode == CLayer::eStill) m_layers.Find(group, layer)->SetEnabled(level != -1);
    // What UpdateVisibility worked out from the old levels is stale until the view runs it again
    // through this call.
    m_view.OnLevelsChanged();
    return z48Api::KNoError;
}

// ---- The file

EApiResult CLayerMgr::LoadLayersVisibilities(const z48Api::IString& path) {
    return z48ApiImpl::CatchOutOfMemory([&] {
        z48std::vector<char> text;
        if (!ReadText(GetFilePath(path), text)) return z48Api::KIoError;

        // Levels are collected first and set at the end, so a line that can't be read returns
        // KIoError with all layers as they were.
        z48std::vector<std::pair<CLayer*, CLayer::TLevels>> found;
        std::string_view rest(text.data(), text.size());
        // The text is searched forwards alone. That is why layers with the same letters take
        // successive lines, and why a layer whose letters are not found keeps its levels and
        // leaves the place for the next one.
        for (CLayer& layer : m_layers) {
            const size_t line = rest.find(layer.GetCode());
            if (line == rest.npos) continue;
            const size_t blank = rest.find(' ', line);
            if (blank == rest.npos) break;
            rest.remove_prefix(blank + 1);
            if (!ReadLevels(rest, found.emplace_back(&layer, CLayer::TLevels()).second)) return z48Api::KIoError;
        }
        for (const auto& [layer, levels] : found) layer->SetAllLevels(levels);
        return z48Api::KNoError;
    });
}

EApiResult CLayerMgr::SaveLayersVisibilities(const z48Api::IString& path, bool overwrite) {
    return z48ApiImpl::CatchOutOfMemory([&] {
        if (!overwrite && z48PFileUtils::GetFileSize(GetFilePath(path)) >= 0) return z48Api::KAlreadyExists;
        z48PFileReplacement file(GetFilePath(path));
        bool isSaved = file.IsOpen();
        for (const CLayer& layer : m_layers) {
            const auto& [still, moving, zooming] = layer.GetLevels();
            z48PAString line;
            // Must match what loading looks for: a blank after the letters, comma and blank
            // between the numbers, \r\n at the end. The levels go out as camera levels, and
            // loading sets them again without a shift.
            line.Format("%s: %d, %d, %d\r\n", layer.GetCode(), still, moving, zooming);
            isSaved = isSaved && file.GetFile().WriteText(line);
        }
        return isSaved && file.Commit() ? z48Api::KNoError : z48GetLastErrorCode();
    });
}
