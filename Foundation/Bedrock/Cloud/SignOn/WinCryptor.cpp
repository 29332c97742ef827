/*
 * Does RSA signing and encryption, AES-256-CBC and HMAC-SHA1 with OpenSSL, but words its failures
 * like the Windows cryptography API. The import methods fill the keys that the other methods use.
 * The AES key and vector arrive encrypted with RSA, so the private key must be imported before
 * them. Methods that fail through `fail` leave a message for `GetLastErrorMessage`, and a later
 * success does not clear it.
 */
#include "Bedrock/Cloud/SignOn/WinCryptor.h"

#include "Platform/Base/SecretWork.h"
#include "Platform/Base/WipingAllocator.h"

#include <algorithm>
#include <climits>
#include <cstring>
#include <openssl/crypto.h>
#include <openssl/err.h>
#include <openssl/evp.h>
#include <openssl/hmac.h>
#include <openssl/rsa.h>
#include <optional>
#include <vector>

namespace {

// Keeps the library usable for the threads that go on while the process ends.
[[gnu::constructor]] void preventCleanupAtExit() { OPENSSL_init_crypto(OPENSSL_INIT_NO_ATEXIT, nullptr); }

// The release function is a template argument, so the smart pointers below need no stored deleter.
template <auto release> struct Releaser {
    template <class T> void operator()(T* object) const { release(object); }
};
using RsaKey = std::unique_ptr<EVP_PKEY, Releaser<EVP_PKEY_free>>;
using KeyContext = std::unique_ptr<EVP_PKEY_CTX, Releaser<EVP_PKEY_CTX_free>>;
using DigestContext = std::unique_ptr<EVP_MD_CTX, Releaser<EVP_MD_CTX_free>>;
using CipherContext = std::unique_ptr<EVP_CIPHER_CTX, Releaser<EVP_CIPHER_CTX_free>>;

using Secret = platform::WipedVector<BYTE>;

// `aesBlockSize` is also the size of the CBC vector.
constexpr std::size_t aesKeySize = 32, aesBlockSize = 16, longestHmacKey = 128;

constexpr char invalidArgument[] = "Invalid input argument";
constexpr char insufficientBufferSize[] = "Insufficient buffer size";
constexpr char noPrivateKey[] = "Private key is null";
constexpr char noPublicKey[] = "Public key is null";

// The system's codes and texts, as the messages show them.
constexpr char badLength[] = "0x80090004: Bad Length.";
constexpr char badData[] = "0x80090005: Bad Data.";
constexpr char badSignature[] = "0x80090006: Invalid Signature.";

// The result names a step and a fixed system text, such as "CryptEncrypt failed: 0x80090004: Bad
// Length.". It does not carry OpenSSL's own reason.
std::string failedStep(const char* step, const char* systemError) {
    return std::string(step) + ": " + systemError;
}

// White space is skipped.
std::optional<Secret> decodeBase64(std::string_view text) {
    Secret digits;
    // `EVP_DecodeBlock` rejects line breaks within the text, so the lines of a PEM body have to be
    // joined first.
    std::ranges::remove_copy_if(text, std::back_inserter(digits),
                                [](char unit) { return iswspace(TCHAR(unit)); });
    // Base64 comes in groups of four digits, and the decoder takes the length as an int. An empty
    // text counts as a failure.
    if (digits.empty() || digits.size() % 4 != 0 || digits.size() > INT_MAX) return std::nullopt;
    Secret bytes(digits.size() / 4 * 3);
    if (EVP_DecodeBlock(bytes.data(), digits.data(), int(digits.size())) < 0) return std::nullopt;
    // The decoder writes three bytes for each group and counts padding as zero bytes. "QUI=" fills
    // 3 bytes, of which the one '=' takes off the last, leaving 2. Looking at the last two digits
    // is possible because there are at least four.
    bytes.resize(bytes.size() - std::size_t(std::count(digits.end() - 2, digits.end(), '=')));
    return bytes;
}

// Decodes what stands between "-----BEGIN ...-----" and "-----END".
std::optional<Secret> decodePem(std::string_view pem) {
    constexpr std::string_view begin = "-----BEGIN", dashes = "-----";
    const std::size_t marker = pem.find(begin);
    if (marker == pem.npos) return std::nullopt;
    // The search starts behind "-----BEGIN" so that the marker's own leading dashes are not taken
    // for its closing ones. The label between them is skipped without being compared.
    const std::size_t markerEnd = pem.find(dashes, marker + begin.size());
    if (markerEnd == pem.npos) return std::nullopt;
    pem.remove_prefix(markerEnd + dashes.size());
    const std::size_t end = pem.find("-----END");
    return end == pem.npos ? std::nullopt : decodeBase64(pem.substr(0, end));
}

// Returns null, with the reason in `error`, on failure.
RsaKey readRsaKey(std::string_view pem, decltype(d2i_PublicKey) decode, std::string& error) {
    const std::optional<Secret> der = decodePem(pem);
    if (!der) {
        error = "Failed to parse key";
        return nullptr;
    }
    // The decoder advances the pointer it is given, so it gets a separate one.
    const BYTE* next = der->data();
    RsaKey key(decode(EVP_PKEY_RSA, nullptr, &next, std::ssize(*der)));
    if (!key) error = failedStep("Failed to decode blob", badData);
    return key;
}

} // namespace

// Defined here so that the header needs no OpenSSL. An empty `aesKey` means that no AES key is
// imported, whatever `aesVector` still holds.
struct WinCryptor::Keys {
    RsaKey privateKey, publicKey;
    Secret aesKey, aesVector;
};

WinCryptor::WinCryptor() : m_keys(std::make_unique<Keys>()) {}
// Must stand after the definition of `Keys`, because `unique_ptr` can only delete a complete type.
WinCryptor::~WinCryptor() = default;

// Returns false so that callers can report and leave in one statement. A message may be built from
// the old `m_lastError`, as `importAesKey` does to put its own prefix before the inner reason.
bool WinCryptor::fail(std::string message) {
    ERR_clear_error(); // the thread's other users of the library must not find our failure
    m_lastError = std::move(message);
    return false;
}

bool WinCryptor::importPrivateKey(std::string_view pem) {
    const platform::SecretWork work;
    m_keys->privateKey.reset();
    if (pem.empty()) return true;
    // After a failed import `GetKeySize` gives 0, while an empty text has already returned and
    // leaves the former size. A 2048-bit key gives 2048 / 8 = 256.
    m_keyBits = 0;
    std::string error;
    m_keys->privateKey = readRsaKey(pem, d2i_PrivateKey, error);
    if (!m_keys->privateKey) return fail("Failed to import private key: " + error);
    m_keyBits = UInt64(EVP_PKEY_get_bits(m_keys->privateKey.get()));
    return true;
}

bool WinCryptor::importPublicKey(std::string_view pem) {
    // `m_keyBits` is left alone here, so `GetKeySize` speaks of the private key only.
    m_keys->publicKey.reset();
    if (pem.empty()) return true;
    std::string error;
    m_keys->publicKey = readRsaKey(pem, d2i_PublicKey, error);
    if (!m_keys->publicKey) return fail("Failed to import public key: " + error);
    return true;
}

bool WinCryptor::importAesKey(std::string_view key, std::string_view vector) {
    const platform::SecretWork work;
    // The old key goes before anything can fail, so after a failed import `runAes` refuses to work
    // instead of using it.
    m_keys->aesKey = Secret();
    if (key.empty()) return true;
    // Both parts are decrypted into locals and stored only when both have succeeded, so a new key
    // is not paired with an old vector.
    Secret keyBytes(aesKeySize), vectorBytes(aesBlockSize);
    if (!decryptSetting(key, keyBytes.data(), aesKeySize) ||
        !decryptSetting(vector, vectorBytes.data(), aesBlockSize))
        return fail("Failed to import AES key: " + m_lastError);
    m_keys->aesKey = std::move(keyBytes);
    m_keys->aesVector = std::move(vectorBytes);
    return true;
}

bool WinCryptor::decryptSetting(std::string_view base64, BYTE* out, UInt64 size) {
    const std::optional<Secret> block = decodeBase64(base64);
    if (!block) return fail("Failed to convert base64 key");
    UInt64 decrypted = 0;
    if (!Decrypt(block->data(), block->size(), out, size, decrypted)) return false;
    // A longer result has already failed in `Decrypt`, whose capacity is `size`. This catches a
    // shorter one, such as 16 bytes where 32 are needed.
    if (decrypted != size) return fail(badLength);
    return true;
}

bool WinCryptor::Sign(const BYTE* data, UInt64 size, BYTE* signature, UInt64 capacity,
                      UInt64& signatureSize) {
    const platform::SecretWork work;
    signatureSize = 0;
    if (!data || !signature || capacity == 0) return fail(invalidArgument);
    EVP_PKEY* const key = m_keys->privateKey.get();
    if (!key) return fail(noPrivateKey);
    const DigestContext context(EVP_MD_CTX_new());
    // No padding is chosen, so OpenSSL's default for RSA signatures applies, PKCS#1 v1.5. `Verify`
    // relies on the same default, so the two must change together.
    if (!context || EVP_DigestSignInit(context.get(), nullptr, EVP_sha1(), nullptr, key) <= 0)
        return fail(failedStep("CryptCreateHash failed", badData));
    if (EVP_DigestSignUpdate(context.get(), data, size) <= 0)
        return fail(failedStep("CryptHashData failed", badData));
    // An RSA signature is as long as the modulus, 256 bytes for a 2048-bit key. The capacity is
    // compared beforehand because the final call writes straight into the caller's buffer.
    std::size_t written = std::size_t(EVP_PKEY_get_size(key));
    if (capacity < written) return fail(insufficientBufferSize);
    if (EVP_DigestSignFinal(context.get(), signature, &written) <= 0)
        return fail(failedStep("CryptSignHash failed", badData));
    signatureSize = written;
    return true;
}

bool WinCryptor::Verify(const BYTE* data, UInt64 size, const BYTE* signature, UInt64 signatureSize) {
    if (!data || size == 0 || !signature || signatureSize == 0) return fail(invalidArgument);
    EVP_PKEY* const key = m_keys->publicKey.get();
    if (!key) return fail(noPublicKey);
    const DigestContext context(EVP_MD_CTX_new());
    if (!context || EVP_DigestVerifyInit(context.get(), nullptr, EVP_sha1(), nullptr, key) <= 0)
        return fail(failedStep("CryptCreateHash failed", badData));
    // The result is 1 for a match, 0 for a mismatch and may be negative for other errors, so only
    // 1 may pass.
    if (EVP_DigestVerify(context.get(), signature, signatureSize, data, size) != 1)
        return fail(failedStep("CryptVerifySignature failed", badSignature));
    return true;
}

bool WinCryptor::Encrypt(const BYTE* plain, UInt64 size, BYTE* out, UInt64 capacity, UInt64& outSize) {
    outSize = 0;
    if (!plain || size == 0 || !out || capacity == 0) return fail(invalidArgument);
    EVP_PKEY* const key = m_keys->publicKey.get();
    if (!key) return fail(noPublicKey);
    Secret block(std::size_t(EVP_PKEY_get_size(key)));
    std::size_t written = block.size();
    const KeyContext context(EVP_PKEY_CTX_new(key, nullptr));
    // The default PKCS#1 v1.5 padding takes at least 11 bytes of the block, so a 2048-bit key
    // encrypts at most 256 - 11 = 245 bytes. Longer input fails here with the "Bad Length" text.
    if (size > written || !context || EVP_PKEY_encrypt_init(context.get()) <= 0 ||
        EVP_PKEY_encrypt(context.get(), block.data(), &written, plain, size) <= 0)
        return fail(failedStep("CryptEncrypt failed", badLength));
    if (capacity < written) return fail(insufficientBufferSize);
    std::memcpy(out, block.data(), written);
    outSize = written;
    return true;
}

bool WinCryptor::Decrypt(const BYTE* cipher, UInt64 size, BYTE* out, UInt64 capacity, UInt64& outSize) {
    const platform::SecretWork work;
    outSize = 0;
    if (!cipher || size == 0 || !out || capacity == 0) return fail(invalidArgument);
    // The whole output is cleared, so neither a failure nor a short result leaves old contents
    // behind. As this happens before the cipher is read, the two buffers must not overlap.
    std::memset(out, 0, capacity);
    EVP_PKEY* const key = m_keys->privateKey.get();
    if (!key) return fail(noPrivateKey);
    // The length of the plain text is known only after decryption, so it goes into a buffer of
    // modulus size first and is then compared with the capacity.
    Secret plain(std::size_t(EVP_PKEY_get_size(key)));
    std::size_t written = plain.size();
    const KeyContext context(EVP_PKEY_CTX_new(key, nullptr));
    if (size > written || !context || EVP_PKEY_decrypt_init(context.get()) <= 0 ||
        EVP_PKEY_decrypt(context.get(), plain.data(), &written, cipher, size) <= 0)
        return fail(failedStep("CryptDecrypt failed", badData));
    if (capacity < written) return fail(insufficientBufferSize);
    std::memcpy(out, plain.data(), written);
    outSize = written;
    return true;
}

bool WinCryptor::EncryptAes(const BYTE* plain, UInt64 size, BYTE* out, UInt64 capacity, UInt64& outSize) {
    return runAes(Direction::Encrypt, plain, size, out, capacity, outSize);
}

bool WinCryptor::DecryptAes(const BYTE* cipher, UInt64 size, BYTE* out, UInt64 capacity, UInt64& outSize) {
    return runAes(Direction::Decrypt, cipher, size, out, capacity, outSize);
}

// Every call starts from the imported vector, so a call that failed does not affect the next one.
bool WinCryptor::runAes(Direction direction, const BYTE* in, UInt64 size, BYTE* out, UInt64 capacity,
                        UInt64& outSize) {
    const platform::SecretWork work;
    outSize = 0;
    if (!in || size == 0 || !out || capacity == 0) return fail(invalidArgument);
    // The appended text is that of the latest failure, which gives the reason when the import of
    // the AES key was what failed.
    if (m_keys->aesKey.empty())
        return fail("Failed to encrypt using AES. Key handle is null. " + m_lastError);
    // As in `Decrypt`, input and output must not overlap.
    std::memset(out, 0, capacity);

    const auto failCipher = [&] { return fail(failedStep("CryptCreateHash failed", badData)); };
    const CipherContext context(EVP_CIPHER_CTX_new());
    // The values of `Direction` are passed as the library's own flag, 1 to encrypt and 0 to
    // decrypt, so they must not be renumbered.
    if (!context || !EVP_CipherInit_ex(context.get(), EVP_aes_256_cbc(), nullptr, m_keys->aesKey.data(),
                                       m_keys->aesVector.data(), int(direction)))
        return failCipher();

    constexpr UInt64 chunkSize = 512;
    // One round can yield more than it reads, because a block may be held back from the round
    // before and the final call may add another. Encrypting exactly 512 bytes gives 512 + 16 =
    // 528.
    Secret chunk(2 * chunkSize);
    UInt64 total = 0;
    for (UInt64 done = 0; done < size; done += chunkSize) {
        // `size` is not 0 here, so exactly one round is the last, and only that one adds or
        // removes the padding. Encrypting 1000 bytes takes rounds of 512 and 488, which yield 512
        // and 480 + 16, together 1008.
        const bool isLast = size - done <= chunkSize;
        int produced = 0, finalBytes = 0;
        if (!EVP_CipherUpdate(context.get(), chunk.data(), &produced, in + done,
                              int(std::min(chunkSize, size - done))))
            return failCipher();
        if (isLast && !EVP_CipherFinal_ex(context.get(), chunk.data() + produced, &finalBytes))
            return failCipher();
        const auto count = UInt64(produced + finalBytes);
        // `total` never exceeds `capacity`, so the subtraction cannot wrap. On failure `outSize`
        // stays 0, though `out` may already hold earlier rounds.
        if (count > capacity - total) return fail("Insufficient buffer");
        std::memcpy(out + total, chunk.data(), count);
        total += count;
    }
    outSize = total;
    return true;
}

bool WinCryptor::ComputeHmac(const BYTE* key, UInt64 keySize, const BYTE* data, DWORD size, BYTE* out,
                             UInt64& outSize) {
    const platform::SecretWork work;
    // Failures here return false without setting a message. No capacity is passed, so `out` must
    // have room for the 20 bytes of a SHA-1 digest. A null key or null data is accepted when its
    // size is 0.
    if (!out || keySize > longestHmacKey || (!key && keySize > 0) || (!data && size > 0)) return false;
    static constexpr BYTE nothing = 0; // the library takes a null key for "the previous one"
    unsigned written = 0;
    if (!HMAC(EVP_sha1(), key ? key : &nothing, int(keySize), data, size, out, &written)) return false;
    outSize = written;
    return true;
}

int WinCryptor::GetLastErrorMessage(char* buffer, UInt64 size) {
    // The length leaves out the terminating zero, so a buffer needs one byte more. For "Private
    // key is null", 19 characters, a buffer of 19 gets an empty text and the result 0, and one of
    // 20 gets the whole text and 19.
    if (!buffer) return int(m_lastError.size());
    if (size > 0) *buffer = 0;
    if (size <= m_lastError.size()) return 0;
    std::memcpy(buffer, m_lastError.c_str(), m_lastError.size() + 1);
    return int(m_lastError.size());
}
