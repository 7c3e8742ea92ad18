// The tables that the sample is written from lie beside its sources.
#pragma once

#include <string>

// Of "card/texts.tsv", say.
std::string GetSampleTablePath(const std::string& table);
