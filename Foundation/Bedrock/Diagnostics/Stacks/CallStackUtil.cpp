/*
 * Captures call stacks as bare addresses and turns them into functions, files and lines only when
 * text or a search asks for it. snapCallStack() fills a CallStackInfo, resolve() looks up one
 * address at a time, and the formatting and searching methods walk the levels from the innermost
 * outwards. Captures taken with `keep` are also copied into a list behind g_lock, which is written
 * to the journal once a crash reaches the CleanedUp status. A line number of 0 stands for an
 * unknown source throughout.
 */
#include "Bedrock/Diagnostics/Stacks/CallStackUtil.h"

#include "Bedrock/Diagnostics/Crashes/CrashBroadcasts.h"
#include "Bedrock/Diagnostics/Modes/DebugModeTable.h"
#include "Bedrock/Diagnostics/Reports/Dbg.h"
#include "Bedrock/Diagnostics/Reports/FYI.h"
#include "Bedrock/Diagnostics/Reports/TraceProvider.h"
#include "Bedrock/Journal/Logs/DumpContexts.h"
#include "Platform/Base/NeverDestroyed.h"
#include "Platform/Faults/CallStack.h"
#include "Platform/Faults/Debugger.h"
#include "Platform/Values/Xml.h"

#include <algorithm>
#include <atomic>
#include <mutex>
#include <vector>

namespace {

// Guards the kept stacks. Being constinit, it is ready even for captures made while other globals
// are still being initialized.
constinit std::mutex g_lock;
std::vector<CallStackInfo>& keptStacks() {
    // Never destroyed, so that captures and dumps late in the shutdown still find the list.
    static NeverDestroyed<std::vector<CallStackInfo>> stacks;
    return *stacks;
}

// Without a backslash reverseFind gives -1, and the whole text is returned.
AString fileNameOf(const AString& path) { return path.mid(path.reverseFind(u'\\') + 1); }

AString escaped(AString text) {
    // The ampersand goes first; otherwise the one in &lt; would be escaped again, to &amp;lt;.
    text.replace(u"&", u"&amp;");
    text.replace(u"<", u"&lt;");
    text.replace(u">", u"&gt;");
    text.replace(u"\"", u"&quot;");
    return text;
}

Owner<StackRecord> resolve(UInt64 address) {
    const platform::CodeLocation place = platform::locate(reinterpret_cast<const void*>(address));
    auto record = makeOwner<StackRecord>();
    record->functionName = place.function;
    // Without a name the address stands in for it. In the XML form of toString() it lands in
    // FunctionName="...", which is where WDMError looks for addresses to blank out.
    if (place.function.IsEmpty()) record->functionName.format("%p", reinterpret_cast<const void*>(address));
    record->fileName = place.file;
    record->lineNumber = place.line;
    record->moduleName = fileNameOf(place.module);
    return record;
}

// Covers the levels from `first` up to but not including `last`; an empty range gives a CallStack
// element without records.
AString xmlDocumentOf(const CallStackInfo& info, int first, int last) {
    platform::XmlDocument document;
    document.append(document.createProcessingInstruction(u"xml", u"version='1.0' encoding='UTF-8'"));
    platform::XmlNode stack = document.createElement(u"CallStack");
    for (int level = first; level < last; ++level) {
        const Owner<StackRecord> record = resolve(info.addresses[level]);
        platform::XmlNode element = document.createElement(u"CallStackRecord");
        element.setAttribute(u"FunctionName", record->functionName);
        element.setAttribute(u"FileName", record->fileName);
        element.setAttribute(u"LineNumber", AString().format("%d", record->lineNumber));
        element.setAttribute(u"ModuleName", record->moduleName);
        stack.append(element);
    }
    document.append(stack);
    return document.text();
}

} // namespace

bool operator<(const CallStackInfo& a, const CallStackInfo& b) {
    // The count decides first, so one level sorts before two whatever the addresses. Only the used
    // part of the arrays is compared after that.
    if (a.count != b.count) return a.count < b.count;
    return std::lexicographical_compare(a.addresses, a.addresses + a.count, b.addresses,
                                        b.addresses + b.count);
}

AString StackRecord::toString(const CallStackOptions& options) const {
    AString text;
    // Comes before the test for an unknown source, so the XML form still shows the function and
    // module of such a record, with LineNumber="0".
    if (options.isXML())
        return text.format("FunctionName=\"%s\" FileName=\"%s\" LineNumber=\"%d\" ModuleName=\"%s\"",
                           escaped(functionName), escaped(fileName), lineNumber, escaped(moduleName));
    if (lineNumber == 0) return u"<unknown>";
    if (options.isFindInFiles())
        return text.format("  %s(%d): '%s' %s", fileName, lineNumber, moduleName, functionName);
    return text.format("[%s] [%s (%d)] [%s]", functionName, fileNameOf(fileName), lineNumber, moduleName);
}

// Must not be inlined: level 0 has to be this function, since the default top level of 1 and the
// searches that start at level 1 count on skipping it.
[[gnu::noinline]] Owner<CallStackInfo> CallStackUtil::snapCallStack(bool keep, int numLevels) {
    auto info = makeOwner<CallStackInfo>();
    // With diagnostics off the result is empty but not null, and it isn't kept even if `keep` is
    // set.
    if (!dbgAssent()) return info;
    const int levels =
        numLevels < 1 || numLevels > CallStackInfo::MaxLevels ? CallStackInfo::MaxLevels : numLevels;
    // Skips no frames. The cast lets the system write pointers straight into the array, which
    // needs pointers as wide as UInt64.
    info->count =
        RtlCaptureStackBackTrace(0, DWORD(levels), reinterpret_cast<void**>(info->addresses), nullptr);
    if (keep) {
        const std::lock_guard lock(g_lock);
        // Keeps a copy, as the caller owns the returned capture and may drop it at any time.
        keptStacks().push_back(*info);
    }
    return info;
}

AString CallStackUtil::getCallStackString(const CallStackInfo& info, const CallStackOptions& options) {
    if (g_traceProvider.isEnabled(VerboseTraces))
        g_traceProvider.write(VerboseTraces, "CallStackRequest", {{"Task", "Bedrock"}});
    if (options.topLevel() < 0) dbgWarn(u"invalid topLevel. correcting");
    const int first = std::max(options.topLevel(), 0);
    // Top level 2 with 3 levels gives levels 2, 3 and 4, or fewer if the capture ends sooner. The
    // sum is taken in 64 bits so that a huge numLevels can't overflow. A top level beyond the
    // capture leaves the range empty.
    const int last = options.numLevels() > 0
                         ? int(std::min<Int64>(Int64(first) + options.numLevels(), info.count))
                         : info.count;
    // XML on one line is a complete document with its declaration. The multi-line form below is
    // put together as text, between the Begin and End lines and without a declaration.
    if (options.isXML() && !options.isMultiLine()) return xmlDocumentOf(info, first, last);

    const TCHAR* const separator = options.isMultiLine() ? u"\n" : u"|";
    // On one line the text also starts with the separator, so two records read |a|b|.
    AString text = options.isMultiLine() ? u"=== Begin CallStack ===\n" : separator;
    if (options.isXML()) text += AString(u"<CallStack>") + separator;
    for (int level = first; level < last; ++level) {
        const AString record = resolve(info.addresses[level])->toString(options);
        text += (options.isXML() ? u"<CallStackRecord " + record + u"/>" : record) + separator;
    }
    if (options.isXML()) text += AString(u"</CallStack>") + separator;
    if (options.isMultiLine()) text += u"=== End CallStack ===\n";
    return text;
}

AString CallStackUtil::getCallStackString(const CallStackOptions& options) {
    // Takes all levels, because the options count from the top level and cut the range afterwards.
    // Level 1, the default top, is this function.
    return getCallStackString(*snapCallStack(false, -1), options);
}

AString CallStackUtil::getCallStackString(int numLevels) {
    // Captures here instead of calling the overload above, which would add a level of its own to
    // the stack.
    return getCallStackString(*snapCallStack(false, -1), CallStackOptions(numLevels));
}

Owner<StackRecord> CallStackUtil::getStackRecordByLevel(const CallStackInfo& info, int level) {
    // Only a level that no capture could hold is warned about. One that is merely beyond this
    // capture quietly gives an empty record, so the result is never null.
    if (level < 0 || level >= CallStackInfo::MaxLevels)
        dbgWarn(u"level couldn't be less than 0 or greater than 62.");
    else if (level < info.count)
        return resolve(info.addresses[level]);
    return makeOwner<StackRecord>();
}

Owner<StackRecord> CallStackUtil::getCallerOf(const CallStackInfo& info, const TCHAR* name, bool exactMatch,
                                              int* level) {
    // Set at the start, so `level` is -1 whenever the result is null.
    if (level) *level = -1;
    bool found = false;
    for (int i = 1; i < info.count; ++i) {
        Owner<StackRecord> record = resolve(info.addresses[i]);
        if (record->lineNumber == 0) {
            // Once the name has matched, a level of unknown source ends the search, as a function
            // farther out would wrongly pass for the caller. Before the match such levels are just
            // skipped.
            if (found) return nullptr;
            continue;
        }
        // Matches in a row, as in a recursion, are passed over: if levels 3 and 4 match, the
        // caller is level 5.
        if (exactMatch ? record->functionName == name : record->functionName.find(name) >= 0) {
            found = true;
        } else if (found) {
            if (level) *level = i;
            return record;
        }
    }
    return nullptr;
}

AString CallStackUtil::getCallerOf(const TCHAR* name, bool exactMatch) {
    const Owner<StackRecord> record = getCallerOf(*snapCallStack(false, -1), name, exactMatch);
    return record ? record->toString(CallStackOptions()) : u"<NULL>";
}

void CallStackUtil::dumpToJournal() {
    // Copies the list and unlocks before writing. The mutex isn't recursive, so a capture with
    // `keep` made on this thread while writing would otherwise lock it twice.
    std::unique_lock lock(g_lock);
    const std::vector<CallStackInfo> stacks = keptStacks();
    lock.unlock();
    for (const CallStackInfo& info : stacks) {
        const AString text =
            getCallStackString(info, CallStackOptions().setFormat(CallStackOptions::Format::XML));
        OutputDebugStringW(text);
        FYI::fyiComment(text);
    }
}

void CallStackUtil::test() {
    static constinit std::atomic<bool> hasRun = false;
    // The mode is tested first, so calls made while it is off don't use up the single run. The
    // exchange lets just one thread through.
    if (!DebugModes::CallStackUtilTest.isSet() || hasRun.exchange(true)) return;
    // One capture serves all the forms, so their outputs can be compared level by level.
    const Owner<CallStackInfo> info = snapCallStack(false, -1);
    using enum CallStackOptions::Format;
    // The descriptions spell out the options as text and must be changed along with them.
    const struct {
        const char *label, *description;
        CallStackOptions options;
    } forms[] = {
        {"XML one line: ",
         " CallStackUtil::getCallStackString(*oStackInfo, CallStackOptions(3) .setTopLevel(2) "
         ".setFormat(CallStackOptions::Format::XML) .setMultiLine(false)):",
         CallStackOptions(3).setTopLevel(2).setFormat(XML).setMultiLine(false)},
        {"setForWDM: ",
         " CallStackUtil::getCallStackString(*oStackInfo, CallStackOptions(3) .setTopLevel(2) .setForWDM()):",
         CallStackOptions(3).setTopLevel(2).setForWDM()},
        {"XML multi-line: ",
         " CallStackUtil::getCallStackString(*oStackInfo, CallStackOptions(3) .setTopLevel(2) "
         ".setFormat(CallStackOptions::Format::XML)):",
         CallStackOptions(3).setTopLevel(2).setFormat(XML)},
        {"full stack in one line: ",
         " CallStackUtil::getCallStackString(*oStackInfo, CallStackOptions(-1) .setTopLevel(0) "
         ".setFormat(CallStackOptions::Format::XML) .setMultiLine(false)):",
         CallStackOptions(-1).setTopLevel(0).setFormat(XML).setMultiLine(false)},
        {"", " CallStackUtil::getCallStackString(8):", CallStackOptions(8)},
        {"", " CallStackUtil::getCallStackString(*oStackInfo, CallStackOptions(6).setTopLevel(3)):",
         CallStackOptions(6).setTopLevel(3)},
        {"",
         " CallStackUtil::getCallStackString(*oStackInfo, CallStackOptions(6) .setTopLevel(2) "
         ".setFormat(CallStackOptions::Format::FindInFiles)):",
         CallStackOptions(6).setTopLevel(2).setFormat(FindInFiles)},
        {"",
         " CallStackUtil::getCallStackString(*oStackInfo, CallStackOptions(6) .setTopLevel(2) "
         ".setFormat(CallStackOptions::Format::FindInFiles) .setMultiLine(false)):",
         CallStackOptions(6).setTopLevel(2).setFormat(FindInFiles).setMultiLine(false)},
    };
    ADumpContext& out = dbgOut(ADumpContext::Debugger | ADumpContext::Standard | ADumpContext::Journal);
    for (const auto& form : forms)
        out.printf("TestCallStackUtil: %s%s%s\n", form.label, form.description,
                   getCallStackString(*info, form.options));
    const Owner<StackRecord> caller = getCallerOf(*info, u"regenAtomic", false);
    // The search may find no caller, and then <NULL> is printed instead of a record.
    const auto shown = [&](const CallStackOptions& options) {
        return caller ? caller->toString(options) : u"<NULL>";
    };
    out.printf("TestCallStackUtil: processPick caller short: %s\n", shown(CallStackOptions()));
    out.printf("TestCallStackUtil: processPick caller verbose: %s\n",
               shown(CallStackOptions().setFormat(XML)));
}

Owner<StackRecord> RuntimeFailureCallStackAnalyzer::getSuspiciousStackRecord(const CallStackInfo& info) {
    // The comparison is with lower-case names, so the parts given here must be in lower case too.
    const auto contains = [](const AString& text, std::initializer_list<const TCHAR*> parts) {
        return std::any_of(parts.begin(), parts.end(),
                           [&](const TCHAR* part) { return text.find(part) >= 0; });
    };
    for (int level = 1; level < info.count; ++level) {
        Owner<StackRecord> record = resolve(info.addresses[level]);
        const AString& function = record->functionName.toLower();
        const AString& file = record->fileName.toLower();
        // Passes over the reporting functions themselves, levels of unknown source and files
        // outside a \source folder, and moves on to the function that called them.
        if (contains(function, {u"reporterror", u"reporthook", u"reportsafeerrormessages"}) ||
            record->lineNumber == 0 || contains(file, {u"fyi.cpp", u"dbg.cpp"}) ||
            !contains(file, {u"\\source"}))
            continue;
        // If the first function left is the one that stops a playback, the search ends without a
        // suspect instead of blaming a function farther out.
        if (contains(function, {u"ostinjournalmgr::stopplayback"})) break;
        return record;
    }
    // An empty record, not null; its line number is 0.
    return makeOwner<StackRecord>();
}

void ReceiverForCallStackUtil::establishPrecursors() {
    BroadcastType::addReceiver<&ReceiverForCallStackUtil::processBroadcastCrashStatus>();
}

unsigned ReceiverForCallStackUtil::processBroadcastCrashStatus(BroadcastCrashStatus& broadcast) {
    // Other crash statuses are ignored, so the kept stacks are written only at this stage of a
    // crash.
    if (broadcast.crashStatus() != CrashStatus::CleanedUp) return 0;
    CallStackUtil::dumpToJournal();
    return 1;
}
