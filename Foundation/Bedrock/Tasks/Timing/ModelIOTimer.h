// Times the stages of reading and writing models on the main thread. Timers are scopes; while an inner one
// runs, the outer one stands still, so that each stage is charged with its own time only. On other threads
// they do nothing.
#pragma once

#include "Bedrock/Core/Text/AString.h"

class ModelIOTimer {
public:
    enum MIOT_Stage : int {
        UpgradeOrRegenerate,
        Unspecified,
        ModelIO, // from here on, stages count as input and output in the total
        KeynoteTableIO,
        EditingPermissionsIO,
        TestPathExists,
    };
    static constexpr int s_stageCount = 6;

    explicit ModelIOTimer(MIOT_Stage stage); // an unknown stage is charged as Unspecified
    ModelIOTimer(const ModelIOTimer&) = delete;
    ModelIOTimer& operator=(const ModelIOTimer&) = delete;
    ~ModelIOTimer() { done(); }

    void done() noexcept; // before the scope ends
    bool isActive() const { return m_isActive; }

    static void report(); // the stages that were timed, into the journal
    static void clear();

    static const char* getStageName(int stage);

private:
    AString getDebugName() const;
    void start();
    void stop();

    Int64 m_start = 0;
    Int64 m_elapsed = 0;
    ModelIOTimer* m_below = nullptr;
    MIOT_Stage m_stage;
    bool m_isPushed = false;
    bool m_isActive = false;
};
