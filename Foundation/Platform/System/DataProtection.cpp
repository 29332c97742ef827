/*
 * Turns a text into a printable encrypted string and back, with a key that is kept in a file.
 * protectForUser reads the key, has one made if there is none to use, and fills a single buffer
 * laid out as nonce, text and tag, which transform encrypts in place and toBase64 makes printable.
 * unprotectForUser takes the same steps backwards, but never makes a key. The cryptographic
 * library is loaded at run time, so both check isLoaded() before they call into it. Failures come
 * back as an empty optional, without a reason.
 */
#include "Platform/System/DataProtection.h"

#include "Platform/Base/LazyLibrary.h"
#include "Platform/Base/Utf8.h"
#include "Platform/Files/DamagedFile.h"
#include "Platform/Files/Descriptor.h"
#include "Platform/Files/Environment.h"
#include "Platform/Files/FileLock.h"
#include "Platform/Files/FileReplacement.h"

#include <array>
#include <cerrno>
#include <cstring>
#include <fcntl.h>
#include <memory>
#include <openssl/evp.h>
#include <span>
#include <string_view>
#include <sys/random.h>
#include <sys/stat.h>
#include <vector>

namespace platform {
namespace {

constexpr std::u16string_view marker = u"protected:1:";
constexpr int nonceSize = 12;
constexpr int tagSize = 16;

using Key = std::array<unsigned char, 32>;
using Bytes = std::vector<unsigned char>;

struct Crypto : LazyLibrary {
    Crypto() : LazyLibrary("libcrypto.so.3") {}
    LAZY_FUNCTION(EVP_CIPHER_CTX_new);
    LAZY_FUNCTION(EVP_CIPHER_CTX_free);
    LAZY_FUNCTION(EVP_CIPHER_CTX_ctrl);
    LAZY_FUNCTION(EVP_aes_256_gcm);
    LAZY_FUNCTION(EVP_CipherInit_ex);
    LAZY_FUNCTION(EVP_CipherUpdate);
    LAZY_FUNCTION(EVP_CipherFinal_ex);
    LAZY_FUNCTION(EVP_EncodeBlock);
    LAZY_FUNCTION(EVP_DecodeBlock);
};

const Crypto& crypto() {
    static const Crypto library;
    return library;
}

// A short read and the -1 of a failed one both differ from the size, so bytes filled only in part
// are never taken for random ones.
bool fillRandomly(std::span<unsigned char> bytes) {
    return getrandom(bytes.data(), bytes.size(), 0) == ssize_t(bytes.size());
}

std::string keyPath() { return stateFolder() + "/DataProtection.key"; }

enum class KeyFile { Sound, Unreadable, Damaged };

// An empty file counts as Damaged, since reading it succeeds with 0 bytes; Unreadable means that
// opening or reading failed. The key holds usable bytes only after Sound.
KeyFile readKeyFile(Key& key) {
    const Descriptor file(open(keyPath().c_str(), O_RDONLY | O_CLOEXEC));
    const ssize_t size = file ? read(file.get(), key.data(), key.size()) : -1;
    if (size < 0) return KeyFile::Unreadable;
    const bool isEmpty = key == Key{}; // a crash of the system may leave only zeros
    return size == ssize_t(key.size()) && !isEmpty ? KeyFile::Sound : KeyFile::Damaged;
}

std::optional<Key> readKey() {
    Key key;
    if (readKeyFile(key) != KeyFile::Sound) return std::nullopt;
    return key;
}

// Never replaces a key: of two processes that make one at once, both go on with the first.
void storeNewKey() {
    DamagedFile damaged(keyPath());
    const Descriptor folder(open(stateFolder().c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC));
    // The lock is on the folder because the key file may not exist yet.
    const FileLock lock(folder.get(), LOCK_EX);
    Key key;
    // The file is read again under the lock: another process may have stored a good key in the
    // meantime, which must not be set aside.
    if (readKeyFile(key) == KeyFile::Damaged && !damaged.setAside()) return;
    FileReplacement file(keyPath());
    // The mode is set while the file is still empty, so the key is at no time readable by others.
    if (!fillRandomly(key) || fchmod(file.descriptor(), 0600) != 0) return;
    // What is encrypted with the key must not reach the disk before it.
    if (file.write({reinterpret_cast<const char*>(key.data()), key.size()}) &&
        file.commit(/*mayReplace=*/false))
        flushToDisk(keyPath());
}

enum class Direction { Decrypt = 0, Encrypt = 1 };

// Works in place on nonce, text and tag. Encrypting sets the tag, decrypting checks it.
bool transform(Bytes& message, const Key& key, Direction direction) {
    const Crypto& lib = crypto();
    const std::unique_ptr<EVP_CIPHER_CTX, void (*)(EVP_CIPHER_CTX*)> owned(lib.EVP_CIPHER_CTX_new(),
                                                                           lib.EVP_CIPHER_CTX_free);
    EVP_CIPHER_CTX* const cipher = owned.get();
    // The message must hold at least 28 bytes, or the size gets negative. With 38 bytes, the text
    // has 10 and the tag starts at offset 22.
    const int size = int(message.size()) - nonceSize - tagSize;
    unsigned char* const text = message.data() + nonceSize;
    unsigned char* const tag = text + size;
    int done = 0;
    if (!cipher) return false;
    if (!lib.EVP_CipherInit_ex(cipher, lib.EVP_aes_256_gcm(), nullptr, key.data(), message.data(),
                               int(direction)))
        return false;
    if (!lib.EVP_CipherUpdate(cipher, text, &done, text, size)) return false;
    // The expected tag must be set before the final call, which compares it and fails on a
    // mismatch. By then the text is already decrypted in the buffer, so a caller must drop the
    // buffer on failure.
    if (direction == Direction::Decrypt &&
        !lib.EVP_CIPHER_CTX_ctrl(cipher, EVP_CTRL_GCM_SET_TAG, tagSize, tag))
        return false;
    // GCM has no bytes left to write at this point, so passing the tag as the output does not
    // overwrite it.
    if (!lib.EVP_CipherFinal_ex(cipher, tag, &done)) return false;
    return direction == Direction::Decrypt ||
           lib.EVP_CIPHER_CTX_ctrl(cipher, EVP_CTRL_GCM_GET_TAG, tagSize, tag);
}

CString toBase64(const Bytes& bytes) {
    // Every 3 bytes, or the rest of them, become 4 characters, and the encoder adds a null: 38
    // bytes need 13 * 4 + 1 = 53. The returned length, 52, leaves out the null.
    Bytes text((bytes.size() + 2) / 3 * 4 + 1);
    const int length = crypto().EVP_EncodeBlock(text.data(), bytes.data(), int(bytes.size()));
    return CString(reinterpret_cast<const char*>(text.data()), length);
}

Bytes fromBase64(const std::string& text) {
    Bytes bytes(text.size());
    const int size = crypto().EVP_DecodeBlock(
        bytes.data(), reinterpret_cast<const unsigned char*>(text.data()), int(text.size()));
    // The decoder counts padding as zero bytes, so these are cut off: 52 characters with one "="
    // decode to 39 bytes, of which 38 are kept. "==" passes both tests and gives 2. Malformed text
    // yields -1, which ends as an empty result.
    const int padding = int(text.ends_with("=")) + int(text.ends_with("=="));
    bytes.resize(size < padding ? 0 : std::size_t(size - padding));
    return bytes;
}

} // namespace

std::optional<CString> protectForUser(const CString& secret) {
    if (!readKey()) storeNewKey();
    // The key is taken from the file even after making one, since the file may hold that of
    // another process. A key that could not be stored is thus never used.
    const std::optional<Key> key = readKey();
    if (!key || !crypto().isLoaded()) return std::nullopt;

    const std::size_t size = std::size_t(secret.GetLength()) * sizeof(TCHAR);
    Bytes message(nonceSize + size + tagSize);
    // GCM requires a new nonce for each message under the same key. It also makes two protections
    // of the same secret differ.
    if (!fillRandomly({message.data(), nonceSize})) return std::nullopt;
    std::memcpy(message.data() + nonceSize, secret.GetString(), size);
    if (!transform(message, *key, Direction::Encrypt)) return std::nullopt;
    return marker.data() + toBase64(message);
}

bool isProtected(const CString& text) { return std::u16string_view(text.GetString()).starts_with(marker); }

std::optional<CString> unprotectForUser(const CString& text) {
    if (!isProtected(text)) return std::nullopt;
    const std::optional<Key> key = readKey();
    if (!key || !crypto().isLoaded()) return std::nullopt;

    Bytes message = fromBase64(utf8(text.GetString() + marker.size()));
    // The length check keeps the text size in transform from getting negative, and also catches
    // the empty result of malformed Base64.
    if (message.size() < nonceSize + tagSize || !transform(message, *key, Direction::Decrypt))
        return std::nullopt;
    const std::size_t length = (message.size() - nonceSize - tagSize) / sizeof(TCHAR);
    CString secret;
    std::memcpy(secret.GetBufferSetLength(int(length)), message.data() + nonceSize, length * sizeof(TCHAR));
    return secret;
}

} // namespace platform
