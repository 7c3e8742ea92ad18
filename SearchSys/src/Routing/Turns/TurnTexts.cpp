#include "SearchSys/src/Routing/Turns/TurnTexts.h"

#include <algorithm>
#include <memory>

#include "Platform/Core/Assert.h"
#include "Platform/Text/StrOps.h"
#include "SearchSys/src/Common/3DFile.h"
#include "SearchSys/src/Routing/PRRouting.h"
#include "SearchSys/src/Routing/Turns/Roundabouts.h"

namespace {

// Besides those that have the number of their kind.
enum ETurnText : int32_t {
    kNumberedExitText = 37,
    kFirstOrdinalText = 57,  // up to "eighth"
    kHigherOrdinalText = 65,
};

z48PWString GetRoundaboutText(int32_t exitNumber, const C3DFile& map) {
    if (exitNumber == TRoundaboutExit::kUnknown) return map.GetStringUI(static_cast<int32_t>(EManoeuvre::Silent));
    constexpr int32_t kLongestForm = 297;
    const z48PWString form = map.GetStringUI(static_cast<int32_t>(EManoeuvre::EnterRoundabout));
    Z48_ASSERT_AS(form.GetLength() <= kLongestForm,
                  "wcslen(m_pDBReader->GetStringUI(eStringTurnIntoRoundabout)) < "
                  "((kLINK_SIGN_EXIT_NR_MAX_LEN + 2) * kLINK_MAX_SIGNS) - 2");
    z48PWString ordinal, text;
    z48FillPlaceholders(ordinal,
                        map.GetStringUI(std::min<int32_t>(kFirstOrdinalText + exitNumber - 1, kHigherOrdinalText)),
                        exitNumber);
    z48FillPlaceholders(text, form, ordinal);
    return text;
}

}  // namespace

z48PWString GetTurnText(const TPathSegment& segment, const C3DFile& map) {
    if (segment.kind == EManoeuvre::EnterRoundabout) return GetRoundaboutText(segment.exitNumber, map);
    if (segment.exitSign.IsEmpty()) return map.GetStringUI(static_cast<int32_t>(segment.kind));
    z48PWString text;
    z48FillPlaceholders(text, map.GetStringUI(kNumberedExitText), segment.exitSign);
    return text;
}

void TRoadName::Read(C3DFile& map, const TLinkAllData& data) {
    constexpr int32_t kMostNumbers = 16;
    const CHelperFunctions::TNamedLink source{map, data.link, data.roadClass, data.traits, data.countryCode};
    link = data.link;
    text = data.name;
    numbers.resize(kMostNumbers);
    const int32_t count = CHelperFunctions::_ProcessLinkName(text, &source, numbers);
    numbers.resize(static_cast<size_t>(std::clamp(count, 0, kMostNumbers)));
    // The great roads are called by their numbers.
    voice.AssignA(count > 0 && data.roadClass <= 1 ? z48PATextRef("") : data.voiceName);
}

void CRoutingEngine::UpdateTurnTexts() {
    if (!m_pDBReader) return;
    for (TPathSegment& segment : m_route.segments) {
        if (segment.isNamedHere) segment.text = GetTurnText(segment, *m_pDBReader);
    }
}

void CRoutingEngine::UpdateRoadNames() {
    if (!m_pDBReader || !m_pDBReader->GetReader()) return;
    const auto data = std::make_unique<TLinkAllData>();
    TRoadName name;
    for (TPathSegment& segment : m_route.segments) {
        if (!segment.namedLink.IsValid()) continue;
        if (m_pDBReader->GetLinkDrawData(segment.namedLink, *data, true) != IReader::Success) continue;
        name.Read(*m_pDBReader, *data);
        // What has a name has one in every language: this one can't be read.
        if (name.text.IsEmpty()) continue;
        segment.road = name.text;
        segment.roadVoice = name.voice;
    }
}
