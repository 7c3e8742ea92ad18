// An empty storage for the local store, without an engine or Java.
#pragma once

#include <gtest/gtest.h>

#include <filesystem>
#include <initializer_list>

#include "native/Jni/TString.h"
#include "native/LocalStore/LocalStore.h"
#include "native/Util.h"
#include "tests/support/TempFolder.h"
#include "tests/support/TestClock.h"

// Little-endian numbers of one width, as bytes.
template <class T>
std::string Row(std::initializer_list<T> values) {
    return {reinterpret_cast<const char*>(values.begin()), values.size() * sizeof(T)};
}

class StoreCard : public testing::Test {
protected:
    void SetUp() override {
        // The recent searches leave their dump in the current folder.
        std::filesystem::current_path(m_root.Path());
        UseStorage(m_root.Path());
    }
    void TearDown() override {
        CloseLocalStore();
        std::filesystem::current_path(m_firstFolder);
    }

    static void UseStorage(const std::string& root) {
        CloseLocalStore();
        Util::SetStorageRoot(z48Api::TString(root).GetData());
        std::filesystem::create_directories(GetPath(nullptr));
    }
    static std::string GetPath(const char* name) { return Util::GetStoragePath(Util::TStoragePathType::Engine, name); }

    TestClock m_clock;
    TempFolder m_root;

private:
    const std::filesystem::path m_firstFolder = std::filesystem::current_path();
};
