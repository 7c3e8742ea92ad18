// The pins that the user drops on the map. The ten newest stay, also from one run to the next.
#pragma once

#include <array>

#include "native/Landmarks/PinStore.h"

class GreenPins {
public:
    // Country, state, county, city, street, house number and the country's code.
    using TAddress = std::array<z48Api::TString, 7>;

    explicit GreenPins(JNIEngine& engine) : m_store(engine, "KVOGreenPin", "GreenPinCategory") {}

    const PinStore& GetStore() const { return m_store; }
    // Learns which pins the store has, and answers how many.
    int32_t createGreenPinArray();

    // The id of its landmark, or -1.
    int32_t addGreenPin(double latitude, double longitude);
    // How many are left; -1 without a store.
    int32_t removeGreenPin(int32_t landmarkId);
    // False when the storage keeps some.
    bool removeAllGreenPin();
    bool updateGreenPinAddress(int32_t landmarkId, const TAddress& address);

private:
    static constexpr size_t kMostPins = 10;

    z48Api::EApiResult Delete(z48Api::ILandmarkStore& store, int32_t landmarkId);

    PinStore m_store;
    std::vector<int32_t> m_ids;  // the oldest first
};
