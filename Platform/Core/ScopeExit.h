// Does something when a scope is left, also when it is left because memory has run out.
#pragma once

#include <utility>

template <class Action>
class z48PScopeExit {
public:
    explicit z48PScopeExit(Action action) : m_action(std::move(action)) {}
    ~z48PScopeExit() { m_action(); }
    z48PScopeExit(const z48PScopeExit&) = delete;
    z48PScopeExit& operator=(const z48PScopeExit&) = delete;

private:
    Action m_action;
};
