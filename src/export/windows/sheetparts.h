#pragma once

#include "core/preferences/pref.h"

class QComboBox;

// What the dialogs of exports, above all of contact sheets, have in common.

// A menu whose chosen place is the preference.
QComboBox *boundMenu(const QStringList &titles, const Pref<int> &preference);

// Left, centre, right.
QStringList sideTitles();
Qt::Alignment sideOf(const Pref<int> &preference);
