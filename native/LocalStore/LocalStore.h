// What the engine's start and stop mean to the recent searches and the saved places.
#pragma once

// Writes the saved places and forgets all that was loaded, so that the next use finds the files of whichever storage is
// named by then.
void CloseLocalStore();
// Writes what the card has missed. Another card has other searches and places to be found.
void TakeCardBackToLocalStore();
