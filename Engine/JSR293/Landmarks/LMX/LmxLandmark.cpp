#include "Engine/JSR293/Landmarks/LMX/LmxLandmark.h"

const z48Api::IString& CLmxLandmark::GetCategory(int32_t index) const {
    const z48Api::ILandmarkCategory* category = m_categories.Get(index);
    return Z48_ASSERT_AS(category, "nIndex < GetCategoryCount()") ? category->GetName() : z48ApiImpl::NoText();
}

bool CLmxLandmark::AddCategory(const z48Api::IString& name) {
    z48Api::ILandmarkCategory* category = m_categories.AddNew();
    if (category) category->SetName(name);
    return category && category->GetName().GetLength() == name.GetLength();
}

bool CLmxLandmark::ResetCategories(const z48Api::IString* name) {
    m_categories.Clear();
    return !name || AddCategory(*name);
}
