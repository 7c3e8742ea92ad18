/*
 * Runs one keyword step within the areas left by the step before and hands the new areas and
 * places back through the shared path.
 */
#include "native/Search/Kinds/GenericStepSearch.h"

#include "native/ApiValues.h"

using namespace z48Api;

int32_t GenericStepSearch::Run() {
    constexpr int32_t kResults = 15;
    constexpr size_t kLongestPath = 5;
    m_preferences->SetNumberA(kResults);
    m_within = std::move(m_path.areas);
    if (m_index >= 0) {
        auto area = ProduceValue<IAdminArea>();
        if (!m_within || m_within->Get(*area, m_index) != KNoError) return Fail();
        // The chosen area has been read out by now, so the list can be reduced to it alone and
        // limit the step.
        m_within->Clear();
        if (m_within->Add(*area) != KNoError) return Fail();
        if (m_path.chosen.size() < kLongestPath) m_path.chosen.push_back(std::move(area));
    }
    return StartStep({"step search start", "step search progress ", "step search complete; reason #"},
                     m_request.keyword, IStepSearch::EKeyword);
}

void GenericStepSearch::OnComplete(int32_t) {
    m_path.areas = std::move(m_within);
    m_path.places = std::move(m_places);
    Abandon();
}
