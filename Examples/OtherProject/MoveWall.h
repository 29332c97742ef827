// Asked by the program before it moves a wall. Its modules may refuse.
#pragma once

#include "Bedrock/Managers/Events/Events.h"

class MoveWall : public Event<MoveWall, ConfirmTrueEvent> {
public:
    static constexpr char s_name[] = "MoveWall";
};
