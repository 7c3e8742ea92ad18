/*
 * Finds the text of a route's manoeuvres among the user interface strings of the map.
 * UpdateTurnTexts walks the segments and asks GetTurnText, which leaves roundabouts to
 * GetRoundaboutText and puts the number of a signposted exit into a form of its own. For the rest,
 * the value of the kind is itself the number of the string, so the two numberings must stay in
 * step.
 */
#include "SearchSys/src/Routing/Turns/TurnTexts.h"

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
    // Exit 1 takes string 57 and exit 8 string 64; from 9 on all share 65, which is why the number
    // itself is passed along as a filler.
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

void CRoutingEngine::UpdateTurnTexts() {
    if (!m_pDBReader) return;
    for (TPathSegment& segment : m_route.segments) {
        if (segment.isNamedHere) segment.text = GetTurnText(segment, *m_pDBReader);
    }
}
