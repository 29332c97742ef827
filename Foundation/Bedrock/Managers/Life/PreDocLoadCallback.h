// Lets a module prepare something before the application loads a document: a static
// `RegisterPreDocLoadCallback` of the module names the function.
#pragma once

class DocumentLoader; // the application's

class RegisterPreDocLoadCallback {
public:
    // A function that is named again is called once.
    explicit RegisterPreDocLoadCallback(void (*const callback)());

private:
    friend class DocumentLoader;
    static void invokeCallbacks(); // in the order of registration
};
