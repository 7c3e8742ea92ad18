// Whose store it is. Kept in its file.
#pragma once

#include "Platform/Text/DString.h"

struct TLandmarkStoreHeader {
    int32_t storeId = -1;
    z48PWString name{};
    bool isPublic = true;
    int32_t ownerTag = -1;  // of a private store
};
