/*
 * Reduces a path to its bare name: "Base/Wall.cpp" gives "Wall". Without a slash, npos + 1 wraps
 * to 0 and nothing is cut.
 */
#include "Platform/Base/SourcePlace.h"

#include <string>
#include <string_view>

CString SourcePlace::unit() const {
    std::string_view name = path;
    name.remove_prefix(name.rfind('/') + 1);
    return CString(std::string(name.substr(0, name.rfind('.'))).c_str());
}
