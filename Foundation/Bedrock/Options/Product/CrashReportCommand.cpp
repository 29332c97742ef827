/*
 * Builds the command line for the crash report sender in two steps. DorrelStrings::prepare()
 * collects the switches that the installation determines, and compose() joins them with the dump,
 * the session figures and the extra files. The product information is one quoted argument that
 * holds XML, so its values are escaped twice, for XML and for the command line. The pieces are
 * simply strung together, which works because each brings its own trailing blank or is empty.
 */
#include "Bedrock/Options/Product/CrashReportCommand.h"

#include "Bedrock/Journal/Records/JournalData.h"
#include "Bedrock/Managers/Sessions/SessionMetrics.h"
#include "Bedrock/Options/Folders/AutoName.h"
#include "Bedrock/Options/Languages/National.h"
#include "Bedrock/Options/Product/ManageProduct.h"
#include "Bedrock/Options/Product/ProductTextHooks.h"
#include "Bedrock/Options/Settings/Options.h"
#include "Bedrock/Storage/Files/FileUtil.h"
#include "Platform/Base/Exceptions.h"
#include "Platform/Fonts/Font.h"

using CrashReportCommand::quoted;

namespace {

// For a value that a quotation mark follows, which its last backslashes must not escape.
AString escaped(AString value) {
    value.replace(u"\"", u"");
    const int lastBackslashes = value.getLength() - AString(value).trimRight(u'\\').getLength();
    return value + AString(u'\\', lastBackslashes);
}

AString escapedForXml(AString value) {
    // The ampersand has to come first. Otherwise the one in "&lt;" would be replaced as well,
    // giving "&amp;lt;".
    value.replace(u"&", u"&amp;");
    value.replace(u"<", u"&lt;");
    return escaped(value);
}

AString attribute(const TCHAR* name, const AString& value) {
    // The raw string keeps the backslashes: the name uptime with the value 12 gives uptime=\"12\".
    // These marks lie inside the quoted /APPXML argument and must not end it.
    return AString().format(R"( %s=\"%s\")", name, escapedForXml(value));
}

// Empty for an empty value. The value is quoted only if it has to be.
AString optionalSwitch(const TCHAR* name, const AString& value) {
    if (value.isEmpty()) return {};
    // The name brings its own blank. The value abc is written as it is, while "a b" is put in
    // quotation marks to stay one argument.
    return name + (value.findOneOf(u" \t\"") < 0 ? value + u" " : quoted(value));
}

AString hookedProductName() {
    AString name;
    getUIIFunInst_getProductName()(name);
    return name;
}

AString sessionAttributes(const AString& processorUptime) {
    AString attributes;
    if (!processorUptime.isEmpty()) attributes = attribute(u"uptime", processorUptime);
    AString starts, cleanCloses, length;
    SessionMetrics::getSessionCountStrings(&starts, &cleanCloses, &length);
    // The three session figures go together or not at all; the uptime is kept either way.
    if (starts.isEmpty() || cleanCloses.isEmpty() || length.isEmpty()) return attributes;
    return attributes + attribute(u"session_start_count", starts) +
           attribute(u"session_clean_close_count", cleanCloses) +
           attribute(u"current_session_length", length);
}

AString crashCountSwitch() {
    int crashes = 0;
    Int64 processor = 0, calendar = 0;
    SessionMetrics::getCrashStatistics(&crashes, &processor, &calendar);
    // The switch is left out if there were no crashes.
    return crashes == 0 ? AString() : AString().format("/COUNT %d ", crashes);
}

// Returns the file itself, or a copy that the sender can read and that is short enough to send.
AString sendableForm(AString path) {
    // Applies to the beginning and to the end, so up to 400,000 bytes of the original text are
    // kept.
    constexpr Int64 bytesKeptAtEachEnd = 200'000;
    try {
        const AString copy = path + u".copy.txt";
        // The path moves on after each step that made a file, so the abbreviation is made from the
        // readable copy. If that second step throws, the copy is still returned.
        if (FileUtil::makeCopyOfTxtFileIfNeeded(path, copy)) path = copy;
        const AString abbreviation = path + u".abbrev";
        if (FileUtil::abbreviateTextFileIfNeeded(path, abbreviation, bytesKeptAtEachEnd, bytesKeptAtEachEnd))
            path = abbreviation;
    } catch (CException* failure) { // the report is worth sending with the file as it is
        // MFC throws its exceptions as pointers, so the handler has to take charge of the object.
        const OwnedException owned(failure);
    } catch (const std::exception&) {}
    return path;
}

AString extraFilesSwitch(const Arr<AString>& paths) {
    AString text = u"/EXTRA ";
    for (const AString& path : paths)
        if (!path.isEmpty()) text += quoted(sendableForm(path));
    return text;
}

} // namespace

DorrelStrings DorrelStrings::prepare() {
    const AString languageFolder = AutoName::getLanguageResourceDirectory();
    const AString cadSettingsKey = product().getDeskWardenControlRegistryPath();
    const AString serverName = getOptions()->getDorrelServer();

    DorrelStrings texts;
    texts.isPrepared = true;
    texts.sender = u"voskrep.exe ";
    texts.productIdentity = u"/KPDTOKEN " + quoted(AutoName::installedDirectory() + u"\\KPD\\kpdconfig.xml");
    // Without a registry path the switch stays empty and drops out of the command line; the same
    // goes for the server below.
    if (!cadSettingsKey.isEmpty())
        texts.cadSettings = u"/CADSETTINGSPATH " + quoted(cadSettingsKey + u"\\DorrelConfig");
    texts.sampleDescription = u"/SAMPLEDESCALTPATH " + quoted(languageFolder + u"\\Dorrel\\exampleDesc.htm");
    texts.thankYouPage = u"/ALTTYPGPATH " + quoted(languageFolder + u"\\Dorrel\\thankYou.htm");
    texts.senderResources = u"/ALTRESPATH " + quoted(languageFolder + u"\\voskrepRes.dll");
    if (!serverName.isEmpty())
        texts.server = u"/SERVER " + quoted(serverName) + u"/REPORTSPATH /errorreportreceiver ";
    getUIIFunInst_getProductIcon()(texts.productIcon);
    getUIIFunInst_getProductAppName()(texts.applicationName);
    // Both the quotation mark and the element stay open here, so that compose() can add the
    // session attributes before it closes them.
    texts.productInformation = u"/APPXML \"<ProductInformation" + attribute(u"name", hookedProductName()) +
                               attribute(u"registry_version", JournalData::getCurrentProductVersion()) +
                               attribute(u"build_version", AutoName::vmkVersionString()) +
                               attribute(u"registry_localeID", AString().assign(int(GetSystemDefaultLCID())));
    texts.locale.format("/APPLOCALEID %d ", int(National::getOstinNNNN()));
    return texts;
}

AString CrashReportCommand::quoted(const AString& value) { return u"\"" + escaped(value) + u"\" "; }

// Expects strings that come from prepare(); isPrepared is not looked at here.
AString CrashReportCommand::compose(const DorrelStrings& prepared, const AString& dumpPath,
                                    const Arr<AString>& extraFiles, const AString* productName) {
    AString processorUptime, calendarUptime;
    SessionMetrics::getUptimeValueStrings(&processorUptime, &calendarUptime);
    // Closes the element and the argument that prepare() left open.
    AString information = prepared.productInformation + sessionAttributes(processorUptime) + u" />\" ";
    // The name was escaped when it was put in, so it has to be searched for in the same form: a
    // name with "&" is found only as "&amp;".
    if (productName) information.replace(escapedForXml(hookedProductName()), escapedForXml(*productName));

    return prepared.sender + prepared.productIdentity + prepared.cadSettings + prepared.sampleDescription +
           prepared.thankYouPage + prepared.senderResources + prepared.server + prepared.productIcon +
           u"/DMP " + quoted(dumpPath) + information + prepared.applicationName +
           optionalSwitch(u"/CALUPTIME ", calendarUptime) + crashCountSwitch() +
           extraFilesSwitch(extraFiles) + prepared.locale +
           optionalSwitch(u"/KX4SESSIONID ", product().getZQHSessionId()) +
           optionalSwitch(u"/KX4USERID ", product().getZQHUserId());
}
