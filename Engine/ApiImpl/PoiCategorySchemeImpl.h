// The three ways in which the types of points of interest are sorted into groups.
#pragma once

#include <memory>

#include "Engine/Api/PoiCategoryScheme.h"
#include "Engine/ApiImpl/Values/LandmarkCategoryImpl.h"
#include "Platform/Core/Z48Std.h"

namespace z48ApiImpl {

// Lists are made when they are first asked for and then kept. Engine thread only.
class CPoiCategorySchemeImpl final : public z48Api::IPoiCategoryScheme, public z48PHeapObject {
public:
    struct TScheme;
    static const TScheme kSchemeA, kSchemeB, kSchemeC;

    explicit CPoiCategorySchemeImpl(const TScheme& scheme) : m_scheme(scheme) {}

    // The names are in the user's language: drops all lists when that has changed.
    void Reset();

    const CLandmarkCategoryList* GetCategories() override;
    const z48Api::ILandmarkCategory* GetCategory(int32_t group) override;
    const CLandmarkCategoryList* GetTypeCategories(int32_t group) override;
    int32_t GetGroupOfType(int32_t type) override;

    void GetGroupRange(int32_t& first, int32_t& last) const override;
    void GetTypeRange(int32_t& first, int32_t& last) const override;
    z48Api::EApiResult FillCategories(z48Api::IList<z48Api::ILandmarkCategory>& categories) override;
    z48Api::EApiResult FillTypeCategory(z48Api::ILandmarkCategory& category, int32_t type) override;

private:
    const TScheme& m_scheme;
    std::unique_ptr<CLandmarkCategoryList> m_groups;
    z48std::map<int32_t, CLandmarkCategoryList> m_types;  // of each group
};

}  // namespace z48ApiImpl
