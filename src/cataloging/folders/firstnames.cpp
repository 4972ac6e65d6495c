/*
 * Cuts the list after ten names; 11 names give ten lines and an ellipsis.
 */
#include "cataloging/folders/firstnames.h"

QString firstNames(const QStringList &names)
{
    constexpr qsizetype most = 10;
    return names.first(qMin(most, names.size())).join('\n') + (names.size() > most ? "\n\u2026" : "");
}
