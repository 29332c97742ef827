// The command line of "voskrep.exe", the program that sends a crash report to the maker.
#pragma once

#include "Bedrock/Core/Containers/Arr.h"
#include "Bedrock/Core/Text/AString.h"

// The switches that depend on the installation only. They are prepared early, so that little is left to do in
// a damaged process. Each is empty or ends with a blank.
struct DorrelStrings {
    static DorrelStrings prepare();

    bool isPrepared = false;
    AString sender;
    AString productIdentity;
    AString cadSettings;
    AString sampleDescription;
    AString thankYouPage;
    AString senderResources;
    AString server;
    AString productIcon;
    AString applicationName;
    AString productInformation; // an XML element that is still open
    AString locale;
};

namespace CrashReportCommand {

// Adds what is known at the time of the crash. Long extra files are replaced by abbreviated copies beside
// them. `productName`, unless null, replaces the product's name in the product information.
AString compose(const DorrelStrings& prepared, const AString& dumpPath, const Arr<AString>& extraFiles,
                const AString* productName);

// Makes one argument of any text, followed by a blank. Quotation marks in the text are dropped.
AString quoted(const AString& value);

} // namespace CrashReportCommand
