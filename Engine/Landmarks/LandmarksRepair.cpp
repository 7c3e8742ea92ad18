// What is left of a store that the card has damaged?
#include <algorithm>

#include "Engine/Landmarks/LandmarksDatabase.h"
#include "Platform/Core/Log.h"
#include "Platform/Core/Retry.h"
#include "Platform/IO/FileUtils.h"
#include "Platform/IO/LostSectors.h"

using namespace z48ApiImpl;

bool CLandmarksDatabase::Repair(z48PWTextRef path) {
    const auto isReadable = [before = z48PRetry::CountRefusals()] { return z48PRetry::CountRefusals() == before; };
    const auto isDamaged = [&](CLandmarksDatabase& store, z48PWTextRef file) {
        return store.Open(file, true) && !store.IsWhole() && isReadable();
    };
    if (CLandmarksDatabase store; !isDamaged(store, path)) {
        store.Discard();
        return !isReadable() && z48PClearLostSectors(path) && Repair(path);
    }
    // What a copy lacks, too, is not just out of reach for the moment.
    const z48PWString kept = z48PFileUtils::GetDamagedPath(path);
    CLandmarksDatabase damaged, draft;
    if (!z48PFileUtils::CopyFile(path, kept) || !isDamaged(damaged, kept)) return false;
    Z48_LOG(Error, "A store is damaged, goes to %s and is made anew of the rest", z48PAString(kept).c_str());
    if (!draft.BeginDraft(damaged.GetHeader())) return false;
    draft.TakeRest(damaged);
    return isReadable() && draft.SaveDraft(path);
}

bool CLandmarksDatabase::IsWhole() {
    CLandmarksCategoriesTable::TIds ids, places, categories;
    if (!m_landmarks.GetIds(ids) || !m_places.FindInEnvelope(kWorldBox, places)) return false;
    size_t memberships = 0;
    for (const int32_t category : m_categories.GetCategoryIds()) {
        const auto* const members = m_categories.GetMembers(category);
        if (!members) return false;
        memberships += members->size();
    }
    CLandmarkImpl landmark;
    const auto isRead = [&](int32_t id) {
        return m_landmarks.Read(id, landmark) && m_categories.GetCategoriesOf(id, categories);
    };
    // A list that has lost its end looks like a short one.
    return std::ranges::all_of(ids, isRead) && categories.size() == memberships &&
           std::ranges::all_of(categories, [this](int32_t category) { return m_categories.HasCategory(category); });
}

// That there is a landmark, and that it belongs to a category, is told in two places each. Where the lists of landmarks
// are lost, their ids are tried. All keep them: others know them by these.
void CLandmarksDatabase::TakeRest(CLandmarksDatabase& damaged) {
    const auto takeCategory = [&](int32_t id) {
        CLandmarkCategoryImpl category;  // without a name when that is lost
        damaged.m_categories.FindCategory(id, category);
        category.SetId(id);
        m_categories.StoreCategory(category);
    };
    CLandmarksCategoriesTable::TIds ids;
    static_cast<void>(damaged.m_landmarks.GetIds(ids));
    constexpr int32_t kMostTried = 100'000;
    for (int32_t id = 2; id <= std::min(damaged.m_landmarks.GetLastId(), kMostTried); id += 2) ids.push_back(id);
    damaged.m_places.FindInEnvelope(kWorldBox, ids);
    z48std::map<int32_t, z48std::set<int32_t>> landmarks;  // with their categories
    for (const int32_t id : ids) landmarks[id];
    for (const int32_t category : damaged.m_categories.GetCategoryIds()) {
        takeCategory(category);
        const auto* const members = damaged.m_categories.GetMembers(category);
        for (size_t i = 0; members && i < members->size(); ++i) landmarks[(*members)[i]].insert(category);
    }
    for (auto& [id, categories] : landmarks) {
        CLandmarkImpl landmark;
        m_landmarks.SetNextId(id);
        if (!damaged.ReadLandmark(id, landmark) || !AddLandmark(landmark)) continue;
        ids.clear();
        damaged.m_categories.GetCategoriesOf(id, ids);
        categories.insert(ids.begin(), ids.end());
        for (const int32_t category : categories) {
            if (!m_categories.HasCategory(category)) takeCategory(category);
            if (m_categories.HasCategory(category)) m_categories.AddMember(category, id);
        }
    }
}
