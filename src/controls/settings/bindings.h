#pragma once

#include "core/preferences/pref.h"

class QAbstractButton;
class QAbstractSlider;
class QLineEdit;
class QSpinBox;
class TavColorWell;

// Connects a control to a preference: the control shows the stored or default value, stores every change at
// once, and updates when the value changes elsewhere (a QLineEdit also if another thread changes it). Numbers
// stay within the preference's range. Returns the control.
QAbstractButton *bound(QAbstractButton *checkBox, const Pref<bool> &preference);
QAbstractButton *bound(QAbstractButton *checkBox, const Pref<int> &preference); // stored as 0 or 1
QLineEdit *bound(QLineEdit *field, const Pref<QString> &preference);
// Accepts only digits; an empty field counts as 0.
QLineEdit *bound(QLineEdit *field, const Pref<int> &preference);
QSpinBox *bound(QSpinBox *field, const Pref<int> &preference);
QAbstractSlider *bound(QAbstractSlider *slider, const Pref<int> &preference);
TavColorWell *bound(TavColorWell *well, const Pref<RgbColor> &preference);
