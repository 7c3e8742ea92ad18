// A sound that is a range of a file.
#pragma once

#include "Platform/Api/SoundSource.h"
#include "Platform/IO/FileStream.h"

class z48PFileWindow final : public z48Api::ISoundSource {
public:
    using ISoundSource::ISoundSource;

    // The file's extension must be that of the kind: "ogg", "mp3" or "tts".
    bool Open(z48PWTextRef path, uint32_t offset, uint32_t length);
    bool IsOpen() const { return m_file.IsOpen(); }
    uint32_t GetLength() const { return m_length; }

    int32_t Read(void* buffer, uint32_t count) override;
    int32_t Seek(int32_t offset, int32_t origin) override;
    int32_t Tell() override;

private:
    z48PBinFile m_file;
    uint32_t m_offset = 0;
    uint32_t m_length = 0;
};
