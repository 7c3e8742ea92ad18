#include "Engine/ApiImpl/Values/ListImpl.h"

#include <vector>

#include "Engine/Api/EngineOptions.h"
#include "Platform/Text/StringImpl.h"
#include "tests/support/HeapRefusal.h"
#include "tests/support/TestPlatform.h"

using namespace z48Api;
using namespace z48ApiImpl;

namespace {

using TTexts = CListImpl<IString, CStringImpl>;
using TNumbers = CListImpl<uint32_t>;

// Both kinds of items stand for a number.
void Set(uint32_t& item, int32_t number) {
    item = static_cast<uint32_t>(number);
}
void Set(IString& item, int32_t number) {
    z48PWString text;
    text.Format(u"%d", number);
    ThrowIfOutOfMemory(item.Assign(text.c_str(), text.GetLength()));
}
int32_t Get(uint32_t item) {
    return static_cast<int32_t>(item);
}
int32_t Get(const IString& item) {
    return z48PWString(TextOf(item)).ToInt();
}

template <class List>
class ApiListOf : public PlatformTest {
protected:
    using Item = std::conditional_t<std::is_same_v<List, TTexts>, CStringImpl, uint32_t>;

    static Item Make(int32_t number) {
        Item item{};
        Set(item, number);
        return item;
    }
    std::vector<int32_t> Contents() const {
        std::vector<int32_t> numbers;
        for (const auto& item : m_list) numbers.push_back(Get(item));
        return numbers;
    }

    List m_list;
};

using TLists = testing::Types<TTexts, TNumbers>;
TYPED_TEST_SUITE(ApiListOf, TLists);

}  // namespace

TYPED_TEST(ApiListOf, KeepsItemsInOrderAndInPlace) {
    auto& list = this->m_list;
    std::vector<int32_t> expected;
    for (int32_t i = 0; i < 300; ++i) {
        ASSERT_EQ(list.Add(this->Make(i)), KNoError);
        expected.push_back(i);
    }
    const auto* const item = list.Get(150);
    for (const int32_t index : {0, 100, 302}) {
        ASSERT_EQ(list.Insert(this->Make(1000 + index), index), KNoError);
        expected.insert(expected.begin() + index, 1000 + index);
    }
    for (const int32_t index : {0, 0, 77, 299}) {
        ASSERT_EQ(list.Remove(index), KNoError);
        expected.erase(expected.begin() + index);
    }
    EXPECT_EQ(this->Contents(), expected);
    EXPECT_EQ(list.Get(149), item);
    EXPECT_EQ(Get(*item), 150);
}

TYPED_TEST(ApiListOf, CopiesItems) {
    auto& list = this->m_list;
    auto item = this->Make(1);
    list.Add(item);
    Set(item, 2);
    Set(*list.AddNew(), 3);
    EXPECT_EQ(list.Get(item, 1), KNoError);
    EXPECT_EQ(Get(item), 3);
    Set(item, 4);
    list.Add(*list.Get(0));
    EXPECT_EQ(this->Contents(), (std::vector<int32_t>{1, 3, 1}));

    TypeParam other;
    for (int32_t i = 0; i < 5; ++i) other.AddNew();
    EXPECT_EQ(other.Assign(list), KNoError);
    EXPECT_EQ(list.Assign(list), KNoError);
    list.Clear();
    list.Assign(other);
    EXPECT_EQ(this->Contents(), (std::vector<int32_t>{1, 3, 1}));
}

TYPED_TEST(ApiListOf, RefusesIndexesOutside) {
    constexpr bool kNumbers = std::is_same_v<TypeParam, TNumbers>;
    auto& list = this->m_list;
    auto item = this->Make(7);
    for (const int32_t count : {0, 1}) {
        ASSERT_EQ(list.GetCount(), count);
        for (const int32_t index : {-1, count}) {
            EXPECT_EQ(list.Get(index), nullptr);
            EXPECT_EQ(std::as_const(list).Get(index), nullptr);
            EXPECT_EQ(list.Get(item, index), kNumbers ? KOutOfRange : KNotFound);
            EXPECT_EQ(list.Remove(index), kNumbers ? KOutOfRange : KBadArgument);
        }
        EXPECT_EQ(list.Insert(item, count + 1), kNumbers ? KOutOfRange : KBadArgument);
        EXPECT_EQ(list.Insert(item, -1), kNumbers ? KOutOfRange : KBadArgument);
        EXPECT_EQ(list.Insert(item, 0), KNoError);
    }
    EXPECT_EQ(this->Contents(), (std::vector<int32_t>{7, 7}));
}

TYPED_TEST(ApiListOf, SurvivesMissingMemory) {
    auto& list = this->m_list;
    const auto item = this->Make(123456789);
    list.Add(item);
    // Another allocation is refused each time, until there are none left to refuse.
    EApiResult code = KOutOfMemory;
    for (int32_t granted = 0; code == KOutOfMemory; ++granted) {
        ASSERT_EQ(list.GetCount(), 1);
        const HeapRefusal refusal(granted);
        code = list.Add(item);
    }
    EXPECT_EQ(code, KNoError);
    const HeapRefusal refusal;
    EXPECT_EQ(list.AddNew(), nullptr);
    EXPECT_EQ(list.GetCount(), 2);
}

TEST(ApiList, HoldsRecords) {
    CListImpl<TEngineOption> options;
    options.Add({.id = 8, .parameters = {0, 1, 1}});
    ASSERT_TRUE(options.Get(0));
    EXPECT_EQ(options.Get(0)->parameters[2], 1);
    EXPECT_EQ(options.Get(0)->value, -1);
}
