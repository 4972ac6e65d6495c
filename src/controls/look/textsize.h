#pragma once

class QFont;

// The font size in pixels for this size. It is the same number while the desktop's text is 10 pt or smaller,
// and grows with larger text.
int textPixels(int size);

// Column and pane widths are stored for text of 13 pixels. widthForText() returns the width for the current
// text size.
int widthForText(int width, const QFont &font);
int widthWithoutGrowth(int width, const QFont &font); // the width to store
