/*
 * Turns a Site into a FunctionId and decides whether a caught exception may pass. Both use
 * signatureOf, so thrower and operation are compared in the same notation.
 */
#include "Bedrock/Interface/PublicFrame.h"

#include "Bedrock/Interface/SignatureText.h"

namespace PublicFrame {
namespace {

std::string signatureOf(const Site& site) {
    return site.writtenText ? site.writtenText : signatureText(site.compilerText);
}

} // namespace

FunctionId Site::functionId() const {
    // "./Wall.cpp" is recorded as "Wall.cpp".
    const char* path = std::string_view(file).starts_with("./") ? file + 2 : file;
    return {path, line, signatureOf(*this).c_str()};
}

void replaceIfForeign(const ApplicationException& caught, const Site& operation) {
    const FunctionId thrower = caught.getFunctionId();
    if (!thrower.isImplementationOf(signatureOf(operation).c_str())) throw InternalException(thrower);
}

} // namespace PublicFrame
