// One of the landmark stores in which the bridge keeps what the application puts on the map. All its landmarks are of
// one category. The file stays open from its first use on.
#pragma once

#include <cstdint>
#include <vector>

#include "Engine/Api/Landmark.h"
#include "Engine/Api/LandmarkStore.h"
#include "Engine/Api/TypeImplementation.h"
#include "native/Jni/TString.h"

class JNIEngine;

// Makes a store or finds the one of that name. Its id, KIoError, or -1.
int32_t createLandmarkStore(z48Api::ILandmarkStoreManager& stores, const char* name);

// On the ground, whatever altitude the application has named.
void DescribePin(z48Api::ILandmark& pin, double latitude, double longitude, const z48Api::TString& name,
                 const z48Api::TString& description);

class PinStore {
public:
    PinStore(JNIEngine& engine, const char* name, const char* category);
    ~PinStore();
    PinStore(const PinStore&) = delete;

    int32_t GetId() const { return m_id; }  // negative when there is none
    JNIEngine& GetEngine() const { return m_engine; }

    // Null when it can't be had. The first logs that under the name of the operation.
    z48Api::ILandmarkStore* Open(const char* operation);
    z48Api::ILandmarkStore* Open();

    // With all its categories, whatever the user's filter says.
    void Show() const;
    void Redraw() const;
    // Java hears of errors of the storage, and of no others.
    void Report(z48Api::EApiResult code) const;

    // --- Once it is open

    z48Api::EApiResult FindOrAddCategory(int32_t& categoryId);
    int32_t GetCount() const;
    // Category by category.
    std::vector<z48Api::CApiPtr<z48Api::ILandmark>> ReadAll() const;
    // To the log.
    void EnumerateAllLandmark() const;

    // Pins whose icons have gone with a damaged icon database get them again from the picture that is known for each.
    void RestoreIcons(z48Api::TString (*getPicture)(const z48Api::ILandmark& pin));

private:
    z48Api::ILandmarkStoreManager& GetStores() const;

    JNIEngine& m_engine;
    const z48Api::TString m_category;
    const int32_t m_id;
    z48Api::ILandmarkStore* m_store = nullptr;
};

// The icon of a landmark that is about to be added. A picture that was taken into the icon database for it is removed
// again unless it is kept.
class PinIcon {
public:
    // One that the database has.
    PinIcon(z48Api::IIconDatabase& icons, int32_t id);
    PinIcon(z48Api::IIconDatabase& icons, const z48Api::IString& path);
    ~PinIcon();
    PinIcon(const PinIcon&) = delete;

    int32_t GetId() const { return m_id; }  // or the code with which the file was refused
    z48Api::EApiResult GetError() const { return m_error; }
    const z48Api::IIcon* Get() const { return m_icon.Get(); }
    void Keep() { m_isOnTrial = false; }

private:
    z48Api::IIconDatabase& m_icons;
    int32_t m_id;
    z48Api::CApiPtr<z48Api::IIcon> m_icon;
    z48Api::EApiResult m_error;
    bool m_isOnTrial = false;
};

// Of a picture that the application has put beside the engine's data.
z48Api::TString GetDefaultIconPath(const char* fileName);
