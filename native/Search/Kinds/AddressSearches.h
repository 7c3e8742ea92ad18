// The searches for streets, postcodes and house numbers, and for the address at a position.
#pragma once

#include "native/Search/Kinds/AreaSearches.h"

// What they share: the report. A cancelled one reports its empty list like any other.
class AddressSearch : public SearchCommand {
public:
    using SearchCommand::SearchCommand;

protected:
    void OnComplete(int32_t code) override;
    void OnCancelled() override { OnComplete(z48Api::KCancelled); }
    // As PrepareStep, for so many addresses as Java wants. Where the last search has left a list of places this one has
    // one too, and so Java hears a start even if nothing is found.
    [[nodiscard]] bool PrepareAddressStep(int32_t adminID);
    int32_t StartAddressStep(const z48Api::IString& keyword, int32_t scenario);
};

class StreetSearch final : public AddressSearch {
public:
    using AddressSearch::AddressSearch;

private:
    int32_t Run() override;
};

// The areas, inside the chosen one, that have such a street.
class StreetAreaSearch final : public AdminEnumSearch {
public:
    using AdminEnumSearch::AdminEnumSearch;

private:
    int32_t Run() override;
    void OnComplete(int32_t code) override;
};

class ZipCodeSearch final : public AddressSearch {
public:
    using AddressSearch::AddressSearch;

private:
    int32_t Run() override;
};

// In one of the places that the search before has found. Its own results take their place.
class HouseNumberSearch final : public AddressSearch {
public:
    using AddressSearch::AddressSearch;

private:
    int32_t Run() override;
};

class ReverseGeoCodeSearch final : public AddressSearch {
public:
    using AddressSearch::AddressSearch;

private:
    int32_t Run() override;
};

// The same in two passes: the area at the position, then the streets around it in that area.
class TwoStepReverseSearch final : public AddressSearch {
public:
    using AddressSearch::AddressSearch;

private:
    int32_t Run() override;
    void OnComplete(int32_t code) override;
    void OnCancelled() override;
    int32_t GetStep2Admin();
    int32_t MatchStreet();

    bool m_isStep2AdminDone = false;
};
