/*
 * Works out which names of a map square are in sight, turns them into labels and hands out the
 * outlines of its areas. UpdateVisibility tries each named place in the copies of the world that
 * the square is drawn in, and notes the outcome in marks that run parallel to the lists of the
 * square's data. The label methods work from these marks, so UpdateVisibility has to come first.
 * The marks belong to one view, while other views may share the data.
 */
#include "Engine/MapRes/WorldMap/WorldView.h"

#include <bit>

#include "Engine/MapRes/WorldMap/Data/WorldMapScene.h"
#include "Engine/MapRes/WorldMap/SquareData.h"
#include "Engine/MapRes/WorldMap/WorldGrid.h"

namespace {

using EName = CSquareData::EName;

TWorldLabel::EMode GetMode(const z48PWString& cityName, bool hasMap) {
    if (cityName.View() != u"台北市") return TWorldLabel::EMode::Plain;
    return hasMap ? TWorldLabel::EMode::TaipeiWithMap : TWorldLabel::EMode::TaipeiWithoutMap;
}

}  // namespace

uint32_t CVisibleSquare::GetIndex() const {
    return m_data->GetKey().index;
}

void CVisibleSquare::Look(const IWorldMapScene& scene, const vec2i& place, TMarks& marks) const {
    const int32_t before = marks.shift;
    marks.isVisible = false;
    // Stops at the first copy that shows the place. When none does, shift is left at the last one
    // tried, so it means something only together with isVisible.
    for (size_t copy = 0; copy < kWorldCopyShifts.size() && !marks.isVisible; ++copy) {
        marks.shift = kWorldCopyShifts[copy];
        marks.isVisible = HasCopy(copy) && scene.IsPointVisible(place + vec2i(marks.shift, 0));
    }
    if (marks.shift != before) marks.isLabelled = false;  // the label must move there
}

void CVisibleSquare::UpdateVisibility(const IWorldMapScene& scene) {
    const std::span cities = m_data->GetCities();
    // Resizing keeps the marks of the elements that were there before, so their labels are not
    // made again when more of the square has been loaded.
    m_cities.resize(cities.size());
    for (size_t i = 0; i < cities.size(); ++i) Look(scene, cities[i].position, m_cities[i]);
    const std::span waters = m_data->GetWaters();
    m_waters.resize(waters.size());
    for (size_t i = 0; i < waters.size(); ++i) {
        // A water without a name is not looked at and stays invisible, so AddWaterLabels does not
        // cast its negative nameId to an unsigned number.
        if (waters[i].nameId >= 0) Look(scene, waters[i].label, m_waters[i]);
    }
}

// Another view may have loaded more of the square since, or found it damaged: the lists need not be of one length.
void CVisibleSquare::AddCityLabels(IWorldMapScene& scene, CZ48WwmReader& reader) {
    const std::span cities = m_data->GetCities();
    for (uint32_t i = 0; i < std::min(cities.size(), m_cities.size()); ++i) {
        const CSquareData::TCity& city = cities[i];
        TMarks& marks = m_cities[i];
        // The current map names the cities of its countries itself.
        marks.isVisible = marks.isVisible && !scene.IsCountryShown(city.country);
        if (!marks.isVisible || marks.isLabelled) continue;

        TWorldLabel label{TWorldLabel::EKind::City, city.position + vec2i(marks.shift, 0), GetIndex(), i};
        const EName found = m_data->ReadName(reader, city.nameId, CZ48WwmReader::EDatabase::Base, label.name);
        // After NotNow the name is asked for again on the next call. Any other result counts as
        // done, so a name that cannot be read is not tried over and over.
        marks.isLabelled = found != EName::NotNow;
        if (found != EName::Read) continue;
        label.isCapital = city.isCapital;
        label.populationClass = city.GetPopulationClass();
        label.mode = GetMode(label.name, scene.GetCurrentMapInfo() != nullptr);
        scene.AddLabel(label);
    }
}

void CVisibleSquare::AddWaterLabels(IWorldMapScene& scene, CZ48WwmReader& reader) {
    const std::span waters = m_data->GetWaters();
    for (uint32_t i = 0; i < std::min(waters.size(), m_waters.size()); ++i) {
        TMarks& marks = m_waters[i];
        if (!marks.isVisible || marks.isLabelled) continue;

        TWorldLabel label{TWorldLabel::EKind::Water, waters[i].label + vec2i(marks.shift, 0), GetIndex(), i};
        const auto nameId = static_cast<uint32_t>(waters[i].nameId);
        const EName found = m_data->ReadName(reader, nameId, m_data->GetDatabase(), label.name);
        marks.isLabelled = found != EName::NotNow;
        if (found == EName::Read) scene.AddLabel(label);
    }
}

const CVisibleSquare::TMarks* CVisibleSquare::FindMarks(ESquareList list, uint32_t element) const {
    if (list == ESquareList::Lands) return nullptr;
    const z48std::vector<TMarks>& marks = list == ESquareList::Waters ? m_waters : m_cities;
    // The pointer holds until UpdateVisibility resizes the lists.
    return element < marks.size() ? &marks[element] : nullptr;
}

bool CVisibleSquare::IsVisible(ESquareList list, uint32_t element) const {
    const TMarks* marks = FindMarks(list, element);
    return marks && marks->isVisible;
}

bool CVisibleSquare::IsLabelled(ESquareList list, uint32_t element) const {
    const TMarks* marks = FindMarks(list, element);
    return marks && marks->isLabelled;
}

void CVisibleSquare::SetLabelled(ESquareList list, uint32_t element) {
    if (TMarks* marks = FindMarks(list, element)) marks->isLabelled = true;
}

void CVisibleSquare::ClearLabelled(ESquareList list, uint32_t element) {
    if (TMarks* marks = FindMarks(list, element)) marks->isLabelled = false;
}

std::span<const vec2i> CVisibleSquare::GetAreaPoints(ESquareList list, uint32_t element,
                                                     z48std::vector<vec2i>& scratch) const {
    const auto find = [element](auto areas) {
        return element < areas.size() ? std::span<const vec2i>(areas[element].points) : std::span<const vec2i>();
    };
    if (list == ESquareList::Cities) return {};
    const std::span points = list == ESquareList::Lands ? find(m_data->GetLands()) : find(m_data->GetWaters());
    // Here the result points straight into the square's data, and the scratch list is left alone.
    // Without any copy the lookup below would have no valid index, since countr_zero of 0 is 32.
    if (HasCopy(0) || !HasCopies()) return points;

    // The lowest bit that is set is the first copy: for copies 1 and 2 m_copies is 0b110,
    // countr_zero gives 1, and the points move by kWorldCopyShifts[1].
    const vec2i shift(kWorldCopyShifts[static_cast<size_t>(std::countr_zero(m_copies))], 0);
    scratch.clear();
    for (const vec2i& point : points) scratch.push_back(point + shift);
    return scratch;
}
