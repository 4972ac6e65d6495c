#pragma once

class QComboBox;

// On Linux, Qt tells screen readers a drop-down list's label, and not its accessible name. A list without a
// label gets one that only they find. The style does this as the list is first shown; call it again when its
// accessible name changes.
void labelForScreenReaders(QComboBox &list);
