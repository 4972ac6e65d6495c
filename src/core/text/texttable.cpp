/*
 * Parses the lines of a text file into two hashes, one for numbered and one for named texts. The
 * constructor hands each line with content to addLine(), which splits it at the first quote and
 * passes each key to addNumbered() or addNamed(). The order of lines matters: a line in brackets
 * sets the prefix for the names after it, and of repeated keys the first one wins.
 */
#include "core/text/texttable.h"

#include <QRegularExpression>
#include <optional>

// Returns nothing if a quote inside the text isn't escaped, an escape is unknown or a backslash
// comes last. So "a\" is refused, because its final quote doesn't count as escaped.
static std::optional<QString> unescaped(QStringView quoted)
{
    if (quoted.size() < 2 || !quoted.startsWith(u'"') || !quoted.endsWith(u'"'))
        return {};
    const QStringView inner = quoted.sliced(1, quoted.size() - 2);
    QString text(""); // empty but not null, which would mean a missing text
    for (qsizetype i = 0; i < inner.size(); ++i) {
        if (inner[i] == u'"')
            return {};
        if (inner[i] != u'\\') {
            text += inner[i];
            continue;
        }
        const char16_t escaped = ++i < inner.size() ? inner[i].unicode() : 0;
        if (escaped == u'n')
            text += u'\n';
        else if (escaped == u't')
            text += u'\t';
        else if (escaped == u'"' || escaped == u'\\')
            text += escaped;
        else
            return {};
    }
    return text;
}

TextTable::TextTable(const QString &content, QStringList *problems)
{
    int number = 0;
    for (const QStringView line : QStringView(content).tokenize(u'\n')) {
        ++number;
        const QStringView trimmed = line.trimmed();
        if (trimmed.isEmpty() || trimmed.startsWith(u'#') || addLine(trimmed))
            continue;
        if (problems)
            problems->append(QString::number(number) + ": " + line.toString());
    }
}

bool TextTable::addLine(QStringView line)
{
    if (line.startsWith(u'[') && line.endsWith(u']')) {
        m_file = line.sliced(1, line.size() - 2).toString();
        return true;
    }
    const qsizetype quote = line.indexOf(u'"');
    if (quote < 0) {
        // A run stores nothing here. It is only recognized so that it isn't reported as a problem.
        static const QRegularExpression run(R"(^\d+:\d+-\d+ +[A-Z]\w*$)");
        return line.toString().contains(run);
    }
    const std::optional<QString> text = unescaped(line.sliced(quote));
    const QList<QStringView> keys = line.first(quote).split(u' ', Qt::SkipEmptyParts);
    if (!text || keys.isEmpty() || keys.size() > 2)
        return false;
    // With &= the second key is added even if the first one fails. If 1100:2 is repeated in a line
    // that also has the name Cancel, the name still works, but the line is reported.
    bool allAdded = true;
    for (const QStringView name : keys) {
        if (!name.front().isUpper())
            allAdded &= addNumbered(name, *text);
        else if (name.contains(u':') || m_file.isEmpty())
            allAdded &= addNamed(name.toString(), *text);
        else
            allAdded &= addNamed(m_file + ':' + name.toString(), *text);
    }
    return allAdded;
}

bool TextTable::addNumbered(QStringView name, const QString &text)
{
    const qsizetype colon = name.indexOf(u':');
    bool tableOk = true, indexOk = false;
    // Without a colon, indexOf() gives -1, so the table is 0 and sliced(0) below takes the whole
    // name. "11" and "0:11" are therefore the same key.
    const quint32 table = colon < 0 ? 0 : name.first(colon).toUInt(&tableOk);
    const quint32 index = name.sliced(colon + 1).toUInt(&indexOk);
    if (!tableOk || !indexOk || contains(table, index))
        return false;
    m_texts.insert(key(table, index), text);
    return true;
}

bool TextTable::addNamed(const QString &name, const QString &text)
{
    if (name.count(u':') != 1 || m_named.contains(name))
        return false;
    m_named.insert(name, text);
    return true;
}
