#pragma once

// Gives the program light or dark colours, as the desktop has them, now and after each change.
void followDesktopColors();
