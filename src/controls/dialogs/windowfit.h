#pragma once

class QCoreApplication;

// Keeps the windows of the program on the screen, whatever their contents and the size of the text, and opens
// the first time over the one that people work in. Where a window has too little room, the tallest part of
// its column scrolls. No window has to ask for that.
void fitWindowsToScreen(QCoreApplication *application);
