#pragma once

#include "core/preferences/pref.h"

class QAbstractButton;
class QAbstractSlider;
class QLineEdit;
class QSpinBox;
class TavColorWell;

// From now on the control shows the preference, or its default, stores every change at once, and follows
// changes made elsewhere (a QLineEdit also those of other threads). Numbers keep to the preference's range.
// Answers the control.
QAbstractButton *bound(QAbstractButton *checkBox, const Pref<bool> &preference);
QAbstractButton *bound(QAbstractButton *checkBox, const Pref<int> &preference); // 0 or 1
QLineEdit *bound(QLineEdit *field, const Pref<QString> &preference);
QLineEdit *bound(QLineEdit *field, const Pref<int> &preference); // digits only; empty is 0
QSpinBox *bound(QSpinBox *field, const Pref<int> &preference);
QAbstractSlider *bound(QAbstractSlider *slider, const Pref<int> &preference);
TavColorWell *bound(TavColorWell *well, const Pref<RgbColor> &preference);
