/*
 * Lets the header's template create the task block without including ManageTasking.h.
 */
#include "Bedrock/Tasks/Threads/MultiThreadedService.h"

#include "Bedrock/Tasks/Threads/ManageTasking.h"

void _MultiThreadedServiceWithLocal::makeTaskBlock() { tasking().getTaskBlock(); }
