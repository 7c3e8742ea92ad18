/*
 * Checks a set of categories kept per store through its result codes, its indexed reads and what
 * it tells its observer. The fixture is itself that observer and turns each call into one
 * character, so a test can compare the number and order of the notices as one string. Refused or
 * repeated requests are mixed with good ones, and the string shows that they stay silent.
 */
#include "Engine/JSR293/Map/CategoryFilterSet.h"

#include <gtest/gtest.h>

#include <string>
#include <utility>

using namespace z48Api;

namespace {

// For this store Add takes only the categories 256 to 343, while other stores here accept numbers
// such as -5.
constexpr int32_t kPois = 0x6000000;

// Writes down what it is told: + for more, - for less.
class CategoryFilter : public testing::Test, private IDisplayContentObserver {
protected:
    CategoryFilter() { m_filter.SetObserver(this); }

    // Hands over the notes and leaves the string empty, so a later call would report only what
    // came after.
    std::string Heard() { return std::exchange(m_heard, {}); }

    CCategoryFilterSet m_filter{nullptr};

private:
    void OnDisplayContentChanged() override { m_heard += '+'; }
    void OnDisplayContentCleared() override { m_heard += '-'; }

    std::string m_heard;
};

}  // namespace

TEST_F(CategoryFilter, KeepsCategoriesInOrder) {
    // The second 300 is neither stored nor announced: four new categories here and one in store 3
    // make the five plus signs.
    for (const int32_t id : {300, 40, 300, -5, 2'000'000'000}) m_filter.Add(7, id);
    m_filter.Add(3, 1);
    EXPECT_EQ(Heard(), "+++++");
    EXPECT_EQ(m_filter.GetStoreCount(), 2);
    EXPECT_EQ(m_filter.GetStoreId(0), 3);
    EXPECT_EQ(m_filter.GetStoreId(1), 7);
    EXPECT_EQ(m_filter.GetStoreId(2), KOutOfRange);
    EXPECT_EQ(m_filter.GetStoreId(-1), KOutOfRange);
    ASSERT_EQ(m_filter.GetCategoryCount(7), 4);
    // The order is that of signed numbers, not of insertion: -5, 40, 300, 2'000'000'000.
    EXPECT_EQ(m_filter.GetCategoryId(7, 0), -5);
    EXPECT_EQ(m_filter.GetCategoryId(7, 1), 40);
    EXPECT_EQ(m_filter.GetCategoryId(7, 3), 2'000'000'000);
    EXPECT_EQ(m_filter.GetCategoryId(7, 4), KOutOfRange);
    // An unknown store gives KNotFound, whereas a bad index within a known store gives
    // KOutOfRange.
    EXPECT_EQ(m_filter.GetCategoryId(8, 0), KNotFound);
    EXPECT_EQ(m_filter.GetCategoryCount(8), KNotFound);
    EXPECT_TRUE(m_filter.Contains(7, 40));
    EXPECT_FALSE(m_filter.Contains(3, 40));
}

TEST_F(CategoryFilter, TakesOnlyCategoriesThatMapsHave) {
    const struct {
        int32_t category;
        EApiResult result;
    } cases[] = {{255, KOutOfRange}, {344, KOutOfRange}, {256, KNoError}, {343, KNoError}, {256, KAlreadyExists}};
    // The order counts, because the last 256 is a duplicate only after the first was taken.
    for (const auto& c : cases) EXPECT_EQ(m_filter.Add(kPois, c.category), c.result) << c.category;
    EXPECT_EQ(m_filter.GetCategoryCount(kPois), 2);
    EXPECT_EQ(Heard(), "++");
}

TEST_F(CategoryFilter, KnowsAStoreUntilItIsRemoved) {
    m_filter.Add(7, 1);
    EXPECT_EQ(m_filter.Remove(7, 1), KNoError);
    EXPECT_EQ(m_filter.Remove(7, 1), KNotFound);
    EXPECT_EQ(m_filter.Remove(8, 1), KNotFound);
    EXPECT_TRUE(m_filter.HasStore(7));
    EXPECT_EQ(m_filter.GetCategoryCount(7), 0);
    EXPECT_EQ(m_filter.RemoveStore(7), KNoError);
    EXPECT_EQ(m_filter.RemoveStore(7), KNotFound);
    EXPECT_FALSE(m_filter.HasStore(7));
    // The last minus is for RemoveStore, which is announced although the store was already empty.
    // The three failed removals leave no sign.
    EXPECT_EQ(Heard(), "+--");

    // Of a store that nobody knows only the category 0 can be meant.
    EXPECT_EQ(m_filter.AddStore(9), KNoError);
    EXPECT_TRUE(m_filter.Contains(9, 0));
}

TEST_F(CategoryFilter, TakesTheStoresOfAnother) {
    CCategoryFilterSet other(nullptr);
    for (const auto& [store, category] : {std::pair(1, 10), {2, 20}, {2, 21}}) other.Add(store, category);
    for (const auto& [store, category] : {std::pair(1, 11), {3, 30}}) m_filter.Add(store, category);
    // Store 1 is known to both and keeps its own 11, store 2 is copied with both categories, and
    // store 3 goes because the other set lacks it.
    EXPECT_EQ(m_filter.TakeStores(other), KNoError);
    EXPECT_EQ(m_filter.GetStoreCount(), 2);
    EXPECT_TRUE(m_filter.Contains(1, 11));
    EXPECT_FALSE(m_filter.Contains(1, 10));
    EXPECT_EQ(m_filter.GetCategoryCount(2), 2);
}
