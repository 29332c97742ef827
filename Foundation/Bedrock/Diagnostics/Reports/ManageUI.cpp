/*
 * Keeps the one ManageUI, initialised at compile time, before any dynamic initialisation.
 */
#include "Bedrock/Diagnostics/Reports/ManageUI.h"

ManageUI& getManageUI() {
    static constinit ManageUI ui;
    return ui;
}
