/*
 * Builds one message from many failures: the first ten become lines, and the others only raise a
 * counter, which adds a last line if it isn't zero.
 */
#include "importers/request/failurelist.h"

#include "core/feedback/resulttext.h"
#include "importers/request/request.texts.h"

void FailureList::add(const QString &name, int error)
{
    constexpr qsizetype mostLines = 10;
    if (m_lines.size() < mostLines)
        m_lines << name + ": " + resultText(error);
    else
        ++m_further;
}

QString FailureList::text(TextID heading) const
{
    const QStringList further = m_further ? QStringList(Text::FurtherFailures(m_further)) : QStringList();
    return (QStringList(heading()) + m_lines + further).join('\n');
}
