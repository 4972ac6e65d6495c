#pragma once

class QCoreApplication;

// Keeps all windows of the program on the screen, whatever their contents and the text size, and opens new
// ones over the active window. If a window has too little room, the tallest part of its column scrolls, or
// everything above its buttons if that isn't enough. Where anything scrolls, the mouse wheel changes no
// values. Windows don't have to do anything for this.
void fitWindowsToScreen(QCoreApplication *application);
