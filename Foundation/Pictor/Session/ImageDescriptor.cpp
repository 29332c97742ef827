// Image descriptors: XML texts that name an image by its component files.
#include "Pictor/Session/Session.h"
#include "Pictor/Session/StringBuffer.h"
#include "Pictor/Session/Xml.h"

#include <algorithm>
#include <cstdlib>
#include <limits>

namespace Pictor {

// The specifier's path holds the XML text itself, not the name of a file. Only direct children of
// the image element count; a specifier of another kind, or a text without that element, gives 0.
int PICTORSession::countDescriptorComponents(const FileSpecifier& descriptor) const {
    if (descriptor.kind() != FileSpecifier::descriptor) return 0;
    const XmlDocument document = xmlParseString(descriptor.path().utf8());
    const XmlElement* const image = xmlChild(document.root(), "image");
    int count = 0;
    for (const XmlElement* child = image ? image->firstChild : nullptr; child; child = child->next)
        count += child->name == "component";
    return count;
}

// On false, `component` and `frame` keep their old values, since both are set after the last
// check.
bool PICTORSession::getDescriptorComponent(const FileSpecifier& descriptor, int index,
                                           FileSpecifier& component, unsigned& frame) const {
    if (descriptor.kind() != FileSpecifier::descriptor || index < 0) return false;
    const XmlDocument document = xmlParseString(descriptor.path().utf8());
    const XmlElement* const file =
        xmlGet(document.root(), {{"image", 0}, {"component", index}, {"data", 0}, {"file", 0}});
    const std::string* const path = file ? xmlAttribute(*file, "path") : nullptr;
    if (!path) return false;
    const std::string* const number = xmlAttribute(*file, "frame");
    constexpr long long largest = std::numeric_limits<int>::max();
    // A missing attribute, or one that does not start with a number, means frame 0. The clamp
    // keeps huge values in the range of int: "5000000000" becomes 2147483647.
    frame =
        number ? unsigned(std::clamp(std::strtoll(number->c_str(), nullptr, 10), -largest - 1, largest)) : 0;
    // The length passed includes the terminating zero of `c_str()`.
    component.set(StringBuffer(StringBuffer(int(path->size()) + 1, path->c_str(), utf8Text).wide()),
                  FileSpecifier::file);
    return true;
}

} // namespace Pictor
