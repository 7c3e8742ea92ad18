// How far a calculation has come.
#pragma once

#include <cstdint>

// Told of the start by whoever starts the calculation, and of everything else by its thread. The route may be read once
// the engine has ceased computing, which is a moment after NotifyComplete.
class IProgress {
public:
    virtual void NotifyStart() = 0;
    // Before the first percentage: these begin anew, run up to the total, and are worth telling from that step on.
    virtual void SetRange(int32_t total, int32_t step) = 0;
    virtual void NotifyProgress(int32_t percent) = 0;
    virtual void NotifyComplete() = 0;

protected:
    ~IProgress() = default;
};

// Puts the steps of a calculation on one scale: half of it for the search of all legs, half for the manoeuvres.
class TRouteProgress {
public:
    // Of a leg: the search, and the walks from where its two sides have met to the start and to the end.
    enum class EPhase : uint8_t { Search, ToStart, ToEnd };

    // The sink may be null.
    void Start(IProgress* sink);
    void Reset(uint32_t legCount);
    // For the rest of the calculation.
    void MakeRoomForSecondPass();
    void ReportSearch(uint32_t leg, EPhase phase, int32_t percent) const;
    void ReportSegments(int32_t percent) const;
    void Complete() const;

private:
    IProgress* m_sink = nullptr;
    uint32_t m_legCount = 0;
    // Percent of a leg's share.
    int32_t m_searchShare = 60;
    int32_t m_walkShare = 20;
};
