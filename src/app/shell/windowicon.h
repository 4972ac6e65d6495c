#pragma once

// Sets the icon of the program's windows: the picture that Orbinade also uses for the dock tile, or the
// normal icon if that one is missing.
void setUpWindowIcon();
