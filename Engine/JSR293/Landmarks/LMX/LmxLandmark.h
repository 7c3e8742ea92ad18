// A landmark on its way into or out of an exchange document, where it carries its categories with it.
#pragma once

#include "Engine/ApiImpl/Values/LandmarkCategoryImpl.h"
#include "Engine/ApiImpl/Values/LandmarkImpl.h"

// Assign and Clear leave the categories alone.
class CLmxLandmark final : public z48ApiImpl::CLandmarkImpl {
public:
    z48ApiImpl::CLandmarkCategoryList& GetCategories() { return m_categories; }
    int32_t GetCategoryCount() const { return m_categories.GetCount(); }
    // Its name.
    const z48Api::IString& GetCategory(int32_t index) const;

    void AddCategory(z48PWTextRef name);
    // Leaves it with this one, or with none for null.
    void ResetCategories(const z48Api::IString* name);

private:
    z48ApiImpl::CLandmarkCategoryList m_categories;
};

using CLmxLandmarkList = z48ApiImpl::CListImpl<z48Api::ILandmark, CLmxLandmark>;
