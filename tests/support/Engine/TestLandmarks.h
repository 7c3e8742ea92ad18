// Landmarks for tests that pass them through files and messages.
#pragma once

#include <string>

#include "Engine/ApiImpl/Values/LandmarkImpl.h"
#include "tests/support/TestText.h"

// Makes a landmark from a name and a position at altitude 0, while NamesOf and ContentOf turn
// landmarks back into strings that tests can compare.
inline z48ApiImpl::CLandmarkImpl MakePlace(z48PWTextRef name, double latitude = 48, double longitude = 11) {
    z48ApiImpl::CLandmarkImpl place;
    place.SetName(z48ApiImpl::CStringImpl(name));
    place.GetQualifiedCoordinates().GetCoordinates().Set(latitude, longitude, 0);
    return place;
}

// "Home|Work|"
inline std::u16string NamesOf(const z48Api::ILandmarkList& landmarks) {
    std::u16string names;
    // The bar follows each name, so a nameless landmark still shows as a bar, and only an empty
    // list gives an empty text.
    for (const z48Api::ILandmark& landmark : landmarks) names += ToText(landmark.GetName().GetData()) + u'|';
    return names;
}

// All but its ids, for comparing.
inline std::string ContentOf(const z48Api::ILandmark& landmark) {
    z48PBinMem stream;
    stream.Create(256, true);
    // Goes through a copy, as the writing is done by the class and not by the interface passed in.
    z48ApiImpl::CLandmarkImpl(landmark).WriteToStream(stream);
    return Bytes(stream);
}
