/*
 * Keeps the category names that a landmark carries through an exchange document, apart from its
 * other values.
 */
#include "Engine/JSR293/Landmarks/LMX/LmxLandmark.h"

const z48Api::IString& CLmxLandmark::GetCategory(int32_t index) const {
    const z48Api::ILandmarkCategory* category = m_categories.Get(index);
    // An index out of range gives NoText() instead of following a null pointer.
    return Z48_ASSERT_AS(category, "nIndex < GetCategoryCount()") ? category->GetName() : z48ApiImpl::NoText();
}

void CLmxLandmark::AddCategory(z48PWTextRef name) {
    z48ApiImpl::CLandmarkCategoryImpl category;
    category.SetName(name);
    ThrowIfOutOfMemory(m_categories.Add(category));
}

void CLmxLandmark::ResetCategories(const z48Api::IString* name) {
    m_categories.Clear();
    if (name) AddCategory(z48ApiImpl::TextOf(*name));
}
