/*
 * Looks up the texts that people see in a single TextTable, which texts() builds from a resource
 * on first use and which doesn't change afterwards. Names get there through TextID::words() and
 * numbers through PMRStringGetFromTable(); the variants with a colon, an ellipsis or a prefix
 * build on these. A key without a text is returned in place of the text, with a warning from
 * missing() unless it was looked up by the name of a table.
 */
#include "core/text/texts.h"

#include "core/text/common.texts.h"
#include "core/text/namedtexts.h"
#include "core/text/texttable.h"

#include <QFile>

// Q_INIT_RESOURCE must not be in a namespace or class.
static void initTextResource()
{
    Q_INIT_RESOURCE(tavrolind);
    Q_INIT_RESOURCE(texts);
}

static constexpr quint32 bareNumbers = 0; // the table of texts that have just a number
static constexpr quint32 generalTexts = 1100;

static const TextTable &texts()
{
    // A local static is initialized once, even if several threads get here together. The resources
    // have to be registered before the file can be opened. No list of problems is passed, so a
    // line that can't be read shows up only later, as a missing key.
    static const TextTable table = [] {
        initTextResource();
        QFile file(":/texts/en.txt");
        if (!file.open(QFile::ReadOnly))
            qFatal("The texts of the program are missing.");
        return TextTable(QString::fromUtf8(file.readAll()));
    }();
    return table;
}

// Any test that causes this warning fails.
static QString missing(const QString &key)
{
    qWarning("No text for the key %s", qPrintable(key));
    return key;
}

static QString endingInEllipsis(const QString &text)
{
    return text.endsWith("...") || text.endsWith(QChar(0x2026)) ? text : text + "...";
}

QString TextID::words() const
{
    if (!m_key)
        return {};
    // Shares the characters of m_key instead of copying them. missing() returns this same string,
    // so m_key must point to characters that live on, as those of literals do.
    const QString key = QString::fromRawData(QStringView(m_key).data(), QStringView(m_key).size());
    const QString found = texts().text(key);
    // Only null means missing. A text can be empty on purpose.
    return found.isNull() ? missing(key) : found;
}

QString TextID::withColon() const
{
    return Text::WithColon(words());
}

QString TextID::withEllipsis() const
{
    return endingInEllipsis(words());
}

QString TextRun::operator[](qint64 code) const
{
    // In the run 1102:1-32, code 0 gives index 1 and code 31 gives index 32. Codes -1 and 32 give
    // null without a warning.
    return code >= 0 && code < m_size ? PMRStringGetFromTable(m_table, m_first + quint32(code)) : QString();
}

QString PMRStringGetFromTable(quint32 table, quint32 index)
{
    if (textExists(table, index))
        return texts().text(table, index);
    return missing("STR#" + QString::number(table) + ':' + QString::number(index));
}

QString uGetUnicodeString(quint32 number)
{
    return textExists(bareNumbers, number) ? texts().text(bareNumbers, number)
                                           : missing(QString::number(number));
}

bool textExists(quint32 table, quint32 index)
{
    return texts().contains(table, index);
}

QString StringFromTable(quint32 table, quint32 index)
{
    return PMRStringGetFromTable(table, index);
}

// Callers ask for one key after another until there is none, so a missing key is not an error.
QString StringFromTable(const QString &key, const QString &tableName)
{
    const QString text = texts().text(tableName, key);
    return text.isNull() ? key : text;
}

QString StringFromTableWithColon(quint32 table, quint32 index)
{
    return Text::WithColon(StringFromTable(table, index));
}

QString StringFromTableWithEllipsis(quint32 table, quint32 index)
{
    return endingInEllipsis(StringFromTable(table, index));
}

QString XMPStringFromTable(quint32 index)
{
    return "XMP " + StringFromTable(generalTexts, index);
}

QString XMPContactStringFromTable(quint32 index)
{
    return "XMP " + Text::Contact() + ' ' + StringFromTable(generalTexts, index);
}
