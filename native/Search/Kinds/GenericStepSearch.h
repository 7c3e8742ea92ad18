// A walk down the tree of areas by keyword, for the bridge's own use: Java hears nothing of it.
#pragma once

#include <vector>

#include "native/Search/SearchCommand.h"

// What one step leaves to the next.
struct TStepPath {
    std::vector<z48Api::CApiPtr<z48Api::IAdminArea>> chosen;  // the first five
    z48Api::CApiPtr<z48Api::IAdminAreaList> areas;
    z48Api::CApiPtr<z48Api::ILandmarkList> places;
};

class GenericStepSearch final : public SearchCommand {
public:
    // The index names one of the areas of the step before; a negative one leaves them as they are.
    GenericStepSearch(SearchSession& session, TSearchRequest request, TStepPath& path, int32_t index)
        : SearchCommand(session, std::move(request)), m_path(path), m_index(index) {}

private:
    int32_t Run() override;
    void OnComplete(int32_t code) override;
    void OnCancelled() override { Abandon(); }

    TStepPath& m_path;
    int32_t m_index;
};
