// Pictures of icons, for those who make textures of them.
#pragma once

#include "Engine/Api/Forward.h"
#include "Engine/Api/Types.h"

class z48POffscreen;

// With 32 bits a pixel. It is lent until the next one is asked for; null when there is none.
const z48POffscreen* GetIconImage32(const z48Api::IIcon& icon, const z48Api::TScreenSize& size);
