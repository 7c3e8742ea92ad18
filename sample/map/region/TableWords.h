// What the table of the town and those of real places have in common.
#pragma once

#include <optional>
#include <string>

#include "sample/map/SampleRegion.h"

// Of UTF-8; "-" is nothing.
std::u16string ReadText(const std::string& text);

// Pairs a word of a table with the value it stands for. The text is not copied, so it has to
// outlive the pair, as string literals do.
template <class Value>
struct Word {
    const char* word;
    Value value;
};

// The length is deduced from the array, so the word lists below can grow without a count to keep.
// Words must match exactly, capitals included, and the first match wins. An unknown word gives
// nullopt, which leaves it to the caller what to do; Find in SampleTown.cpp ends the program.
template <class Value, size_t N>
std::optional<Value> FindWord(const Word<Value> (&words)[N], const std::string& text) {
    for (const Word<Value>& word : words) {
        if (text == word.word) return word.value;
    }
    return std::nullopt;
}

inline constexpr Word<SampleDistrict::ELevel> kLevelWords[] = {{"Canton", SampleDistrict::Canton},
                                                               {"District", SampleDistrict::District},
                                                               {"Municipality", SampleDistrict::Municipality},
                                                               {"Village", SampleDistrict::Village},
                                                               {"Quarter", SampleDistrict::Quarter}};

// GetUsualSpeed in TownBuilder.cpp picks from an array by the number of the class, so a new class
// needs a speed there as well as a word here.
inline constexpr Word<SampleLink::EClass> kClassWords[] = {{"Motorway", SampleLink::Motorway},
                                                           {"MainRoad", SampleLink::MainRoad},
                                                           {"LinkRoad", SampleLink::LinkRoad},
                                                           {"ImportantRoad", SampleLink::ImportantRoad},
                                                           {"LocalRoad", SampleLink::LocalRoad},
                                                           {"Street", SampleLink::Street},
                                                           {"UnpavedRoad", SampleLink::UnpavedRoad},
                                                           {"Path", SampleLink::Path},
                                                           {"PedestrianArea", SampleLink::PedestrianArea},
                                                           {"Ferry", SampleLink::Ferry},
                                                           {"CarTrain", SampleLink::CarTrain}};

// The order of Water and Island rows matters in the table: TownBuilder cuts an island out of a
// lake that it has already added.
inline constexpr Word<SampleArea::EType> kAreaWords[] = {
    {"Ground", SampleArea::Ground},     {"Island", SampleArea::Island},   {"BuiltUp", SampleArea::BuiltUp},
    {"Industry", SampleArea::Industry}, {"Airport", SampleArea::Airport}, {"Green", SampleArea::Green},
    {"Building", SampleArea::Building}, {"Campus", SampleArea::Campus},   {"Water", SampleArea::Water},
    {"Stream", SampleArea::Stream},     {"Railway", SampleArea::Railway}, {"CountryBorder", SampleArea::CountryBorder}};

// "Village" is also a word of kLevelWords; the two do not clash, as each list is searched on its
// own.
inline constexpr Word<SamplePoint::EType> kPointWords[] = {
    {"Capital", SamplePoint::Capital}, {"City", SamplePoint::City},     {"Town", SamplePoint::Town},
    {"Village", SamplePoint::Village}, {"Hamlet", SamplePoint::Hamlet}, {"Important", SamplePoint::Important},
    {"Simple", SamplePoint::Simple}};
