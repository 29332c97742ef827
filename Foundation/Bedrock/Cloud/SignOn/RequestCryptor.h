// Signs the requests that the web-services library sends, with the client's private key. The algorithms are
// those that the services expect: RSA with PKCS#1 v1.5 padding and SHA-1, AES-256-CBC with PKCS#7 padding and
// a fixed vector, and HMAC-SHA1. RSA blocks are big-endian.
#pragma once

#include "Platform/Base/Types.h"

#include <memory>
#include <mutex>

namespace Corvanta::WebServices {

// Sizes count bytes. Nothing throws: a failed operation returns false with an output size of 0, and
// `GetLastErrorMessage` gives the reason.
class IRsaCryptor {
public:
    virtual ~IRsaCryptor() = default;

    // The size of the RSA key, and so of a signature or an encrypted block.
    virtual UInt64 GetKeySize() = 0;
    virtual bool Sign(const BYTE* data, UInt64 size, BYTE* signature, UInt64 capacity,
                      UInt64& signatureSize) = 0;
    virtual bool Verify(const BYTE* data, UInt64 size, const BYTE* signature, UInt64 signatureSize) = 0;
    // With the public key; at most GetKeySize() - 11 bytes.
    virtual bool Encrypt(const BYTE* plain, UInt64 size, BYTE* out, UInt64 capacity, UInt64& outSize) = 0;
    // With the private key. The rest of `out` is zeroed.
    virtual bool Decrypt(const BYTE* cipher, UInt64 size, BYTE* out, UInt64 capacity, UInt64& outSize) = 0;
    virtual bool EncryptAes(const BYTE* plain, UInt64 size, BYTE* out, UInt64 capacity, UInt64& outSize) = 0;
    virtual bool DecryptAes(const BYTE* cipher, UInt64 size, BYTE* out, UInt64 capacity, UInt64& outSize) = 0;
    // `out` must have room for 20 bytes, and the key at most 128. Sets no error message.
    virtual bool ComputeHmac(const BYTE* key, UInt64 keySize, const BYTE* data, DWORD size, BYTE* out,
                             UInt64& outSize) = 0;
    // Copies the message in UTF-8 and returns its length, or 0 if it does not fit. With a null buffer it only
    // returns the length.
    virtual int GetLastErrorMessage(char* buffer, UInt64 size) = 0;
};

// Makes a cryptor thread-safe by serialising the calls to it.
class SafeCryptor final : public IRsaCryptor {
public:
    explicit SafeCryptor(std::shared_ptr<IRsaCryptor> cryptor) : m_cryptor(std::move(cryptor)) {}

    UInt64 GetKeySize() override;
    bool Sign(const BYTE* data, UInt64 size, BYTE* signature, UInt64 capacity,
              UInt64& signatureSize) override;
    bool Verify(const BYTE* data, UInt64 size, const BYTE* signature, UInt64 signatureSize) override;
    bool Encrypt(const BYTE* plain, UInt64 size, BYTE* out, UInt64 capacity, UInt64& outSize) override;
    bool Decrypt(const BYTE* cipher, UInt64 size, BYTE* out, UInt64 capacity, UInt64& outSize) override;
    bool EncryptAes(const BYTE* plain, UInt64 size, BYTE* out, UInt64 capacity, UInt64& outSize) override;
    bool DecryptAes(const BYTE* cipher, UInt64 size, BYTE* out, UInt64 capacity, UInt64& outSize) override;
    bool ComputeHmac(const BYTE* key, UInt64 keySize, const BYTE* data, DWORD size, BYTE* out,
                     UInt64& outSize) override;
    int GetLastErrorMessage(char* buffer, UInt64 size) override;

private:
    const std::shared_ptr<IRsaCryptor> m_cryptor;
    std::recursive_mutex m_mutex;
};

} // namespace Corvanta::WebServices

// Returns a thread-safe cryptor with the installation's keys (DeploymentSettings.h). Operations whose key is
// missing or invalid fail. The keys stay in memory: treat a full dump of the process as secret.
std::shared_ptr<Corvanta::WebServices::IRsaCryptor> createDefaultCryptor();
// Returns the one that the process shares, creating it on first use. Thread-safe.
std::shared_ptr<Corvanta::WebServices::IRsaCryptor> getDefaultCryptor();

// The web-services library's `SigningCallback`, over the default cryptor. `context` is ignored.
int signRequestCallback(const BYTE* data, int size, BYTE* signature, int capacity, void* context);
