#include "sample/SampleTables.h"

std::string GetSampleTablePath(const std::string& table) {
    return SAMPLE_FOLDER "/" + table;
}
