/*
 * Answers questions about where a path really lies, and whether a web address responds. The
 * network and sector queries first turn a path on a mapped drive into its \\server\share form and
 * then take it apart, so a mapped drive and the share behind it give the same answer. A path that
 * is not mapped passes through unchanged. Failures are reported as warnings or comments and end in
 * a plain fallback value.
 */
#include "Bedrock/Diagnostics/Reports/Dbg.h"
#include "Bedrock/Diagnostics/Reports/FYI.h"
#include "Bedrock/Storage/Files/FileUtil.h"
#include "Platform/Files/Environment.h"
#include "Platform/Files/FileSystem.h"
#include "Platform/Files/Volumes.h"
#include "Platform/Network/Http.h"

namespace {

AString universalFormOf(const AString& path) {
    AString universal;
    FileUtil::convertPathToUNC(path, &universal);
    return universal;
}

// "C:\" or "\\server\share\"; empty for a path that has neither.
AString rootOf(const AString& path) {
    const FileUtil::Split parts(path, /*asFolder=*/true);
    if (!parts.drive.isEmpty()) return parts.drive + u"\\";
    if (!parts.isUNC() || parts.folders.size() < 2) return {};
    return u"\\\\" + parts.folders[0] + u"\\" + parts.folders[1] + u"\\";
}

bool isAcceptedStatus(int status, bool allowRedirect) {
    // Both ends are included: 206 is accepted in any case, 302 only when redirects are allowed.
    return (status >= 200 && status <= 206) || (allowRedirect && status >= 300 && status <= 307);
}

} // namespace

bool FileUtil::convertPathToUNC(const AString& path, AString* universal) {
    CString name;
    const bool isMapped = WNetGetUniversalNameW(path, name);
    // The output is filled even when the result is false, which universalFormOf relies on.
    if (universal) *universal = isMapped ? AString(name) : path;
    return isMapped;
}

bool FileUtil::equivalentUNCPaths(const TCHAR* a, const TCHAR* b) {
    return universalFormOf(a).compareNoCase(universalFormOf(b)) == 0;
}

bool FileUtil::isAcrossNetwork(const AString& path) {
    AString server;
    return getServerNameFromRemoteFilePath(path, &server);
}

bool FileUtil::getServerNameFromRemoteFilePath(const AString& path, AString* server) {
    const Split parts(universalFormOf(path));
    if (!server || !parts.isUNC() || parts.folders.empty()) return false;
    // A share of this very computer counts as local. The output stays untouched whenever the
    // result is false.
    if (parts.folders[0].compareNoCase(GetComputerNameW()) == 0) return false;
    *server = parts.folders[0];
    return true;
}

bool FileUtil::isSubstDrive(const AString& path, AString* resolved) {
    const Split parts(path);
    CString device;
    if (!QueryDosDeviceW(parts.drive, device)) {
        dbgWarn(AString().format("QueryDosDevice(%s) call failed in FileUtil::resolveSubstDrive()", path));
        return false;
    }
    if (device.Left(4) != u"\\??\\") return false;
    if (resolved && device.GetLength() > 4) *resolved = AString(device.Mid(4)) + parts.folder + parts.name;
    return true;
}

// One drive spans every mounted disk here, so the result cannot be cached by drive; it costs one system call.
int FileUtil::getDeviceNumber(const AString& path) {
    // The result is -1 for a path without a drive, which includes network paths.
    return Split(path).drive.isEmpty() ? -1 : platform::diskNumber(path);
}

// Falls back to 512 bytes on any failure, so a caller can divide by the result.
DWORD FileUtil::getVolumeSectorSize(const AString& path) {
    constexpr DWORD usualSize = 512;
    const AString root = rootOf(universalFormOf(path));
    if (root.isEmpty()) {
        if (!path.isEmpty()) dbgWarn(AString().format("The path %s lies on no volume", path));
        dbgAssertionFailed();
        return usualSize;
    }
    DWORD size = 0;
    if (!GetDiskFreeSpaceW(root, size)) {
        const DWORD error = GetLastError();
        dbgWarn(AString().format("Cannot get the sector size of %s: error %u, %s", root, error,
                                 formatSysError(error)));
    } else if (size == 0) {
        dbgWarn(AString().format("The sector size of %s cannot be 0", root));
    }
    // Covers a failed query that left the size at 0 as well as a reported 0.
    if (size == 0) return usualSize;
    if (size != usualSize) FYI::fyiComment(AString().format("[%s] sector size is %d bytes", root, size));
    return size;
}

bool FileUtil::checkURLConnection(const AString& address, bool allowRedirect) {
    using enum platform::HttpResult::Outcome;
    // When redirects are not followed, the status of the redirect itself arrives here and is then
    // refused below.
    const platform::HttpResult result =
        platform::httpGet(address, {.agent = "checkURLConnection", .followRedirects = allowRedirect});
    // The messages use this form, so that a password in the address does not get into the reports.
    const AString shown = platform::withoutPassword(address);
    switch (result.outcome) {
    case InvalidUrl:
        FYI::fyiComment(AString().format("URL Connection check failure: invalid URL: %s", shown));
        break;
    // This outcome gives false without a message.
    case NotSent:
        break;
    case Failed:
        FYI::fyiComment(AString().format(
            "URL Connection check failure for %s: CInternetException occurred: %s", shown, result.error));
        break;
    case Responded:
        if (isAcceptedStatus(result.status, allowRedirect)) return true;
        FYI::fyiComment(AString().format("URL Connection check failure for %s: response code return of: %d",
                                         shown, result.status));
        break;
    }
    return false;
}
