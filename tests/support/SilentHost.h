// A host whose address nobody gets to know as long as this lives: the system's resolver is asked, and thinks.
#pragma once

class SilentHost {
public:
    static constexpr char kName[] = "silent.example";

    SilentHost();
    // Waits until the resolver has given up.
    ~SilentHost();
    SilentHost(const SilentHost&) = delete;
    SilentHost& operator=(const SilentHost&) = delete;

    void WaitForLookUp() const;
    // It lasts five seconds at most.
    bool IsLookUpUnderWay() const;
};
