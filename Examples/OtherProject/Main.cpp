// A program that uses the installed libraries, and loads a module of its own. What it prints is "The wall
// stays".
#include "Bedrock/Core/Life/DllStatics.h"
#include "Bedrock/Managers/Libraries/ADynamicLinkLibrary.h"
#include "Bedrock/Managers/Life/ManageManagers.h"
#include "MoveWall.h"

#include <cstdio>

int main() {
    InitBedrockDLL();
    manageManagers().initAll();
    ADynamicLinkLibrary rails;
    if (rails.loadLibrary("Rails.dll", true)) rails.getProcAddress("startRails", false)();

    MoveWall question;
    question.raise();
    std::puts(question.getRetval() ? "The wall is moved" : "The wall stays");

    manageManagers().exitAll();
    manageManagers().afterExitAll();
    return question.getRetval();
}
