// Told when the graphics context has been lost and with it every texture and buffer.
#pragma once

class IOpenGLStatus {
public:
    virtual ~IOpenGLStatus() = default;
    // Forget all that the device held. Make nothing here: the old objects are still on the books, and what is made now
    // would go with them. Their owners make them again when they are next needed.
    virtual void OnResetContext() = 0;
};
