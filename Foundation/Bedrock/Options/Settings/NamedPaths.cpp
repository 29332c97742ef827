#include "Bedrock/Options/Settings/NamedPaths.h"

#include "Bedrock/Core/Text/AStringLists.h"
#include "Bedrock/Core/Text/StringUtil.h"
#include "Bedrock/Options/Folders/AutoName.h"
#include "Bedrock/Options/Product/ManageProduct.h"
#include "Bedrock/Storage/System/EnvironmentVariable.h"

#include <algorithm>

namespace {

AString inForm(const AString& path, PathForm form) {
    if (path.isEmpty() || form == PathForm::Unchanged) return path;
    return form == PathForm::Absolute ? AutoName::unrelativizePath(path) : AutoName::relativizePath(path);
}

// A drive's root keeps its backslash.
AString withoutLastBackslashes(const AString& path) {
    const AString trimmed = AString(path).trimRight(u'\\');
    return trimmed.find(u'\\') >= 0 ? trimmed : path;
}

} // namespace

NamedPaths parsePairList(const AString& text, PathForm form) {
    Arr<AString> entries;
    for (AString& entry : splitString(text, u','))
        if (!entry.trim().isEmpty()) entries.appendOne(entry);
    if (entries.size() == 1 && entries[0].find(u'=') < 0)
        return {NamedPath(u"Default", inForm(entries[0], form))};

    NamedPaths list;
    for (const AString& entry : entries) {
        const int equals = entry.find(u'=');
        if (equals >= 0)
            list.appendOne({entry.left(equals), inForm(expandedIfInstalled(entry.mid(equals + 1)), form)});
    }
    return list;
}

AString joinPairList(const NamedPaths& list, PathForm form) {
    Arr<AString> entries;
    for (const auto& [name, path] : list)
        entries.appendOne(name + u"=" + inForm(withoutLastBackslashes(path), form));
    return StringUtil::stringArrToCommaSep(entries, /*maxLength=*/0);
}

bool canJoinPairList(const NamedPaths& list, PathForm form) {
    return std::ranges::all_of(list, [form](const NamedPath& entry) {
        return entry.first.findOneOf(u",=") < 0 && inForm(entry.second, form).find(u',') < 0;
    });
}

AString expandedIfInstalled(AString text) {
    if (product().isRealInstall()) SysUtil::ExpandEnvironmentStringsW(text);
    return text;
}
