// Where traffic messages come from. Engine thread only.
#pragma once

#include <cstdint>
#include <optional>

#include "Platform/Geometry/Envelope.h"
#include "Platform/Text/LanguageCode.h"

struct TTrafficMessage;
class z48PStream;

struct TTmcRequestArea {
    static constexpr int32_t kUnitsPerMapUnit = 10;

    uint32_t mapId = 0;  // of whose roads the messages are to tell
    TLanguageCode language;
    recti box;  // in tenths of map units
};

// Who asked for the messages.
class IExtrasListener {
public:
    virtual void OnExtrasAttach() = 0;
    // One message can be taken from the provider.
    virtual void OnExtrasMessage(int32_t index) = 0;
    // Many in one piece, as the map server sends them; with replace those that came before go. Answers how many there
    // are then, none when they can't be read.
    virtual std::optional<int32_t> OnExtrasData(z48PStream& data, bool replace) = 0;
    // Each download ends with one of these.
    virtual void OnExtrasError(int32_t code) = 0;
    virtual void OnExtrasComplete(int32_t count) = 0;

protected:
    ~IExtrasListener() = default;
};

class ITrafficDLL {
public:
    // The listener is told that it has been attached. Null takes it back.
    virtual void Init(IExtrasListener* listener) = 0;

    virtual void SetRadius(int32_t metres) = 0;
    virtual void SetRequestArea(const TTmcRequestArea& area) = 0;
    virtual void Start() = 0;
    virtual void Cancel() = 0;
    virtual bool IsBusy() const = 0;

    virtual int32_t GetCount() const = 0;  // messages received
    virtual int32_t GetTotal() const = 0;  // messages announced; 0: not known
    // Null when they come in pieces of many.
    virtual const TTrafficMessage* GetMessage(int32_t index) const = 0;

protected:
    ~ITrafficDLL() = default;
};
