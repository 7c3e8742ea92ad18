// Which landmark stands for which place of the sibling application.
#pragma once

#include "Platform/Core/Unbuilt.h"

class WendmarkTable {
public:
    bool LoadWendMarkTable() { Z48_UNBUILT(true); }
    bool SaveWendMarkTable() { Z48_UNBUILT(true); }
};
