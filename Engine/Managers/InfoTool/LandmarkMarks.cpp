/*
 * Draws the landmarks that the host has marked and the highlighted one as symbols of the label
 * manager, and tells of the latter in a balloon. The lines of the balloon are put together once,
 * when the highlight is set. Each frame reuses them and works out the symbol, its size and the
 * boxes that the balloon should keep off. The balloon follows only when DrawPoi returns true for
 * its symbol, and its rectangle is kept for questions between frames.
 */
#include "Engine/Managers/InfoTool/LandmarkMarks.h"

#include <array>
#include <utility>

#include "Engine/Api/MapPreferences.h"
#include "Engine/Camera/MapController.h"
#include "Engine/Graphics/Overlays/CursorOverlay.h"
#include "Engine/Managers/Labels/LabelMgr.h"
#include "Engine/Managers/Scene/SceneMgr.h"

using z48Api::IAddressInfo;
using z48ApiImpl::CLandmarkImpl;

namespace {

using TBalloonLines = z48std::vector<z48PWString>;

void AddUnlessEmpty(TBalloonLines& lines, const z48Api::IString& text) {
    if (text.GetLength() > 0) lines.emplace_back(text.GetData());
}

// From the settlement up to the country. A city often bears the name of its county.
void AddAreaLines(TBalloonLines& lines, const z48ApiImpl::CAddressInfoImpl& address) {
    // Marks where the area begins, so that its first line is not compared with the name before it:
    // a place named Bonn still gets the line of its city Bonn, but a county Bonn after that adds
    // nothing. An empty field adds no line, so equal names around it still count as neighbours.
    const size_t first = lines.size();
    for (int32_t field = IAddressInfo::Settlement; field <= IAddressInfo::Country; ++field) {
        if (lines.size() == first || lines.back() != address.GetField(field).Text()) {
            AddUnlessEmpty(lines, address.GetField(field));
        }
    }
}

// "<12, b> High St (1000)"
z48PWString GetStreetLine(const z48ApiImpl::CAddressInfoImpl& address) {
    // An empty field gives nothing at all, not even its brackets. The floor is part of the closing
    // text of the house number, so without a house number it is left out as well.
    const auto enclose = [&](const char16_t* open, int32_t field, const z48PWString& close) {
        const z48PWString& text = address.GetField(field).Text();
        return text.IsEmpty() ? z48PWString() : z48PWString(open) + text + close;
    };
    return enclose(u"<", IAddressInfo::HouseNumber, enclose(u", ", IAddressInfo::BuildingFloor, u"") + u"> ") +
           address.GetField(IAddressInfo::Street).Text() + enclose(u" (", IAddressInfo::PostalCode, u")");
}

// The first entry of each of the first three types.
void AddContactLines(TBalloonLines& lines, const z48Api::IContactInfo& contact) {
    // One flag for each type from 0 to Web. The cast to size_t makes a negative type huge, so that
    // the one comparison below rejects it too.
    std::array<bool, z48Api::IContactInfo::Web + 1> isTaken{};
    for (int32_t i = 0; i < contact.GetCount(); ++i) {
        const auto type = static_cast<size_t>(contact.GetType(i));
        // A type counts as taken before its value is looked at: when its first entry has an empty
        // value, no later one steps in.
        if (type >= isTaken.size() || std::exchange(isTaken[type], true)) continue;
        const z48PWString label = contact.GetLabel(i).GetData(), value = contact.GetValue(i).GetData();
        if (!value.IsEmpty()) lines.push_back(label.IsEmpty() ? value : label + u" " + value);
    }
}

TBalloonLines MakeBalloonLines(const CLandmarkImpl& landmark) {
    TBalloonLines lines;
    AddUnlessEmpty(lines, landmark.GetName());
    AddAreaLines(lines, landmark.GetAddressInfo());
    // Unlike its neighbours, this line is added even when it is empty.
    lines.push_back(GetStreetLine(landmark.GetAddressInfo()));
    AddContactLines(lines, landmark.GetContactInfo());
    AddUnlessEmpty(lines, landmark.GetDescription());
    return lines;
}

PoiDrawStructure DescribeMark(const CLandmarkImpl& landmark, bool isInPin, bool isNumbered) {
    const z48Api::ICoordinates& place = landmark.GetQualifiedCoordinates().GetCoordinates();
    return {.icon = landmark.GetIcon().GetId(),
            .position = {z48Round<int32_t>(place.GetLongitude() * C3DCamera::kFinePerDegree),
                         z48Round<int32_t>(place.GetLatitude() * C3DCamera::kFinePerDegree)},
            .units = EPointUnits::Fine,
            .side = isInPin ? PoiDrawStructure::ESide::InPin : PoiDrawStructure::ESide::Centre,
            .badgeNumber = isNumbered ? landmark.GetHashNumber() : -1,
            .isHighlighted = true};
}

// These have the shape of a pin themselves.
bool IsPinIcon(int32_t icon) {
    constexpr int32_t kFirstNumberedPin = 463, kLastNumberedPin = 561;
    return icon == CLandmarkImpl::kDefaultIcon || (icon >= kFirstNumberedPin && icon <= kLastNumberedPin);
}

}  // namespace

bool CLandmarkMarks::SetMarkedLandmarks(const z48Api::ILandmarkList& landmarks, TMode mode) {
    // The mode changes even if the copying fails, and then holds for the marks that have stayed.
    m_mode = mode;
    return m_marked.Assign(landmarks) == z48Api::KNoError;
}

void CLandmarkMarks::DrawMarkedLandmarks(CSceneMgr& scene) const {
    for (const z48Api::ILandmark& marked : m_marked) {
        const auto& landmark = static_cast<const CLandmarkImpl&>(marked);
        if (landmark.GetStoreId() == -1 || !scene.GetController()->IsPointVisible(landmark.GetMapPosition())) continue;
        // Symbol gives neither pin nor number, Pin gives both, and any other mode a pin without a
        // number.
        scene.GetLabelMgr()->DrawPoi(DescribeMark(landmark, m_mode != TMode::Symbol, m_mode == TMode::Pin));
    }
}

// --- The highlight

void CLandmarkMarks::SetHighlightedLandmark(const z48Api::ILandmark* landmark) {
    // Null drops only the copy. The rectangle of the last balloon stays until ForgetBalloonRect is
    // called or another balloon is drawn.
    if (!landmark) return m_highlighted.reset();
    // Copy and lines are both complete before the old highlight is replaced, so running out of
    // memory on the way leaves that one whole.
    auto highlighted = std::make_unique<const CLandmarkImpl>(*landmark);
    m_lines = MakeBalloonLines(*highlighted);
    m_highlighted = std::move(highlighted);
}

// Important articles have larger symbols.
int32_t CLandmarkMarks::GetHighlightPercent() const {
    constexpr int32_t kArticleIcon = 117, kImportant = 1;
    // Needs a highlighted landmark, which DrawHighlight checks first. The first text with a
    // readable scale decides, and later ones are not looked at: "Scale:1" gives 150, "Scale:2"
    // gives 100.
    if (m_highlighted->GetIcon().GetId() != kArticleIcon) return 100;
    for (const z48Api::IString& text : m_highlighted->GetTextList()) {
        int32_t scale = 0;
        if (static_cast<const z48ApiImpl::CStringImpl&>(text).Text().Scan(u"Scale:%d", &scale) == 1) {
            return scale == kImportant ? 150 : 100;
        }
    }
    return 100;
}

void CLandmarkMarks::DrawHighlight(CSceneMgr& scene) {
    if (!m_highlighted || !scene.GetController()->IsPointVisible(m_highlighted->GetMapPosition())) return;
    CLabelMgr& labels = *scene.GetLabelMgr();
    // An icon that is itself a pin is left out, or one pin would stand in another. The permission
    // is never taken back once AllowHighlightInPin has given it.
    const bool isInPin = labels.CheckDisplayMode() && m_mayStandInPin && !IsPinIcon(m_highlighted->GetIcon().GetId());
    PoiDrawStructure symbol =
        DescribeMark(*m_highlighted, isInPin, scene.GetViewOwner()->NumbersLandmarksOf(m_highlighted->GetStoreId()));
    symbol.percent = GetHighlightPercent();
    if (!labels.DrawPoi(symbol)) return;

    CollectNoLabelRects(scene);
    const vec2i target = scene.GetController()->GetCamera().WorldToScreenConst(symbol.position);
    m_balloon = scene.GetRenderer()->DrawInfoToolBalloon(target, &m_highlighted->GetIcon(), m_avoided, m_lines, true);
}

void CLandmarkMarks::CollectNoLabelRects(const CSceneMgr& scene) {
    using enum z48Api::IMapPreferences::EMapRenderingFeature;
    const CLabelMgr& labels = *scene.GetLabelMgr();
    const vec2i symbol = labels.GetSymbolSizes().symbol;
    // Starts the list anew in each frame. The symbol itself comes first because the order is one
    // of importance.
    m_avoided.assign(1, recti(scene.GetRenderer()->WorldToScreen(m_highlighted->GetMapPosition()), symbol.x, symbol.y));
    for (const uint32_t feature : {EMRF_MapScale, EMRF_Fps, EMRF_Compass}) {
        // The map scale is kept clear only while the map is seen from straight above.
        if (feature == EMRF_MapScale && !scene.GetController()->IsTopDown()) continue;
        if (const std::optional<recti> box = scene.GetViewOwner()->GetFeatureBox(feature)) m_avoided.push_back(*box);
    }
    if (scene.GetView()->isCursorVisible && scene.GetScreenOverlay().IsVisible()) {
        m_avoided.push_back(scene.GetScreenOverlay().GetBounds(scene.GetView()->cursor));
    }
    m_avoided.insert(m_avoided.end(), labels.GetNoLabelsRectangles().begin(), labels.GetNoLabelsRectangles().end());
}
