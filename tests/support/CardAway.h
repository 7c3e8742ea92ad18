// Takes the storage card out, as for a computer that wants it, and puts it back at the end of the scope.
#pragma once

#include <gtest/gtest.h>

#include <filesystem>
#include <string>

#include "Platform/Core/Platform.h"

class CardAway {
public:
    // What lies in that folder. Files that are open are opened again when they are next read.
    explicit CardAway(const std::string& folder) : m_folder(folder), m_away(folder + ".away") {
        EXPECT_TRUE(z48Platform::SuspendActiveFiles());
        std::filesystem::rename(m_folder, m_away);
    }
    ~CardAway() { std::filesystem::rename(m_away, m_folder); }
    CardAway(const CardAway&) = delete;
    CardAway& operator=(const CardAway&) = delete;

private:
    std::string m_folder;
    std::string m_away;
};
