/*
 * Reads and edits ini files line by line, keeping the stored bytes of each line so that an edit
 * need not encode the others again. A read ends in assign, which settles the encoding, cuts the
 * content into m_lines and has parse build m_sections and m_places from them. Writers go through
 * change, which holds the folder's lock from the read to the replacement, so that no other
 * writer's change is lost in between. Single lookups go through readCached, which shares one
 * parsed file among threads.
 */
#include "Platform/Files/IniFile.h"

#include "Platform/Base/LastError.h"
#include "Platform/Base/NeverDestroyed.h"
#include "Platform/Base/Utf8.h"
#include "Platform/Files/DamagedFile.h"
#include "Platform/Files/FileReplacement.h"
#include "Platform/Files/Files.h"
#include "Platform/Files/IniSyntax.h"
#include "Platform/Files/Paths.h"

#include <algorithm>
#include <chrono>
#include <cstring>
#include <fcntl.h>
#include <mutex>
#include <string_view>
#include <sys/stat.h>

using namespace platform::ini;

using platform::refuse;

namespace {

CString textOf(std::u16string_view text) { return CString(text.data(), int(text.size())); }

// Whether the line gives the name back.
bool canBeRead(Line::Kind kind, const TCHAR* name, const CString& line) {
    // Parses the line that would be written, so the name must survive trimming and the comment
    // rule: " a" comes back as "a" and ";a=" as nothing, and both are refused.
    const Line parsed = parseLine({line, std::size_t(line.GetLength())});
    return parsed.kind == kind && parsed.name == name;
}

// What tells one state of a file from another without reading it.
struct FileStamp {
    dev_t device = 0;
    ino_t inode = 0;
    off_t size = 0;
    std::chrono::nanoseconds changed{};

    static FileStamp of(const struct stat& status) {
        const auto changed =
            std::chrono::seconds(status.st_ctim.tv_sec) + std::chrono::nanoseconds(status.st_ctim.tv_nsec);
        return {status.st_dev, status.st_ino, status.st_size, changed};
    }
    // A file that is changed twice within one tick of its file system's clock may keep its stamp.
    bool isOlderThanOneTick() const {
        using namespace std::chrono_literals;
        // A time without a fraction may come from a file system that stores whole seconds, so the
        // stamp must be more than 2 s old; otherwise 20 ms are enough. A file changed 5 ms ago is
        // read again by the next readCached.
        const bool countsWholeSeconds = changed % 1s == 0s;
        return std::chrono::system_clock::now().time_since_epoch() - changed >
               (countsWholeSeconds ? 2000ms : 20ms);
    }
    friend bool operator==(const FileStamp&, const FileStamp&) = default;
};

// The single slot of readCached, guarded by its mutex. `file` is what came of parsing `content`,
// null if that is no text. Two files read in turn push each other out.
struct LastFileRead {
    std::mutex mutex;
    std::shared_ptr<const IniFile> file;
    std::string content;
    FileStamp stamp;
    bool isStampReliable = false;
};

int openFolderOf(const TCHAR* path) {
    const std::string native = platform::toNative(GetFullPathNameW(path));
    return open(native.substr(0, native.find_last_of('/') + 1).c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC);
}

} // namespace

BOOL IniFile::change(const TCHAR* path, const std::function<bool(IniFile&)>& edit) {
    const std::string native = platform::toNative(GetFullPathNameW(path));
    platform::DamagedFile damaged(native);
    const IniFileLock lock(path);
    if (!lock) return refuse(platform::errorOfPath(native));

    IniFile file;
    // A missing file goes on as an empty one, and so does a file that is no text once it has been
    // set aside. After any other failure nothing is written.
    if (!file.read(path) && GetLastError() != ERROR_FILE_NOT_FOUND) {
        if (GetLastError() != ERROR_INVALID_DATA) return false;
        if (!damaged.setAside()) return refuse(platform::errorOfPath(native));
    }
    const std::string former = file.content();
    if (!edit(file)) return false;
    // A file that lost zeros at its end compares equal here although the disk still holds them, so
    // a damaged one is written anyway. Removing a name from a missing file makes no file.
    if (file.content() == former && !file.isDamaged()) return true;
    platform::FileReplacement replacement(native);
    if (replacement.write(file.content()) && replacement.commitQuickly()) return true;
    return refuse(platform::errorOfPath(native));
}

BOOL IniFile::read(const TCHAR* path) {
    *this = {};
    std::string content;
    return readWhole(path, content) && assign(std::move(content));
}

std::shared_ptr<const IniFile> IniFile::readCached(const TCHAR* path) {
    struct stat status;
    if (stat(platform::toNative(path).c_str(), &status) != 0) return nullptr;
    // Taken before the file is read: if the file changes in between, the stored stamp is too old
    // and the next call reads again. Taken afterwards, it could pass off older content as current.
    const FileStamp stamp = FileStamp::of(status);

    static NeverDestroyed<LastFileRead> last;
    const std::lock_guard lock(last->mutex);
    // The path is not compared, since device and inode tell files apart. The result may be null,
    // so a file that is no text is not parsed again while its stamp holds.
    if (last->isStampReliable && last->stamp == stamp) return last->file;

    const bool isStampReliable = stamp.isOlderThanOneTick();
    std::string content;
    if (!readWhole(path, content)) return nullptr;
    if (!last->file || content != last->content) {
        auto file = std::make_shared<IniFile>();
        last->file = file->assign(content) ? std::move(file) : nullptr;
        last->content = std::move(content);
    }
    last->stamp = stamp;
    last->isStampReliable = isStampReliable;
    return last->file;
}

BOOL IniFile::assign(std::string content) {
    const Beginning beginning = beginningOf(content);
    m_encoding = beginning.encoding;
    m_mark = beginning.mark;
    content.erase(0, m_mark.size());
    const std::size_t size = soundSize(content, m_encoding);
    m_isDamaged = size < content.size();
    content.resize(size);
    if (content.empty() && m_mark.empty()) m_encoding = Encoding::Bytes;

    const std::string feed = encoded(u"\n");
    for (std::size_t first = 0; first < content.size();) {
        // In UTF-16 the two bytes of a feed may also straddle two characters: 41 0A 00 05 holds
        // U+0A41 and U+0500, and the match at offset 1 is skipped because it is odd.
        std::size_t end = content.find(feed, first);
        while (end != content.npos && end % feed.size()) end = content.find(feed, end + 1);
        // Without a further feed the line runs to the end: for "a=1", min(npos, 3 - 1) + 1 is 3.
        end = std::min(end, content.size() - feed.size()) + feed.size();
        m_lines.push_back(content.substr(first, end - first));
        first = end;
    }
    parse();
    if (!m_isDamaged || m_lines.empty() || !m_sections.empty()) return true;
    *this = {};
    return refuse(ERROR_INVALID_DATA);
}

CString IniFile::decoded(const std::string& line) const {
    if (m_encoding == Encoding::Bytes) return CString(line.data(), int(line.size()));
    std::string units = line;
    if (m_encoding == Encoding::Utf16Swapped) swapBytes(units);
    CString text;
    std::memcpy(text.GetBufferSetLength(int(units.size() / 2)), units.data(), units.size());
    return text;
}

std::string IniFile::encoded(const CString& text) const {
    const std::u16string_view view(text, std::size_t(text.GetLength()));
    if (m_encoding == Encoding::Bytes) return platform::utf8(view);
    std::string units(reinterpret_cast<const char*>(view.data()), view.size() * 2);
    if (m_encoding == Encoding::Utf16Swapped) swapBytes(units);
    return units;
}

void IniFile::parse() {
    m_sections.clear();
    m_places.clear();
    Section* section = nullptr;
    for (std::size_t line = 0; line < m_lines.size(); ++line) {
        const CString whole = decoded(m_lines[line]);
        const std::u16string_view text(whole, std::size_t(whole.GetLength()));
        if (text.find(u'\0') != text.npos) m_isDamaged = true;
        const Line parsed = parseLine(text);
        if (parsed.kind == Line::Kind::Heading) {
            const CString name = textOf(parsed.name);
            const bool isFirst = m_places.emplace(name, m_sections.size()).second;
            // Under a repeated heading the pointer is null, so entries are skipped up to the next
            // heading. emplace_back may move the sections, but the pointer is renewed along with
            // it.
            section = isFirst ? &m_sections.emplace_back(Section{name, line, {}}) : nullptr;
        } else if (parsed.kind == Line::Kind::Entry && section)
            section->entries.push_back({textOf(parsed.name), textOf(parsed.value), line});
    }
}

bool IniFile::isWide() const { return m_encoding != Encoding::Bytes; }

const IniFile::Section* IniFile::findSection(const TCHAR* name) const {
    const auto place = m_places.find(name);
    return place == m_places.end() ? nullptr : &m_sections[place->second];
}

BOOL IniFile::find(const TCHAR* section, const TCHAR* name, CString& value) const {
    const Section* const found = findSection(section);
    if (!found) return false;
    for (const Entry& entry : found->entries) {
        if (entry.name.CompareNoCase(name) != 0) continue;
        value = textOf(withoutQuotes({entry.value, std::size_t(entry.value.GetLength())}));
        return true;
    }
    return false;
}

BOOL IniFile::set(const TCHAR* section, const TCHAR* name, const TCHAR* value) {
    for (const TCHAR* const text : {section, name, value})
        if (text && std::u16string_view(text).find_first_of(u"\r\n") != std::u16string_view::npos)
            return refuse(ERROR_INVALID_PARAMETER);
    if (!canBeRead(Line::Kind::Heading, section, CString(u"[") + section + u"]") ||
        (name && !canBeRead(Line::Kind::Entry, name, CString(name) + u"=")))
        return refuse(ERROR_INVALID_PARAMETER);
    const auto place = m_places.find(section);
    if (name && value)
        put(section, name, value);
    else if (place != m_places.end())
        remove(m_sections[place->second], name);
    // The edit may have moved lines, so the line numbers in m_sections are stale until this.
    parse();
    return true;
}

void IniFile::put(const TCHAR* section, const CString& name, const TCHAR* value) {
    const CString first = m_lines.empty() ? CString() : decoded(m_lines[0]);
    // A bare feed is used only if the first line ends with one; otherwise, as in an empty file,
    // new lines end with CR LF.
    const CString end = first.Right(1) == u"\n" && first.Right(2) != u"\r\n" ? u"\n" : u"\r\n";
    const std::string line = encoded(name + u"=" + value + end);
    // Without this, adding "b=2" after a last line "a=1" would give "a=1b=2".
    if (!m_lines.empty() && decoded(m_lines.back()).Right(1) != u"\n") m_lines.back() += encoded(end);

    const auto place = m_places.find(section);
    if (place == m_places.end()) {
        m_lines.push_back(encoded(u"[" + CString(section) + u"]" + end));
        m_lines.push_back(line);
        return;
    }
    const Section& found = m_sections[place->second];
    for (const Entry& entry : found.entries) {
        if (entry.name.CompareNoCase(name) != 0) continue;
        m_lines[entry.line] = line;
        return;
    }
    const std::size_t last = found.entries.empty() ? found.line : found.entries.back().line;
    m_lines.insert(m_lines.begin() + std::ptrdiff_t(last + 1), line);
}

void IniFile::remove(const Section& section, const TCHAR* name) {
    for (std::size_t at = section.entries.size(); at-- > 0;) {
        const Entry& entry = section.entries[at];
        if (!name || entry.name.CompareNoCase(name) == 0)
            m_lines.erase(m_lines.begin() + std::ptrdiff_t(entry.line));
    }
    if (!name) m_lines.erase(m_lines.begin() + std::ptrdiff_t(section.line));
}

std::string IniFile::content() const {
    std::string content = m_mark;
    for (const std::string& line : m_lines) content += line;
    return content;
}

IniFileLock::IniFileLock(const TCHAR* path) : m_folder(openFolderOf(path)), m_lock(m_folder.get(), LOCK_EX) {}

CString GetPrivateProfileStringW(const TCHAR* section, const TCHAR* name, const TCHAR* otherwise,
                                 const TCHAR* path) {
    const std::shared_ptr<const IniFile> file = IniFile::readCached(path);
    CString value;
    return file && file->find(section, name, value) ? value : CString(otherwise);
}

BOOL WritePrivateProfileStringW(const TCHAR* section, const TCHAR* name, const TCHAR* value,
                                const TCHAR* path) {
    return IniFile::change(path, [&](IniFile& file) { return file.set(section, name, value); });
}

BOOL WritePrivateProfileSectionW(const TCHAR* section, const std::vector<IniFile::Entry>& entries,
                                 const TCHAR* path) {
    // If one entry is refused, change writes nothing and the old section stays on disk. The first
    // call removes the heading too; it comes back with the first entry.
    return IniFile::change(path, [&](IniFile& file) {
        if (!file.set(section, nullptr, nullptr)) return false;
        for (const IniFile::Entry& entry : entries) {
            CString earlier; // of two entries with one name the first counts
            if (file.find(section, entry.name, earlier)) continue;
            if (!file.set(section, entry.name, entry.value)) return false;
        }
        return true;
    });
}
