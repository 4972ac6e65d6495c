#pragma once

#include "inspector/sections/inspectorrows.h"

// What the buttons and the gear menus of the inspector do.
QString titleOfCommand(InspectorCommand command);
std::optional<bool> isCommandChecked(InspectorCommand command); // empty: it is no switch
void runCommand(InspectorCommand command, const VextalItem &item);
