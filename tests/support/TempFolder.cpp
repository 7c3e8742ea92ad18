/*
 * Gives tests a folder of their own and reads and writes whole files, reporting trouble as test
 * failures.
 */
#include "tests/support/TempFolder.h"

#include <gtest/gtest.h>
#include <stdlib.h>

#include <filesystem>
#include <fstream>

TempFolder::TempFolder() {
    std::string name = (std::filesystem::temp_directory_path() / "velmor-XXXXXX").string();
    // Replaces the X's in place, so the name is final only after the call.
    if (!mkdtemp(name.data())) ADD_FAILURE() << "no temporary folder";
    m_path = name;
}

TempFolder::~TempFolder() {
    // With an error code remove_all reports failures without throwing filesystem errors out of the
    // destructor.
    std::error_code ignored;
    std::filesystem::remove_all(m_path, ignored);
}

std::string ReadFile(const std::string& path) {
    std::ifstream file(path, std::ios::binary);
    EXPECT_TRUE(file) << path;
    return {std::istreambuf_iterator<char>(file), {}};
}

void WriteFile(const std::string& path, const std::string& bytes) {
    std::ofstream file(path, std::ios::binary);
    file << bytes;
    // Flushing brings out write errors that the stream's destructor would swallow.
    EXPECT_TRUE(file.flush()) << path;
}
