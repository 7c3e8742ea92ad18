#include "native/LocalStore/Recent/RecentRecord.h"

#include <algorithm>
#include <cmath>
#include <cstddef>

namespace {

// In the file. Each text that is not empty follows with its zero.
struct TRecentFixedPart {
    uint32_t id = 0;
    int32_t category = 0;
    uint32_t externalId = 0;
    uint32_t createTime = 0;
    eDataSource type = eDataSource::Poi;
    uint16_t length = 0;                                    // in bytes, with the texts
    uint16_t textLengths[_tRecentRecord::kTextCount] = {};  // in units, without the zero
    uint32_t reserved = 0;
    double latitude = 0;
    double longitude = 0;
};
static_assert(sizeof(TRecentFixedPart) == 64 && offsetof(TRecentFixedPart, reserved) == 44);

constexpr uint16_t kVersionWithoutFullAddress = 1;

size_t GetStoredSize(size_t units) {
    return units == 0 ? 0 : (units + 1) * sizeof(char16_t);
}

bool doubleCompare(double a, double b) {
    return std::abs(a - b) < 0.00001;
}

}  // namespace

bool _tRecentRecord::_Compare(const _tRecentRecord& other) const {
    if (category != other.category || externalId != other.externalId || type != other.type) return false;
    return IsSavedPlace() || (doubleCompare(latitude, other.latitude) && doubleCompare(longitude, other.longitude) &&
                              texts[Name] == other.texts[Name]);
}

size_t _tRecentRecord::GetLength() const {
    size_t length = sizeof(TRecentFixedPart);
    for (const std::u16string& text : texts) length += GetStoredSize(text.size());
    return length;
}

void _tRecentRecord::FitTexts() {
    while (GetLength() > UINT16_MAX) {
        std::u16string& longest = *std::ranges::max_element(texts, {}, [](const auto& text) { return text.size(); });
        const size_t excess = (GetLength() - UINT16_MAX + 1) / sizeof(char16_t);
        longest.resize(longest.size() - std::min(excess, longest.size() / 2));
        const bool endsInHalfAPair = (longest.back() & 0xFC00) == 0xD800;
        if (endsInHalfAPair) longest.pop_back();
    }
}

std::array<TLdbBytes, 1 + _tRecentRecord::kTextCount> _tRecentRecord::ToParts() const {
    std::array<TLdbBytes, 1 + kTextCount> parts;
    TRecentFixedPart fixed = {.id = id,
                              .category = category,
                              .externalId = externalId,
                              .createTime = createTime,
                              .type = type,
                              .length = static_cast<uint16_t>(GetLength()),
                              .latitude = latitude,
                              .longitude = longitude};
    for (size_t i = 0; i < texts.size(); ++i) {
        fixed.textLengths[i] = static_cast<uint16_t>(texts[i].size());
        if (!texts[i].empty()) LdbAppendArray(parts[1 + i], std::span(texts[i].c_str(), texts[i].size() + 1));
    }
    LdbAppend(parts[0], fixed);
    return parts;
}

std::optional<_tRecentRecord> _tRecentRecord::_ReadRecord(z48PByteCursor& file, uint16_t version, int32_t index) {
    TRecentFixedPart fixed;
    if (!LdbRead(file, fixed)) return std::nullopt;
    if (version == kVersionWithoutFullAddress) fixed.textLengths[FullAddr] = 0;
    const int32_t textBytes = fixed.length - int32_t{sizeof fixed};
    if (textBytes < 0) {
        RECENT_LOG("CSearchRecent::_ReadRecord[%d] Error! RecordLen=%d is too small", index, textBytes);
        return std::nullopt;
    }
    if (!file.Fits(textBytes)) {
        RECENT_LOG("CSearchRecent::_ReadRecord[%d] read stage 2 mismatched i32Len=%d iRet=%zu", index, textBytes,
                   file.Remaining());
        return std::nullopt;
    }

    _tRecentRecord record = {fixed.id,   fixed.category, fixed.externalId, fixed.createTime,
                             fixed.type, fixed.latitude, fixed.longitude,  {}};
    z48PByteCursor body(file.ReadBytes(textBytes));
    for (size_t i = 0; i < record.texts.size(); ++i) {
        if (fixed.textLengths[i] == 0) continue;
        std::u16string& text = record.texts[i];
        if (!LdbReadArray(body, body.Position(), fixed.textLengths[i], text) || !body.Skip(sizeof(char16_t))) {
            return std::nullopt;
        }
        text.resize(std::min(text.size(), text.find(u'\0')));
    }
    return record;
}
