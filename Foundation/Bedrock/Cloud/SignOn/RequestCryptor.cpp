/*
 * Puts a lock around each call to a cryptor and builds the default one of the process from the
 * deployment settings. Key texts are read from the settings, imported into a `WinCryptor`, and
 * this is wrapped in a `SafeCryptor` before anybody else can see it. The first request for the
 * default cryptor creates it, and later ones share it, so that settings changed afterwards have no
 * effect on it. The signing callback goes through the same shared object.
 */
#include "Bedrock/Cloud/SignOn/RequestCryptor.h"

#include "Bedrock/Cloud/SignOn/WinCryptor.h"
#include "Bedrock/Core/Life/Singleton.h"
#include "Bedrock/Options/Product/DeploymentSettings.h"
#include "Platform/Base/SecretWork.h"

#include <initializer_list>

namespace Corvanta::WebServices {

UInt64 SafeCryptor::GetKeySize() {
    const std::lock_guard lock(m_mutex);
    return m_cryptor->GetKeySize();
}

bool SafeCryptor::Sign(const BYTE* data, UInt64 size, BYTE* signature, UInt64 capacity,
                       UInt64& signatureSize) {
    const std::lock_guard lock(m_mutex);
    return m_cryptor->Sign(data, size, signature, capacity, signatureSize);
}

bool SafeCryptor::Verify(const BYTE* data, UInt64 size, const BYTE* signature, UInt64 signatureSize) {
    const std::lock_guard lock(m_mutex);
    return m_cryptor->Verify(data, size, signature, signatureSize);
}

bool SafeCryptor::Encrypt(const BYTE* plain, UInt64 size, BYTE* out, UInt64 capacity, UInt64& outSize) {
    const std::lock_guard lock(m_mutex);
    return m_cryptor->Encrypt(plain, size, out, capacity, outSize);
}

bool SafeCryptor::Decrypt(const BYTE* cipher, UInt64 size, BYTE* out, UInt64 capacity, UInt64& outSize) {
    const std::lock_guard lock(m_mutex);
    return m_cryptor->Decrypt(cipher, size, out, capacity, outSize);
}

bool SafeCryptor::EncryptAes(const BYTE* plain, UInt64 size, BYTE* out, UInt64 capacity, UInt64& outSize) {
    const std::lock_guard lock(m_mutex);
    return m_cryptor->EncryptAes(plain, size, out, capacity, outSize);
}

bool SafeCryptor::DecryptAes(const BYTE* cipher, UInt64 size, BYTE* out, UInt64 capacity, UInt64& outSize) {
    const std::lock_guard lock(m_mutex);
    return m_cryptor->DecryptAes(cipher, size, out, capacity, outSize);
}

bool SafeCryptor::ComputeHmac(const BYTE* key, UInt64 keySize, const BYTE* data, DWORD size, BYTE* out,
                              UInt64& outSize) {
    const std::lock_guard lock(m_mutex);
    return m_cryptor->ComputeHmac(key, keySize, data, size, out, outSize);
}

int SafeCryptor::GetLastErrorMessage(char* buffer, UInt64 size) {
    const std::lock_guard lock(m_mutex);
    return m_cryptor->GetLastErrorMessage(buffer, size);
}

} // namespace Corvanta::WebServices

using Corvanta::WebServices::IRsaCryptor;

namespace {

// The joined values of settings as ASCII, wiped at the end of the scope.
class KeyText {
public:
    // Appends the pieces in the order of the names, so a key that is spread over several settings
    // must list them in sequence. Each UTF-16 unit is narrowed to one char, which keeps only ASCII
    // intact.
    KeyText(const DeploymentSettings& settings, std::initializer_list<const TCHAR*> names) {
        for (const TCHAR* const name : names) {
            const std::u16string_view piece = settings.getSecret(s_section, name);
            m_text.insert(m_text.end(), piece.begin(), piece.end());
        }
        // Only a key whose pieces are all empty counts as absent, and it is then reported under
        // its first name.
        if (m_text.empty()) settings.require(s_section, *names.begin());
    }

    // The view points into this object. The temporaries below live until the import call that uses
    // them has returned.
    operator std::string_view() const { return {m_text.data(), m_text.size()}; }

private:
    static constexpr const TCHAR* s_section = u"RequestCryptor";
    platform::WipedVector<char> m_text;
};

struct DefaultCryptor {
    const std::shared_ptr<IRsaCryptor> cryptor = createDefaultCryptor();
};

} // namespace

std::shared_ptr<IRsaCryptor> createDefaultCryptor() {
    // Declared first and so destroyed last, after the settings and the key texts.
    const platform::SecretWork work;
    const DeploymentSettings settings;
    const auto cryptor = std::make_shared<WinCryptor>();
    // The private key goes first because the AES key and vector are stored encrypted with the RSA
    // key.
    cryptor->importPrivateKey(KeyText(settings, {u"PrivateKey1", u"PrivateKey2", u"PrivateKey3"}));
    cryptor->importPublicKey(KeyText(settings, {u"PublicKey"}));
    cryptor->importAesKey(KeyText(settings, {u"AesKey"}), KeyText(settings, {u"AesVector"}));
    return std::make_shared<Corvanta::WebServices::SafeCryptor>(cryptor);
}

std::shared_ptr<IRsaCryptor> getDefaultCryptor() { return sharedInstance<DefaultCryptor>().cryptor; }

// Returns the length of the signature, 128 for a key of 1024 bits, or -1. Negative sizes are
// refused before the casts, which would turn -1 into 2^64 - 1.
int signRequestCallback(const BYTE* data, int size, BYTE* signature, int capacity, void*) {
    if (!data || size < 0 || capacity < 0) return -1;
    UInt64 signatureSize = 0;
    if (!getDefaultCryptor()->Sign(data, UInt64(size), signature, UInt64(capacity), signatureSize)) return -1;
    return int(signatureSize);
}
