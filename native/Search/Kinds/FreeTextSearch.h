// The search from one line of text: the user's saved places first, then the addresses and points of interest of a
// country.
#pragma once

#include <optional>

#include "native/Search/SearchCommand.h"

// Chinese is written without blanks. This puts one behind each sign that ends the name of a province, county, city,
// township or district; nothing when there is no such sign before the end.
std::optional<z48Api::TString> getChineseQuery(const z48Api::IString& query);

// The places nearest first, each once.
z48Api::CApiPtr<z48Api::ILandmarkList> mergeCurrentItems(const z48Api::ILandmarkList& places,
                                                         TSearchPosition reference);

// Where the text has a Chinese form, the engine is asked for both and Java hears the two lists as one.
class OneLineSearch final : public SearchCommand {
public:
    using SearchCommand::SearchCommand;

    void NotifyStart(bool determinate) override;
    void NotifyProgress(int32_t percent) override;

private:
    int32_t Run() override;
    void OnComplete(int32_t code) override;
    void OnCancelled() override;
    bool IsFreeText() const override { return true; }

    int32_t SearchIn(const z48Api::IAdminArea& area);
    TSearchPosition ChooseProbe(const z48Api::IAdminArea& area) const;
    void ChooseSources();
    // Answers how many Java has heard of.
    int32_t CallbackWendmark() const;
    z48Api::EApiResult StartQuery(const z48Api::IString& query);
    bool StartChineseQuery();
    void CallBackFreeTextSearchResults();

    bool m_hasQueried = false;
    bool m_needMergeResults = false;  // the second query has begun
};
