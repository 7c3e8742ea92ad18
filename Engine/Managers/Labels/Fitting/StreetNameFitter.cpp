#include "Engine/Managers/Labels/Fitting/StreetNameFitter.h"

#include <algorithm>

#include "Engine/Managers/Labels/Fitting/LineNames.h"
#include "Platform/Core/Edition.h"
#include "Platform/Text/Script.h"

namespace {

// Zoom levels: beyond these, names may be stacked, spread, and repeated along one run.
constexpr int32_t kLastLevelUnstacked = 97;
constexpr int32_t kLastLevelUnspread = 100;
constexpr int32_t kLastLevelUnrepeated = 104;

// Pixels.
constexpr int32_t kOverhang = 15;  // at the scale 1, beyond each end of a street that is too short
constexpr double kPieceMargin = 5;
constexpr double kRoomToSpread = 20;
constexpr double kWordMargin = 5;
constexpr double kLongRun = 150;
// In widths of the text. Words that lie farther apart are read as the names of two streets.
constexpr double kWidestSpread = 1.8;

// Characters.
constexpr size_t kShortestSpreadWord = 3;
constexpr size_t kShortName = 9;
constexpr size_t kShortWord = 3;

bool IsRoadLike(ELabelKind kind) {
    return IsKindIn(kind, ELabelKind::Border, ELabelKind::Transfer);
}

}  // namespace

void CStreetNameFitter::Begin(CLabelFrame& frame, z48PWTextRef name, std::span<const z48PWString> alternatives,
                              const CLabel* source) {
    m_layout.Begin(frame, name, GetLineNameStore(frame), source);
    m_layout.Measure(name, m_name);
    m_wordCount = SplitWords(name);
    m_alternatives = alternatives;
}

bool CStreetNameFitter::PlaceOnPolyline(std::span<vec2i> polyline, int32_t leastRunLength) {
    if (polyline.size() < 2 || m_name.width <= 0) return false;
    LengthenShortLine(polyline);
    if (PolylineLength(polyline) < m_name.width / 3.0 && IsSmallScale(GetFrame())) return false;

    const ELabelKind kind = GetFrame().GetCurrentKind();
    const bool isRepeated = IsRoadLike(kind) || IsWaterKind(kind) || IsRoadNumberKind(kind);
    CutIntoRuns(polyline, m_runs);
    m_placedText = {};
    m_isRepeat = m_layout.IsNameNear(polyline[0], CLabelNameStore::EReach::Free);
    bool isPlaced = false;
    for (TLabelPath& run : m_runs.Get()) {
        if (run.GetLength() <= leastRunLength || (isPlaced && !isRepeated)) break;
        isPlaced = PlaceOnRun(run) || isPlaced;
    }
    return isPlaced || (!m_isRepeat && GetFrame().zoomLevel > kLastLevelUnstacked && PlaceStackedOnRuns());
}

void CStreetNameFitter::LengthenShortLine(std::span<vec2i> polyline) const {
    if (polyline.size() != 2) return;
    const TSegmentDir line = TSegmentDir::Octagonal(polyline[0], polyline[1]);
    if (line.length >= m_name.width) return;
    const vec2i overhang = ToPixel(line.unit * (kOverhang * GetFrame().scale));
    polyline[0] -= overhang;
    polyline[1] += overhang;
}

// --- In one line

bool CStreetNameFitter::PlaceOnRun(TLabelPath& run) {
    if (GetFrame().zoomLevel <= kLastLevelUnrepeated) return PlaceOnWholeRun(run);
    SplitLongRun(run, m_name.width, m_pieces);
    // A run that is too short for the name may still take a shorter form of it.
    return m_pieces.Get().empty() ? PlaceOnWholeRun(run) : PlaceOnPieces();
}

bool CStreetNameFitter::PlaceOnWholeRun(TLabelPath& run) {
    if (PlaceWordsApart(run, ESpread::OverRun)) return true;
    if (Write(run, m_name)) {
        m_placedText = m_name.text;
        return true;
    }
    if (!m_placedText.empty()) return false;
    if (SpreadAlternative(run, ESpread::OverRun)) return true;
    m_placedText = WriteAlternative(run).value_or(std::u16string_view());
    return !m_placedText.empty();
}

bool CStreetNameFitter::PlaceOnPieces() {
    bool isPlaced = false, followsName = false;
    for (TLabelPath& piece : m_pieces.Get()) {
        if (PlaceWordsApart(piece, ESpread::OverPiece)) {
            isPlaced = true;
            continue;
        }
        followsName = Write(piece, m_name, followsName ? m_name.width : kPieceMargin);
        if (followsName) m_placedText = m_name.text;
        isPlaced = isPlaced || followsName;
    }
    if (isPlaced) return true;
    for (TLabelPath& piece : m_pieces.Get()) {
        isPlaced = SpreadAlternative(piece, ESpread::OverPiece) || WriteAlternative(piece) || isPlaced;
    }
    return isPlaced;
}

bool CStreetNameFitter::Write(TLabelPath& run, const TMeasuredText& text, std::optional<double> leastStart) {
    return m_layout.FitOnRun(run, text, leastStart) && m_layout.DrawGlyphRuns();
}

std::optional<std::u16string_view> CStreetNameFitter::WriteAlternative(TLabelPath& run) {
    if (m_isRepeat) return {};
    for (const z48PWString& alternative : m_alternatives) {
        if (SplitWords(alternative) != m_wordCount) continue;
        m_layout.Measure(alternative, m_other);
        if (Write(run, m_other)) return alternative.View();
    }
    return {};
}

// --- Word by word

bool CStreetNameFitter::MaySpread(const TLabelPath& run, ESpread spread) const {
    const size_t firstBlank = m_name.text.find(u' ');
    return GetFrame().zoomLevel > kLastLevelUnspread && IsRoadLike(GetFrame().GetCurrentKind()) &&
           firstBlank != m_name.text.npos && firstBlank >= kShortestSpreadWord &&
           (spread == ESpread::OverPiece || run.GetLength() > 2 * m_name.width);
}

// The form that the line has already, or the name in full.
bool CStreetNameFitter::PlaceWordsApart(const TLabelPath& run, ESpread spread) {
    if (!MaySpread(run, spread)) return false;
    if (!m_placedText.empty()) return SpreadWords(run, m_placedText, spread);
    // The first of several forms may be the name with its street word split off, which spreads better.
    const bool splitFormLeads =
        m_alternatives.size() >= 3 && m_wordCount <= 3 && m_alternatives[0].View().size() > m_name.text.size();
    return (splitFormLeads && SpreadWords(run, m_alternatives[0], spread)) || SpreadWords(run, m_name.text, spread);
}

// Those with the street word split off are every other one, and come first.
bool CStreetNameFitter::SpreadAlternative(const TLabelPath& run, ESpread spread) {
    if (m_isRepeat || !MaySpread(run, spread)) return false;
    if (!m_placedText.empty()) return SpreadWords(run, m_placedText, spread);
    for (const size_t first : {0u, 1u}) {
        for (size_t i = first; i < m_alternatives.size(); i += 2) {
            if (SpreadWords(run, m_alternatives[i], spread)) return true;
        }
    }
    return false;
}

bool CStreetNameFitter::SpreadWords(const TLabelPath& run, z48PWTextRef text, ESpread spread) {
    if (!SplitRunByWords(run, text, spread)) return false;
    int32_t word = 0;
    for (TLabelPath& piece : m_wordPieces.Get()) {
        m_layout.Measure(m_words.Get(word++), m_other);
        if (m_layout.FitOnRun(piece, m_other, {}, CRunLayout::EPlace::Good)) continue;
        m_layout.TakeBack();
        return false;
    }
    m_placedText = text.View();
    return m_layout.DrawGlyphRuns(run.GetLength() > kLongRun ? std::optional(run.PointAt(run.GetLength() / 2))
                                                             : std::nullopt);
}

// Each word, from the left, gets a piece of the run by its width.
bool CStreetNameFitter::SplitRunByWords(const TLabelPath& run, z48PWTextRef text, ESpread spread) {
    const CRenderer& renderer = GetFrame().renderer;
    const int32_t textWidth = MeasureName(renderer, text);
    if (SplitWords(text, &m_words) < 2 || z48PWTextRef(m_words.Last()).size() < kShortestSpreadWord ||
        run.GetLength() < textWidth + kRoomToSpread) {
        return false;
    }
    if (IsDrawnShaped(text) && HasRTLChar(text)) m_words.Reverse();

    const auto getWidth = [&](int32_t word) {
        const z48PWTextRef letters = m_words.Get(word);
        return MeasureName(renderer, letters) + (letters.size() <= kShortWord ? 1 : 0);
    };
    double total = 0;
    for (int32_t word = 0; word < m_words.Count(); ++word) total += getWidth(word);
    const double gap = m_name.width / (text.size() > kShortName ? 2.0 : 1.0) / (spread == ESpread::OverRun ? 3 : 1);

    m_wordPieces.Clear();
    const double usable = std::min(run.GetLength() - gap, kWidestSpread * textWidth);
    double start = (run.GetLength() - gap - usable) / 2;
    for (int32_t word = 0; word < m_words.Count(); ++word) {
        const int32_t width = getWidth(word);
        const double share = usable * width / total;
        if (!(share - kWordMargin >= width)) return false;
        m_wordPieces.Add().ExtractSubPath(run, start, start + share);
        start += share;
    }
    return true;
}

// --- In lines one above the other

bool CStreetNameFitter::PlaceStackedOnRuns() {
    if (!z48Platform::GetEdition().stacksStreetNames || m_wordCount < 2) return false;
    if (IsWaterKind(GetFrame().GetCurrentKind())) return StackWaterName();
    return std::ranges::any_of(m_runs.Get(), [this](TLabelPath& run) {
        return StackAnyForm(run, ELineBreak::Balanced) || (m_wordCount == 3 && StackAnyForm(run, std::nullopt));
    });
}

// On the longest run that is not near the name.
bool CStreetNameFitter::StackWaterName() {
    const bool endsInSingleLetter = m_name.text.size() > 2 && m_name.text[m_name.text.size() - 2] == u' ';
    if (endsInSingleLetter) return false;
    for (TLabelPath& run : m_runs.Get()) {
        if (m_layout.IsNameNear(ToPixel(run.GetStart()), CLabelNameStore::EReach::Free)) continue;
        if (m_stacked.PlaceStacked(run, m_name.text, ELineBreak::Balanced)) return true;
        return !m_alternatives.empty() && SplitWords(m_alternatives[0]) > m_wordCount &&
               m_stacked.PlaceStacked(run, m_alternatives[0], ELineBreak::BeforeLastWord);
    }
    return false;
}

bool CStreetNameFitter::StackAnyForm(TLabelPath& run, std::optional<ELineBreak> lineBreak) {
    return m_stacked.PlaceStacked(run, m_name.text, lineBreak) ||
           std::ranges::any_of(m_alternatives,
                               [&](const z48PWString& text) { return m_stacked.PlaceStacked(run, text, lineBreak); });
}
