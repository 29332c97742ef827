/*
 * Gathers facts about the machine from text files of the system, the user's locale and the memory
 * status, and returns them as lists of named properties. Each public function reads its files
 * below `root`, cuts values out of them with firstLineOf or valueOf, and hands them to add, which
 * drops empty ones. add only appends, so the calls must stand in the order of the property names
 * to keep the lists sorted. Both printer functions rely on readPrinterOptions for the user's and
 * the system's choices. Nothing is cached: each call reads anew.
 */
#include "Platform/System/Inventory.h"

#include "Platform/Base/Format.h"
#include "Platform/System/System.h"
#include "Platform/System/SystemFiles.h"

#include <algorithm>
#include <clocale>
#include <cstdlib>
#include <filesystem>
#include <langinfo.h>
#include <map>
#include <set>
#include <sstream>

namespace {

using platform::Device;

// Content without a line break is returned whole, since substr takes npos as "up to the end".
std::string firstLineOf(const std::string& path) {
    const std::string content = platform::contentOf(path);
    return content.substr(0, content.find('\n'));
}

// What follows `name` at the start of a line, without quotes.
std::string valueOf(const std::string& content, const std::string& name) {
    // The added line break lets a name match on the first line too, and keeps "ID=" from matching
    // within "VERSION_ID=". It also shifts everything by one, so `found` is the position of the
    // name itself in `content`. In "ID=x\nVERSION_ID=24" the name "VERSION_ID=" is found at 5, and
    // its value starts at 5 + 11 = 16.
    const std::size_t found = ('\n' + content).find('\n' + name);
    if (found == content.npos) return {};
    const std::size_t start = found + name.size();
    std::string value = content.substr(start, content.find('\n', start) - start);
    std::erase(value, '"');
    return value;
}

// The device keeps the pointer to the name, not a copy, so pass a string literal or something else
// that outlives the device.
void add(Device& device, const char* name, const std::string& value) {
    if (!value.empty()) device.emplace_back(name, CString(value.c_str()));
}

// A fact of the user's locale, or of the plain one when that is not installed.
std::string localeFact(nl_item item) {
    // A locale object of its own leaves the locale of the process unchanged. The text belongs to
    // that object and must be copied before freelocale.
    const locale_t locale = newlocale(LC_ALL_MASK, "", nullptr);
    if (!locale) return nl_langinfo(item);
    const std::string fact = nl_langinfo_l(item, locale);
    freelocale(locale);
    return fact;
}

struct PrinterOptions {
    std::vector<std::map<std::string, std::string>> printers; // each with its name as "printer"
    std::string usual;                                        // the name of the default printer
};

// "Dest name option=value ...", with "Default" in the place of "Dest" for one of them. The user's choices
// replace those for everybody.
PrinterOptions readPrinterOptions(const std::string& root) {
    const char* const home = std::getenv("HOME");
    PrinterOptions result;
    for (const std::string& path :
         {root + (home ? home : "") + "/.cups/lpoptions", root + "/etc/cups/lpoptions"}) {
        std::istringstream list(platform::contentOf(path));
        // Within one file the last "Default" line wins, but a default found in the user's file is
        // not replaced by the one in the system's.
        std::string usual;
        for (std::string line, word; std::getline(list, line);) {
            std::istringstream words(line);
            std::map<std::string, std::string> options;
            // The reference stays valid while options are added, because a map does not move its
            // elements.
            std::string& name = options["printer"];
            if (!(words >> word >> name)) continue;
            if (word == "Default") usual = name.substr(0, name.find('/')); // an instance has its options only
            while (words >> word)
                if (const std::size_t sign = word.find('='); sign != word.npos)
                    options[word.substr(0, sign)] = word.substr(sign + 1);
            // The first entry of a name is kept whole, and later ones are dropped, not merged. The
            // name includes the instance, so "office" and "office/draft" are two entries, though
            // as the default both mean "office".
            const auto isSame = [&](auto& other) { return other["printer"] == name; };
            if (std::ranges::none_of(result.printers, isSame)) result.printers.push_back(options);
        }
        if (result.usual.empty()) result.usual = usual;
    }
    return result;
}

} // namespace

std::vector<Device> platform::operatingSystems(const std::string& root) {
    const std::string release = contentOf(root + "/etc/os-release");
    MEMORYSTATUSEX memory{};
    GlobalMemoryStatusEx(&memory);
    const auto inKilobytes = [](UInt64 bytes) { return std::to_string(bytes / 1024); };
    Device system;
    add(system, "BuildNumber", firstLineOf(root + "/proc/sys/kernel/osrelease"));
    add(system, "Caption", valueOf(release, "PRETTY_NAME="));
    add(system, "CodeSet", localeFact(CODESET));
    add(system, "CountryCode", localeFact(_NL_TELEPHONE_INT_PREFIX));
    add(system, "FreePhysicalMemory", inKilobytes(memory.ullAvailPhys));
    // The page file figure includes the free physical memory, which is subtracted to leave what is
    // free in the paging files alone.
    add(system, "FreeSpaceInPagingFiles", inKilobytes(memory.ullAvailPageFile - memory.ullAvailPhys));
    add(system, "FreeVirtualMemory", inKilobytes(memory.ullAvailPageFile));
    add(system, "MaxProcessMemorySize", inKilobytes(memory.ullTotalVirtual));
    add(system, "OSLanguage", localeFact(NL_LOCALE_NAME(LC_MESSAGES)));
    add(system, "TotalVirtualMemorySize", inKilobytes(memory.ullTotalPageFile));
    add(system, "TotalVisibleMemorySize", inKilobytes(memory.ullTotalPhys));
    add(system, "Version", valueOf(release, "VERSION_ID="));
    return {system};
}

std::vector<Device> platform::processors(const std::string& root) {
    const std::string all = contentOf(root + "/proc/cpuinfo");
    std::vector<Device> found;
    std::set<std::string> sockets;
    // A blank line ends the block of each logical processor. After the last block `end` is at most
    // the size of the text, and adding 2 ends the loop.
    for (std::size_t start = 0, end; start < all.size(); start = end + 2) {
        end = std::min(all.find("\n\n", start), all.size());
        const std::string core = all.substr(start, end - start);
        // Only the first logical processor of a socket is reported. Where the system gives no
        // physical id, the id is empty for all of them, and they count as one socket.
        if (!sockets.insert(valueOf(core, "physical id\t: ")).second) continue;
        const std::string folder = root + "/sys/devices/system/cpu/cpu" + valueOf(core, "processor\t: ");
        const std::string mostKilohertz = firstLineOf(folder + "/cpufreq/cpuinfo_max_freq");
        const std::string speed = valueOf(core, "cpu MHz\t\t: ");
        Device processor;
        // This is the width of this program's pointers, 8 * 8 = 64 in a 64-bit build, and is not
        // read from the system.
        const std::string width = std::to_string(8 * sizeof(void*));
        add(processor, "AddressWidth", width);
        // Drops the fraction: "2400.000" becomes "2400". Without a point, the whole text is kept.
        add(processor, "CurrentClockSpeed", speed.substr(0, speed.find('.')));
        add(processor, "DataWidth", width);
        add(processor, "Family", valueOf(core, "cpu family\t: "));
        add(processor, "L2CacheSize", firstLineOf(folder + "/cache/index2/size"));
        add(processor, "Manufacturer", valueOf(core, "vendor_id\t: "));
        // Converts kHz to MHz, 3600000 to 3600. Without the check, a missing file would be
        // reported as a speed of 0.
        if (!mostKilohertz.empty())
            add(processor, "MaxClockSpeed", std::to_string(std::atoi(mostKilohertz.c_str()) / 1000));
        add(processor, "Name", valueOf(core, "model name\t: "));
        // The two tabs belong to the name as the kernel writes it; the line "model name" has only
        // one.
        add(processor, "Revision", valueOf(core, "model\t\t: "));
        add(processor, "Stepping", valueOf(core, "stepping\t: "));
        found.push_back(processor);
    }
    return found;
}

std::vector<Device> platform::videoControllers(const std::string& root) {
    const std::filesystem::path folder = root + "/sys/class/drm";
    std::vector<Device> found;
    // With an error code, a missing folder gives an empty iteration instead of an exception, and
    // so an empty list.
    std::error_code none;
    // Folders are listed in no certain order, but a connector must follow its adapter to be added
    // to found.back(). Sorting ensures this even with many cards: "card1", "card1-DP-1", "card10",
    // as '-' sorts before '0'.
    std::set<std::filesystem::path> entries;
    for (const auto& entry : std::filesystem::directory_iterator(folder, none)) entries.insert(entry.path());
    for (const std::filesystem::path& entry : entries) {
        // "card0" is an adapter, "card0-DP-1" one of its connectors
        const std::string name = entry.filename();
        if (!name.starts_with("card")) continue;
        if (name.find('-') != name.npos) {
            if (firstLineOf(entry / "status") == "connected" && !found.empty())
                add(found.back(), "VideoModeDescription", firstLineOf(entry / "modes"));
            continue;
        }
        const std::string events = contentOf(entry / "device/uevent");
        const std::string driver = valueOf(events, "DRIVER=");
        Device adapter;
        add(adapter, "AdapterRAM", firstLineOf(entry / "device/mem_info_vram_total"));
        add(adapter, "DriverVersion", firstLineOf(root + "/sys/module/" + driver + "/version"));
        const std::string id = valueOf(events, "PCI_ID=");
        // An adapter that has no PCI id is named by its driver alone.
        add(adapter, "Name", id.empty() ? driver : driver + " " + id);
        found.push_back(adapter);
    }
    return found;
}

// The printing service keeps this list for programs that do not ask it: "name|description:...".
std::vector<Device> platform::printers(const std::string& root) {
    const std::string usual = readPrinterOptions(root).usual;
    std::istringstream list(contentOf(root + "/run/cups/printcap") + contentOf(root + "/etc/printcap"));
    std::vector<Device> found;
    std::set<std::string> known; // the second file may be a link to the first
    for (std::string line; std::getline(list, line);) {
        // From "office|Second floor:rm=host" this takes "office|Second floor", then "office" as
        // the name and "Second floor" as the caption. Without a bar, the whole text is the name
        // and there is no caption.
        const std::string names = line.substr(0, line.find(':'));
        const std::size_t bar = names.find('|');
        const std::string name = names.substr(0, bar);
        if (name.empty() || name[0] == '#' || !known.insert(name).second) continue;
        Device printer;
        if (bar != names.npos) add(printer, "Caption", names.substr(bar + 1));
        if (name == usual) add(printer, "Default", "True");
        add(printer, "Name", name);
        found.push_back(printer);
    }
    return found;
}

std::vector<Device> platform::printerConfigurations(const std::string& root) {
    // Pairs of the printing service's option and the property it becomes. The output follows this
    // table, so keep it sorted by the second name.
    static constexpr std::pair<const char*, const char*> properties[] = {
        {"print-color-mode", "Color"}, {"copies", "Copies"},
        {"printer", "Description"},    {"sides", "Duplex"},
        {"media-type", "MediaType"},   {"orientation-requested", "Orientation"},
        {"media", "PaperSize"},        {"print-quality", "PrintQuality"},
    };
    std::vector<Device> found;
    // The loop binds to a member of the temporary result, which keeps that result alive until the
    // loop ends. The maps must not be const, since looking up a missing option inserts an empty
    // one, which add then skips.
    for (auto& options : readPrinterOptions(root).printers) {
        Device configuration;
        for (const auto& [option, name] : properties) add(configuration, name, options[option]);
        found.push_back(configuration);
    }
    return found;
}
