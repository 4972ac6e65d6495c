/*
 * Builds its answer from Qt's default locale at each call, so a later QLocale::setDefault()
 * counts.
 */
#include "core/base/userlocale.h"

QLocale userLocale()
{
    const QLocale locale;
    return locale.language() == QLocale::C ? QLocale(QLocale::English, QLocale::UnitedStates) : locale;
}
