// The settings of one search.
#pragma once

#include "Engine/Api/SearchPreferences.h"
#include "Engine/Api/Serializable.h"
#include "Engine/ApiImpl/Values/CoordinatesImpl.h"
#include "Engine/JSR293/Map/CategoryFilterSet.h"
#include "Platform/Text/StringImpl.h"

namespace z48ApiImpl {

class CSearchPreferencesImpl final : public z48Api::ISearchPreferences,
                                     public z48Api::ISerializable,
                                     public z48PHeapObject {
public:
    explicit CSearchPreferencesImpl(z48Api::ILandmarkStoreManager* stores) : m_selection(stores) {}

    // All that the interface shows. A store that is selected in both keeps its own categories.
    [[nodiscard]] z48Api::EApiResult Take(const z48Api::ISearchPreferences& other);

    int32_t GetNumberA() const override { return m_maxResults; }
    void SetNumberA(int32_t count) override { m_maxResults = count; }
    int32_t GetNumberB() const override { return m_maxSeconds; }
    void SetNumberB(int32_t seconds) override { m_maxSeconds = seconds; }
    int32_t GetNumberC() const override { return m_maxDistance; }
    void SetNumberC(int32_t metres) override {
        if (metres >= 0) m_maxDistance = metres;
    }
    int32_t GetNumberD() const override { return m_priority; }
    void SetNumberD(int32_t priority) override { m_priority = priority; }

    bool GetSwitchA() const override { return m_onlyWholeWords; }
    void SetSwitchA(bool on) override { m_onlyWholeWords = on; }
    bool GetSwitchB() const override { return m_findsAddresses; }
    void SetSwitchB(bool on) override { m_findsAddresses = on; }
    bool GetSwitchC() const override { return m_findsContacts; }
    void SetSwitchC(bool on) override { m_findsContacts = on; }
    bool GetSwitchD() const override { return m_findsWorldCities; }
    void SetSwitchD(bool on) override { m_findsWorldCities = on; }
    bool GetSwitchE() const override { return m_isNearestFirst; }
    void SetSwitchE(bool on) override { m_isNearestFirst = on; }
    bool GetSwitchG() const override { return m_findsPlaces; }
    void SetSwitchG(bool on) override { m_findsPlaces = on; }
    bool GetSwitchI() const override { return m_onlyOnDevice; }
    void SetSwitchI(bool on) override { m_onlyOnDevice = on; }

    CCategoryFilterSet& GetStoreSelection() override { return m_selection; }
    const CCategoryFilterSet& GetStoreSelection() const override { return m_selection; }
    void GetName(z48Api::IString& code) const override { ThrowIfOutOfMemory(code.Assign(m_country)); }
    void SetName(const z48Api::IString& code) override { ThrowIfOutOfMemory(m_country.Assign(code)); }
    const CCoordinatesImpl& GetPosition() const override { return m_position; }
    void SetPosition(const z48Api::ICoordinates* position) override;

    // Whole words, the most results and seconds, addresses and contacts.
    bool ReadFromSocket(z48PSockManager& socket) override;
    bool WriteToSocket(z48PSockManager& socket) const override;

private:
    int32_t m_maxResults = 40;
    int32_t m_maxSeconds = INT32_MAX;
    int32_t m_maxDistance = INT32_MAX;
    int32_t m_priority = 0;
    bool m_onlyWholeWords = false;
    bool m_findsAddresses = false;
    bool m_findsContacts = false;
    bool m_findsWorldCities = false;
    bool m_isNearestFirst = false;
    bool m_findsPlaces = false;
    bool m_onlyOnDevice = false;
    CCategoryFilterSet m_selection;
    CStringImpl m_country;
    CCoordinatesImpl m_position;
};

}  // namespace z48ApiImpl
