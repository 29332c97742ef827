// The root of the interfaces that other modules implement for this library.
#pragma once

class InterfaceBase {
public:
    virtual ~InterfaceBase() = default;
    // False once the module behind the interface is gone.
    virtual bool isInterfaceValid() const { return true; }

protected:
    InterfaceBase() = default;
};
