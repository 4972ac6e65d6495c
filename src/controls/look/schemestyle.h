#pragma once

// Draws Qt's own widgets with a style that uses the palette on every desktop and has visible lines in dark
// color schemes, too.
void useSchemeStyle();
