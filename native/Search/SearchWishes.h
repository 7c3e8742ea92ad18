// The names of what ISearchPreferences tells by numbers and switches.
#pragma once

#include "Engine/Api/SearchPreferences.h"

namespace SearchWishes {

using TPreferences = z48Api::ISearchPreferences;

inline void LimitCount(TPreferences& preferences, int32_t count) {
    preferences.SetNumberA(count);
}
inline void LimitDistance(TPreferences& preferences, int32_t metres) {
    preferences.SetNumberC(metres);
}
inline void FindAddresses(TPreferences& preferences, bool wanted) {
    preferences.SetSwitchB(wanted);
}
inline void FindPois(TPreferences& preferences, bool wanted) {
    preferences.SetSwitchG(wanted);
}
// Not at the map server.
inline void StayOnDevice(TPreferences& preferences, bool wanted) {
    preferences.SetSwitchI(wanted);
}

}  // namespace SearchWishes
