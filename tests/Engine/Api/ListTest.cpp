#include "Engine/Api/List.h"

#include <gtest/gtest.h>

#include <utility>
#include <vector>

using namespace z48Api;

namespace {

// Can't give its zeros.
class HollowList : public IList<int32_t> {
public:
    explicit HollowList(std::vector<int32_t> items) : m_items(std::move(items)) {}

    int32_t GetCount() const override { return static_cast<int32_t>(m_items.size()); }
    int32_t* Get(int32_t index) override { return m_items[index] ? &m_items[index] : nullptr; }
    const int32_t* Get(int32_t index) const override { return m_items[index] ? &m_items[index] : nullptr; }

    EApiResult Assign(const IList&) override { return KNotSupported; }
    EApiResult Get(int32_t&, int32_t) const override { return KNotSupported; }
    EApiResult Add(const int32_t&) override { return KNotSupported; }
    int32_t* AddNew() override { return nullptr; }
    EApiResult Insert(const int32_t&, int32_t) override { return KNotSupported; }
    EApiResult Remove(int32_t) override { return KNotSupported; }
    void Clear() override {}
    void Release() override {}

private:
    std::vector<int32_t> m_items;
};

int32_t Sum(const IList<int32_t>& list) {
    int32_t sum = 0;
    for (const int32_t& item : list) sum += item;
    return sum;
}

TEST(ApiList, LoopsPassOverItemsThatTheListCannotGive) {
    EXPECT_EQ(Sum(HollowList({})), 0);
    EXPECT_EQ(Sum(HollowList({0})), 0);
    HollowList list({0, 1, 0, 0, 2, 0});
    EXPECT_EQ(Sum(list), 3);
    for (int32_t& item : list) item *= 2;
    EXPECT_EQ(Sum(list), 6);
}

}  // namespace
