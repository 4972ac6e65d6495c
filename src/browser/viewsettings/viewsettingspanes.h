#pragma once

#include "controls/commands/windowcontrollerprotocol.h"

class QWidget;

// A control for every preference that a view of this style reads.
QWidget *viewSettingsPane(VXViewStyle style);
