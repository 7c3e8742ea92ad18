#include "sample/speech/OggFile.h"

#include <vorbis/vorbisenc.h>

#include <cstdlib>

namespace {

class OggWriter {
public:
    explicit OggWriter(const TSound& sound) {
        constexpr float kQuality = 0.2f;
        vorbis_info_init(&m_info);
        if (vorbis_encode_init_vbr(&m_info, sound.channels, static_cast<long>(sound.rate), kQuality) != 0) std::abort();
        vorbis_analysis_init(&m_state, &m_info);
        vorbis_block_init(&m_state, &m_block);
        ogg_stream_init(&m_stream, 1);
        WriteHeaders(sound.title);
        WriteSamples(sound);
    }
    ~OggWriter() {
        ogg_stream_clear(&m_stream);
        vorbis_block_clear(&m_block);
        vorbis_dsp_clear(&m_state);
        vorbis_info_clear(&m_info);
    }
    OggWriter(const OggWriter&) = delete;
    OggWriter& operator=(const OggWriter&) = delete;

    const std::string& GetBytes() const { return m_bytes; }

private:
    void WriteHeaders(const char* title) {
        vorbis_comment comment;
        vorbis_comment_init(&comment);
        if (title) vorbis_comment_add_tag(&comment, "TITLE", title);
        ogg_packet headers[3];
        vorbis_analysis_headerout(&m_state, &comment, &headers[0], &headers[1], &headers[2]);
        for (ogg_packet& header : headers) ogg_stream_packetin(&m_stream, &header);
        vorbis_comment_clear(&comment);
        WritePages(ogg_stream_flush);
    }

    void WriteSamples(const TSound& sound) {
        const size_t count = sound.samples.size() / sound.channels;
        float** channels = vorbis_analysis_buffer(&m_state, static_cast<int>(count));
        for (size_t i = 0; i < count * sound.channels; ++i) {
            channels[i % sound.channels][i / sound.channels] = static_cast<float>(sound.samples[i]) / 32768;
        }
        vorbis_analysis_wrote(&m_state, static_cast<int>(count));
        vorbis_analysis_wrote(&m_state, 0);
        while (vorbis_analysis_blockout(&m_state, &m_block) == 1) {
            vorbis_analysis(&m_block, nullptr);
            vorbis_bitrate_addblock(&m_block);
            ogg_packet packet;
            while (vorbis_bitrate_flushpacket(&m_state, &packet)) {
                ogg_stream_packetin(&m_stream, &packet);
                WritePages(ogg_stream_pageout);
            }
        }
    }

    void WritePages(int (*take)(ogg_stream_state*, ogg_page*)) {
        ogg_page page;
        while (take(&m_stream, &page)) {
            m_bytes.append(reinterpret_cast<const char*>(page.header), static_cast<size_t>(page.header_len));
            m_bytes.append(reinterpret_cast<const char*>(page.body), static_cast<size_t>(page.body_len));
        }
    }

    std::string m_bytes;
    vorbis_info m_info;
    vorbis_dsp_state m_state;
    vorbis_block m_block;
    ogg_stream_state m_stream;
};

}  // namespace

std::string EncodeOgg(const TSound& sound) {
    return OggWriter(sound).GetBytes();
}
