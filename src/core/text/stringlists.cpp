// Splits a text into several.
#include "core/text/stringutils.h"

QStringList componentLines(const QString &s)
{
    return QString(s).replace('\r', '\n').split('\n', Qt::SkipEmptyParts);
}

QStringList nonEmptyComponentsSeparatedByChar(const QString &s, QChar separator)
{
    return s.split(separator, Qt::SkipEmptyParts);
}

QStringList safeArrayFromCommaValues(const QString &s)
{
    const QStringList parts = s.split(", ");
    return parts.size() == s.count(',') + 1 ? parts : s.split(',');
}

QStringList arrayWithNoDuplicateStrings(const QStringList &list)
{
    QStringList distinct = list;
    distinct.removeDuplicates();
    return distinct;
}
