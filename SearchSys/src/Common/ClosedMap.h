// Stands in for the reader of a map that is not open: nothing of it can be read.
#pragma once

#include "Engine/QTMap/Data/Reader.h"

IReader& GetClosedMap();
