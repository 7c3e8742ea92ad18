// A timer of the bridge's own. It fires once for each start, in a tick of the engine that it was added to.
#pragma once

#include <cstdint>
#include <vector>

class JNIEngine;

class Observer {
public:
    virtual ~Observer() = default;
    virtual void Update() = 0;
};

class Timer {
public:
    // Must go before the engine does.
    explicit Timer(JNIEngine& engine) : m_engine(engine) {}
    ~Timer();
    Timer(const Timer&) = delete;

    void Start(int64_t milliseconds);
    void Stop() { m_due = 0; }
    // The timer has stopped when its observers hear of it. They may start it again, but not delete it.
    void Tick();

    void AddObserver(Observer* observer) { m_observers.push_back(observer); }
    void RemoveObserver(Observer* observer) { std::erase(m_observers, observer); }

private:
    JNIEngine& m_engine;
    int64_t m_due = 0;  // of the steady clock; 0 while it does not run
    std::vector<Observer*> m_observers;
};
