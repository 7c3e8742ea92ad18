// What the voices of the sample card say, as text: each sound tells it in its title. The script "phone" loads this
// before the engine when the environment names a file in VELMOR_SUBTITLES, which gets a line for each sound that was
// spoken to its end.
#include <dlfcn.h>
#include <tremor/ivorbisfile.h>

#include <cstdlib>
#include <fstream>

// The engine calls this one in place of the library's.
extern "C" __attribute__((visibility("default"))) long ov_read(OggVorbis_File* sound, char* buffer, int size,
                                                               int* section) {
    static const auto read = reinterpret_cast<decltype(&ov_read)>(dlsym(RTLD_NEXT, "ov_read"));
    const long done = read(sound, buffer, size, section);
    char tag[] = "TITLE";
    const char* const title = done == 0 ? vorbis_comment_query(ov_comment(sound, -1), tag, 0) : nullptr;
    const char* const path = std::getenv("VELMOR_SUBTITLES");
    if (title && path) std::ofstream(path, std::ios::app) << title << '\n';
    return done;
}
