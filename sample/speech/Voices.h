// The voices of the sample card, one for each language of "sounds.tsv".
#pragma once

#include <string>

// Spoken anew each time, by the speech synthesizer of this machine. False when it has no such voice.
bool WriteVoices(const std::string& folder);
