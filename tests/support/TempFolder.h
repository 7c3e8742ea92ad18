#pragma once

#include <string>

// A new empty folder that is removed with all it holds at the end of the scope.
class TempFolder {
public:
    TempFolder();
    ~TempFolder();
    TempFolder(const TempFolder&) = delete;
    TempFolder& operator=(const TempFolder&) = delete;

    const std::string& Path() const { return m_path; }                                    // without a closing '/'
    std::string operator/(const std::string& name) const { return m_path + '/' + name; }  // folder / "file"

private:
    std::string m_path;
};

// Whole files as bytes.
std::string ReadFile(const std::string& path);
void WriteFile(const std::string& path, const std::string& bytes);
