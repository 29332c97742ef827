// Optional features are services of runtime extensions. This class starts and ends their framework, and
// deletes the services that modules of the application have taken into use. A module derives from it to add
// their names. Use it on the main thread.
#pragma once

#include "Bedrock/Core/Containers/VMKxtree.h"
#include "Bedrock/Core/Text/AString.h"

class OptionalFunctionalityManager {
public:
    static void initialize();
    // Deletes the service, whether or not its name was added. An unknown name changes nothing.
    static void deleteService(const AString& name);
    // Deletes the services whose names were added, and ends the framework.
    static void terminate();

protected:
    OptionalFunctionalityManager() = default;
    static OptionalFunctionalityManager* getOptionalFunctionalityManager(); // the process's one
    static void rememberService(const AString& name);

private:
    vmk::Set<AString> m_serviceNames;
};
