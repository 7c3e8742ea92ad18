// The sample storage card that the build has written. Tests read it, or work on a copy.
#pragma once

#include <string>

// Of the card's folder, or of a file such as "Data/Res/Icon.db".
std::string GetSampleCardPath(const std::string& file = {});
