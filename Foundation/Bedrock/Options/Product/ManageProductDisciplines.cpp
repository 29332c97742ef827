#include "Bedrock/Options/Product/ManageProductDisciplines.h"

#include "Bedrock/Diagnostics/Modes/DebugModeTable.h"
#include "Bedrock/Options/Product/ManageProduct.h"
#include "Bedrock/Options/Settings/Options.h"

constinit ManageProductDisciplines accessedBy_getManageProductDisciplines;

bool ManageProductDisciplines::infrastructureEnabled() const {
    return DebugModes::EnableInfrastructureDiscipline.isSet();
}

bool ManageProductDisciplines::useLTstyleLocks() const {
    return isLT() || DebugModes::UseLTstyleLocks.isSet();
}

AccessProduct ManageProductDisciplines::configuredProduct() const { return product().configuredProduct(); }

bool ManageProductDisciplines::disciplineOptionEnabled(DisciplineOption::Enum bit) const {
    switch (configuredProduct()) {
    case AccessProduct::Ostin:
        return m_enablesAll || (getOptions()->getDisciplineOption() & bit);
    case AccessProduct::OstinLT:
        return DisciplineOption::Architectural & bit;
    default:
        return false;
    }
}
