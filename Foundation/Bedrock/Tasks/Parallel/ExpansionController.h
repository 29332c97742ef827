// The pipelines that expand elements, which is to build their derived data, while a view or a file opens.
#pragma once

#include "Bedrock/Tasks/Parallel/PipelineController.h"

// What is expanded. Other flavours belong to their callers.
enum class ExpansionFlavor : std::int32_t { ElementsOfOpeningView = 1, ContentDocsOfOpeningFile = 3 };

class ExpansionMonitor final : public ThreadMonitor {
public:
    ExpansionMonitor() : ThreadMonitor(u"ExpansionMonitor") {}

    bool useConcurrentMap() const { return m_usesConcurrentMap; }
    int getNumTasks() const { return m_numTasks; } // 1 to 8

    std::size_t getInFlightCharacteristic() const override { return std::size_t(m_numTasks); }
    PipelineFilterMode getOrderingCharacteristic() const override {
        return PipelineFilterMode::SerialOutOfOrder;
    }
    AString getResultString() const override { return {}; }

    void fyiConfiguration() const; // into the journal
    // Whether the calling thread may expand elements; `name` is the operation's, for the warning. Counts the
    // threads that may.
    bool qualifyThread(const TCHAR* name) const;
    void notifyThreadExpansionReverted() const;

protected:
    void loadPrivateProfileSettings() override;

private:
    static constexpr int s_mostTasks = 8;

    bool m_usesConcurrentMap = false;
    int m_numTasks = s_mostTasks;
    IniLong m_useConcurrentMapSetting{u"UseConcurrentMap", 0,
                                      iniparameters()}; // read, but "ElemTable" decides
    IniLong m_numTasksSetting{u"NumTasks", s_mostTasks, iniparameters()};
};

ExpansionMonitor& getExpansionMonitor();

class ExpansionController : public PipelineController {
public:
    ExpansionController(ExpansionFlavor flavor, bool isAlwaysSerial, AArchive* archive = nullptr)
        : PipelineController(getExpansionMonitor(), archive), m_flavor(flavor),
          m_isAlwaysSerial(isAlwaysSerial) {}

    bool okForParallel() const override {
        return !m_isAlwaysSerial && PipelineController::okForParallel() && okParallelForFlavor(m_flavor);
    }
    static bool okParallelForFlavor(ExpansionFlavor flavor);

private:
    ExpansionFlavor m_flavor;
    bool m_isAlwaysSerial;
};
