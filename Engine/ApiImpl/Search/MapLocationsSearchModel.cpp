/*
 * Turns one result of the location engine into a landmark; for an index outside the results it
 * answers false and leaves the landmark alone.
 */
#include "Engine/ApiImpl/Search/MapLocationsSearchModel.h"

#include "Platform/Core/Assert.h"

bool CMapLocationsSearchModel::FillResult(int32_t index, z48ApiImpl::CLandmarkImpl& landmark, uint32_t fields) {
    if (!Z48_ASSERT_AS(m_pLocationEngine, "NULL != m_pLocationEngine")) return false;
    if (index < 0 || index >= GetCount()) return false;
    m_helper.FillLandmarkFromPOI(m_pLocationEngine->GetResults().GetItem(index), landmark, fields);
    return true;
}
