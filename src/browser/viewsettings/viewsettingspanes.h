#pragma once

#include "controls/commands/windowcontrollerprotocol.h"

class QWidget;

// A pane with a control for every preference that a view of this style uses.
QWidget *viewSettingsPane(VXViewStyle style);
