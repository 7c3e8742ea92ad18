// What can be kept in a file or sent to the map server.
#pragma once

class z48PSockManager;
class z48PStream;

namespace z48Api {

class ISerializable {
public:
    virtual ~ISerializable() = default;

    // False when something is missing or can't be written, or when the object has no such form. What was read before
    // a failure stays in the object.
    virtual bool ReadFromStream(z48PStream&) { return false; }
    virtual bool WriteToStream(z48PStream&) const { return false; }
    virtual bool ReadFromSocket(z48PSockManager&) { return false; }
    virtual bool WriteToSocket(z48PSockManager&) const { return false; }
};

}  // namespace z48Api
