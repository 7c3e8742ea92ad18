// Whether a restriction that holds at certain times only does so at a given one.
#pragma once

#include <cstdint>
#include <span>

#include "Platform/Time/Time.h"
#include "SearchSys/src/Common/MapRecords.h"

// True when one of the conditions holds. The validity, in microseconds, is lowered to a time within which none of those
// that were looked at changes.
bool IsTimeConditionActive(std::span<const TDtmEntry> conditions, const z48PSystemTime& time, int64_t& validity);
