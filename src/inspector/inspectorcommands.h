#pragma once

#include "inspector/inspectorrows.h"

// What the buttons and the gear menus of the inspector do.
QString titleOfCommand(InspectorCommand command);
void runCommand(InspectorCommand command, const VextalItem &item);
