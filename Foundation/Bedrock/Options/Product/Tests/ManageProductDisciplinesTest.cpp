#include "Bedrock/Options/Product/ManageProductDisciplines.h"

#include "Bedrock/Options/Product/ManageProduct.h"
#include "Testing/TestInstallation.h"

namespace {

std::string enabledIn(const ManageProductDisciplines& disciplines) {
    using D = ManageProductDisciplines;
    const std::pair<const char*, bool (D::*)() const> questions[] = {
        {"architecture ", &D::architecturalEnabled},
        {"structureTab ", &D::structureTabEnabled},
        {"structure ", &D::structuralEnabled},
        {"steel ", &D::steelToolsEnabled},
        {"energy ", &D::energyToolsEnabled},
        {"systemsTab ", &D::systemsTabEnabled},
        {"mechanical ", &D::mechanicalEnabled},
        {"pipingAnalysis ", &D::pipingAnalysisEnabled},
        {"MEP ", &D::isMEP},
        {"LT ", &D::isLT},
    };
    std::string names;
    for (const auto& [name, question] : questions)
        if ((disciplines.*question)()) names += name;
    return names;
}

} // namespace

TEST(ManageProductDisciplines, FollowEditionAndOption) {
    using enum DisciplineOption::Enum;
    const struct {
        AccessProduct edition = AccessProduct::Ostin;
        int option = 0;
        bool all = false;
        const char* enabled;
    } cases[] = {
        {.enabled = ""},
        {.option = SteelTools | PipingAnalysis, .enabled = ""}, // they need their tab, or their tools
        {.option = MechanicalTools, .enabled = "systemsTab mechanical MEP "},
        {.all = true,
         .enabled =
             "architecture structureTab structure steel energy systemsTab mechanical pipingAnalysis MEP "},
        {.edition = AccessProduct::OstinLT, .all = true, .enabled = "architecture structureTab energy LT "},
        {.edition = AccessProduct::Invalid, .option = DisciplineOption::All, .all = true, .enabled = ""},
    };
    install();
    for (const auto& test : cases) {
        product().configure({.product = test.edition});
        getOptionsForWrite()->setDisciplineOption(test.option);
        getManageProductDisciplines().setAllDisciplines(test.all);
        EXPECT_EQ(enabledIn(getManageProductDisciplines()), test.enabled);
    }
}
