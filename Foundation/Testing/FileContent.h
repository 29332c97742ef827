// Whole files for tests. A test's own folder is GetTempPathW().
#pragma once

#include "Platform/Files/Paths.h"

#include <filesystem>
#include <fstream>
#include <iterator>

inline void writeContent(const TCHAR* path, const std::string& content) {
    std::ofstream(platform::toNative(path), std::ios::binary) << content;
}

// "(none)" when there is no such file.
inline std::string contentOf(const TCHAR* path) {
    std::ifstream file(platform::toNative(path), std::ios::binary);
    return file ? std::string(std::istreambuf_iterator<char>(file), {}) : "(none)";
}

inline bool isPrivate(const TCHAR* path) {
    using std::filesystem::perms;
    const perms others = perms::group_all | perms::others_all;
    return (std::filesystem::status(platform::toNative(path)).permissions() & others) == perms::none;
}

inline CString inTestFolder(const TCHAR* name) { return GetTempPathW() + name; }
