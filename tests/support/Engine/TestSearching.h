// Asks a started engine for places, as an application does.
//
//     TestSearching searching(phone);
//     ASSERT_EQ(searching.Find("krone"), z48Api::KNoError);
//     searching.GetNames();
#pragma once

#include "Engine/Api/Search.h"
#include "Engine/ApiImpl/SearchPreferencesImpl.h"
#include "tests/support/Engine/TestRouting.h"
#include "tests/support/TestText.h"

inline z48ApiImpl::CStringImpl ApiText(const std::string& utf8) {
    return z48ApiImpl::CStringImpl(Wide(utf8));
}

inline std::string Narrow(const z48Api::IString& text) {
    return z48PAString(z48ApiImpl::TextOf(text)).c_str();
}

// Of landmarks or areas; the list may be null.
template <class Item>
std::vector<std::string> NamesOf(const z48Api::IList<Item>* list) {
    std::vector<std::string> names;
    for (int32_t i = 0; list && i < list->GetCount(); ++i) names.push_back(Narrow(list->Get(i)->GetName()));
    return names;
}

// It must go before the engine does, and not while its search runs.
class TestSearching : public z48Api::IProgressListener {
public:
    static constexpr int32_t kPois = 0x06000000;  // their store

    explicit TestSearching(TestPhone& started)
        : phone(started), preferences(started.GetEngine().GetLandmarkStoreManager()) {
        EXPECT_EQ(phone.GetEngine().Produce(service), z48Api::KNoError);
        const z48ApiImpl::CCoordinatesImpl marketPlace = TestRouting::TPlace{0, 0}.ToCoordinates();
        preferences.SetPosition(&marketPlace);
        preferences.SetSwitchB(true);
        preferences.SetSwitchG(true);
        preferences.GetStoreSelection().AddStore(kPois);
    }

    z48Api::EApiResult Request(const std::string& text, const z48Api::IGeographicArea* area = nullptr) {
        results.Clear();
        return service->FreeTextSearch(results, this, ApiText(text), area, &preferences, 1);
    }
    // Given what an operation has answered: the code with which it is refused, or ends.
    int32_t Wait(z48Api::EApiResult answer = z48Api::KNoError) {
        if (answer) return answer;
        EXPECT_TRUE(phone.TickUntil([this] { return !isRunning; }));
        return ends.empty() ? 1 : ends.back();
    }
    int32_t Find(const std::string& text, const z48Api::IGeographicArea* area = nullptr) {
        return Wait(Request(text, area));
    }
    std::vector<std::string> GetNames() const { return NamesOf(&results); }
    // Of the search that runs.
    int32_t GetPercent() const { return m_percent; }

    void NotifyStart(bool) override {
        EXPECT_FALSE(std::exchange(isRunning, true)) << "two starts without an end";
        m_percent = -1;
        Do(onStart);
    }
    void NotifyProgress(int32_t percent) override {
        EXPECT_TRUE(isRunning && (percent > m_percent || percent == 100)) << percent << " after " << m_percent;
        m_percent = percent;
        Do(onProgress);
    }
    void NotifyComplete(int32_t code, const z48Api::IString*) override {
        EXPECT_TRUE(std::exchange(isRunning, false)) << "an end without a start: " << code;
        ends.push_back(code);
        Do(onEnd);
    }

    TestPhone& phone;
    z48Api::ISearchService* service = nullptr;
    z48ApiImpl::CSearchPreferencesImpl preferences;  // everything of the map, around the market place
    z48ApiImpl::CLandmarkList results;

    bool isRunning = false;
    std::vector<int32_t> ends;
    std::function<void()> onStart, onProgress, onEnd;  // each done once

private:
    static void Do(std::function<void()>& once) {
        if (const auto action = std::exchange(once, nullptr)) action();
    }

    int32_t m_percent = -1;
};
