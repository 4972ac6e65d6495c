#pragma once

class QCoreApplication;

// While the program is busy, for example with a slow disk, people can click a photo and go to another
// program. When Qt handles the click later, it asks the desktop to activate the photo's window, which would
// then take the keys that people type in the other program. This keeps Qt from asking. The click still
// selects the photo. Only X11 needs this.
void keepLateClicksFromTakingFocus(QCoreApplication *application);
