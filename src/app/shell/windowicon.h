#pragma once

// Gives the program's windows their icon: the picture with which Orbinade draws the dock's tile, or without
// it the normal one.
void setUpWindowIcon();
