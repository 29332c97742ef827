// The form in which a FunctionId names a function. Add-ins and logs see it, so it does not depend on the
// compiler.
#pragma once

#include <string>
#include <string_view>

// Rewrites a __PRETTY_FUNCTION__ text:
//     static Arr<const Wall*> Wall::find(const AString&, JoinType::Enum)
//     class Arr<class Wall const *> __cdecl Wall::find(const class AString &,enum JoinType::Enum)
// A text that has no parameter list is returned unchanged.
std::string signatureText(std::string_view compilerText);
