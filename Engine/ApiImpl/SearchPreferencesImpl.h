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

    int32_t GetNumberA() const override { return m_numberA; }
    void SetNumberA(int32_t count) override { m_numberA = count; }
    int32_t GetNumberB() const override { return m_numberB; }
    void SetNumberB(int32_t seconds) override { m_numberB = seconds; }
    int32_t GetNumberC() const override { return m_numberC; }
    void SetNumberC(int32_t metres) override {
        if (metres >= 0) m_numberC = metres;
    }
    int32_t GetNumberD() const override { return m_numberD; }
    void SetNumberD(int32_t priority) override { m_numberD = priority; }

    bool GetSwitchA() const override { return m_switchA; }
    void SetSwitchA(bool on) override { m_switchA = on; }
    bool GetSwitchB() const override { return m_switchB; }
    void SetSwitchB(bool on) override { m_switchB = on; }
    bool GetSwitchC() const override { return m_switchC; }
    void SetSwitchC(bool on) override { m_switchC = on; }
    bool GetSwitchD() const override { return m_switchD; }
    void SetSwitchD(bool on) override { m_switchD = on; }
    bool GetSwitchE() const override { return m_switchE; }
    void SetSwitchE(bool on) override { m_switchE = on; }
    bool GetSwitchG() const override { return m_switchG; }
    void SetSwitchG(bool on) override { m_switchG = on; }
    bool GetSwitchI() const override { return m_switchI; }
    void SetSwitchI(bool on) override { m_switchI = on; }

    CCategoryFilterSet& GetStoreSelection() override { return m_selection; }
    const CCategoryFilterSet& GetStoreSelection() const override { return m_selection; }
    void GetName(z48Api::IString& code) const override { code.Assign(m_name); }
    void SetName(const z48Api::IString& code) override { m_name.Assign(code); }
    const CCoordinatesImpl& GetPosition() const override { return m_position; }
    void SetPosition(const z48Api::ICoordinates* position) override;

    // Switch A, numbers A and B, switches B and C.
    bool ReadFromSocket(z48PSockManager& socket) override;
    bool WriteToSocket(z48PSockManager& socket) const override;

private:
    int32_t m_numberA = 40;
    int32_t m_numberB = INT32_MAX;
    int32_t m_numberC = INT32_MAX;
    int32_t m_numberD = 0;
    bool m_switchA = false;
    bool m_switchB = false;
    bool m_switchC = false;
    bool m_switchD = false;
    bool m_switchE = false;
    bool m_switchG = false;
    bool m_switchI = false;
    CCategoryFilterSet m_selection;
    CStringImpl m_name;
    CCoordinatesImpl m_position;
};

}  // namespace z48ApiImpl
