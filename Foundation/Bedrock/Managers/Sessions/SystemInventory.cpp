/*
 * Describes the machine in the journal, one query for each call of `step`, so that no single idle
 * moment takes long. `m_state` is the index of the next query in `s_queries`; once it reaches
 * `s_over`, by counting or through `shutdown`, further steps do nothing.
 */
#include "Bedrock/Managers/Sessions/SystemInventory.h"

#include "Bedrock/Diagnostics/Reports/FYI.h"
#include "Bedrock/Diagnostics/Reports/ManageUI.h"
#include "Bedrock/Managers/Sessions/ManageJournals.h"
#include "Bedrock/Options/Settings/Options.h"
#include "Platform/System/Inventory.h"
#include "Platform/System/System.h"

#include <iterator>

namespace {

struct Query {
    const char* heading;
    std::vector<platform::Device> (*run)(const std::string& root);
};

constexpr Query s_queries[] = {
    {"OPERATING SYSTEM INFORMATION: ", platform::operatingSystems},
    {"PROCESSOR INFORMATION: ", platform::processors},
    {"VIDEO CONTROLLER INFORMATION: ", platform::videoControllers},
    {"PRINTER INFORMATION: ", platform::printers},
    {"PRINTER CONFIGURATION INFORMATION: ", platform::printerConfigurations},
};

// The masks have one bit per processor: a process that may run on processors 0 to 3 shows F.
void noteAffinity() {
    UInt64 process, system;
    if (!GetProcessAffinityMask(&process, &system)) return;
    FYI::fyiComment(AString().format("   Process affinity mask : %X", DWORD(process)));
    FYI::fyiComment(AString().format("   System affinity mask : %X", DWORD(system)));
}

} // namespace

Owner<SystemInventory> SystemInventory::create() {
    if (!getManageUI().isUIPresent() || manageJournals().startedWithAutomation()) return {};
    return Owner<SystemInventory>(new SystemInventory);
}

void SystemInventory::step() {
    if (m_state == s_over) return;
    // The option is read at each step. Switching it off halfway ends the inventory for good, since
    // `shutdown` moves the state to the end.
    if (!getOptions()->getLogSystemInventory()) return shutdown();
    if (FYI::isVerboseFyi())
        FYI::fyiComment(AString().format("System Inventory progress %d", m_state), false, false,
                        JournalCommentOutput::WhenVerbose);
    // A query added to the table without raising `s_over` would never run.
    static_assert(std::size(s_queries) == s_over);
    // Advances before the query runs, so one that throws is not repeated at the next step.
    const Query& query = s_queries[m_state++];
    if (query.run == platform::processors) noteAffinity();
    const std::vector<platform::Device> devices = query.run({});
    // A query that finds nothing leaves no bare heading behind.
    if (!devices.empty()) FYI::fyiComment(query.heading);
    for (const platform::Device& device : devices)
        for (const auto& [name, value] : device) FYI::fyiComment(AString().format("   %s : %s", name, value));
}
