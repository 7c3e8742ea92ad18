// Tells Java which landmarks lie under a point of the map: a bundle of parallel arrays in the field LandmarkPack.
// Engine thread only.
#pragma once

#include <optional>
#include <span>

#include "Engine/Api/Forward.h"
#include "Engine/Api/Types.h"

class JNIEngine;

class MapLandmarkSelection {
public:
    // With the numbers that Java uses.
    enum TLandmarkSelectionType : int32_t {
        ETypeUnknown = -1,  // Java does not hear of these
        ETypePOI = 0,
        ETypeWendmark = 1,
        ETypeGreenPin = 3,
        ETypeMePin = 4,
        ETypeIndicator = 5,
    };

    // Tells Java where the picture of a green pin lies.
    explicit MapLandmarkSelection(JNIEngine& engine);

    // Moves the cursor there, and answers the number of entries. There are none while the cursor is hidden.
    int32_t Pick(const z48Api::TScreenPoint& point);

private:
    struct TEntry;

    bool UpdateCapturePath() const;
    bool SelectAt(const z48Api::TScreenPoint& point) const;
    TLandmarkSelectionType getPOITypeByStoreID(const z48Api::ILandmark& landmark) const;
    std::optional<TEntry> Describe(const z48Api::ILandmark& landmark) const;
    int32_t GetPoiCategory(const z48Api::ILandmark& landmark) const;
    bool Update(std::span<const TEntry> entries) const;

    JNIEngine& m_engine;
};
