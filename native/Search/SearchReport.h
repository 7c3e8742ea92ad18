// What Java hears of one search: a start with a count, the items, perhaps in groups and in several passes, and the end.
//
// Java may do anything from inside any of these calls, also begin the next search. Once a report is closed its calls
// do nothing, so whoever is in the middle of a list can simply go on.
#pragma once

#include <cstdint>

#include "Engine/Api/Forward.h"
#include "native/Search/SearchRequest.h"

class AdminCacheManager;
class JNIBundle;
class JavaCallbacks;
class PoiCategories;

class SearchReport {
public:
    // In place of a count.
    static constexpr int32_t kGroupsFollow = -1;
    static constexpr int32_t kUnknownCount = 100;

    // The distances of places are measured from the reference, which may move while the report lasts.
    SearchReport(const JavaCallbacks& java, const AdminCacheManager& pool, const PoiCategories& categories,
                 const TSearchPosition& reference)
        : m_java(java), m_pool(pool), m_categories(categories), m_reference(reference) {}

    TSearchPosition GetReference() const { return m_reference; }
    // Whole metres
    int32_t GetDistance(const z48Api::ILandmark& place) const;

    void CallBackStart(int32_t count) const;
    // Asks Java to give the same command again.
    void CallBackContinue() const;
    // Closes the report.
    void CallBackFinal();
    // Without a word to Java.
    void Close() { m_isClosed = true; }
    bool IsClosed() const { return m_isClosed; }

    // An area by its number in the pool; nothing when that names none.
    void CallBackOneAdmin(int32_t index) const;
    // Any place. One that is reported as an address has no category of its own.
    enum class EPlaceKind { Address, Poi };
    void CallBackOnePOI(const z48Api::ILandmark& place, EPlaceKind kind, int32_t id) const;
    // All of a list, as points of interest with their places in it as ids.
    void CallBackPOIs(const z48Api::ILandmarkList& places) const;
    void CallBackOneWendmark(const z48Api::IString& name, int32_t externalId, int32_t distance) const;
    // For bundles that others make.
    void SendPlace(const JNIBundle& place) const;
    void SendItem(const JNIBundle& item) const;

    void StartCategoryGroup(int32_t count, int32_t groupId) const;
    void EndCategoryGroup(int32_t groupId) const;
    // The group of what lies in an area of the pool.
    void StartAdminGroup(int32_t count, int32_t index) const;
    void EndAdminGroup(int32_t count, int32_t index) const;

private:
    const JavaCallbacks& m_java;
    const AdminCacheManager& m_pool;
    const PoiCategories& m_categories;
    const TSearchPosition& m_reference;
    bool m_isClosed = false;
};
