#pragma once

#include "core/preferences/pref.h"

class QComboBox;

// Helpers shared by the export dialogs, above all those for contact sheets.

// Makes a menu whose selected index is stored in the preference.
QComboBox *boundMenu(const QStringList &titles, const Pref<int> &preference);

// Left, center, right.
QStringList sideTitles();
Qt::Alignment sideOf(const Pref<int> &preference);
