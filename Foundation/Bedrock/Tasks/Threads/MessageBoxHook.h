// How the library asks the user a question: through a function that the application installs.
#pragma once

#include "Platform/Base/Types.h"

// Takes the text, the type and default-button flags of a message box, and a help context. Returns the button
// pressed.
using DisplayMessageBox = unsigned (*)(const TCHAR* text, unsigned type, unsigned helpContext);

void setUIIFunInst_displayMessageBox(DisplayMessageBox function);
// Returns the installed function. Without one, or with `useDefault`, returns one that shows nothing and
// chooses the default button.
DisplayMessageBox getUIIFunInst_displayMessageBox(bool useDefault = false);
