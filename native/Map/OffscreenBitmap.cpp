#include "native/Map/OffscreenBitmap.h"

#include <new>
#include <utility>

#include "native/Log.h"

namespace {

int64_t GetRowPixels(int32_t width) {
    return int64_t{width} + (width & 1);
}

}  // namespace

void Bitmap16::Resize(int32_t width, int32_t height) {
    m_size = {width, height};
    m_pixels.reset();
    const int64_t size = GetRowPixels(width) * height * 2;
    if (width >= 0 && height >= 0 && std::in_range<int32_t>(size)) {
        m_pixels.reset(new (std::nothrow) uint8_t[static_cast<size_t>(size)]);
    }
    m_bufferSize = m_pixels ? static_cast<int32_t>(size) : 0;
}

OffscreenBitmap::OffscreenBitmap(int32_t width, int32_t height) {
    Resize(width, height);
    if (GetData()) return;
    BRIDGE_LOG("OffscreenBitmap() malloc m_pImage fail (%d)x(%d)", static_cast<int>(GetRowPixels(width)), height);
}

TBitmap::TBitmap() {
    BRIDGE_LOG("TBitmap");
}

TBitmap::TBitmap(int32_t width, int32_t height) {
    BRIDGE_LOG("TBitmap %d %d", width, height);
    Bitmap16::Resize(width, height);
}

TBitmap::~TBitmap() {
    const LogBracket bracket("~TBitmap");
}

TBitmap::EEncoding TBitmap::Encoding() const {
    BRIDGE_LOG("TBitmap::Encoding %d", static_cast<int>(Bitmap16::Encoding()));
    return Bitmap16::Encoding();
}

uint8_t* TBitmap::Begin() {
    const LogBracket bracket("Begin");
    return Bitmap16::Begin();
}

void TBitmap::End() {
    const LogBracket bracket("End");
}

z48Api::TScreenSize TBitmap::Size() const {
    const z48Api::TScreenSize size = Bitmap16::Size();
    BRIDGE_LOG("TBitmap::Size %d %d", size.width, size.height);
    return size;
}

int32_t TBitmap::GetAlignment() const {
    const LogBracket bracket("GetAlignment");
    return 4;
}

uint8_t* TBitmap::GetData() {
    const LogBracket bracket("GetData");
    return Bitmap16::GetData();
}

void TBitmap::Resize(int32_t width, int32_t height) {
    const LogBracket bracket("Resize");
    Bitmap16::Resize(width, height);
}
