// A file that can't be read may only be out of reach for the moment: the card is loose, busy or away. But some of its
// sectors may also be lost for good, and then it would fail its owner at every start.
//
// So the sectors that fail are noted beside the file, in "NAME.unread". When the same ones fail at a later start, no
// more and no fewer, while the card can be written, they are lost. They get zeros, and from then on the file is damaged
// like any other, which its owner can deal with.
#pragma once

#include "Platform/Text/TextRef.h"

// For a file that could not be read, and that nobody has open. True when it was rid of lost sectors and is worth
// another try, false when the failure may pass.
bool z48PClearLostSectors(z48PWTextRef path);
