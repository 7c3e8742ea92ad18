// Folding: the form in which names are matched. Letters lose case and marks, digits of every script become 0 to 9, all
// else becomes a blank. Units from U+2000 on stay as they are.
//
// Names may carry a leading part between two markers (U+0008), for instance another form of the name to search by.
#pragma once

#include <cstdint>

#include "Platform/Text/TextRef.h"

class z48PAStringBase;
class z48PWStringBase;

namespace StrOps {

// Like the folding, but what would become a blank stays itself.
char16_t MapChar(char16_t unit);

// Folds the text and, unless told to keep them, merges the pairs ae, oe, ue and ss: "Mueller" becomes "muller", as
// "Müller" does.
void Normalize(z48PWStringBase& text, bool keepPairs);
// Takes each byte for a unit.
void NormalizeA(z48PAStringBase& text, bool keepPairs);

// -1, 0 or 1 after folding; a text that ends first is smaller. The forms with N look at most at count units.
int32_t CompareMapped(z48PWTextRef a, z48PWTextRef b);
int32_t CompareMappedN(z48PWTextRef a, z48PWTextRef b, uint32_t count);
// Also ignore the case of units that are not folded.
int32_t CompareMappedNoCase(z48PWTextRef a, z48PWTextRef b);
int32_t CompareMappedNoCaseN(z48PWTextRef a, z48PWTextRef b, uint32_t count);
int32_t CompareMappedA(z48PATextRef a, z48PATextRef b);
int32_t CompareMappedAN(z48PATextRef a, z48PATextRef b, uint32_t count);

bool HasMarkedPart(z48PWTextRef text);
// Keeps only the marked part.
void StripMarkers(z48PWStringBase& text);
// Keeps what follows the marked part.
void RemoveMarkedPart(z48PWStringBase& text);

}  // namespace StrOps
