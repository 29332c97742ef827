// What the product is called in this process, and where its journals lie. With a user interface, and in a
// worker that serves the product itself, these are the product's own names. A worker for another application,
// and another program that uses the library, have names of their own.
#pragma once

#include "Bedrock/Core/Text/AString.h"

class UIlessClientUtil {
public:
    // Makes this process a worker. Called once, before anybody asks for names.
    static void setWorkerApplicationData(bool isWorkerForOstin, const AString& name, const AString& ver);
    static bool isOstinWorker();
    static bool isWorkerForOstin();
    static AString getWorkerApplicationName();
    static AString getWorkerApplicationVer();

    static AString getClientKeyName();                // "Ostin", or "Oz_" and the client's name
    static AString getProductRootName(bool lt);       // "Ostin" or "OstinLT"; "Oz" for all clients
    static AString getUniqueProductRootName(bool lt); // the same, but each client has its own
    static AString getProductReleaseName();
    static AString getProductReleaseNumber();
    static AString getProductTLAAndNumber();
    static AString getJournalsFolder();

    // Another program that uses the library.
    struct Client {
        AString name, version;
    };
    using ClientSource = Client (*)();
    static ClientSource s_activeClient; // filled by Wiring.cpp
};
