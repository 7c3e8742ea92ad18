/*
 * Reads tables of text from the sample's folder and cuts their lines into columns.
 */
#include "sample/SampleTables.h"

#include <fstream>

std::string GetSampleTablePath(const std::string& table) {
    return SAMPLE_FOLDER "/" + table;
}

std::vector<std::string> SplitAt(const std::string& text, const std::string& separator) {
    std::vector<std::string> parts;
    size_t begin = 0;
    // Neighbouring separators give an empty part, so columns keep their places: "a", tab, tab, "b"
    // makes three parts. The separator must not be empty, or the loop would not advance.
    for (size_t end; (end = text.find(separator, begin)) != text.npos; begin = end + separator.size()) {
        parts.push_back(text.substr(begin, end - begin));
    }
    parts.push_back(text.substr(begin));
    return parts;
}

std::vector<std::vector<std::string>> ReadSampleTable(const std::string& table) {
    std::vector<std::vector<std::string>> rows;
    std::ifstream file(GetSampleTablePath(table));
    for (std::string line; std::getline(file, line);) {
        if (!line.empty() && line[0] != '#') rows.push_back(SplitAt(line, "\t"));
    }
    return rows;
}
