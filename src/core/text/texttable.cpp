#include "core/text/texttable.h"

#include <optional>

static std::optional<QString> unescaped(QStringView quoted)
{
    if (quoted.size() < 2 || !quoted.startsWith(u'"') || !quoted.endsWith(u'"'))
        return {};
    const QStringView inner = quoted.sliced(1, quoted.size() - 2);
    QString text(""); // an empty text is not a missing one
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
    const qsizetype blank = line.indexOf(u' ');
    if (blank < 0)
        return false;
    const QStringView name = line.first(blank);
    const std::optional<QString> text = unescaped(line.sliced(blank).trimmed());
    return text && (name.front().isUpper() ? addNamed(name.toString(), *text) : addNumbered(name, *text));
}

bool TextTable::addNumbered(QStringView name, const QString &text)
{
    const qsizetype colon = name.indexOf(u':');
    bool tableOk = true, indexOk = false;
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
