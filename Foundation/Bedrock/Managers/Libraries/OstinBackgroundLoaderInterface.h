// Reads the files of libraries in the background, so that they load quickly when they are needed.
#pragma once

class AString;

class OstinBackgroundLoaderInterface {
public:
    // Does nothing for a library that is loaded, or while no worker can read it.
    virtual void backgroundLoadLibrary(const AString& name) = 0;
    // Returns when a read that was asked for is over; at once when there was none.
    virtual void awaitBackgroundLoad(const AString& name) = 0;

protected:
    ~OstinBackgroundLoaderInterface() = default;
};
