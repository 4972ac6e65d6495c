#pragma once

class QFont;

// The pixels of text of this size. They are as many while the desktop's own text has 10 pt or less, and grow
// with larger text.
int textPixels(int size);

// Widths of columns, and of panes beside them, are kept for text of 13 pixels. They grow with larger text.
int widthForText(int width, const QFont &font);
int widthWithoutGrowth(int width, const QFont &font); // the one to keep
