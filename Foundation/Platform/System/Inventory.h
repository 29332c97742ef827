// The machine's devices, each as the names and values of its properties, sorted by name. What the system does
// not report is omitted.
#pragma once

#include "Platform/Base/Text.h"

#include <string>
#include <utility>
#include <vector>

namespace platform {

using Device = std::vector<std::pair<const char*, CString>>;

// `root` stands for the root of the file system in tests.
std::vector<Device> operatingSystems(const std::string& root = {});
std::vector<Device> processors(const std::string& root = {}); // one for each socket
std::vector<Device> videoControllers(const std::string& root = {});
std::vector<Device> printers(const std::string& root = {});
std::vector<Device> printerConfigurations(const std::string& root = {}); // where they are not the usual ones

} // namespace platform
