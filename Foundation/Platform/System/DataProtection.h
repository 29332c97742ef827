// Protects a secret so that it can be stored in a settings file and only this user can read it again. The key
// is random, made on first use, and kept in the user's state folder in a file that nobody else may read.
//
// The protected form is "protected:1:" and, in Base64: a nonce of 12 bytes, the UTF-16LE text encrypted with
// AES-256-GCM, and the tag of 16 bytes.
#pragma once

#include "Platform/Base/Text.h"

#include <optional>

namespace platform {

// Returns nothing if the key can be neither read nor stored.
std::optional<CString> protectForUser(const CString& secret);

// Whether the text has the protected form, for whichever user.
bool isProtected(const CString& text);

// Returns nothing for a text that is not protected, was protected for another user, or was changed.
std::optional<CString> unprotectForUser(const CString& text);

} // namespace platform
