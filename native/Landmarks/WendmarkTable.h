// Which landmark stands for which place of the sibling application.
#pragma once

#include <cstdint>
#include <string>

#include "Platform/Core/Unbuilt.h"

// What the sibling application has done to its places, and the map does not show yet.
struct TWendmarkChange {
    enum EOperation : int32_t { Done = -1, Add = 0, Update = 1, Delete = 2, DeleteAll = 3 };

    EOperation operation = Done;
    int32_t wendmarkId = 0;
    int32_t sourceId = 0;
    std::u16string name = {};
    double latitude = 0;
    double longitude = 0;
    std::u16string imagePath = {};
};

class WendmarkTable {
public:
    // Appends it to the file of those that wait, with 256 units of each text at most.
    [[nodiscard]] static bool AddTempLandmarkDB(const TWendmarkChange& change);

    bool LoadWendMarkTable() { Z48_UNBUILT(true); }
    bool SaveWendMarkTable() { Z48_UNBUILT(true); }
};
