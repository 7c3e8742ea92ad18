// make_voices FOLDER: adds the voices to a storage card.
//
// It is a program of its own because the library that packs sounds and the one with which the engine unpacks them have
// functions of the same names.
#include <cstdio>

#include "sample/speech/Voices.h"

int main(int count, char** arguments) {
    if (count != 2) {
        std::fprintf(stderr, "usage: make_voices FOLDER\n");
        return 2;
    }
    if (WriteVoices(arguments[1])) return 0;
    std::fprintf(stderr, "make_voices: can't write the voices\n");
    return 1;
}
