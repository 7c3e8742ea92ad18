#include "Engine/Api/TypeImplementation.h"

#include <gtest/gtest.h>

#include <utility>

namespace {

using z48Api::CApiPtr;

int deleted = 0;
int released = 0;

struct TValue {
    ~TValue() { ++deleted; }
};

// As services that the engine keeps.
struct TService {
    void Release() { ++released; }
};

TEST(ApiPtr, GivesEachObjectBackOnceInItsOwnWay) {
    deleted = released = 0;
    TService service;
    {
        CApiPtr<TService> shared(&service);
        CApiPtr<TValue> first(new TValue);
        CApiPtr<TValue> second(std::move(first));
        EXPECT_FALSE(first);
        second = CApiPtr<TValue>(new TValue);
        EXPECT_EQ(deleted, 1);

        // An operation fills the holder, which lets go of what it had.
        TValue*& out = second.Out();
        EXPECT_EQ(deleted, 2);
        EXPECT_EQ(out, nullptr);
        out = new TValue;
        EXPECT_TRUE(second);

        first = std::move(second);
        delete first.Detach();
        EXPECT_EQ(deleted, 3);
    }
    EXPECT_EQ(deleted, 3);
    EXPECT_EQ(released, 1);
}

}  // namespace
