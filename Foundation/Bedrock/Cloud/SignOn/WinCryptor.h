// The cryptor over the system's cryptography library. Not thread-safe: wrap it in a SafeCryptor.
#pragma once

#include "Bedrock/Cloud/SignOn/RequestCryptor.h"

#include <string>
#include <string_view>

class WinCryptor final : public Corvanta::WebServices::IRsaCryptor {
public:
    WinCryptor();
    ~WinCryptor() override;

    // Each first releases the old key of its kind; an empty text does only that. On failure they return false
    // and set the error message. RSA keys are PKCS#1 in PEM text, with or without line breaks.
    bool importPrivateKey(std::string_view pem);
    bool importPublicKey(std::string_view pem);
    // Both texts are Base64 of an RSA block, which the private key decrypts to 32 and 16 bytes.
    bool importAesKey(std::string_view key, std::string_view vector);

    UInt64 GetKeySize() override { return m_keyBits / 8; }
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
    struct Keys;
    enum class Direction { Decrypt = 0, Encrypt = 1 };

    bool fail(std::string message);
    bool decryptSetting(std::string_view base64, BYTE* out, UInt64 size);
    bool runAes(Direction direction, const BYTE* in, UInt64 size, BYTE* out, UInt64 capacity,
                UInt64& outSize);

    const std::unique_ptr<Keys> m_keys;
    UInt64 m_keyBits = 1024;
    std::string m_lastError;
};
