/*
 * Splits a text file into lines and fields for the importers of lists, which look up columns by
 * title and then read values by number. A stop looks like the end of the file, so loops over
 * next() need no check of their own.
 */
#include "importers/exports/tabbedtext.h"

// No real list has so many columns, but a line with nothing but tabs could use up all memory.
static QStringList fieldsOf(const QString &line)
{
    constexpr qsizetype mostFields = 10'000;
    return line.count('\t') < mostFields ? line.split('\t') : QStringList(QString());
}

TabbedText::TabbedText(const QString &path, Progress &progress, TextEncoding otherwise)
    : m_parser(TextFileParser::openForeignList(path, otherwise))
    , m_progress(progress)
{
}

bool TabbedText::next()
{
    m_line = m_progress.isCancelled() ? QString() : m_parser->readLine();
    m_fields = fieldsOf(m_line);
    return !m_line.isNull();
}

// Needs a successful next() before it. With a and b as fields, a next line of c and d gives a, b
// with c below it, and d.
bool TabbedText::joinNext()
{
    const QString line = m_progress.isCancelled() ? QString() : m_parser->readLine();
    QStringList more = fieldsOf(line);
    m_fields.back() += '\n' + more.takeFirst();
    m_fields += more;
    return !line.isNull();
}

// There must be at least two fields.
void TabbedText::joinFirstFields()
{
    const QString second = m_fields.takeAt(1);
    m_fields.front() += ' ' + second;
}

ImportOutcome TabbedText::outcome() const
{
    return {m_parser->hasFailed() ? ImportOutcome::Trouble : ImportOutcome::Imported};
}

static QString withPlainApostrophe(QStringView text)
{
    return text.trimmed().toString().replace(u'’', u'\'');
}

qsizetype TabbedText::column(std::initializer_list<QStringView> names) const
{
    // The order of the names decides, not that of the columns: the first name that is found
    // anywhere wins.
    for (const QStringView name : names) {
        const QString wanted = withPlainApostrophe(name);
        for (qsizetype i = 0; i < m_fields.size(); ++i) {
            if (withPlainApostrophe(m_fields[i]).compare(wanted, Qt::CaseInsensitive) == 0)
                return i;
        }
    }
    return -1;
}
