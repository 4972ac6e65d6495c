#pragma once

// Draws Qt's own widgets with a style that heeds the palette on every desktop, and whose lines can be seen in
// a dark scheme too.
void useSchemeStyle();
