// Texts, numbers, ids and ordered containers: a schedule of doors, read from a table and sorted as people
// sort.
#include "Host.h"

#include "Bedrock/Core/Containers/VMKxtree.h"
#include "Bedrock/Core/Text/AStringLists.h"
#include "Bedrock/Core/Text/NamingUtils.h"
#include "Bedrock/Core/Text/StringUtil.h"
#include "Bedrock/Core/Values/ATime.h"
#include "Bedrock/Core/Values/ElementId.h"
#include "Bedrock/Core/Values/GUIDvalue.h"

#include <cstdio>

namespace {

// Turns this table of level, mark and width in millimetres into a map of maps, prints it in order
// and proposes the next free mark. Both maps sort with NaturalOrder, which also finds the highest
// mark. A row without exactly three cells or a readable width is reported and left out.
constexpr const char* table = "Level 10; D 12; 1010\n"
                              "Level 2; D 10; 885\n"
                              "Level 2; D 9; 1010\n"
                              "Level 2; D 11; 9oo\n"
                              "Level 10; D 7; 885";

struct Door {
    ElementId id;
    int width = 0;
};

// "Level 2" before "Level 10".
struct NaturalOrder {
    bool operator()(const AString& a, const AString& b) const { return NamingUtils::compareNames(a, b) < 0; }
};
template <class T> using ByName = vmk::Map<AString, T, NaturalOrder>;
using Schedule = ByName<ByName<Door>>;

void print(const AString& line) { std::puts(StringUtil::toUtf8(line).c_str()); }

Schedule readSchedule() {
    Schedule schedule;
    IdentifierSource ids(1000);
    for (const AString& line : splitString(AString(table), u'\n')) {
        Arr<AString> cells = splitString(line, u';');
        int width;
        // The size is tested before the third cell is touched. "9oo" is no number, so that row
        // takes no id. A repeated level and mark would replace the earlier door.
        if (cells.size() == 3 && cells[2].toInt(&width))
            schedule[cells[0]][cells[1].trim()] = {ids.next(), width};
        else
            print(AString().format("  left out: \"%s\"", line));
    }
    return schedule;
}

} // namespace

void showValues() {
    ATime now;
    now.stampNow();
    print(AString().format("A schedule of doors, %s, %s", ATime::constructDateTimeISOString(now, true),
                           GUIDvalue(GUIDconstructNew).asAString()));
    AString last;
    // The loop keeps the returned schedule alive until it ends.
    for (const auto& [level, doors] : readSchedule())
        for (const auto& [mark, door] : doors) {
            print(AString().format("  %-10s %-5s %5.3f m  id %d", level, mark, door.width / 1000.0,
                                   door.id.asInteger()));
            // Marks are sorted only within their level, so the highest is sought across levels: D
            // 10 from Level 2, then D 12 from Level 10.
            if (NaturalOrder()(last, mark)) last = mark;
        }
    int number = 0;
    // Splits "D 12" into its text and 12, so 13 is proposed; without a trailing number nothing is
    // printed.
    if (StringUtil::splitTrailingNumberFromString(last, number))
        print(AString().format("  the next door is %s %d", last, number + 1));
}
