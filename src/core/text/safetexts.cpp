#include "core/text/safetexts.h"

QString filenameForShell(const QString &path)
{
    QString word = path;
    for (const QChar special : {u'\\', u'"', u'$', u'`'})
        word.replace(special, QString('\\') + special);
    return '"' + word + '"';
}

QString safeSubstringWithRange(const QString &s, qsizetype start, qsizetype length)
{
    const bool isInside = start >= 0 && length >= 0 && length <= s.size() - start;
    return isInside ? s.sliced(start, length) : QString();
}
