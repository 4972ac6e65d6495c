// Splits a text into several, and joins its lines.
#include "core/text/stringutils.h"

#include <QRegularExpression>

QStringList componentLines(const QString &s)
{
    // The "\r\n" of some files becomes two breaks, and the empty part between them is skipped.
    return QString(s).replace('\r', '\n').split('\n', Qt::SkipEmptyParts);
}

QString textInOneLine(const QString &text)
{
    static const QRegularExpression lineBreaks("[\\r\\n\\x{2028}\\x{2029}]+");
    // Only texts with a line break lose their outer blanks. A run of breaks becomes one space.
    return text.contains(lineBreaks) ? text.trimmed().replace(lineBreaks, " ") : text;
}

QStringList nonEmptyComponentsSeparatedByChar(const QString &s, QChar separator)
{
    return s.split(separator, Qt::SkipEmptyParts);
}

QStringList safeArrayFromCommaValues(const QString &s)
{
    // "a, b" has one comma and two parts, so ", " is the separator. "a, b,c" has two commas but
    // also two parts, so it is split at each comma, and " b" keeps its blank.
    const QStringList parts = s.split(", ");
    return parts.size() == s.count(',') + 1 ? parts : s.split(',');
}

QStringList arrayWithNoDuplicateStrings(const QStringList &list)
{
    QStringList distinct = list;
    distinct.removeDuplicates();
    return distinct;
}
