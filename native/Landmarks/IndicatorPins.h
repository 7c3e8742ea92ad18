// The places that the application marks on the map, each with an icon.
//
// Those that come in bulk wait in a queue and are added one at a time, so that the map keeps moving. They have an id of
// the application's, which is forgotten when the engine stops; the pins themselves stay until all are removed.
#pragma once

#include <deque>
#include <optional>
#include <string>

#include "native/Landmarks/PinStore.h"

// What Java tells of such a place.
struct TIndicatorInfo {
    static constexpr size_t kLongestText = 256;

    int32_t id = -1;
    double latitude = 0;
    double longitude = 0;
    double altitude = 0;
    int32_t category = 0;
    int32_t type = 0;
    int32_t rating = 0;
    int32_t number = 0;  // on its pin
    std::u16string name, description, telephone, address, url, promotion, coupon, iconPath;
};

class IndicatorPins {
public:
    explicit IndicatorPins(JNIEngine& engine);

    const PinStore& GetStore() const { return m_store; }

    // Adding a pin answers the id of its landmark, or -1. Without a path the pin gets the usual icon.
    int32_t addIndicatorPin(double latitude, double longitude, const z48Api::IString& iconPath);
    int32_t addIndicatorPinFromLandmarkInfo(const TIndicatorInfo& info);

    // Answers how many wait now.
    int32_t addIndicatorPinOffline(TIndicatorInfo info);
    // Takes the oldest out of the queue.
    std::optional<TIndicatorInfo> getIndicatorPinOffline();
    // Adds it, if there is one.
    void AddNextPending();

    // All, also those that wait.
    bool removeIndicatorPin();
    bool removeIndicatorPinbyID(int32_t externalId);

    // Of the pins that came through the queue; -1 when there is none. Coordinates must be exactly theirs.
    int32_t getLandmarkID(int32_t externalId) const;
    int32_t getExternalID(int32_t landmarkId) const;
    int32_t getLandmarkIDByCoord(double latitude, double longitude) const;
    int32_t getIconIDByCoord(double latitude, double longitude) const;

    // A file that is named as the icon of a point of interest stands for that icon. -1 for others.
    static int32_t GetIndexFromPOICache(const z48Api::IString& path);

private:
    struct TMapping {
        int32_t landmarkId;
        int32_t externalId;
        double latitude;
        double longitude;
        int32_t iconId;
    };

    z48Api::IIconDatabase* GetIcons() const;
    const TMapping* FindAt(double latitude, double longitude) const;
    // False when it is refused.
    bool Add(z48Api::ILandmark& pin, PinIcon& icon);
    bool Remove(int32_t landmarkId);
    z48Api::EApiResult RemoveIcon(const z48Api::ILandmark& pin) const;

    PinStore m_store;
    std::deque<TIndicatorInfo> m_pending;
    std::vector<TMapping> m_mappings;
};
