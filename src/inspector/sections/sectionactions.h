#pragma once

#include "inspector/sections/inspectorrows.h"

// The commands of the inspector's buttons and gear menus.
QString titleOfCommand(InspectorCommand command);
std::optional<bool> isCommandChecked(InspectorCommand command); // empty if the command can't be checked
void runCommand(InspectorCommand command, const VextalItem &item);
