/*
 * Presents a byte range of a larger file as a sound of its own, with positions that count from the
 * start of the range. Open leaves the file at that start, so reading can begin at once.
 */
#include "Platform/IO/FileWindow.h"

#include <algorithm>

#include "Platform/IO/FileUtils.h"

namespace {

// Indexed by the value of GetKind(), so the order here must follow that enum.
constexpr const char16_t* kExtensions[] = {u"ogg", u"mp3", u"tts"};

}  // namespace

bool z48PFileWindow::Open(z48PWTextRef path, uint32_t offset, uint32_t length) {
    m_offset = offset;
    m_length = length;
    m_file.Close();
    z48PWString extension(path);
    z48PFileUtils::GetFileExt(extension);
    return extension.CompareNoCase(kExtensions[static_cast<uint32_t>(GetKind())]) == 0 &&
           m_file.Open(path, z48PBinFile::ReadOnly) && m_file.Seek(offset, z48PStream::Begin);
}

int32_t z48PFileWindow::Read(void* buffer, uint32_t count) {
    if (!IsOpen()) return kNotOpen;
    // Counted from the file's own position: with offset 100, length 50 and the file at 140, a
    // request for 30 bytes gets 10.
    const int64_t left = int64_t(m_offset) + m_length - m_file.Tell();
    return static_cast<int32_t>(
        m_file.Read(buffer, static_cast<uint32_t>(std::clamp<int64_t>(left, 0, std::min(count, uint32_t(INT32_MAX))))));
}

int32_t z48PFileWindow::Seek(int32_t offset, int32_t origin) {
    int64_t target = offset;
    if (origin == z48PStream::Current) target += Tell();
    if (origin == z48PStream::End) target += m_length;
    // The end itself is outside too: a seek to m_length fails.
    if (origin < z48PStream::Begin || origin > z48PStream::End || target < 0 || target >= m_length) return kOutside;
    return m_file.Seek(m_offset + target, z48PStream::Begin) ? 0 : 1;
}

int32_t z48PFileWindow::Tell() {
    return static_cast<int32_t>(m_file.Tell() - m_offset);
}
