// Names the local search among the landmark stores, so that it can be chosen to be searched. It holds no landmarks.
#pragma once

#include "Engine/JSR293/Landmarks/LandmarkStoreBase.h"

class CGoogleLocalSearchStore final : public CLandmarkStoreBase {
public:
    explicit CGoogleLocalSearchStore(int32_t id) : CLandmarkStoreBase(u"Google Local Search", -1) { m_id = id; }

    // There is one, whatever the id.
    z48Api::EApiResult GetCategory(z48Api::ILandmarkCategory& category, int32_t categoryId) override;
};
