// For a function that handles a key or a password in the clear. What copies it leaves traces that no owner
// can wipe: in the vector registers, and in the part of the stack that was used. A dump file may show both.
// The end of the scope clears them.
#pragma once

namespace platform {

class SecretWork {
public:
    SecretWork() = default;
    ~SecretWork();
    SecretWork(const SecretWork&) = delete;
    SecretWork& operator=(const SecretWork&) = delete;
};

} // namespace platform
