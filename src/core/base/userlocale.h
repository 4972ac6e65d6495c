#pragma once

#include <QLocale>

// The locale for numbers and sorted lists that people see. If the system has none ("C"), which wouldn't group
// digits and would sort capitals first, this is American English, like the program's texts.
QLocale userLocale();
