#include "Platform/Files/Volumes.h"

#include "Bedrock/Storage/Files/FileUtil.h"
#include "Platform/Files/Descriptor.h"
#include "Platform/Files/Environment.h"
#include "Testing/CommentRecorder.h"
#include "Testing/PrintText.h"

#include <netinet/in.h>
#include <thread>

namespace {

TEST(Volumes, AMappedDriveLeadsToItsServer) {
    WNetGetUniversalNameW = [](const TCHAR* path, CString& universal) {
        universal = u"\\\\srv\\share" + CString(path).Mid(2);
        return *path == u'N';
    };
    GetDiskFreeSpaceW = [](const TCHAR*, DWORD& size) { return (size = 4096) != 0; };
    AString server;
    EXPECT_TRUE(FileUtil::getServerNameFromRemoteFilePath(u"N:\\a\\f", &server));
    EXPECT_EQ(server, u"srv");
    EXPECT_TRUE(FileUtil::equivalentUNCPaths(u"N:\\f", u"\\\\SRV\\share\\F"));
    EXPECT_FALSE(FileUtil::isAcrossNetwork(u"C:\\f"));
    EXPECT_FALSE(FileUtil::isAcrossNetwork(u"\\\\" + GetComputerNameW().MakeUpper() + u"\\share\\f"));
    EXPECT_EQ(FileUtil::getDeviceNumber(u"\\\\srv\\share\\f"), -1);
    EXPECT_EQ(FileUtil::getDeviceNumber(u"C:\\new\\f"), FileUtil::getDeviceNumber(u"C:\\"));

    const CommentRecorder journal;
    EXPECT_EQ(FileUtil::getVolumeSectorSize(u"N:\\a\\f"), 4096u);
    EXPECT_EQ(journal.comments, std::vector<AString>{u"[\\\\srv\\share\\] sector size is 4096 bytes"});
}

TEST(Volumes, ASubstitutedDriveLeadsToItsFolder) {
    AString resolved;
    EXPECT_FALSE(FileUtil::isSubstDrive(u"C:\\a\\b.txt", &resolved));
    QueryDosDeviceW = [](const TCHAR*, CString& device) { return !(device = u"\\??\\C:\\jobs").IsEmpty(); };
    EXPECT_TRUE(FileUtil::isSubstDrive(u"S:\\a\\b.txt", &resolved));
    EXPECT_EQ(resolved, u"C:\\jobs\\a\\b");
}

// Responds to "/204" with that status, and sends "/302" on to "/200" and "/301" to a file.
class LoopbackServer {
public:
    LoopbackServer() {
        sockaddr_in address = {AF_INET, 0, {htonl(INADDR_LOOPBACK)}, {}};
        socklen_t size = sizeof address;
        auto* const any = reinterpret_cast<sockaddr*>(&address);
        if (bind(m_socket.get(), any, size) || listen(m_socket.get(), 4) ||
            getsockname(m_socket.get(), any, &size))
            return;
        port = ntohs(address.sin_port);
        m_thread = std::jthread([this] { serve(); });
    }
    ~LoopbackServer() { shutdown(m_socket.get(), SHUT_RDWR); }

    int port = 0;

private:
    void serve() const {
        while (const platform::Descriptor client{accept(m_socket.get(), nullptr, nullptr)}) {
            char request[4096] = "GET /000";
            if (read(client.get(), request, sizeof request) <= 0) continue;
            const std::string status(request + 5, 3);
            const std::string response = "HTTP/1.0 " + status + " X\r\nLocation: " +
                                         (status == "301" ? "file:///etc/passwd" : "/200") + "\r\n\r\nbody";
            send(client.get(), response.data(), response.size(), MSG_NOSIGNAL);
        }
    }

    platform::Descriptor m_socket{socket(AF_INET, SOCK_STREAM, 0)};
    std::jthread m_thread;
};

TEST(FileUtil, ChecksWebAddresses) {
    setenv("no_proxy", "*", 1);
    const LoopbackServer server;
    if (!server.port) GTEST_SKIP() << "no right to listen on the loopback address";
    const struct {
        const char *start, *path;
        bool allowRedirect;
        const TCHAR* note; // none: success
    } cases[] = {
        {"http://", "200", false, nullptr},
        {"http://", "204", false, nullptr},
        {"http://", "302", true, nullptr},
        {"http://", "302", false, u"response code return of: 302"},
        {"http://me:secret@", "404", true, u"for http://me@127.0.0.1:"},
        {"http://", "301", true, u"CInternetException occurred: "},
        {"https://", "200", true, u"CInternetException occurred: "},
        {"file://", "200", true, u"invalid URL: file://"},
    };
    for (const auto& [start, path, allowRedirect, note] : cases) {
        const CommentRecorder journal;
        const AString address = AString().format("%s127.0.0.1:%d/%s", start, server.port, path);
        SCOPED_TRACE(testing::PrintToString(address));
        EXPECT_EQ(FileUtil::checkURLConnection(address, allowRedirect), !note);
        ASSERT_EQ(journal.comments.size(), note ? 1u : 0u);
        EXPECT_TRUE(!note || journal.comments[0].find(note) > 0) << testing::PrintToString(journal.comments);
    }
}

TEST(FileUtil, KeepsThePasswordOfAProxyOutOfTheJournal) {
    setenv("no_proxy", "elsewhere", 1);
    for (const char* proxy : {"http://me:my#secret@127.0.0.1:9", "http://me:my@secret@127.0.0.1:9",
                              "http://me:my/secret@127.0.0.1:9", "htp://me:secret@127.0.0.1:9"}) {
        setenv("http_proxy", proxy, 1);
        const CommentRecorder journal;
        EXPECT_FALSE(FileUtil::checkURLConnection(u"http://127.0.0.1:9/", /*allowRedirect=*/true));
        ASSERT_EQ(journal.comments.size(), 1u);
        EXPECT_LT(journal.comments[0].find(u"secret"), 0) << testing::PrintToString(journal.comments);
    }
}

} // namespace
