/*
 * Forwards the request for a task block to the tasking object.
 */
#include "Bedrock/Tasks/MultiThreadedService.h"

#include "Bedrock/Tasks/ManageTasking.h"

void _MultiThreadedServiceWithLocal::makeTaskBlock() { tasking().getTaskBlock(); }
