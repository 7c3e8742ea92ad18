// The settings of one search.
#pragma once

#include "Engine/Api/SearchPreferences.h"
#include "Engine/Api/Serializable.h"
#include "Engine/ApiImpl/Values/CoordinatesImpl.h"
#include "Engine/JSR293/Map/CategoryFilterSet.h"
#include "Platform/Text/StringImpl.h"

namespace z48ApiImpl {

// What the numbers and switches of the interface mean.
struct TSearchWishes {
    int32_t maxResults = 40;
    // The default is the largest value the type holds, which in effect sets no limit.
    int32_t maxSeconds = INT32_MAX;
    int32_t maxDistance = INT32_MAX;  // metres
    int32_t priority = 0;
    bool onlyWholeWords = false;
    // What is to be found besides the rest is off at first and has to be switched on one by one.
    bool findsAddresses = false;
    bool findsContacts = false;
    bool findsWorldCities = false;
    bool isNearestFirst = false;
    bool findsPlaces = false;
    bool onlyOnDevice = false;
};

// The wishes are plain public members, and the lettered numbers and switches of the interface work
// on the same fields, so a change on either side shows on the other. A new setting also needs its
// line in Take, and one in both socket methods if it is to be sent.
class CSearchPreferencesImpl final : public TSearchWishes,
                                     public z48Api::ISearchPreferences,
                                     public z48Api::ISerializable,
                                     public z48PHeapObject {
public:
    explicit CSearchPreferencesImpl(z48Api::ILandmarkStoreManager* stores) : m_selection(stores) {}

    // All that the interface shows. A store that is selected in both keeps its own categories.
    [[nodiscard]] z48Api::EApiResult Take(const z48Api::ISearchPreferences& other);

    // Numbers are stored as they come, zero and negative ones included. SetNumberC is the one that
    // refuses some.
    int32_t GetNumberA() const override { return maxResults; }
    void SetNumberA(int32_t count) override { maxResults = count; }
    int32_t GetNumberB() const override { return maxSeconds; }
    void SetNumberB(int32_t seconds) override { maxSeconds = seconds; }
    int32_t GetNumberC() const override { return maxDistance; }
    void SetNumberC(int32_t metres) override {
        // A negative distance is ignored: after 500, a call with -1 leaves 500. Zero is accepted.
        if (metres >= 0) maxDistance = metres;
    }
    int32_t GetNumberD() const override { return priority; }
    void SetNumberD(int32_t value) override { priority = value; }

    // Take pairs the same letters with the same fields, so a pair that changes here must change
    // there, too.
    bool GetSwitchA() const override { return onlyWholeWords; }
    void SetSwitchA(bool on) override { onlyWholeWords = on; }
    bool GetSwitchB() const override { return findsAddresses; }
    void SetSwitchB(bool on) override { findsAddresses = on; }
    bool GetSwitchC() const override { return findsContacts; }
    void SetSwitchC(bool on) override { findsContacts = on; }
    bool GetSwitchD() const override { return findsWorldCities; }
    void SetSwitchD(bool on) override { findsWorldCities = on; }
    bool GetSwitchE() const override { return isNearestFirst; }
    void SetSwitchE(bool on) override { isNearestFirst = on; }
    bool GetSwitchG() const override { return findsPlaces; }
    void SetSwitchG(bool on) override { findsPlaces = on; }
    bool GetSwitchI() const override { return onlyOnDevice; }
    void SetSwitchI(bool on) override { onlyOnDevice = on; }

    // This is the member itself, so what a caller changes in it applies to these settings at once.
    CCategoryFilterSet& GetStoreSelection() override { return m_selection; }
    const CCategoryFilterSet& GetStoreSelection() const override { return m_selection; }
    // A failed assignment becomes an exception here and in SetName, as neither returns a result.
    void GetName(z48Api::IString& code) const override { ThrowIfOutOfMemory(code.Assign(m_country)); }
    void SetName(const z48Api::IString& code) override { ThrowIfOutOfMemory(m_country.Assign(code)); }
    const CCoordinatesImpl& GetPosition() const override { return m_position; }
    // Null blanks the position by setting its three values to INT32_MAX.
    void SetPosition(const z48Api::ICoordinates* position) override;

    // Whole words, the most results and seconds, addresses and contacts.
    bool ReadFromSocket(z48PSockManager& socket) override;
    // Stops at the first value that can't be written, so after false a part may already have been
    // sent.
    bool WriteToSocket(z48PSockManager& socket) const override;

private:
    // Selection, country and position are copied by Take but do not go through the socket.
    CCategoryFilterSet m_selection;
    // The interface reaches it as GetName and SetName.
    CStringImpl m_country;
    CCoordinatesImpl m_position;
};

}  // namespace z48ApiImpl
