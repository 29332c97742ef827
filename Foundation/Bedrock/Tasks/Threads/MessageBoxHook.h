// How the library asks the user a question: through a function that the application installs.
#pragma once

#include "Platform/Base/Types.h"

// Takes the text, the type and default-button flags of a message box, and a help context; answers the button.
using DisplayMessageBox = unsigned (*)(const TCHAR* text, unsigned type, unsigned helpContext);

void setUIIFunInst_displayMessageBox(DisplayMessageBox function);
// Without an installed function, or when the default is asked for: one that shows nothing and answers the
// default button.
DisplayMessageBox getUIIFunInst_displayMessageBox(bool useDefault = false);
