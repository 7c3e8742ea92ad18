// The places that were used last, kept in a list file.
#pragma once

#include "Engine/Api/LandmarkFiles.h"
#include "Engine/ApiImpl/Values/LandmarkImpl.h"

// A change that can't be written stays in memory, and its operation answers why.
class CRecentLandmarkList final : public z48Api::IRecentLandmarkList, public z48PHeapObject {
public:
    static constexpr int32_t kCapacity = 10;

    explicit CRecentLandmarkList(z48PWTextRef path) : m_path(path) {}

    // To be called once.
    [[nodiscard]] z48Api::EApiResult Load();

    int32_t GetCount() const override { return m_landmarks.GetCount(); }
    const z48Api::ILandmark* Get(int32_t index) const override { return m_landmarks.Get(index); }
    // One that is here already moves to the front as it is. A new one pushes out the oldest of a full list.
    z48Api::EApiResult Add(const z48Api::ILandmark& landmark) override;
    z48Api::EApiResult Remove(int32_t index) override;
    z48Api::EApiResult Clear() override;
    void Release() override { delete this; }

private:
    static bool IsSameLandmark(const z48Api::ILandmark& a, const z48Api::ILandmark& b);
    z48Api::EApiResult Save() const;

    const z48PWString m_path;
    z48ApiImpl::CLandmarkList m_landmarks;  // the latest first
};
