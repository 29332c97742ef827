#include "Bedrock/Options/Product/ProductTextHooks.h"

#include "Bedrock/Options/Folders/AutoName.h"
#include "Bedrock/Options/Product/CrashReportCommand.h"

namespace {

void keepText(AString&) {}

void writeIconSwitches(AString& text) {
    text = u"/APPICON " + CrashReportCommand::quoted(AutoName::installedDirectory() + u"\\Ostin.exe") +
           u"/APPICONID 99 ";
}

void appendProduct(AString& text) { text += u"Ostin"; }

constinit std::atomic<ProductTextFunction> g_appName = nullptr, g_icon = nullptr, g_name = nullptr;

ProductTextFunction installedOr(ProductTextFunction ownFunction, ProductTextFunction installed,
                                bool useDefault) {
    return installed && !useDefault ? installed : ownFunction;
}

} // namespace

void setUIIFunInst_getProductAppName(ProductTextFunction function) { g_appName = function; }
void setUIIFunInst_getProductIcon(ProductTextFunction function) { g_icon = function; }
void setUIIFunInst_getProductName(ProductTextFunction function) { g_name = function; }

ProductTextFunction getUIIFunInst_getProductAppName(bool useDefault) {
    return installedOr(keepText, g_appName, useDefault);
}
ProductTextFunction getUIIFunInst_getProductIcon(bool useDefault) {
    return installedOr(writeIconSwitches, g_icon, useDefault);
}
ProductTextFunction getUIIFunInst_getProductName(bool useDefault) {
    return installedOr(appendProduct, g_name, useDefault);
}
