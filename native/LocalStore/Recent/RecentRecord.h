// One place that the user has picked from the results of a search.
#pragma once

#include <array>
#include <optional>
#include <string>

#include "host/AndroidLog.h"
#include "native/LocalStore/LdbFile.h"

#define RECENT_LOG(...) __android_log_print(ANDROID_LOG_INFO, "RECENT_LOG", __VA_ARGS__)

enum class eDataSource : int32_t { Any = 0, Poi = 1, Wendmark = 2, Address = 3, TripWaypoint = 4 };

struct _tRecentRecord {
    // In the order of the file.
    enum EText { Country, State, County, City, Street, HouseNum, Name, Tel, URL, IconPath, FullAddr, kTextCount };
    using _tNameFields = std::array<std::u16string, kTextCount>;
    // What Java calls them.
    static constexpr const char16_t* kBundleKeys[kTextCount] = {
        u"country", u"state",        u"county", u"city",      u"street",      u"house_number",
        u"name",    u"phone_number", u"url",    u"icon_path", u"full_address"};

    uint32_t id = 0;
    int32_t category = 0;  // of a saved place: its data source
    uint32_t externalId = 0;
    uint32_t createTime = 0;  // seconds since 1970, when it was last picked
    eDataSource type = eDataSource::Poi;
    double latitude = 0;
    double longitude = 0;
    _tNameFields texts;

    // The application keeps these itself: the record has only their number, name and icon.
    bool IsSavedPlace() const { return type == eDataSource::Wendmark || type == eDataSource::TripWaypoint; }
    // Whether both stand for the same place.
    bool _Compare(const _tRecentRecord& other) const;

    // In the file, in bytes.
    size_t GetLength() const;
    // Cuts the longest texts until the length fits its field.
    void FitTexts();
    // The fixed part and each text, which may be no bytes.
    std::array<TLdbBytes, 1 + kTextCount> ToParts() const;
    // The index is for the log.
    static std::optional<_tRecentRecord> _ReadRecord(z48PByteCursor& file, uint16_t version, int32_t index);

    bool operator==(const _tRecentRecord&) const = default;
};
