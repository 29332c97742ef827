#include "Bedrock/Core/Text/AString.h"
#include "Bedrock/Managers/Settings/ManagePrivateProfiles.h"

// The managers that the library made while it loaded are those that this program finds.
int main() {
    return AString(u"Level 12").getLength() == 8 && ManagePrivateProfiles::singletonIfExists() ? 0 : 1;
}
