// Messages that the library and the application exchange by name. The table of those registered can be
// collected, so that another part of the application knows them all.
#pragma once

#include "Bedrock/Core/Containers/VMKxtree.h"
#include "Bedrock/Core/Text/AString.h"

namespace SystemHooks {

unsigned _registerWindowMessage(const AString& name);
// Returns the names by number and forgets them; the next call returns later registrations.
vmk::Map<unsigned, AString> _collectVmkWindowRegistrations();

} // namespace SystemHooks
