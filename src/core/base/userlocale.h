#pragma once

#include <QLocale>

// The locale in which people read numbers and sorted lists. A system without one ("C") would group no
// digits and sort capitals first; it gets the American English of the program's texts.
QLocale userLocale();
