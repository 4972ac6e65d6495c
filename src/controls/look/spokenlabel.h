#pragma once

class QComboBox;

// On Linux, Qt gives screen readers the label of a drop-down list instead of its accessible name. This adds a
// label that only screen readers see to a list that has none. The program's style calls it when the list is
// first shown. Call it again if the accessible name changes.
void labelForScreenReaders(QComboBox &list);
