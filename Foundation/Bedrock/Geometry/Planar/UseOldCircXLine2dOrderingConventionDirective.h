// The journal directive that makes circXLine2d order its results as it did when the journal was recorded.
#pragma once

#include "Bedrock/Journal/Records/JournalDataKinds.h"

// Only the record that was read from the journal has an effect. It is replaced while other threads compute,
// so it passes its value on instead of being asked for it.
class UseOldCircXLine2dOrderingConventionDirective : public JournalDataBool {
public:
    JournalDataClass& getJournalDataClass() const override { return s_class; }
    void serialize(JournalEntryWrapper& entry) override;
    void executeDirective() override { publish(); }

private:
    void publish() const;

    static JournalDataClass s_class;
};
