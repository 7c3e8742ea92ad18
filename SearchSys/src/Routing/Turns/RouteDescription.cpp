// A route in words: for those who travel it, and in files for those who look into it.
#include <algorithm>

#include "Engine/Api/CommonSettings.h"
#include "Engine/StringRes/UIString.h"
#include "Platform/Core/System.h"
#include "Platform/IO/FileUtils.h"
#include "Platform/Text/Script.h"
#include "Platform/Text/StrOps.h"
#include "SearchSys/src/Common/3DFile.h"
#include "SearchSys/src/Common/HelperFunctions.h"
#include "SearchSys/src/Routing/PRRouting.h"
#include "SearchSys/src/Routing/Turns/Lanes.h"
#include "SearchSys/src/Routing/Turns/SignTexts.h"

namespace {

struct TRouteWording {
    const IUIString& strings;
    bool isImperial;

    z48PWString Distance(uint32_t metres) const {
        z48PWString text;
        CHelperFunctions::FormatDistance(text, metres, isImperial, strings);
        return text;
    }

    // Less than a second is not told.
    z48PWString DistanceAndTime(uint32_t metres, uint32_t seconds) const {
        z48PWString time;
        CHelperFunctions::FormatDuration(time, seconds, strings);
        return time.IsEmpty() ? Distance(metres) : Distance(metres) + u" (" + time + u")";
    }

    bool DescribeSummary(z48PWStringBase& text, const TRoute& route, int32_t index) const {
        constexpr int32_t kFirstLabel = 50;  // fastest and shortest for each vehicle, then walking
        const uint32_t mode = route.result.transportMode;
        if (route.segments.empty() || mode > TRouteChoices::Walking) return false;
        const bool isShortest = route.result.routeType != TRouteChoices::Fastest && mode != TRouteChoices::Walking;

        uint32_t metres = route.segments.back().distanceFromStart, seconds = route.segments.back().timeFromStart;
        if (index >= 0) {
            const auto from = route.segments.begin() + index;
            const auto to = std::ranges::find(from, route.segments.end() - 1, EManoeuvre::Arrival, &TPathSegment::kind);
            metres = to->distanceFromStart - from->distanceFromStart;
            seconds = to->timeFromStart - from->timeFromStart;
        }
        const z48PWString label = strings.GetText(kFirstLabel + static_cast<int32_t>(mode) * 2 + isShortest);
        text.Assign(label + u" " + DistanceAndTime(metres, seconds));
        return true;
    }

    bool DescribeRoad(z48PWStringBase& text, const TPathSegment& segment, bool withTime) const {
        constexpr int32_t kOnRoad = 55, kWithoutRoad = 56;
        if (segment.distance == 0) return false;
        const z48PWString length =
            withTime ? DistanceAndTime(segment.distance, segment.time) : Distance(segment.distance);
        const z48PWString form = strings.GetText(segment.road.IsEmpty() ? kWithoutRoad : kOnRoad);
        const bool isRoadFirst = !segment.road.IsEmpty() && HasRTLChar(form);
        z48FillPlaceholders(text, form, isRoadFirst ? segment.road : length, isRoadFirst ? length : segment.road);
        return true;
    }
};

z48PWString DumpSegmentFields(const TPathSegment& segment) {
    z48PWString text, line;
    const auto add = [&](const char16_t* format, const auto& value) {
        line.Format(format, value, u"\r\n");
        text.Append(line);
    };
    const bool hasTraffic = segment.trafficClass >= 0;
    add(u"Name:\t%s%s", segment.text);
    add(u"Road: %s%s", segment.road);
    add(u"Road Voice: %s%s", segment.roadVoice);
    add(u"Sign: %s%s", segment.sign);
    add(u"Sign Voice: %s%s", segment.signVoice);
    add(u"Traffic: %s%s", segment.trafficText);
    add(u"Traffic class: %i%s", segment.trafficClass);
    add(u"Traffic speed: %i%s", hasTraffic ? int32_t{segment.trafficPercent} : -1);
    add(u"RA exit number: %i%s", segment.exitNumber);
    add(u"Next wp seg:\t%i%s", segment.nextWaypoint);
    add(u"Link id:\t%i%s", segment.link);
    add(u"Dist:\t%i%s", segment.distance);
    add(u"Time:\t%i%s", segment.time);
    add(u"Turn id:\t%i%s", static_cast<int32_t>(segment.kind));
    add(u"Flags:\t%i%s", int32_t{static_cast<int8_t>(segment.flags)});
    add(u"Cumulate dist:\t%i%s", segment.distanceFromStart);
    add(u"Cumulate time:\t%i%s", segment.timeFromStart);
    return text;
}

z48PWString DumpSegmentWords(const CRoutingEngine& engine, int32_t index) {
    z48PWString text = engine.GetPathSegments()[index].text + u" ", part;
    if (engine.GetRouteDescription(part, ERouteDescription::RoadWithTime, index)) text.Append(part).Append(u" ");
    if (engine.GetRouteDescription(part, ERouteDescription::Lanes, index)) text.Append(part).Append(u" ");
    if (engine.GetRouteDescription(part, ERouteDescription::Signpost, index)) text.Append(part);
    return text + u"\r\n";
}

}  // namespace

bool CRoutingEngine::GetRouteDescription(z48PWStringBase& text, ERouteDescription kind, int32_t index) const {
    text.Clear();
    const IUIString* const strings = m_pDBReader ? m_pDBReader->GetUIString() : nullptr;
    const int32_t lowest = kind == ERouteDescription::Summary ? -1 : 0;
    if (!strings || index < lowest || index >= std::ssize(m_route.segments)) return false;
    // The dumps of a calculation are written on its thread, which must not ask the settings.
    const z48Api::ICommonSettings* const settings = IsComputing() ? nullptr : m_preferences.GetSettings();
    const TRouteWording wording{*strings, settings ? settings->GetUseImperial() : m_choices.isImperial};
    if (kind == ERouteDescription::Summary) return wording.DescribeSummary(text, m_route, index);

    const TPathSegment& segment = m_route.segments[index];
    switch (kind) {
        case ERouteDescription::Road:
        case ERouteDescription::RoadWithTime:
            return wording.DescribeRoad(text, segment, kind == ERouteDescription::RoadWithTime);
        case ERouteDescription::Lanes:
            text.Assign(GetLaneText(EvaluateLanes(m_route.segments, index), segment.kind, *strings));
            return segment.lanes.count > 0;
        case ERouteDescription::Signpost:
            text.Assign(GetSegmentTexts(segment.signVoice, segment.sign).ToLine());
            return !segment.sign.IsEmpty();
        default:
            return false;
    }
}

bool CRoutingEngine::DumpPathSegments(z48PWTextRef path, bool asFields) const {
    z48PFileReplacement file(path);
    if (!file.IsOpen()) return false;
    const z48PWString rule = z48PWString(64, u'-') + u"\r\n";
    z48PWString text;
    for (int32_t i = 0; i < std::ssize(m_route.segments); ++i) {
        text.Format(u"%i %s", i, rule);
        text.Append(asFields ? DumpSegmentFields(m_route.segments[i]) : DumpSegmentWords(*this, i));
        if (!file.GetFile().WriteText(z48PAString(z48PWTextRef(text)))) return false;
    }
    return file.CommitUnsynced();
}

void CRoutingEngine::DumpSearchFiles(int32_t number, bool links, bool segments, bool words) const {
    z48PWString folder, path;
    z48PSystem::GetAppResBasePath(folder, z48PSystem::Secondary);
    const auto getPath = [&](const char16_t* format) -> z48PWTextRef {
        path.Format(format, folder, number);
        return path;
    };
    if (links) DumpPathLinks(getPath(u"%sData/Searching/Links%i.txt"));
    if (segments) DumpPathSegments(getPath(u"%sData/Searching/Segments%i.txt"), true);
    if (words) DumpPathSegments(getPath(u"%sData/Searching/Text%i.txt"), false);
}
