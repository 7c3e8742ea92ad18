// What a tick of the timers costs, beside calling the observers alone, and one look at the sun.
#include <benchmark/benchmark.h>

#include <vector>

#include "Platform/Core/Platform.h"
#include "Platform/Geometry/SolarPosition.h"
#include "Platform/Geometry/SunInfo.h"
#include "Platform/Time/Timers.h"

namespace {

struct Counter : z48PTimerObserver {
    // Does as little as possible, so that what is measured is the way to the observer.
    // DoNotOptimize keeps the count from being dropped.
    void TimerEvent() override { benchmark::DoNotOptimize(++count); }
    int count = 0;
};

// The yardstick.
void CallObservers(benchmark::State& state) {
    std::vector<Counter> counters(static_cast<size_t>(state.range(0)));
    std::vector<z48PTimerObserver*> observers;
    // The vector already has its full size and does not grow again, so the pointers stay valid.
    for (Counter& counter : counters) observers.push_back(&counter);
    for (auto _ : state) {
        for (z48PTimerObserver* observer : observers) observer->TimerEvent();
    }
    state.SetItemsProcessed(state.iterations() * state.range(0));
}

void Tick(benchmark::State& state) {
    z48Platform::Init();
    {
        // The inner block ends the timers before Done shuts the platform down. The counter is
        // declared before them and outlives them.
        Counter counter;
        std::vector<z48PTimer> timers(static_cast<size_t>(state.range(0)));
        for (z48PTimer& timer : timers) {
            timer.AddObserver(&counter);
            // An interval of 0, so that no timer has to wait for a later tick; the item count
            // assumes one event per timer and tick.
            timer.StartRepeating(0);
        }
        for (auto _ : state) z48Platform::GetTimerManager()->OnTimer();
    }
    state.SetItemsProcessed(state.iterations() * state.range(0));
    z48Platform::Done();
}

void TellNight(benchmark::State& state) {
    // Loaded before the loop, so that the time covers only the question itself.
    SpaLoadTables();
    for (auto _ : state) benchmark::DoNotOptimize(IsNightNow(52.5, 13.4, 40));
}

}  // namespace

BENCHMARK(CallObservers)->Arg(30);
BENCHMARK(Tick)->Arg(30);
BENCHMARK(TellNight);
