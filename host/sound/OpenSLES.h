// The phone's sound library, for a desk machine: as much of it as the engine calls, in the phone's form.
//
// Nothing is heard. Sound is consumed at the pace of the engine's steady clock and, when the environment names a file
// in VELMOR_SOUND_FILE, written there: a WAV file that holds all that was played, in the order and as loud as it was.
#pragma once

#include <cstdint>

using SLint16 = int16_t;
using SLuint32 = uint32_t;
using SLboolean = uint32_t;
using SLmillibel = int16_t;
using SLmilliHertz = uint32_t;
using SLresult = uint32_t;
using SLInterfaceID = const char*;

constexpr SLboolean SL_BOOLEAN_FALSE = 0;
constexpr SLboolean SL_BOOLEAN_TRUE = 1;
constexpr SLmillibel SL_MILLIBEL_MIN = -32768;

enum : SLresult { SL_RESULT_SUCCESS = 0, SL_RESULT_PARAMETER_INVALID = 2, SL_RESULT_FEATURE_UNSUPPORTED = 12 };
enum : SLuint32 { SL_ENGINEOPTION_THREADSAFE = 1 };
enum : SLuint32 { SL_DATALOCATOR_OUTPUTMIX = 4, SL_DATALOCATOR_BUFFERQUEUE = 6 };
enum : SLuint32 { SL_DATAFORMAT_PCM = 2 };
enum : SLuint32 { SL_SPEAKER_FRONT_CENTER = 4 };
enum : SLuint32 { SL_BYTEORDER_LITTLEENDIAN = 2 };
enum : SLuint32 { SL_PLAYSTATE_STOPPED = 1, SL_PLAYSTATE_PAUSED = 2, SL_PLAYSTATE_PLAYING = 3 };

extern const SLInterfaceID SL_IID_ENGINE;
extern const SLInterfaceID SL_IID_ENVIRONMENTALREVERB;
extern const SLInterfaceID SL_IID_PLAY;
extern const SLInterfaceID SL_IID_BUFFERQUEUE;
extern const SLInterfaceID SL_IID_VOLUME;

struct SLObjectItf_;
struct SLEngineItf_;
struct SLPlayItf_;
struct SLBufferQueueItf_;
struct SLVolumeItf_;
using SLObjectItf = const SLObjectItf_* const*;
using SLEngineItf = const SLEngineItf_* const*;
using SLPlayItf = const SLPlayItf_* const*;
using SLBufferQueueItf = const SLBufferQueueItf_* const*;
using SLVolumeItf = const SLVolumeItf_* const*;

struct SLEngineOption {
    SLuint32 feature;
    SLuint32 data;
};
struct SLDataLocator_BufferQueue {
    SLuint32 locatorType;
    SLuint32 numBuffers;
};
struct SLDataLocator_OutputMix {
    SLuint32 locatorType;
    SLObjectItf outputMix;
};
struct SLDataFormat_PCM {
    SLuint32 formatType;
    SLuint32 numChannels;
    SLmilliHertz samplesPerSec;
    SLuint32 bitsPerSample;
    SLuint32 containerSize;
    SLuint32 channelMask;
    SLuint32 endianness;
};
struct SLDataSource {
    void* pLocator;
    void* pFormat;
};
struct SLDataSink {
    void* pLocator;
    void* pFormat;
};

struct SLObjectItf_ {
    SLresult (*Realize)(SLObjectItf self, SLboolean async);
    SLresult (*GetInterface)(SLObjectItf self, SLInterfaceID id, void* interface);
    // Waits for a callback that is running.
    void (*Destroy)(SLObjectItf self);
};
struct SLEngineItf_ {
    SLresult (*CreateAudioPlayer)(SLEngineItf self, SLObjectItf* player, SLDataSource* source, SLDataSink* sink,
                                  SLuint32 count, const SLInterfaceID* ids, const SLboolean* required);
    SLresult (*CreateOutputMix)(SLEngineItf self, SLObjectItf* mix, SLuint32 count, const SLInterfaceID* ids,
                                const SLboolean* required);
};
struct SLPlayItf_ {
    SLresult (*SetPlayState)(SLPlayItf self, SLuint32 state);
};
using slBufferQueueCallback = void (*)(SLBufferQueueItf caller, void* context);
struct SLBufferQueueItf_ {
    SLresult (*Enqueue)(SLBufferQueueItf self, const void* buffer, SLuint32 size);
    // Called when a buffer has been played, from a thread of the library.
    SLresult (*RegisterCallback)(SLBufferQueueItf self, slBufferQueueCallback callback, void* context);
};
struct SLVolumeItf_ {
    SLresult (*SetVolumeLevel)(SLVolumeItf self, SLmillibel level);
    SLresult (*GetMaxVolumeLevel)(SLVolumeItf self, SLmillibel* level);
};

SLresult slCreateEngine(SLObjectItf* engine, SLuint32 optionCount, const SLEngineOption* options, SLuint32 count,
                        const SLInterfaceID* ids, const SLboolean* required);
