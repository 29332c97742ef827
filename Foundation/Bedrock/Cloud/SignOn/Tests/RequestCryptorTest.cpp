/*
 * Compares the cryptors with the `openssl` command, byte by byte where the result is fixed and by
 * a round trip where the padding is random. The fixture makes a key, writes it into the deployment
 * settings and only then asks for the default cryptor, which reads them once. Most tests send
 * their input through `run`, which turns a failure into its message so that one comparison covers
 * both outcomes. The last tests use a `WinCryptor` of their own.
 */
#include "Bedrock/Cloud/SignOn/WinCryptor.h"

#include "Platform/Faults/DumpFile.h"
#include "Platform/Files/Files.h"
#include "Platform/Files/Paths.h"
#include "Testing/DeliberateFaults.h"
#include "Testing/FileContent.h"
#include "Testing/InstalledProgram.h"

#include <algorithm>
#include <csignal>
#include <gmock/gmock.h>

namespace {

using Corvanta::WebServices::IRsaCryptor;

const BYTE* bytesOf(const std::string& text) { return reinterpret_cast<const BYTE*>(text.data()); }

// The keys are made, and all results are compared, by the `openssl` command.
class Cryptor : public testing::Test {
protected:
    using Operation = bool (IRsaCryptor::*)(const BYTE*, UInt64, BYTE*, UInt64, UInt64&);

    Cryptor() {
        // The commands and the file helpers use relative names, so both depend on this directory.
        SetCurrentDirectoryW(GetTempPathW());
        installIn(GetTempPathW());
        openssl("genrsa -traditional -out private.pem 1024");
        // A setting is a single line, so the line breaks of the key must go.
        const std::string privateKey = oneLine(contentOf(u"private.pem"));
        // Cuts the key at 287 and 607 into three settings, which the cryptor must join again in
        // order.
        writeContent(
            u"Deployment.ini",
            "[RequestCryptor]\nPrivateKey1=" + privateKey.substr(0, 287) +
                "\nPrivateKey2=" + privateKey.substr(287, 320) + "\nPrivateKey3=" + privateKey.substr(607) +
                "\nPublicKey=" + oneLine(openssl("rsa -in private.pem -RSAPublicKey_out")) +
                "\nAesKey=" + wrapped(std::string(32, 'k')) + "\nAesVector=" + wrapped(std::string(16, 'v')));
        cryptor = getDefaultCryptor();
    }

    // Each call overwrites the same files, so its output is read before it returns. This is what
    // allows one call to take its input from another.
    static std::string openssl(const std::string& arguments, const std::string& input = {}) {
        writeContent(u"input", input);
        EXPECT_EQ(std::system(("openssl " + arguments + " <input >output 2>errors").c_str()), 0)
            << contentOf(u"errors");
        return contentOf(u"output");
    }
    static std::string oneLine(std::string text) {
        std::erase(text, '\n');
        return text;
    }
    // Gives a secret the form in which the settings hold it: encrypted with the RSA key, then in
    // base64.
    static std::string wrapped(const std::string& secret) {
        return oneLine(openssl("base64", openssl("pkeyutl -encrypt -inkey private.pem", secret)));
    }
    static std::string lastError(IRsaCryptor& of) {
        char message[200];
        return {message, std::size_t(of.GetLastErrorMessage(message, sizeof message))};
    }
    // Returns the output, or the error message.
    std::string run(Operation operation, const std::string& input, std::size_t capacity = 2000) const {
        std::vector<BYTE> output(capacity);
        // Starts at 1, so that an operation that succeeds without setting the size does not pass
        // for one with empty output.
        UInt64 size = 1;
        if (!(*cryptor.*operation)(bytesOf(input), input.size(), output.data(), capacity, size))
            return lastError(*cryptor);
        return {output.begin(), output.begin() + Int64(size)};
    }

    std::shared_ptr<IRsaCryptor> cryptor;
};

TEST_F(Cryptor, SignsAndVerifiesAsTheStandardDoes) {
    const std::string request = "GET&url";
    std::string signature = openssl("dgst -sha1 -sign private.pem", request);
    BYTE ours[128];
    ASSERT_EQ(signRequestCallback(bytesOf(request), 7, ours, sizeof ours, nullptr), 128);
    // This padding has no random part, so two correct signatures are identical. Both have 128
    // bytes, the size of a 1024-bit key, and so a capacity of 127 must fail.
    EXPECT_EQ(std::string(ours, ours + 128), signature);
    EXPECT_EQ(run(&IRsaCryptor::Sign, request, 127), "Insufficient buffer size");

    EXPECT_TRUE(cryptor->Verify(bytesOf(request), 7, bytesOf(signature), 128));
    // One changed bit is enough to make the signature invalid.
    signature[50] ^= 1;
    EXPECT_FALSE(cryptor->Verify(bytesOf(request), 7, bytesOf(signature), 128));
    EXPECT_EQ(lastError(*cryptor), "CryptVerifySignature failed: 0x80090006: Invalid Signature.");
}

TEST_F(Cryptor, LeavesNoTraceOfTheKeyInADumpFile) {
    SKIP_UNDER_TSAN();
    BYTE signature[128];
    // Writes the dump while the signal is being handled and then lets the program go on, so that
    // the test can read the file.
    const auto dump = [](EXCEPTION_POINTERS* exception) -> LONG {
        const HANDLE file = CreateFileW(u"now.dmp", GENERIC_WRITE, 0, CREATE_ALWAYS);
        EXPECT_TRUE(MiniDumpWriteDump(file, MiniDumpNormal, exception) && CloseHandle(file));
        return EXCEPTION_CONTINUE_EXECUTION;
    };
    void* const handler = AddVectoredExceptionHandler(1, dump);
    // Signs first, so that the key has been loaded and used by the time of the dump.
    ASSERT_EQ(signRequestCallback(bytesOf("abc"), 3, signature, sizeof signature, nullptr), 128);
    std::raise(SIGTRAP);
    RemoveVectoredExceptionHandler(handler);
    // The private exponent and the numbers derived from it end the file of the key.
    const std::string key = openssl("rsa -in private.pem -outform DER -traditional"),
                      dumped = contentOf(u"now.dmp");
    // Without this, an empty or failed dump would pass the search below.
    ASSERT_GT(dumped.size(), 10000u);
    // The exponent takes 128 bytes and the five numbers after it 64 each, 448 in all without their
    // headers. Starting 450 bytes from the end thus leaves out the public modulus. Windows of 8
    // bytes also find a fragment of a number.
    for (std::size_t at = key.size() - 450; at + 8 <= key.size(); ++at)
        ASSERT_EQ(dumped.find(key.substr(at, 8)), dumped.npos) << "byte " << at << " of " << key.size();
}

TEST_F(Cryptor, EncryptsOneRsaBlock) {
    // 117 is the longest text for one block: 128 bytes less 11 of padding. The padding is random,
    // so the result is decrypted instead of compared.
    const std::string longest(117, 'x');
    EXPECT_EQ(openssl("pkeyutl -decrypt -inkey private.pem", run(&IRsaCryptor::Encrypt, longest)), longest);
    EXPECT_THAT(run(&IRsaCryptor::Encrypt, longest + "x"), testing::StartsWith("CryptEncrypt failed"));
}

TEST_F(Cryptor, AesAgreesWithTheStandardAlsoAfterAFailedCall) {
    std::string arguments = "enc -aes-256-cbc -K ";
    // 6b and 76 are the codes of "k" and "v", which fill the key and the vector in the fixture.
    for (int i = 0; i < 32; ++i) arguments += "6b";
    arguments += " -iv ";
    for (int i = 0; i < 16; ++i) arguments += "76";
    // The sizes lie on and around multiples of the 16-byte block and of 512. A text of 16 bytes
    // gives 32, since the padding always adds 1 to 16 bytes.
    for (const std::size_t size : {1, 16, 511, 512, 513, 1000, 1024}) {
        std::string plain(size, 0);
        std::ranges::generate(plain, [next = 0]() mutable { return char(next += 7); });
        const std::string cipher = openssl(arguments, plain);
        // Room for the plain text alone is never enough. The failing call comes first to show that
        // it leaves nothing behind that would spoil the next one.
        EXPECT_EQ(run(&IRsaCryptor::EncryptAes, plain, size), "Insufficient buffer");
        EXPECT_EQ(run(&IRsaCryptor::EncryptAes, plain, cipher.size()), cipher) << size;
        // Decryption must manage with the exact size of the text, although the padding is
        // decrypted too.
        EXPECT_EQ(run(&IRsaCryptor::DecryptAes, cipher, size), plain) << size;
    }
}

TEST_F(Cryptor, ComputesTheStandardHmac) {
    BYTE hash[20];
    UInt64 size = 0;
    ASSERT_TRUE(cryptor->ComputeHmac(bytesOf("key"), 3, bytesOf("data"), 4, hash, size));
    EXPECT_EQ(std::string(hash, hash + size), openssl("dgst -sha1 -hmac key -binary", "data"));
    // One byte over the limit of 128 is refused, and so is a null key with a size other than 0.
    EXPECT_FALSE(cryptor->ComputeHmac(bytesOf(std::string(129, 'k')), 129, bytesOf("data"), 4, hash, size));
    EXPECT_FALSE(cryptor->ComputeHmac(nullptr, 3, bytesOf("data"), 4, hash, size));
}

TEST(WinCryptor, WorksUntilTheProcessIsGone) {
    const auto hash = [] {
        BYTE out[20];
        UInt64 size = 0;
        std::fprintf(stderr, "%d ", WinCryptor().ComputeHmac(nullptr, 0, nullptr, 0, out, size));
    };
    // The child process prints 1 for each success, once directly and once during its exit. A null
    // key of size 0 is accepted.
    EXPECT_EXIT(
        {
            std::atexit(hash); // runs after all that the first use registers
            hash();
            std::exit(7);
        },
        testing::ExitedWithCode(7), "^1 1 $");
}

TEST_F(Cryptor, RefusesKeysOfTheWrongForm) {
    WinCryptor own;
    EXPECT_FALSE(own.importPrivateKey("no markers"));
    EXPECT_EQ(lastError(own), "Failed to import private key: Failed to parse key");
    // Needed first, because the AES key is decrypted with the private key. Here the text keeps its
    // line breaks, unlike in the settings, and must be accepted too.
    ASSERT_TRUE(own.importPrivateKey(contentOf(u"private.pem")));

    const std::string vector = wrapped(std::string(16, 'v'));
    // The first key decrypts to more than the buffer holds, the second to 5 bytes instead of 32,
    // and the third is not base64 at all.
    const std::pair<std::string, std::string> cases[] = {
        {wrapped(std::string(117, 'k')), "Insufficient buffer size"},
        {wrapped("short"), "0x80090004: Bad Length."},
        {"?", "Failed to convert base64 key"}};
    for (const auto& [key, reason] : cases) {
        EXPECT_FALSE(own.importAesKey(key, vector));
        EXPECT_EQ(lastError(own), "Failed to import AES key: " + reason);
    }
}

} // namespace
