// The tables that the sample is written from lie beside its sources.
#pragma once

#include <string>
#include <vector>

// Of "card/texts.tsv", say.
std::string GetSampleTablePath(const std::string& table);

std::vector<std::string> SplitAt(const std::string& text, const std::string& separator);
// The columns of each row of a table that parts them by tabs, without comments and empty rows.
std::vector<std::vector<std::string>> ReadSampleTable(const std::string& table);
