// A voice that only hums: its sounds last a second each and have the formats that voices come in.
#pragma once

#include <string>

// Sound 0 is mono at 22,050 Hz, sound 1 stereo at 44,100 Hz, and sound 2 mono at 16,000 Hz.
const std::string& GetTonesPath();
