/*
 * Keeps the latest places at the front of a short list and writes the whole list to its file after
 * a change. Two places are the same when store, coordinates and name agree, the name without
 * regard to case.
 */
#include "Engine/JSR293/Landmarks/RecentLandmarkList.h"

#include "Engine/JSR293/Landmarks/LMX/LmxConverter.h"

using namespace z48Api;

EApiResult CRecentLandmarkList::Load() {
    return CLmxConverter::ReadListFile(m_landmarks, m_path);
}

EApiResult CRecentLandmarkList::Save() const {
    return CLmxConverter::WriteListFile(m_path, m_landmarks, true);
}

bool CRecentLandmarkList::IsSameLandmark(const ILandmark& a, const ILandmark& b) {
    const ICoordinates& here = a.GetQualifiedCoordinates().GetCoordinates();
    const ICoordinates& there = b.GetQualifiedCoordinates().GetCoordinates();
    return a.GetStoreId() == b.GetStoreId() && a.GetName().CompareCaseInsensitive(b.GetName()) == 0 &&
           here.GetLongitude() == there.GetLongitude() && here.GetLatitude() == there.GetLatitude();
}

EApiResult CRecentLandmarkList::Add(const ILandmark& landmark) {
    // When none matches, index ends at GetCount(), and Get has to answer null there.
    int32_t index = 0;
    while (index < GetCount() && !IsSameLandmark(*Get(index), landmark)) ++index;
    const ILandmark* known = Get(index);
    if (known && index == 0) return KNoError;

    // Inserted first, so a failure loses nothing. The old entry then stands one place further:
    // found at 3, it is removed at 4.
    if (const EApiResult code = m_landmarks.Insert(known ? *known : landmark, 0)) return code;
    if (known) m_landmarks.Remove(index + 1);
    while (GetCount() > kCapacity) m_landmarks.Remove(GetCount() - 1);
    return Save();
}

EApiResult CRecentLandmarkList::Remove(int32_t index) {
    const EApiResult code = m_landmarks.Remove(index);
    return code ? code : Save();
}

EApiResult CRecentLandmarkList::Clear() {
    m_landmarks.Clear();
    return Save();
}
