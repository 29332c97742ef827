// Which disciplines, with their tabs and tools, are available. That follows from the edition and from the
// user's discipline option; both are asked afresh at every call.
#pragma once

#include "Bedrock/Options/Product/ProductConfiguration.h"

// The bits of the user's discipline option.
struct DisciplineOption {
    enum Enum : int {
        StructuralTools = 1,
        MechanicalAnalysis = 4,
        PipingAnalysis = 8,
        MechanicalTools = 16,
        ElectricalTools = 32,
        PipingTools = 64,
        ElectricalAnalysis = 128,
        StructureTab = 256,
        MassingTab = 1024,
        EnergyTools = 2048,
        ArchitectureTab = 4096,
        SteelTools = 8192,
    };
    static constexpr int All = 0x3DFD;
    static constexpr int Architectural = ArchitectureTab | StructureTab | MassingTab | EnergyTools;
};

class ManageProductDisciplines {
public:
    bool architectureTabEnabled() const { return disciplineOptionEnabled(DisciplineOption::ArchitectureTab); }
    bool structureTabEnabled() const { return disciplineOptionEnabled(DisciplineOption::StructureTab); }
    bool massingTabEnabled() const { return disciplineOptionEnabled(DisciplineOption::MassingTab); }
    bool energyToolsEnabled() const { return disciplineOptionEnabled(DisciplineOption::EnergyTools); }
    bool systemsTabEnabled() const {
        return electricalToolsEnabled() || pipingToolsEnabled() || mechanicalToolsEnabled();
    }

    bool architecturalEnabled() const { return architectureTabEnabled(); }

    bool structuralEnabled() const { return structureTabEnabled() && isOneBox(); }
    bool structuralToolsEnabled() const {
        return structureTabEnabled() && disciplineOptionEnabled(DisciplineOption::StructuralTools);
    }
    bool steelToolsEnabled() const {
        return structureTabEnabled() && disciplineOptionEnabled(DisciplineOption::SteelTools);
    }

    bool mechanicalToolsEnabled() const { return disciplineOptionEnabled(DisciplineOption::MechanicalTools); }
    bool mechanicalEnabled() const { return mechanicalToolsEnabled() && isOneBox(); }
    bool mechanicalAnalysisEnabled() const {
        return mechanicalToolsEnabled() && disciplineOptionEnabled(DisciplineOption::MechanicalAnalysis);
    }

    bool electricalToolsEnabled() const { return disciplineOptionEnabled(DisciplineOption::ElectricalTools); }
    bool electricalEnabled() const { return electricalToolsEnabled() && isOneBox(); }
    bool electricalAnalysisEnabled() const {
        return electricalToolsEnabled() && disciplineOptionEnabled(DisciplineOption::ElectricalAnalysis);
    }

    bool pipingToolsEnabled() const { return disciplineOptionEnabled(DisciplineOption::PipingTools); }
    bool pipingEnabled() const { return pipingToolsEnabled() && isOneBox(); }
    bool pipingAnalysisEnabled() const {
        return pipingToolsEnabled() && disciplineOptionEnabled(DisciplineOption::PipingAnalysis);
    }

    bool isMEP() const { return electricalEnabled() || mechanicalEnabled() || pipingEnabled(); }
    bool infrastructureEnabled() const; // by a debug mode

    bool isOneBox() const { return configuredProduct() == AccessProduct::Ostin; } // the full edition
    bool isLT() const { return m_isLT || configuredProduct() == AccessProduct::OstinLT; }
    bool useLTstyleLocks() const;

    void setLT(bool behavesAsLT) { m_isLT = behavesAsLT; }
    // Makes the full edition ignore the user's option.
    void setAllDisciplines(bool enableAll) { m_enablesAll = enableAll; }

private:
    AccessProduct configuredProduct() const;
    bool disciplineOptionEnabled(DisciplineOption::Enum bit) const;

    bool m_enablesAll = false;
    bool m_isLT = false;
};

extern ManageProductDisciplines accessedBy_getManageProductDisciplines;
inline ManageProductDisciplines& getManageProductDisciplines() {
    return accessedBy_getManageProductDisciplines;
}
