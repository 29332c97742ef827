/*
 * Checks the lists of devices, first on the real machine and then on made-up system files. Those
 * are written below a temporary folder, which is passed as the root from which the inventory
 * reads. The devices are then turned into text, one line for each, and compared as a whole. The
 * files stay there from one test to the next, so later tests in the same run see what earlier ones
 * wrote.
 */
#include "Platform/System/Inventory.h"

#include "Platform/Base/Utf8.h"
#include "Platform/Files/Paths.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <filesystem>
#include <fstream>

namespace {

const std::string g_root = platform::toNative(GetTempPathW());

void writeFile(const std::string& path, const std::string& content) {
    // Joined as strings, since the paths begin with a slash: the / operator of
    // std::filesystem::path would drop the root before them.
    const std::filesystem::path whole = g_root + path;
    std::filesystem::create_directories(whole.parent_path());
    std::ofstream(whole) << content;
}

// "Name=value Name=value" for each device.
std::string textOf(const std::vector<platform::Device>& devices) {
    std::string text;
    for (const platform::Device& device : devices) {
        // Names keep the order in which the device holds them, and the expected texts depend on
        // it.
        for (const auto& [name, value] : device)
            text += std::string(name) + "=" + platform::utf8(value.GetString()) + "; ";
        text += "\n";
    }
    return text;
}

} // namespace

// Looks just for the names, as the values differ between machines.
TEST(Inventory, ReportsThisMachine) {
    const std::string system = textOf(platform::operatingSystems());
    EXPECT_NE(system.find("Caption="), system.npos);
    EXPECT_NE(system.find("OSLanguage="), system.npos);
    EXPECT_NE(system.find("TotalVisibleMemorySize="), system.npos);
    EXPECT_NE(textOf(platform::processors()).find("Name="), system.npos);
}

TEST(Inventory, ReportsOneProcessorForEachSocket) {
    const auto core = [](int number, int socket) {
        return "processor\t: " + std::to_string(number) +
               "\nvendor_id\t: Maker\ncpu family\t: 6\nmodel\t\t: 2\nmodel name\t: Fast One\ncpu MHz\t\t: "
               "2596.124\nphysical id\t: " +
               std::to_string(socket) + "\n\n";
    };
    // Processors 0 and 1 share socket 0 and processor 2 has socket 1, so two devices are expected.
    writeFile("/proc/cpuinfo", core(0, 0) + core(1, 0) + core(2, 1));
    // The kernel gives this figure in kHz: 3700000 becomes 3700 MHz. Socket 0 has neither this
    // file nor a cache size, so its line lacks both values.
    writeFile("/sys/devices/system/cpu/cpu2/cpufreq/cpuinfo_max_freq", "3700000\n");
    writeFile("/sys/devices/system/cpu/cpu2/cache/index2/size", "1024K\n");
    EXPECT_EQ(textOf(platform::processors(g_root)),
              "AddressWidth=64; CurrentClockSpeed=2596; DataWidth=64; Family=6; Manufacturer=Maker; "
              "Name=Fast One; Revision=2; \n"
              "AddressWidth=64; CurrentClockSpeed=2596; DataWidth=64; Family=6; L2CacheSize=1024K; "
              "Manufacturer=Maker; MaxClockSpeed=3700; "
              "Name=Fast One; Revision=2; \n");
}

TEST(Inventory, ReportsAdaptersWithTheirScreensAndPrinters) {
    writeFile("/sys/class/drm/card0/device/uevent", "DRIVER=swift\nPCI_CLASS=30000\nPCI_ID=8086:3E92\n");
    writeFile("/sys/class/drm/card0-DP-1/status", "disconnected\n");
    writeFile("/sys/class/drm/card0-DP-2/status", "connected\n");
    // The first mode listed is the one reported, and the disconnected screen adds nothing.
    writeFile("/sys/class/drm/card0-DP-2/modes", "2560x1440\n1920x1080\n");
    // Without a PCI_ID the name is the driver's alone, and without a screen there is no video
    // mode.
    writeFile("/sys/class/drm/card1/device/uevent", "DRIVER=quick\n");
    writeFile("/sys/class/drm/card1/device/mem_info_vram_total", "8589934592\n");
    // Found by the driver's name, quick, which card1 gives in its uevent file.
    writeFile("/sys/module/quick/version", "535.1\n");
    EXPECT_EQ(textOf(platform::videoControllers(g_root)),
              "Name=swift 8086:3E92; VideoModeDescription=2560x1440; \n"
              "AdapterRAM=8589934592; DriverVersion=535.1; Name=quick; \n");
    // A missing list gives no printers. This has to run before anything writes a printcap below
    // the same root.
    EXPECT_TRUE(platform::printers(g_root).empty());
    writeFile("/etc/printcap",
              "# kept by the service\nDesk|Laser beside the door:rm=host:rp=Desk:\nPlotter:\n");
    EXPECT_EQ(textOf(platform::printers(g_root)),
              "Caption=Laser beside the door; Name=Desk; \nName=Plotter; \n");
    // Options that are not reported, such as fit-to-page, and the empty line are passed over.
    writeFile("/etc/cups/lpoptions",
              "Default Desk sides=two-sided-long-edge fit-to-page media=A4\n\nDest Plotter\n");
    EXPECT_EQ(textOf(platform::printerConfigurations(g_root)),
              "Description=Desk; Duplex=two-sided-long-edge; PaperSize=A4; \nDescription=Plotter; \n");
}

TEST(Inventory, PrefersTheUsersChoiceOfPrinters) {
    setenv("HOME", "/home/ann", 1);
    // Both lists name the same two printers, yet each printer is expected once.
    for (const char* const list : {"/run/cups/printcap", "/etc/printcap"})
        writeFile(list, "Desk|Laser:rm=host:rp=Desk:\nPlotter|Plotter:rm=host:rp=Plotter:\n");
    writeFile("/etc/cups/lpoptions", "Default Desk media=A4\nDest Plotter media=A0\n");
    // The user's file wins over the system's: Plotter becomes the default, comes first among the
    // configurations and has A1 instead of A0. Desk, which the user's file does not name, keeps
    // A4.
    writeFile("/home/ann/.cups/lpoptions", "Default Plotter media=A1\n");
    EXPECT_EQ(textOf(platform::printers(g_root)),
              "Caption=Laser; Name=Desk; \nCaption=Plotter; Default=True; Name=Plotter; \n");
    EXPECT_EQ(textOf(platform::printerConfigurations(g_root)),
              "Description=Plotter; PaperSize=A1; \nDescription=Desk; PaperSize=A4; \n");
}
